// Tells what kind of file of a mod a path stands for.
#include "base/text.h"
#include "engine/modcheck/path_parts.h"
#include "engine/modcheck/safety.h"
#include "engine/mods/layout.h"

#include <algorithm>

namespace engine::modcheck {
namespace {

// Expects both arguments in lower case, as KindOf gives them, and the extension without its dot.
// The second test looks only at how the name begins, so "readme.png" counts as text too.
bool IsForPeople(std::string_view name, std::string_view extension) {
  if (extension == "md" || extension == "txt") return true;
  constexpr std::string_view kStarts[] = {"readme", "license", "licence", "changes", "changelog"};
  return std::any_of(std::begin(kStarts), std::end(kStarts),
                     [&](std::string_view start) { return name.starts_with(start); });
}

Kind JsonOr(std::string_view extension, Kind otherwise) { return extension == "json" ? Kind::JsonData : otherwise; }

// The order matters: "mod.json" has to be met before JsonOr would call it plain JSON data, and
// names for people go before the endings.
Kind AtTheTop(std::string_view name, std::string_view extension) {
  if (name == "mod.json") return Kind::Manifest;
  if (IsForPeople(name, extension)) return Kind::Text;
  if (extension == "png") return Kind::PngPicture;
  if (extension == "xds") return Kind::StoryScript;
  return JsonOr(extension, Kind::Other);
}

Kind InOtherFolder(std::string_view folder, std::string_view name, std::string_view extension) {
  // Scripts come before names for people here, so "readme.xds" is a script in such a folder but a
  // text at the top.
  if (extension == "xds") return Kind::StoryScript;
  if (IsForPeople(name, extension)) return Kind::Text;
  const bool is_for_pictures = folder == "docs" || folder == "images" || folder == "screenshots";
  return is_for_pictures && extension == "png" ? Kind::PngPicture : Kind::Other;
}

Kind InExtraFolder(std::string_view folder_kind, std::string_view name, std::string_view extension) {
  if (folder_kind == "entry") return Kind::GameEntry;
  if (folder_kind == "json") return JsonOr(extension, Kind::Other);
  return IsForPeople(name, extension) ? Kind::Text : Kind::Other;
}

} // namespace

// A path in a game's own folder is judged by what follows that folder, as if it lay at the top.
// Only the mod's own top may hold the manifest, so a "mod.json" found this way becomes Other.
Kind KindOf(std::string_view path, const std::vector<GameRules::ExtraFolder>& extra_folders) {
  std::string game;
  std::string rest;
  if (engine::mods::SplitGameFolder(path, game, rest) && !rest.empty()) {
    const Kind kind = KindOf(rest, extra_folders);
    return kind == Kind::Manifest ? Kind::Other : kind;
  }

  // The views below point into this string, so it has to outlive them.
  const std::string lower = base::AsciiLower(path);
  const std::vector<std::string_view> parts = Split(lower);
  const std::string_view folder = parts.front();
  const std::string_view name = parts.back();
  const std::string_view extension = Extension(name);
  if (parts.size() == 1) return AtTheTop(name, extension);

  if (folder == "fsys") return Kind::GameEntry;
  if (folder == "files") return Kind::GameFile;
  if (folder == "data") return JsonOr(extension, Kind::Other);
  if (folder == "scripts") {
    // Two parts mean the file lies directly in the folder: "scripts/a.lua" is a script,
    // "scripts/lib/a.lua" is Other.
    const bool is_script = parts.size() == 2 && (extension == "luau" || extension == "lua");
    return is_script ? Kind::Script : Kind::Other;
  }
  if (folder == "sounds")
    return JsonOr(extension, extension == "wav" || extension == "ogg" ? Kind::Sound : Kind::Other);
  if (folder == "textures") {
    if (extension == "png") return Kind::PngPicture;
    return extension == "dds" ? Kind::DdsPicture : Kind::Other;
  }
  // Extra folders are asked for only after the fixed ones, so a game's rules can't give "data" or
  // "textures" another meaning.
  const auto extra = std::find_if(extra_folders.begin(), extra_folders.end(), [&](const auto& candidate) {
    return base::SameIgnoringCase(candidate.folder, folder);
  });
  if (extra != extra_folders.end()) return InExtraFolder(extra->kind, name, extension);
  return InOtherFolder(folder, name, extension);
}

} // namespace engine::modcheck
