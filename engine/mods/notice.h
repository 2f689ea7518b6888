// What the search for mods has to tell a player who may change the language while he reads it.
#pragma once

#include "engine/i18n/text.h"
#include "engine/mods/finder.h"

namespace engine::mods {

struct Notice {
  Message::Level level = Message::Note;
  i18n::Text text;
};

// As `FindMods` with messages.
std::vector<ModFolder> FindMods(const std::filesystem::path& mods_folder, std::vector<Notice>& notices);

} // namespace engine::mods
