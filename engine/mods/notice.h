// What the search for mods has to tell a player who may change the language while he reads it.
#pragma once

#include "engine/i18n/text.h"
#include "engine/mods/finder.h"

namespace engine::mods {

struct Notice {
  Message::Level level = Message::Note;
  i18n::Text text;
};

// Of a name in a mod's file, what a message repeats.
inline std::string Shown(std::string_view name) { return base::Printable(name, kLongestShownName); }

// These two are as those with words.
bool ReadManifest(const std::filesystem::path& folder, Manifest& out, i18n::Text& error);
std::vector<ModFolder> FindMods(const std::filesystem::path& mods_folder, std::vector<Notice>& notices);

} // namespace engine::mods
