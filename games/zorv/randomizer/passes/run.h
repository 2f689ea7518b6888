// What the passes of one run share, and the passes. Which numbers a pass draws, and in which order, is part of every
// code that players keep.
#pragma once

#include "engine/randomizer/rng.h"
#include "games/zorv/randomizer/tables.h"

namespace zorv::randomizer {

using engine::randomizer::Rng;

inline constexpr std::array kSpotTables = {"esabavorlingdata_E1", "esabavorlingdata_E2", "esabavorlingdata_E3"};
inline constexpr char kItemTable[] = "item_data_prime";
inline constexpr char kBoxTable[] = "floor_tresure_list";
inline constexpr char kGoodsTable[] = "shopGoods";
inline constexpr char kMoveTable[] = "waza_data";
inline constexpr char kMachineTable[] = "item_waza_machine_no";
inline constexpr char kTutorTable[] = "wazaoshie_data";

inline constexpr std::uint32_t kHighestLevel = 100;
inline constexpr std::uint32_t kNatures = 25;

// Choices of the switch "legendaries", and of the two for moves.
inline constexpr std::uint32_t kNoLegendaries = 0, kLegendariesInPlace = 1, kAnyLegendaries = 2;
inline constexpr std::uint32_t kNoOneHitKo = 2;

struct StoryTeams {
  std::set<std::uint32_t> shadowBases; // the team rows behind Shadows
  Numbers shadowRows;                  // the Shadows that trainers have, as they first appear
  std::vector<Numbers> byTrainer;      // the other team rows
};
StoryTeams ReadStoryTeams(const Tables& tables);

struct TeamEntry {
  std::uint32_t row = 0;
  std::uint32_t trainer = 0; // the first who has it
};
// Lists the team rows with a creature that is no Shadow, each only once.
std::vector<TeamEntry> NormalEntries(const Tables& tables, const StoryTeams& teams);

struct Run {
  const Tables& tables;
  const Species& species;
  const StoryTeams& teams;
  const engine::randomizer::Settings& settings;
  Result& result;

  std::uint32_t Switch(std::string_view key) const { return settings.Get(GetSchema(), key); }
  Rng Stream(std::string_view name) const { return Rng::Stream(settings.seed, name); }
  Numbers Pool() const { return PoolFor(species, Switch("legendaries") == kAnyLegendaries); }
  std::uint32_t Current(std::string_view table, std::uint32_t row, std::string_view field) const {
    return tables.Current(result, table, row, field);
  }
  // Returns "OLD -> NEW".
  std::string Change(std::string_view list, std::uint32_t old, std::uint32_t now) const {
    return tables.Name(list, old) + " -> " + tables.Name(list, now);
  }
  void Tell(std::string line) const { result.spoiler.push_back(std::move(line)); }
};

// species.cpp

// A replacement for `old`; one marked in `exclude` only when no other is left.
std::uint32_t Pick(Rng& rng, const Numbers& pool, const Species& species, std::uint32_t old, bool similar,
                   const std::vector<bool>* exclude);
void WildSpecies(const Run& run);
void TrainerSpecies(const Run& run);
void ShadowSpecies(const Run& run);

// teams.cpp

void TrainerLevels(const Run& run);
bool TrainerItems(const Run& run, std::string& error);
void TrainerNatures(const Run& run);
void WildLevels(const Run& run);

// traits.cpp

// These abilities belong to one species, and only work for it.
constexpr bool IsBannedAbility(std::uint32_t ability) { return ability == 25 || ability == 59; }
void Abilities(const Run& run);
void TmCompat(const Run& run);

// items.cpp

// The row that an item's number leads to; 0 for none.
std::uint32_t ItemEntry(const Tables& tables, std::uint32_t item);
bool IsKeyItem(const Tables& tables, std::uint32_t item);
// Lists the items that some creature of the game's teams holds and has a use for, in ascending order.
Numbers HeldItemPool(const Tables& tables);

struct Shops {
  std::vector<Numbers> lists; // the rows of goods that may change
  Numbers starts;             // the first row of each list
  Numbers pool;
};
Shops ReadShops(const Tables& tables, std::uint32_t mode);

void GroundItems(const Run& run, bool has_starter_base);
void ShopStock(const Run& run);

// moves.cpp

struct TmMoves {
  Numbers machines;                                   // those that get a new move
  std::map<std::uint32_t, std::uint32_t> machineItem; // item rows by machine
  Numbers movePool;
  std::set<std::uint32_t> keptMoves;
  std::map<std::uint32_t, std::uint32_t> machineDoc; // the description of the machine that taught a move, by move
};
TmMoves ReadTmMoves(const Tables& tables, bool no_one_hit_ko);
bool TmMoveUsable(const Tables& tables, std::uint32_t move);
bool OneHitKo(const Tables& tables, std::uint32_t move);
std::uint32_t TmDescription(const Tables& tables, const TmMoves& moves, std::uint32_t move);
std::set<std::uint32_t> MachineMoves(const Tables& tables, const Result& result);
std::string MachineName(std::uint32_t machine); // "TM01"

void TmMovesRandom(const Run& run);
void TutorMoves(const Run& run);

// tm_texts.cpp

// A description in three lines at most; empty for one that has other control codes than line breaks.
std::string FitLines(std::string description);
void TmTexts(const Run& run, const TmMoves& moves);

// starter.cpp

bool Starter(const Run& run, const StarterBase& base, std::string& error);

// verify.cpp

// Whether the finished result keeps every promise of the switches.
bool Verify(const Run& run, std::string& error);

} // namespace zorv::randomizer
