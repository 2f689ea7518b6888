// The numbers of the made-up game: creatures, moves, items, shops and teams that fit together as a real game's do.
#pragma once

#include "games/zorv/data/disc_tables.h"
#include "testkit/common_module.h"

#include <vector>

namespace testkit {

// Species 1 to 251 are creatures, in families of three, with their row as their national number. The last is one that
// no randomizer may use, and 240 to 249 are legendary.
inline constexpr std::uint32_t kSpeciesRows = 415, kCreatures = 251;

// An item's number is its row. Two more numbers lead to rows 10 and 2.
inline constexpr std::uint32_t kItemRows = 150;
inline constexpr std::uint32_t kFirstHeldItem = 20, kHeldItems = 10;
inline constexpr std::uint32_t kFirstMachineItem = 90;

// Machine n, counted from 0, teaches move n + 2; the last eight teach hidden moves.
inline constexpr std::uint32_t kMachines = 58;
inline constexpr std::uint32_t kNamelessMove = 100; // "???"
inline constexpr std::uint32_t kNatures = 25;

// Trainer n has the team rows 3n - 2 to 3n, and every third trainer a Shadow too. As many Shadow rows are spare.
inline constexpr std::uint32_t kTrainers = 60, kShadows = 20;
inline constexpr std::uint32_t kFirstShadowBattleRow = 3 * kTrainers + 1; // the row of Shadow 1

// Fills the tables, whose rows must be there already. Their names stay.
void SetGameRules(CommonModule& module);
// The messages that describe moves and machines, by number.
std::map<std::uint32_t, std::string> Descriptions();

// The rows of a table outside the common module.
base::Bytes RowsOf(const zorv::data::DiscTable& table);
std::vector<std::string> TrainerNames(); // the names from row 0 on

} // namespace testkit
