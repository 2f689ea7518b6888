// Reads a mod's `mod.json`: what the mod is called, which games it is made for and how it gets on with other mods.
#pragma once

#include <cstdint>
#include <filesystem>
#include <map>
#include <string>
#include <string_view>
#include <vector>

namespace engine::mods {

// When a mod's changes take effect.
enum class Applies : std::int32_t { AnyTime, Restart, NewPlaythrough };

// These two give the word in `mod.json`, and the English name that players see.
const char* AppliesId(Applies applies);
const char* AppliesName(Applies applies);
bool ParseApplies(std::string_view word, Applies& out);

// Gives -1 when `a` is older than `b`, 1 when it is newer. Dotted parts compare as numbers where both are numbers,
// otherwise as text; 1.2 and 1.2.0 are the same version.
int CompareVersions(std::string_view a, std::string_view b);

struct VersionNeed {
  std::string op; // "", ">", "<", ">=", "<=", "=" or "=="; an empty one takes every version
  std::string version;

  bool SatisfiedBy(std::string_view have) const;
};

struct Manifest {
  std::string id;
  std::string name;
  std::string version;
  std::string author;
  std::string description;
  std::vector<std::string> game; // game codes, see games.h
  std::vector<std::string> requires_;
  std::vector<std::string> conflicts;
  std::vector<VersionNeed> needs; // one for each of `requires_`, in its order
  std::vector<std::string> after;
  std::vector<std::string> before;
  std::vector<std::string> works_with;
  std::vector<std::string> recommends;
  std::vector<std::string> only_with;
  std::string updates;
  std::map<std::string, std::string> links; // where to get the mods, by their ids
  std::string author_key;
  std::string label_namespace;
  std::int32_t priority = 0; // mods with a lower one stand further up in the list
  Applies applies = Applies::NewPlaythrough;
  bool applies_given = false;
  bool scripts = false;
  std::int32_t script_api = 1;
};

// False for a text that is no usable `mod.json`. `error` then completes the sentence "its mod.json ..." in the player's
// language, and `out` is filled in part.
bool ParseManifest(std::string_view text, Manifest& out, std::string& error);

// Reads the `mod.json` in a mod's folder in the same way.
bool ReadManifest(const std::filesystem::path& folder, Manifest& out, std::string& error);

inline constexpr char kManifestFile[] = "mod.json";
inline constexpr std::uint64_t kLargestManifest = 1 << 20;

// The ids of texture packs begin like this. Packs are on from the start, so no mod may pass for one.
inline constexpr char kTexturePackId[] = "texpack-";

// An id has 1 to 64 letters, digits, "-", "_" and ".". Updates keep a folder under the id, so "." and ".." are none.
bool ValidModId(std::string_view id);

// Takes ids that differ only in case for the same.
bool ContainsId(const std::vector<std::string>& ids, std::string_view id);

} // namespace engine::mods
