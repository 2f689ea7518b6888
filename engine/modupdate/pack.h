// Makes a zip of a mod that its author can share, and the update file that goes with it.
#pragma once

#include "engine/modcheck/check.h"

#include <cstdint>
#include <filesystem>
#include <set>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace engine::modcheck {

// Says why a file may not be shared.
struct Refusal {
  std::string path;
  std::string code;
  std::string reason;
};

// Judges a file by its path inside the mod and by its first bytes: the game's own data, and what belongs to one player.
std::vector<Refusal> GameDataReasons(const std::string& name, base::ByteView start);

// `MakeZip` makes the same bytes of the same entries.
struct PackedFile {
  std::string name;
  base::Bytes content;
};
// An entry that would shrink by more than `most_ratio` is stored as it is.
inline constexpr std::uint64_t kAnyRatio = ~std::uint64_t{0};
base::Bytes MakeZip(const std::vector<PackedFile>& entries, std::uint64_t most_ratio = kAnyRatio);

struct PackOptions {
  Options check;
  std::filesystem::path out_folder;             // empty: where the mod's folder lies
  const engine::mods::DiscView* disc = nullptr; // finds unchanged copies of its files
  std::set<std::string> known_sha256;           // checksums of files of the game
  bool allow_same_size_textures = false;
  std::string url_base;           // where the zip will be uploaded to
  std::string notes;              // when empty, those of the mod's change log are taken
  bool strict = false;            // warnings stop it too
  std::filesystem::path key_file; // empty: the update file isn't signed
};

struct PackResult {
  bool ok = false;
  Report report;
  std::vector<Refusal> refused;
  std::vector<std::string> files;
  std::vector<std::string> left_out; // what editors and systems leave behind
  std::filesystem::path zip;
  std::filesystem::path update_file; // empty: none
  std::string sha256;                // the zip's, and so is `size`
  std::uint64_t size = 0;
  std::vector<std::string> notes; // for the author
  std::string reason;             // why nothing was packed

  // Writes the result for people, in English.
  std::string Format() const;
};

PackResult PackMod(const PackOptions& options);

} // namespace engine::modcheck
