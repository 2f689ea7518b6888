// Shows HD texture packs, folders of replacement pictures made for an emulator, as entries of the mod list.
#pragma once

#include "engine/mods/finder.h"

#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

namespace engine::mods {

// Sets where packs are looked for and which game they serve; `also` names further games. Any thread may call both
// functions.
void SetTexturePackSource(const std::filesystem::path& root, std::string_view game_id,
                          const std::vector<std::string>& also);

// Finds none until there is a source.
std::vector<ModFolder> FindTexturePacks();

} // namespace engine::mods
