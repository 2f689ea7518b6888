// Makes up a handheld game with all that the packs are built from, and the converter's lists that go with it.
#pragma once

#include "base/bytes.h"
#include "testkit/disc.h"
#include "testkit/handheld/containers.h"

#include <array>
#include <filesystem>
#include <map>
#include <string>
#include <string_view>
#include <vector>

namespace testkit {

enum class WholeGameModels {
  kNone,
  kFew,      // groups 10 (species 1), 20 (25), 30 (387), 31 (390), 100 and 101 (the two forms of 6), 494 and 495
  kAllSmall, // those, and the groups of 496 to 807, with some 500 triangles each
  kAllLarge  // the same groups with 6,144 triangles each
};

// 808 species ("Mon0001"), 729 moves ("Move0001"), 234 abilities ("Ability001") and 960 items ("Item0001", with stones
// and orbs) in eight languages; cries for 387 to 406 and 494 to 513; box icons for 494, 495 and 700. Records 808 to 813
// are forms: a mega form of 3, two of 6, a primal form of 382, a regional one of 19 and an "alt" one of 479.
//
// Each list is an archive's members: change them before `Files` to make a game that differs.
struct WholeGame {
  explicit WholeGame(WholeGameModels with = WholeGameModels::kNone);

  HandheldFiles Files() const;
  DiscImage Dump() const;
  // Writes "NUVO.3ds" and the folder "lists" into a folder that exists. Throws when that fails.
  void Write(const std::filesystem::path& folder) const;

  using Members = std::vector<base::Bytes>;
  WholeGameModels models;
  std::string_view product_code = "CTR-P-H5TA";
  Members personal, levelup, evolutions;
  Members moves; // the records of the move pack
  Members cries; // the cries by wave number
  Members icons;
  std::array<Members, 8> texts; // the texts by language; English is 2
};

// The converter's lists by file name.
std::map<std::string, std::string> WholeGameLists();

// Makes a wave archive with 840 + `wave` samples at 22,050 Hz. Odd waves have two channels.
base::Bytes MakeHandheldCry(int wave);

} // namespace testkit
