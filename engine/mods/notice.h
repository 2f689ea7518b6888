// Keeps what the search for mods has to tell as texts that follow the player's language.
#pragma once

#include "engine/i18n/text.h"
#include "engine/mods/finder.h"

namespace engine::mods {

struct Notice {
  Message::Level level = Message::Note;
  i18n::Text text;
};

// Cuts a name in a mod's file to what a message repeats of it.
inline std::string Shown(std::string_view name) { return base::Printable(name, kLongestShownName); }

// These do the same as `ReadManifest` and `FindMods` with plain strings.
bool ReadManifest(const std::filesystem::path& folder, Manifest& out, i18n::Text& error);
std::vector<ModFolder> FindMods(const std::filesystem::path& mods_folder, std::vector<Notice>& notices);

} // namespace engine::mods
