/*
 * Compares a path in small letters with fixed lists of names, starts and endings. Names and starts
 * count for each part of the path, so everything below ".git" is junk. Endings count for the last
 * part alone, so files in a folder "art.old" stay usable.
 */
#include "engine/mods/junk.h"

#include "base/text.h"

#include <algorithm>

namespace engine::mods {
namespace {

// Entries here and in the two lists below must be in small letters, or they can never match.
constexpr std::string_view kJunkNames[] = {
    ".ds_store", "thumbs.db",  "desktop.ini", "ehthumbs.db",  "__macosx",   ".git",           ".svn",     ".hg",
    ".idea",     ".vscode",    ".vs",         "__pycache__",  ".gitignore", ".gitattributes", ".gitkeep", ".directory",
    "icon\r",    ".fseventsd", ".trashes",    ".appledouble", ".localized", ".spotlight-v100"};

constexpr std::string_view kJunkStarts[] = {"._", "~$", ".#"};

constexpr std::string_view kJunkEndings[] = {"~",    ".bak", ".swp", ".swo", ".tmp",        ".temp", ".orig",
                                             ".rej", ".pyc", ".pyo", ".old", ".crdownload", ".part"};

bool IsJunkName(std::string_view name) {
  if (std::ranges::find(kJunkNames, name) != std::end(kJunkNames)) return true;
  // The length test spares "#" and "##".
  if (name.size() >= 3 && name.starts_with('#') && name.ends_with('#')) return true;
  return std::ranges::any_of(kJunkStarts, [&](std::string_view start) { return name.starts_with(start); });
}

bool HasJunkEnding(std::string_view name) {
  // The name must be longer than the ending, so a file called just ".old" isn't junk.
  return std::ranges::any_of(
      kJunkEndings, [&](std::string_view ending) { return name.size() > ending.size() && name.ends_with(ending); });
}

} // namespace

bool IsJunkPath(std::string_view path) {
  const std::string lower = base::AsciiLower(path);
  std::string_view rest = lower;
  for (std::size_t slash = rest.find('/'); slash != std::string_view::npos; slash = rest.find('/')) {
    if (IsJunkName(rest.substr(0, slash))) return true;
    rest.remove_prefix(slash + 1);
  }
  return IsJunkName(rest) || HasJunkEnding(rest);
}

} // namespace engine::mods
