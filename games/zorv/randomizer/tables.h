// The game's tables as the randomizer sees them: with the packs' creatures as further rows of the species.
#pragma once

#include "engine/mods/table_reader.h"
#include "engine/randomizer/mod_output.h"
#include "games/zorv/randomizer/extra_species.h"
#include "games/zorv/randomizer/result.h"

namespace zorv::randomizer {

using Numbers = std::vector<std::uint32_t>;

inline constexpr char kSpeciesTable[] = "vorling_data";
inline constexpr char kTrainerTable[] = "story_trainers";
inline constexpr char kTeamTable[] = "story_vorling";
inline constexpr char kShadowTable[] = "darkvorling_shadow";
inline constexpr char kShadowList[] = "darkVorlingList";
inline constexpr std::uint32_t kTeamSlots = 6;

enum class Packs { kNone, kGen4, kGen4And57 };

// A row or a field that isn't there reads as 0.
class Tables {
public:
  // The catalogue and the packs' lists must stay as they are while this lives.
  Tables(const engine::mods::DataCatalog& catalog, const engine::mods::EntryReader& read_file, Packs packs);

  const engine::mods::TableReader& disc() const { return disc_; } // without the packs
  std::uint32_t maxNational() const { return max_national_; }
  const Gen4Species* Extra(std::uint32_t slot) const;

  bool Need(std::string_view table, std::initializer_list<std::string_view> fields, std::string& error) const {
    return disc_.Need(table, fields, error);
  }
  std::uint32_t Get(std::string_view table, std::uint32_t row, std::string_view field, std::uint32_t index = 0) const;
  // The value that `changes` gives a plain field, else the disc's.
  std::uint32_t Current(const engine::randomizer::ModOutput& changes, std::string_view table, std::uint32_t row,
                        std::string_view field) const;
  std::uint32_t Count(std::string_view table) const;
  // Returns "#12" for a number without a name.
  std::string Name(std::string_view list, std::uint32_t number) const;
  // Returns false for a number without a name, and for one whose name is only question marks.
  bool HasName(std::string_view list, std::uint32_t number) const;
  std::string Text(std::uint32_t id) const { return disc_.Text(id); }

private:
  engine::mods::TableReader disc_;
  std::map<std::uint32_t, const Gen4Species*> extra_;
  std::uint32_t max_national_ = 386;
};

// The key of one element of a list.
std::string Field(std::string_view name, std::uint32_t index);

// What the passes ask about species. All but `pool` go by the species' row.
struct Species {
  Numbers pool;     // those that may be handed out, ascending; one for each national number
  Numbers strength; // the sum of the base stats
  std::vector<bool> legendary;
  Numbers family; // the lowest row of those that evolve from or into one another
  Numbers national;
  std::uint32_t aerolith = 0;

  std::size_t size() const { return strength.size(); }
  std::uint32_t StrengthOf(std::uint32_t row) const { return row < size() ? strength[row] : 0; }
  bool IsLegendary(std::uint32_t row) const { return row < size() && legendary[row]; }
};
bool ReadSpecies(const Tables& tables, Species& species, std::string& error);
Numbers PoolFor(const Species& species, bool allow_legendary);

// The last four moves that a species has learned at the level, the oldest first; 0 where it knows fewer.
Moves NaturalMoves(const Tables& tables, std::uint32_t species, std::uint32_t level);
// Gives a row of the story's teams the natural moves.
void SetMoves(const Tables& tables, engine::randomizer::ModOutput& out, std::uint32_t row, std::uint32_t species,
              std::uint32_t level);

// Trainers are called "area_person_number".
std::string PersonOf(const std::string& label); // with the area
std::string AreaOf(const std::string& label);

} // namespace zorv::randomizer
