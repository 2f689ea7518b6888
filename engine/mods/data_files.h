// Lists and reads what a mod brings for the disc. What can't be used is left out, and `say` tells of it.
#pragma once

#include "engine/mods/data.h"
#include "engine/mods/finder.h"
#include "engine/mods/layout.h"

#include <string_view>
#include <vector>

namespace engine::mods {

// Lists the files of a kind that can stand for something on the disc.
std::vector<LayoutFile> DiscFilesOf(const ModFolder& mod, std::string_view target, const char* kind,
                                    const SayFunction& say);

std::vector<DataModFile> DataFilesOf(const ModFolder& mod, std::string_view target, const SayFunction& say);

} // namespace engine::mods
