// Finds the mods in the mods folder.
#pragma once

#include "engine/mods/manifest.h"
#include "engine/mods/message.h"

#include <filesystem>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

namespace engine::mods {

struct ModFolder {
  Manifest manifest;
  std::filesystem::path folder;
  std::string folder_name;
  bool texture_pack = false;
  bool loose_pictures = false; // a texture pack without a folder of its own
};

// A mod or a packed file in the mods folder that isn't used.
struct BrokenFolder {
  std::string folder_name;
  std::string reason;
};

// Lists the mods by folder name, each id once, then the texture packs.
std::vector<ModFolder> FindMods(const std::filesystem::path& mods_folder, std::vector<Message>& messages);
std::vector<ModFolder> FindMods(const std::filesystem::path& mods_folder, std::vector<Message>& messages,
                                std::vector<BrokenFolder>& broken);

// Gives the name of a mod.json that an editor, or a system that hides endings, has named otherwise. Else empty.
std::string MisnamedManifest(const std::filesystem::path& folder);

// Finds the mod of that id, in whatever case; null when there is none.
const ModFolder* FindById(const std::vector<ModFolder>& folders, std::string_view id);

// Answers many such questions fast. The mods must stay where they are.
class ModsById {
public:
  ModsById() = default;
  explicit ModsById(const std::vector<ModFolder>& folders);

  const ModFolder* Find(std::string_view id) const;
  // Gives the name of the mod of that id, or the id itself when there is no such mod.
  const std::string& NameOf(const std::string& id) const;

private:
  std::unordered_map<std::string, const ModFolder*> mods_; // by their ids in small letters
};

} // namespace engine::mods
