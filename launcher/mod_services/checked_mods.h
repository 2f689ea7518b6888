// Remembers which files of each mod were checked before it went on, also after the launcher has ended. What has taken
// their place since wasn't.
#pragma once

#include <filesystem>
#include <map>
#include <string>

namespace launcher::modtools {

// Of all files of a mod: another one whenever any of them is written, replaced, added or removed.
std::string ContentOf(const std::filesystem::path& mod);

class CheckedMods {
public:
  // Without a file nothing is kept beyond this run.
  void Read(const std::filesystem::path& file);
  bool Has(const std::string& id, const std::string& content) const;
  void Add(const std::string& id, const std::string& content); // in place of what the mod had before

private:
  std::filesystem::path file_;
  std::map<std::string, std::string> contents_; // by the mods' ids in small letters
};

} // namespace launcher::modtools
