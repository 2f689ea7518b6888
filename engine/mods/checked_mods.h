// Remembers which files of each mod were checked before it went on, and which remarks on them the player has accepted,
// also after the launcher has ended. Files that have taken their place since weren't checked, and don't run.
#pragma once

#include <filesystem>
#include <map>
#include <string>
#include <utility>
#include <vector>

namespace engine::mods {

// The launcher keeps the checked mods in this file for the game.
std::filesystem::path CheckedModsFile(const std::filesystem::path& list_file);

// Gives a fingerprint of a mod's files, which changes whenever any of them is written, replaced, added or removed. Junk
// doesn't count. Files behind links count too, unless there are very many.
std::string ContentOf(const std::filesystem::path& mod);

class CheckedMods {
public:
  // Reads the file, and keeps what is added there from now on. Before that, nothing is kept beyond this run.
  void Read(const std::filesystem::path& file);
  // `known` is a `ContentOf`, or another word that stands for what was accepted.
  bool Has(const std::string& id, const std::string& known) const;
  // Keeps the last few words of each mod. Empty words stand for nothing.
  void Add(const std::string& id, const std::vector<std::string>& known);

private:
  void Remember(const std::string& id, const std::string& known);

  std::filesystem::path file_;
  std::string in_file_;                                      // the file's text when it was last read
  std::map<std::string, std::vector<std::string>> known_;    // by the mods' ids in small letters, the newest last
  std::vector<std::pair<std::string, std::string>> unsaved_; // ids and words that the file hasn't taken yet
};

} // namespace engine::mods
