// Remembers which files of each mod were checked before it went on, and which remarks on them the player has accepted,
// also after the launcher has ended. What has taken their place since wasn't checked, and doesn't run.
#pragma once

#include <filesystem>
#include <map>
#include <string>
#include <utility>
#include <vector>

namespace engine::mods {

// Where the launcher keeps them for the game.
std::filesystem::path CheckedModsFile(const std::filesystem::path& list_file);

// Of all files of a mod: another one whenever any of them is written, replaced, added or removed, but for what other
// programs leave behind. Those behind links count too, unless there are very many.
std::string ContentOf(const std::filesystem::path& mod);

class CheckedMods {
public:
  // Without a file nothing is kept beyond this run.
  void Read(const std::filesystem::path& file);
  // `known` is a `ContentOf`, or another word that stands for what was accepted.
  bool Has(const std::string& id, const std::string& known) const;
  // The last few of each mod stay. Empty words stand for nothing.
  void Add(const std::string& id, const std::vector<std::string>& known);

private:
  void Remember(const std::string& id, const std::string& known);

  std::filesystem::path file_;
  std::string in_file_;                                      // when it was last read
  std::map<std::string, std::vector<std::string>> known_;    // by the mods' ids in small letters, the newest last
  std::vector<std::pair<std::string, std::string>> unsaved_; // of these, the ones that the file hasn't taken
};

} // namespace engine::mods
