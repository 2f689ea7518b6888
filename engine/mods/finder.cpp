/*
 * Goes through the mods folder once and sorts what is there into usable mods, broken ones and
 * notices for the user. Finder takes one entry at a time and remembers the ids seen so far;
 * texture packs are added after the folders. The FindMods overloads share this search and differ
 * in what they hand back. FindById and ModsById then look up mods without regard to letter case,
 * and both give pointers into the caller's vector, which must stay alive and unchanged meanwhile.
 */
#include "engine/mods/finder.h"

#include "base/folders.h"
#include "base/text.h"
#include "engine/mods/notice.h"
#include "engine/mods/texture_packs.h"

#include <algorithm>
#include <array>

namespace engine::mods {
namespace {

using i18n::Text;
using i18n::Tr;

// Goes by the extension alone, whatever its letter case, so "Mod.ZIP" counts too; the content
// isn't looked at.
bool IsPackedFile(const std::filesystem::path& file) {
  constexpr std::array<std::string_view, 3> kPacked = {".zip", ".rar", ".7z"};
  const std::string extension = base::AsciiLower(file.extension().string());
  return std::find(kPacked.begin(), kPacked.end(), extension) != kPacked.end();
}

class Finder {
public:
  Finder(std::vector<Notice>& notices, std::vector<BrokenFolder>& broken) : notices_(notices), broken_(broken) {}

  // Checks for a manifest, then reads it, then compares its id, and stops with one notice at the
  // first failure. A folder without a manifest only gets a warning, while the two later failures
  // also put it in `broken_`.
  void AddFolder(const std::filesystem::path& folder) {
    const std::string name = folder.filename().string();
    std::error_code error;
    if (!std::filesystem::is_regular_file(folder / kManifestFile, error)) {
      // Where the file system ignores letter case, "Mod.json" has already passed the check above;
      // elsewhere it ends up here.
      if (const std::string misnamed = MisnamedManifest(folder); !misnamed.empty()) {
        return Say(Message::Warning,
                   Text("The folder \"%s\" in the mods folder isn't used yet: rename the file \"%s\" in it to %s.",
                        name, misnamed, kManifestFile));
      }
      return Say(Message::Warning,
                 Text("The folder \"%s\" in the mods folder has no %s, so it isn't a mod; ignored. (If the mod is one "
                      "folder further in, move that folder up.)",
                      name, kManifestFile));
    }

    Manifest manifest;
    Text fault;
    if (!ReadManifest(folder, manifest, fault)) {
      broken_.push_back({name, std::string(kManifestFile) + " " + fault.Words()});
      return Say(Message::Problem, Text("The mod in \"%s\" can't be used: its %s %s.", name, kManifestFile, fault));
    }
    // The first folder with an id keeps it, so the order of ListFolder decides which one is used.
    // Ids are compared in small letters: "MyMod" and "mymod" are the same. A mod whose manifest
    // can't be read never gets here and so doesn't take up its id.
    if (const auto [other, is_new] = folder_names_.try_emplace(base::AsciiLower(manifest.id), name); !is_new) {
      const char* const other_name = other->second.c_str();
      broken_.push_back(
          {name,
           Text("the same id \"%s\" as the mod in \"%s\", which is used instead", manifest.id, other_name).Words()});
      return Say(Message::Problem,
                 Text("The folders \"%s\" and \"%s\" both hold a mod with the id \"%s\"; only \"%s\" is "
                      "used. Remove one of them.",
                      other_name, name, manifest.id, other_name));
    }
    found_.push_back({.manifest = std::move(manifest), .folder = folder, .folder_name = name});
  }

  void AddFile(const std::filesystem::path& file) {
    const std::string name = file.filename().string();
    if (name == kManifestFile) {
      return Say(Message::Warning, Text("A mod was unpacked without a folder of its own: make a new folder in the mods "
                                        "folder, and move %s and the mod's other files into it.",
                                        name));
    }
    // Other loose files, such as a read-me, are passed over without a word.
    if (!IsPackedFile(file)) return;
    broken_.push_back({name, Tr("a packed file: unpack it into its own folder in the mods folder")});
    Say(Message::Warning, Text("\"%s\" in the mods folder is a packed file: unpack it into its own folder there (the "
                               "folder with mod.json in it).",
                               name));
  }

  void AddTexturePacks() { std::ranges::move(FindTexturePacks(), std::back_inserter(found_)); }

  std::vector<ModFolder> Take() { return std::move(found_); }

private:
  // Keeps the Text itself, so that a caller who takes notices can put it into words later.
  void Say(Message::Level level, Text text) { notices_.push_back({level, std::move(text)}); }

  std::vector<Notice>& notices_;
  std::vector<BrokenFolder>& broken_;
  std::vector<ModFolder> found_;
  std::unordered_map<std::string, std::string> folder_names_; // by the ids in small letters
};

std::vector<ModFolder> Find(const std::filesystem::path& mods_folder, std::vector<Notice>& notices,
                            std::vector<BrokenFolder>& broken) {
  Finder finder(notices, broken);
  for (const auto& entry : base::ListFolder(mods_folder)) {
    std::error_code error;
    // With an error code, an entry that can't be examined doesn't throw but counts as no folder
    // and goes to AddFile.
    if (entry.is_directory(error)) {
      finder.AddFolder(entry.path());
    } else {
      finder.AddFile(entry.path());
    }
  }
  finder.AddTexturePacks();
  return finder.Take();
}

} // namespace

std::string MisnamedManifest(const std::filesystem::path& folder) {
  for (const auto& entry : base::ListFolder(folder)) {
    const std::string name = entry.path().filename().string();
    const std::string lower = base::AsciiLower(name);
    // The comparison ignores letter case, but the name is returned as it is spelled on the disk,
    // so the notice can quote it. The second name arises when an editor adds .txt, which Windows
    // may hide from the user.
    if ((lower == kManifestFile || lower == "mod.json.txt") && base::IsFile(entry)) return name;
  }
  return "";
}

std::vector<ModFolder> FindMods(const std::filesystem::path& mods_folder, std::vector<Notice>& notices) {
  std::vector<BrokenFolder> broken;
  return Find(mods_folder, notices, broken);
}

std::vector<ModFolder> FindMods(const std::filesystem::path& mods_folder, std::vector<Message>& messages) {
  std::vector<BrokenFolder> broken;
  return FindMods(mods_folder, messages, broken);
}

std::vector<ModFolder> FindMods(const std::filesystem::path& mods_folder, std::vector<Message>& messages,
                                std::vector<BrokenFolder>& broken) {
  std::vector<Notice> notices;
  std::vector<ModFolder> found = Find(mods_folder, notices, broken);
  // Here the notices are put into words, in the order in which they came up.
  for (const Notice& notice : notices) messages.push_back(MakeMessage(notice.level, notice.text.Words()));
  return found;
}

const ModFolder* FindById(const std::vector<ModFolder>& folders, std::string_view id) {
  const auto found = std::find_if(folders.begin(), folders.end(),
                                  [&](const ModFolder& mod) { return base::SameIgnoringCase(mod.manifest.id, id); });
  return found == folders.end() ? nullptr : &*found;
}

ModsById::ModsById(const std::vector<ModFolder>& folders) {
  // emplace keeps the first mod of an id, which agrees with FindById giving the first match.
  for (const ModFolder& mod : folders) mods_.emplace(base::AsciiLower(mod.manifest.id), &mod);
}

const ModFolder* ModsById::Find(std::string_view id) const {
  const auto found = mods_.find(base::AsciiLower(id));
  return found == mods_.end() ? nullptr : found->second;
}

// For an unknown id the argument itself is returned by reference, so it has to live as long as the
// result is used; a temporary string would be gone too early.
const std::string& ModsById::NameOf(const std::string& id) const {
  const ModFolder* const mod = Find(id);
  return mod == nullptr ? id : mod->manifest.name;
}

} // namespace engine::mods
