// Turns the battle game's numbers of species, moves, items, machines and evolutions into the game's. Only the species
// rows use this.
#pragma once

#include "engine/formats/cmr/rows/cmr_data.h"
#include "engine/formats/cmr/rows/content.h"
#include "engine/formats/cmr/rows/zorv_tables.h"

#include <map>
#include <optional>
#include <set>
#include <string>
#include <vector>

namespace cmr::species_numbers {

// The disc has a row for this species, behind that of `kFinishedSpecies`, but no model.
inline constexpr int kSpeciesOfRow414 = 446;

// Gives the row of a Gen 4 species by its national number.
int new_row(int species);

struct Evolution {
  int kind = 0;
  int param = 0;
  int target_row = 0;
};

class Conv {
public:
  // `own_rows` has the disc's rows by national number. `data` and `content` must outlive this.
  Conv(const CmrData& data, ZorvTables& tables, std::map<int, int> own_rows, const std::set<std::string>& added_moves,
       const PackContent& content);

  // These two give 0 when the game has nothing for the number.
  int move(int number) const;
  int item(int number) const;

  // Gives nothing when the target has no row.
  std::optional<Evolution> evo_entry(int source, const CmrEvo& evolution) const;

  // The battle game's machine for a move that both games have.
  std::optional<int> battle_machine(int move) const;

  // What the game's own machines and tutors teach.
  const std::vector<int>& machine_moves() const { return machine_moves_; }
  const std::vector<int>& tutor_moves() const { return tutor_moves_; }

private:
  const CmrData& data_;
  const PackContent& content_;
  std::vector<int> machine_moves_, tutor_moves_;
  std::map<int, int> rows_, moves_, items_, battle_machines_;
};

} // namespace cmr::species_numbers
