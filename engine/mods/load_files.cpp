// Lays the files, archive entries and scripts of one mod over what the mods before it brought.
#include "base/files.h"
#include "base/text.h"
#include "engine/i18n/i18n.h"
#include "engine/mods/layout.h"
#include "engine/mods/loader.h"

#include <algorithm>
#include <array>

namespace engine::mods {
namespace {

using base::Fmt;
using i18n::Tr;

// Counts for one mod. A mod with 32 scripts is accepted; with 33, none of its scripts are used, as
// a part of them might not work alone.
constexpr int kMostScripts = 32;
// Counts for one script file: 256 * 1024 = 262144 bytes.
constexpr int kLargestScriptKb = 256;

// What lies in these folders isn't laid over the disc as it is.
constexpr std::string_view kOtherContent[] = {"data",   "objects", "rooms",         "texts",
                                              "sounds", "battle",  "common_script", "textures"};

// Conflict warnings are about mods the player chose, so content of built-in layers is replaced
// without one.
bool IsBuiltIn(std::string_view id) { return id.starts_with(kBuiltInId); }

// The case of the extension doesn't matter: "Main.LUA" is a script too.
bool IsScript(const LayoutFile& file) {
  const std::string extension = base::AsciiLower(file.path.extension().string());
  return extension == ".lua" || extension == ".luau";
}

// The console reads these files before it runs the game.
bool IsProtected(std::string_view path) {
  constexpr std::array<std::string_view, 6> kNames = {"boot.bin",      "bi2.bin",  "fst.bin",
                                                      "apploader.img", "main.dol", "start.dol"};
  const std::string name = base::AsciiLower(path);
  // The ending is tested on the whole path, so a .dol file is refused in a subfolder too. The
  // other names must be the whole path, which means the top of "files".
  return name.ends_with(".dol") || std::find(kNames.begin(), kNames.end(), name) != kNames.end();
}

} // namespace

// Expects to be called for one mod after another in load order, since what is placed later wins.
// Files that are filtered out, refused or not found don't count in the result.
std::uint64_t Loader::CollectFiles(const ModFolder& mod) {
  const std::vector<LayoutFile> files = DiscFilesOf(mod, target(), "files", say_);
  const std::vector<LayoutFile> entries = DiscFilesOf(mod, target(), "fsys", say_);
  const bool has_scripts = HasLayoutFolder(mod.folder, target(), "scripts");
  // Scripts count as content only if the manifest declares them. A mod with nothing but an
  // undeclared "scripts" folder thus gets two warnings: that it has no files, and that its scripts
  // are not used.
  const bool has_content = !files.empty() || !entries.empty() || (mod.manifest.scripts && has_scripts) ||
                           std::ranges::any_of(kOtherContent, [&](std::string_view kind) {
                             return HasLayoutFolder(mod.folder, target(), kind);
                           });
  // A built-in layer may well be empty, so the warning is kept for the player's mods.
  if (!has_content && current_layer_ == nullptr) {
    Say(Message::Warning, Fmt(Tr("The mod \"%s\" is on but has no files in \"files\", \"fsys\" or \"data\"."),
                              mod.manifest.name.c_str()));
  }

  if (mod.manifest.scripts) {
    CollectScripts(mod);
  } else if (has_scripts) {
    Say(Message::Warning, Fmt(Tr("The mod \"%s\" has a \"scripts\" folder but its mod.json does not say \"scripts\": "
                                 "true; the scripts are not used."),
                              mod.manifest.name.c_str()));
  }

  std::uint64_t count = 0;
  // Files go before entries because `PlaceFile` clears the entries of its layer. A mod that brings
  // a whole archive and also single entries for it would lose those entries in the other order.
  for (const LayoutFile& file : files) count += PlaceFile(mod, file) ? 1 : 0;
  for (const LayoutFile& entry : entries) count += PlaceEntry(mod, entry) ? 1 : 0;
  return count;
}

// Takes all scripts of a mod or none: each failure below returns before anything is added to
// `result_.scripts`.
void Loader::CollectScripts(const ModFolder& mod) {
  const char* const name = mod.manifest.name.c_str();
  if (scripts_off_.contains(mod.manifest.id)) {
    result_.scripts_off.push_back(mod.manifest.id);
    return Say(Message::Note, Fmt(Tr("The mod \"%s\" has scripts, but running scripts is switched off for it (Mods "
                                     "page); its scripts are skipped and the rest of the mod is used."),
                                  name));
  }

  std::vector<LayoutFile> files = LayoutFiles(mod.folder, target(), "scripts", false);
  // Other files are dropped before the count is checked, so 32 scripts and a readme are still
  // within the limit.
  std::erase_if(files, [&](const LayoutFile& file) {
    if (IsScript(file)) return false;
    Say(Message::Warning, Fmt(Tr("The mod \"%s\" has \"scripts/%s\": only .luau (or older .lua) files are read; "
                                 "ignored."),
                              name, file.name.c_str()));
    return true;
  });
  if (files.empty()) {
    return Say(Message::Warning, Fmt(Tr("The mod \"%s\" says \"scripts\": true but has no scripts/*.luau."), name));
  }
  if (files.size() > kMostScripts) {
    return Say(Message::Problem,
               Fmt(Tr("The mod \"%s\" has more than %d script files; its scripts are not used."), name, kMostScripts));
  }

  // Gathers the texts here first. If the third file can't be read, the two before it must not
  // reach the result.
  std::vector<ScriptFile> scripts;
  for (const LayoutFile& file : files) {
    std::error_code error;
    std::optional<std::string> text = base::ReadTextFile(file.path, kLargestScriptKb * 1024, error);
    if (!text) {
      return Say(Message::Problem, Fmt(Tr("The mod \"%s\": scripts/%s could not be read or is bigger than %d KB; the "
                                          "mod's scripts are not used."),
                                       name, file.name.c_str(), kLargestScriptKb));
    }
    scripts.push_back({mod.manifest.id, "scripts/" + file.name, std::move(*text)});
  }
  std::move(scripts.begin(), scripts.end(), std::back_inserter(result_.scripts));
}

// Filters hold for built-in layers only; a mod's own files pass. An empty `only` lets every path
// through, and `skip` wins over `only`: a path in both is left out. The path is lowered before the
// lookup, so the sets must hold lower-case names.
bool Loader::IsFilteredOut(const std::string& path) const {
  if (current_layer_ == nullptr) return false;
  const std::string name = base::AsciiLower(path);
  const std::set<std::string>& only = current_layer_->only;
  return (!only.empty() && !only.contains(name)) || current_layer_->skip.contains(name);
}

// Puts a whole file in its layer and discards what earlier mods did to that file, with a warning
// when this hits another mod. False means the layers are as they were before the call.
bool Loader::PlaceFile(const ModFolder& mod, const LayoutFile& file) {
  const char* const mod_name = mod.manifest.name.c_str();
  if (IsFilteredOut(file.name)) return false;
  if (IsProtected(file.name)) {
    Say(Message::Warning, Fmt(Tr("The mod \"%s\" has \"files/%s\": the game's program and disc header can't be "
                                 "replaced by mods; ignored."),
                              mod_name, file.name.c_str()));
    return false;
  }

  // A file that is too large would keep the whole overlay from being installed.
  std::error_code error;
  // A file whose size can't be read is refused here as well. Exactly 0xFFFFFFFF bytes still pass.
  if (const std::uintmax_t size = std::filesystem::file_size(file.path, error); error || size > kLargestDiscFile) {
    Say(Message::Problem, Fmt(Tr("Could not read %s; its changes are not used."), file.path.c_str()));
    return false;
  }

  bool created = false;
  Layer& layer = LayerFor(file.name, created);
  if (!layer.owner.empty() && !IsBuiltIn(layer.owner)) {
    Say(Message::Warning, Fmt(Tr("Conflict: the mods \"%s\" and \"%s\" both replace %s. \"%s\" (further down the list) "
                                 "is used."),
                              NameOf(layer.owner).c_str(), mod_name, layer.name.c_str(), mod_name));
  }
  // The entries found here were laid by earlier calls, as `CollectFiles` places a mod's files
  // before its entries. They are counted before the layer is cleared, while their owners are still
  // known.
  const bool drops_entries = std::any_of(layer.entries.begin(), layer.entries.end(),
                                         [](const auto& entry) { return !IsBuiltIn(entry.second.mod); });
  if (drops_entries) {
    Say(Message::Warning, Fmt(Tr("Conflict: \"%s\" replaces all of %s, so the changes inside it from %s are not used."),
                              mod_name, layer.name.c_str(), EntryMods(layer).c_str()));
  }
  if (created && !layer.on_disc) {
    Say(Message::Note, Fmt(Tr("The mod \"%s\" adds %s, which the disc doesn't have."), mod_name, file.name.c_str()));
  }
  // `Base` keeps content by path. Without this, entries placed later would be looked up in the old
  // archive, where the same name may have another number.
  ForgetBase(layer);
  // The numbers of these entries belong to the archive that is being replaced and could mean other
  // entries in the new one.
  layer.entries.clear();
  layer.file = file.path;
  // A set owner is also what makes `Base` read `layer.file` instead of the disc.
  layer.owner = mod.manifest.id;
  return true;
}

// Looks the entry up in the archive as it stands now, which may be one that an earlier mod brought
// whole.
bool Loader::PlaceEntry(const ModFolder& mod, const LayoutFile& file) {
  const char* const mod_name = mod.manifest.name.c_str();
  const std::optional<EntryPath> path = SplitEntryPath(file.name);
  if (!path) {
    Say(Message::Warning, Fmt(Tr("The mod \"%s\" has \"fsys/%s\": files there go in a folder named after the archive, "
                                 "like fsys/common.fsys/<entry>; ignored."),
                              mod_name, file.name.c_str()));
    return false;
  }
  const auto& [archive, entry_name] = *path;
  if (IsFilteredOut(archive)) return false;
  // On failure `file_size` gives the largest number there is, which would look like a file over
  // the limit. The error test keeps such a file from being reported as too large.
  if (std::error_code unknown; std::filesystem::file_size(file.path, unknown) > kLargestEntry && !unknown) {
    Say(Message::Problem,
        Fmt(Tr("The mod \"%s\" has \"fsys/%s\": an entry of an archive may have 32 MB at most; ignored."), mod_name,
            file.name.c_str()));
    return false;
  }

  bool created = false;
  Layer& layer = LayerFor(archive, created);
  // An archive that the disc lacks is still fine if a mod has added it as a whole file.
  const bool exists = layer.on_disc || !layer.owner.empty();
  std::uint32_t number = 0;
  std::string error;
  if (!exists || !FindEntry(layer, entry_name, number, error)) {
    if (exists) {
      Say(Message::Problem, Fmt(Tr("The mod \"%s\": %s; ignored."), mod_name, error.c_str()));
    } else if (current_layer_ != nullptr) {
      // For a built-in layer the archive is just noted, once however many entries it was to get,
      // and no message is given here.
      missing_archives_.insert(archive);
    } else {
      Say(Message::Problem, Fmt(Tr("The mod \"%s\" changes %s inside %s, but the disc has no %s; ignored."), mod_name,
                                entry_name.c_str(), archive.c_str(), archive.c_str()));
    }
    // Otherwise an empty layer for a file that nobody changed would stay in `layers_`. The
    // messages come first because `layer` is gone after this.
    if (created) RemoveLayer(layer);
    return false;
  }

  // The number is the key, so two mods that name the same entry as "#12" and by its name still
  // meet here. A new entry has an empty `mod`, which means that nobody has replaced it yet.
  Layer::Entry& entry = layer.entries[number];
  if (!entry.mod.empty() && !IsBuiltIn(entry.mod)) {
    Say(Message::Warning, Fmt(Tr("Conflict: the mods \"%s\" and \"%s\" both replace %s inside %s. \"%s\" (further down "
                                 "the list) is used."),
                              NameOf(entry.mod).c_str(), mod_name, entry_name.c_str(), layer.name.c_str(), mod_name));
  }
  // Assigns the whole entry, which also resets `in_memory` and the bytes to their defaults.
  entry = {.file = file.path, .mod = mod.manifest.id, .name = entry_name};
  return true;
}

} // namespace engine::mods
