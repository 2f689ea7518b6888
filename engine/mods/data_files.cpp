/*
 * Lists what a mod has for one kind and target, and reads the JSON data files among it into
 * memory. DataFilesOf builds on DiscFilesOf, so names are checked before a file is opened. A file
 * with an unusable name or extension, or one that can't be read, is reported and skipped, while
 * too many bytes in total cost the mod all its data files.
 */
#include "engine/mods/data_files.h"

#include "base/text.h"
#include "engine/i18n/i18n.h"
#include "engine/json/json_file.h"

#include <algorithm>

namespace engine::mods {

using base::Fmt;
using i18n::Tr;

std::vector<LayoutFile> DiscFilesOf(const ModFolder& mod, std::string_view target, const char* kind,
                                    const SayFunction& say) {
  // Both texts must take the mod's name and then the file's name, as the same Fmt call below fills
  // either.
  const char* const warning =
      std::string_view(kind) == "data"
          ? Tr("The mod \"%s\" has \"data/%s\": the names of data files may only have English letters, digits and "
               "signs; ignored.")
          : Tr("The mod \"%s\" has \"%s\": disc file names only have English letters, digits and signs; ignored.");
  std::vector<LayoutFile> files = LayoutFiles(mod.folder, target, kind, true);
  std::erase_if(files, [&](const LayoutFile& file) {
    // ASCII ends at 0x7F, so a byte with the top bit set rules the name out; "é" in UTF-8 is C3 A9
    // and fails.
    const bool is_plain = std::all_of(file.name.begin(), file.name.end(), [](char c) { return (c & 0x80) == 0; });
    if (!is_plain) say(Message::Warning, Fmt(warning, mod.manifest.name.c_str(), file.name.c_str()));
    return !is_plain;
  });
  return files;
}

std::vector<DataModFile> DataFilesOf(const ModFolder& mod, std::string_view target, const SayFunction& say) {
  // Leaves before anything is listed, so a texture pack gets no warnings here either.
  if (mod.texture_pack) return {};
  const Manifest& manifest = mod.manifest;
  std::vector<DataModFile> files;
  std::uint64_t bytes = 0;
  for (const LayoutFile& file : DiscFilesOf(mod, target, "data", say)) {
    const std::string name = "data/" + file.name;
    if (base::AsciiLower(file.path.extension().string()) != ".json") {
      say(Message::Warning, Fmt(Tr("The mod \"%s\" has \"%s\": only .json files in \"data\" are read; ignored."),
                                manifest.name.c_str(), name.c_str()));
      continue;
    }
    std::optional<std::string> text = json::ReadText(file.path);
    if (!text) {
      say(Message::Problem, Fmt(Tr("Could not read %s; its changes are not used."), file.path.c_str()));
      continue;
    }
    bytes += text->size();
    // The sum runs over the whole mod, and files skipped above don't count. Reaching the limit
    // exactly is still allowed.
    if (bytes > json::kMostBytesOfMod) {
      say(Message::Problem, Fmt(Tr("The mod \"%s\" has more than %zu MB of data files; they are not used."),
                                manifest.name.c_str(), json::kMostBytesOfMod >> 20));
      return {};
    }
    files.push_back({.mod = manifest.id,
                     .mod_name = manifest.name,
                     .name = name,
                     .text = std::move(*text),
                     .label_namespace = manifest.label_namespace});
  }
  return files;
}

} // namespace engine::mods
