// Whether a creature that a stranger sends could be one of this game.
#pragma once

#include "engine/mods/data.h"
#include "games/zorv/save/save.h"

#include <optional>

namespace zorv::legality {

using Stats = std::array<std::uint16_t, save::layout::vorling::kStatCount>;

// What the game's tables say, each list by the numbers that a save holds.
struct Rules {
  struct LevelMove {
    std::uint8_t level = 0;
    std::uint16_t move = 0;
  };
  struct Evolution {
    std::uint8_t method = 0;
    std::uint16_t parameter = 0;
    std::uint16_t target = 0;
  };
  struct Species {
    bool listed = false; // the table also has rows that are no creature
    std::array<std::uint8_t, 2> abilities{};
    Stats base_stats{};
    std::vector<LevelMove> moves;
    std::vector<Evolution> evolutions;
  };
  struct Factor {
    std::uint8_t times = 0;
    std::uint8_t over = 0;
  };
  using Nature = std::array<Factor, 5>; // for each stat but the HP

  std::vector<Species> species;
  std::vector<std::uint16_t> hold_effects; // one for each item
  std::vector<std::uint8_t> move_pp;
  std::vector<Nature> natures;

  // Returns null for a number that isn't a creature's.
  const Species* FindSpecies(std::uint32_t number) const;
  save::TableCounts Counts() const;
};

// Returns nothing, with a reason, when the disc lacks one of the tables.
std::optional<Rules> ReadRules(const engine::mods::DataCatalog& catalog, const engine::mods::EntryReader& read_entry,
                               std::string& error);

constexpr std::uint32_t NatureOf(const save::Vorling& vorling) { return vorling.personality % 25; }

// The stats that its species, level, individual and effort values and nature give. False when the rules don't tell.
bool ExpectedStats(const Rules& rules, const save::Vorling& vorling, Stats& stats);

struct Result {
  std::vector<std::string> findings; // none: the creature is legal

  std::string Text(std::string_view separator) const;
};

// Finds what the game couldn't cope with, or could never have made. It doesn't ask how a creature was come by.
Result Check(const save::Vorling& vorling, const Rules& rules);

} // namespace zorv::legality
