#include "engine/mods/finder.h"

#include "base/folders.h"
#include "base/text.h"
#include "engine/i18n/i18n.h"
#include "engine/mods/texture_packs.h"

#include <algorithm>
#include <array>

namespace engine::mods {
namespace {

using base::Fmt;
using i18n::Tr;

constexpr std::size_t kLongestFault = 1000; // it may quote the file

bool IsPackedFile(const std::filesystem::path& file) {
  constexpr std::array<std::string_view, 3> kPacked = {".zip", ".rar", ".7z"};
  const std::string extension = base::AsciiLower(file.extension().string());
  return std::find(kPacked.begin(), kPacked.end(), extension) != kPacked.end();
}

class Finder {
public:
  Finder(std::vector<Message>& messages, std::vector<BrokenFolder>& broken) : messages_(messages), broken_(broken) {}

  void AddFolder(const std::filesystem::path& folder) {
    const std::string name = folder.filename().string();
    std::error_code error;
    if (!std::filesystem::is_regular_file(folder / kManifestFile, error)) {
      return Say(
          Message::Warning,
          Fmt(Tr("The folder \"%s\" in the mods folder has no %s, so it isn't a mod; ignored. (If the mod is one "
                 "folder further in, move that folder up.)"),
              name.c_str(), kManifestFile));
    }

    Manifest manifest;
    std::string fault;
    if (!ReadManifest(folder, manifest, fault)) {
      Say(Message::Problem,
          Fmt(Tr("The mod in \"%s\" can't be used: its %s %s."), name.c_str(), kManifestFile, fault.c_str()));
      broken_.push_back({name, std::string(kManifestFile) + " " + base::Printable(fault, kLongestFault)});
      return;
    }
    if (const auto [other, is_new] = folder_names_.try_emplace(base::AsciiLower(manifest.id), name); !is_new) {
      const char* const other_name = other->second.c_str();
      Say(Message::Problem, Fmt(Tr("The folders \"%s\" and \"%s\" both hold a mod with the id \"%s\"; only \"%s\" is "
                                   "used. Remove one of them."),
                                other_name, name.c_str(), manifest.id.c_str(), other_name));
      broken_.push_back({name, Fmt(Tr("the same id \"%s\" as the mod in \"%s\", which is used instead"),
                                   manifest.id.c_str(), other_name)});
      return;
    }
    found_.push_back({.manifest = std::move(manifest), .folder = folder, .folder_name = name});
  }

  void AddFile(const std::filesystem::path& file) {
    if (!IsPackedFile(file)) return;
    const std::string name = file.filename().string();
    Say(Message::Warning, Fmt(Tr("\"%s\" in the mods folder is a packed file: unpack it into its own folder there (the "
                                 "folder with mod.json in it)."),
                              name.c_str()));
    broken_.push_back({name, Tr("a packed file: unpack it into its own folder in the mods folder")});
  }

  void AddTexturePacks() { std::ranges::move(FindTexturePacks(), std::back_inserter(found_)); }

  std::vector<ModFolder> Take() { return std::move(found_); }

private:
  void Say(Message::Level level, std::string_view text) { messages_.push_back(MakeMessage(level, text)); }

  std::vector<Message>& messages_;
  std::vector<BrokenFolder>& broken_;
  std::vector<ModFolder> found_;
  std::unordered_map<std::string, std::string> folder_names_; // by the ids in small letters
};

} // namespace

std::vector<ModFolder> FindMods(const std::filesystem::path& mods_folder, std::vector<Message>& messages,
                                std::vector<BrokenFolder>& broken) {
  Finder finder(messages, broken);
  for (const auto& entry : base::ListFolder(mods_folder)) {
    std::error_code error;
    if (entry.is_directory(error)) {
      finder.AddFolder(entry.path());
    } else {
      finder.AddFile(entry.path());
    }
  }
  finder.AddTexturePacks();
  return finder.Take();
}

std::vector<ModFolder> FindMods(const std::filesystem::path& mods_folder, std::vector<Message>& messages) {
  std::vector<BrokenFolder> broken;
  return FindMods(mods_folder, messages, broken);
}

const ModFolder* FindById(const std::vector<ModFolder>& folders, std::string_view id) {
  const auto found = std::find_if(folders.begin(), folders.end(),
                                  [&](const ModFolder& mod) { return base::SameIgnoringCase(mod.manifest.id, id); });
  return found == folders.end() ? nullptr : &*found;
}

ModsById::ModsById(const std::vector<ModFolder>& folders) {
  for (const ModFolder& mod : folders) mods_.emplace(base::AsciiLower(mod.manifest.id), &mod);
}

const ModFolder* ModsById::Find(std::string_view id) const {
  const auto found = mods_.find(base::AsciiLower(id));
  return found == mods_.end() ? nullptr : found->second;
}

const std::string& ModsById::NameOf(const std::string& id) const {
  const ModFolder* const mod = Find(id);
  return mod == nullptr ? id : mod->manifest.name;
}

} // namespace engine::mods
