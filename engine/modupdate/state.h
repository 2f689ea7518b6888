// Keeps the player's answers about mod updates, and the authors' keys that the updater has come to know.
#pragma once

#include <filesystem>
#include <functional>
#include <map>
#include <string>

namespace engine::modupdate {

struct Folders {
  std::filesystem::path mods;
  std::filesystem::path state;
  std::string temp_name = "tmp"; // each launcher that is open has another
  // Takes a version that makes room: players may have put files of their own into it. When it refuses, the version
  // stays.
  std::function<bool(const std::filesystem::path& version)> to_trash{};

  std::filesystem::path Ini() const { return state / "modupdates.ini"; }
  std::filesystem::path Keys() const { return state / "mod_keys.json"; }
  std::filesystem::path Previous() const { return state / "previous"; }         // versions to go back to
  std::filesystem::path Temp() const { return state / temp_name; }              // downloads on their way
  std::filesystem::path BesideMods() const { return mods / ".mod_on_its_way"; } // a copy that is to take a mod's place
};

struct Choices {
  bool asked = false;                      // the player has answered whether to look for updates
  bool always = false;                     // look at every start
  std::map<std::string, std::string> skip; // by mod id, the version not to offer again
};

// Gives the default when the file is missing or unusable.
Choices LoadChoices(const Folders& folders);
bool SaveChoices(const Folders& folders, const Choices& choices);

// Remembers the key that signed the first update of each mod. Later ones must be signed by it, or by one that it hands
// over to.
struct KeyStore {
  std::map<std::string, std::string> keys; // by mod id in small letters
  // A file with keys that can't be read. While there is one, a mod without a key here may well have had one.
  std::filesystem::path unusable_file;

  std::string Pinned(const std::string& mod_id) const; // gives no key when none is known
};

KeyStore LoadKeys(const Folders& folders);
// A file that can't be used is kept beside the new one, and counts as `unusable_file` until the player removes it.
bool SaveKeys(const Folders& folders, const KeyStore& store);

} // namespace engine::modupdate
