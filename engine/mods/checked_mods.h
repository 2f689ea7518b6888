// Remembers which files of each mod were checked before it went on, also after the launcher has ended. What has taken
// their place since wasn't, and doesn't run.
#pragma once

#include <filesystem>
#include <map>
#include <string>

namespace engine::mods {

// Where the launcher keeps them for the game.
std::filesystem::path CheckedModsFile(const std::filesystem::path& list_file);

// Of all files of a mod, also behind links: another one whenever any of them is written, replaced, added or removed.
std::string ContentOf(const std::filesystem::path& mod);

class CheckedMods {
public:
  // Without a file nothing is kept beyond this run.
  void Read(const std::filesystem::path& file);
  bool Has(const std::string& id, const std::string& content) const;
  void Add(const std::string& id, const std::string& content); // in place of what the mod had before

private:
  std::filesystem::path file_;
  using Contents = std::map<std::string, std::string>; // by the mods' ids in small letters

  Contents contents_;
  Contents unsaved_; // of these, the ones that the file hasn't taken
};

} // namespace engine::mods
