// Tells for each entry of a mod list whether the mod is used, why not, and what it clashes with. Reads the mods'
// folders, so build a review when something changed, not for every frame.
#pragma once

#include "engine/mods/finder.h"
#include "engine/mods/mod_list.h"

#include <string>
#include <string_view>
#include <vector>

namespace engine::mods {

struct ReviewRow {
  std::string id;
  bool on = false;
  const ModFolder* folder = nullptr; // null when the mod isn't installed
  std::vector<std::string> problems; // a mod that is on is used when it has none
  bool for_other_game = false;       // the mod's only problem is that it is made for another game
  std::vector<std::string> warnings;
  std::vector<std::string> hints;
};

// Gives one row for each entry. The rows point into `folders`.
std::vector<ReviewRow> ReviewList(const ModList::Profile& profile, const std::vector<ModFolder>& folders,
                                  std::string_view target);

// What a mod brings for a game, as paths below the folder of their kind.
struct ModChanges {
  std::vector<std::string> files;
  std::vector<std::string> archive_entries;
  std::vector<std::string> table_files;
};

ModChanges ChangesOf(const ModFolder& mod, std::string_view target);

// Counts the changes in English: "1 game file, 2 archive entries".
std::string DescribeChanges(const ModChanges& changes);

// Swaps an entry with the one below (`step` 1) or above it (-1). False when there is none.
bool MoveMod(ModList::Profile& profile, std::size_t index, int step);

} // namespace engine::mods
