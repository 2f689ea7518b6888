// Whether the packs that converters have made fit each other: the Gen 5-7 pack is built on top of a Gen 4 pack, which
// the player may have made anew or removed since.
#pragma once

#include "base/bytes.h"

#include <filesystem>
#include <string>

namespace zorv::packmatch {

struct Gen4Pack {
  bool present = false;
  std::filesystem::path pack_folder;
  std::int32_t sound_rows = 0; // how many it adds to the game's
  std::int32_t waves = 0;
  std::string toc_hash; // the hash of its list of archives; empty when that can't be read
};

struct Gen57Pack {
  bool present = false;
  bool own_cries = false; // false: they are in the Gen 4 pack's archive
  std::uint32_t cry_rows_reserved = 0;
  std::string gen4_toc; // `toc_hash` of the Gen 4 pack that it was made with
  std::uint32_t first_sound_row = 0;
};

enum class Match : std::int32_t {
  kFits,            // or there is nothing to compare
  kFitsOther,       // the handheld dump's Gen 4 pack, which isn't the one that the game would use otherwise
  kGen4Gone,        // the Gen 4 pack that it was made with isn't there any more
  kGen4Changed,     // the archives of the Gen 4 pack are others by now
  kTooManySoundRows // the Gen 4 pack has outgrown the room that was left for it
};

std::string Fnv64Hex(base::ByteView bytes); // 16 digits
Gen4Pack ReadGen4(const std::filesystem::path& pack_folder);
Gen57Pack ReadGen57(const std::filesystem::path& pack_folder);

// Finds the Gen 4 pack that the game uses. Set `match` for a game with Gen 5-7 Vorling: the Gen 4 pack that theirs was
// made with then comes first, since it goes on from that one's archives.
std::filesystem::path Gen4Folder(const std::filesystem::path& extra_assets, bool match);

Match CheckGen57(const std::filesystem::path& extra_assets);

} // namespace zorv::packmatch
