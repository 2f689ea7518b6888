// What the game program and the randomizer hand each other.
#pragma once

#include "engine/randomizer/mod_output.h"
#include "games/zorv/randomizer/styles.h"

#include <array>
#include <set>

namespace zorv::randomizer {

using Moves = std::array<std::uint32_t, 4>;

// The starter that the game would give.
struct StarterBase {
  std::uint32_t starters = 1;
  std::uint32_t species = kStarterSpecies;
  std::uint32_t secondSpecies = 0;
  std::uint32_t level = 10;
  std::uint32_t secondLevel = 0;
  Moves moves = {33, 39, 44, 28};
  Moves secondMoves{};

  bool HasSecond() const { return starters >= 2 && secondSpecies != 0; }
};

enum class StarterChoice : std::uint32_t { kRandom, kOneOfThree, kFamily };

// The starter that the game is to give instead. No table holds it.
struct StarterPlan {
  bool planned = false;
  StarterChoice choice = StarterChoice::kRandom;
  std::array<std::uint32_t, 3> species{}; // the first `count` are on offer
  std::uint32_t count = 0;
  std::uint32_t level = 10;
  bool naturalMoves = true; // false: the moves are those of `base`
  std::array<Moves, 3> moves{};
  StarterBase base;
  bool hasSecond = false;
  std::uint32_t secondSpecies = 0;
  std::uint32_t secondLevel = 0;
  Moves secondMoves{};
};

struct Result : engine::randomizer::ModOutput {
  StarterPlan starter;
  std::map<std::uint32_t, std::string> texts; // new descriptions of machines, by message number
  std::set<std::uint32_t> textItems;          // the item rows that show one of them
  std::string code;

  // The data file with the new texts. It takes the place of `ToJson`'s: together they show wrong descriptions.
  std::string GameJson(std::string_view note) const;
};

} // namespace zorv::randomizer
