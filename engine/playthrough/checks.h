// Compares a playthrough record with the mods as they are now and says, in the player's language, what no longer fits.
#pragma once

#include "engine/mods/finder.h"
#include "engine/mods/remap.h"
#include "engine/playthrough/record.h"

#include <span>
#include <string>
#include <vector>

namespace engine::playthrough {

struct Check {
  std::vector<std::string> problems; // about mods that shaped the playthrough's world
  std::vector<std::string> warnings; // about all other mods, and the numbers that mods keep
};
Check Compare(const Setup& setup, const std::vector<mods::ModFolder>& folders);

// A bound table is one whose row numbers the save itself holds.
struct BoundTable {
  const char* name;
  std::vector<std::string> other_names; // mods may call it by these too
  const char* kind;                     // what a mod's "copy" may name, if anything
  const char* row;                      // the word that players have for a row; to be translated
  std::vector<std::string> settings{};  // the game adds rows to one of these tables for them
};
std::span<const BoundTable> BoundTables();

// Names the rows whose numbers the save itself holds and that the current mods no longer give in the same way.
std::vector<std::string> BoundProblems(const Setup& setup, const std::vector<AddedRowRef>& current);

// Makes a plan of the same rows, which carries the save to the current numbers.
struct BoundCheck {
  mods::RemapPlan plan;
};
BoundCheck CheckBound(const Setup& setup, const std::vector<AddedRowRef>& current);

// Gives 16 hexadecimal digits that change with whatever changes the game's lists.
std::string TablesStamp(const Setup& setup);

// Gives the local time as records have it: "2025-03-07 18:05".
std::string Now();

} // namespace engine::playthrough
