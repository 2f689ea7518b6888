// The Gen 4 creatures as rows of the game's species table, and what they change in the rows that it has.
#pragma once

#include "base/bytes.h"
#include "engine/formats/cmr/rows/cmr_data.h"
#include "engine/formats/cmr/rows/content.h"
#include "engine/formats/cmr/rows/species_table.h"
#include "engine/formats/cmr/rows/zorv_tables.h"

#include <map>
#include <set>
#include <string>
#include <vector>

namespace cmr {

// A creature's own converted model.
struct PlanIn {
  std::string model;
  int pkx_number = 0; // the national number of its template, or 0
};

struct SpeciesRec {
  int species = 0; // national number
  int row = 0;     // above `kLastSpeciesRow` when the pack adds it
  std::string name;
  bool has_model = false;
  std::string model;
  int copy_of = 0; // the template's row, or 0
  base::Bytes personal;
  int seen_flag = 0;
  int caught_flag = 0;
  std::string key; // the pack's builder sets it
};

// A new evolution of one of the game's own species.
struct ExistingPatch {
  int row = 0;
  int species = 0;
  int slot = -1; // the first slot that is free on the disc, so the same for all patches of a row; -1 when none is
  int kind = 0;
  int param = 0;
  int target = 0; // national number
  std::string target_name;

  bool operator==(const ExistingPatch&) const = default;
};

// The game's own machines that one of its own species learns in the battle game only.
struct ExistingMachines {
  int row = 0;
  std::vector<int> slots;
};

struct SpeciesSet {
  std::vector<SpeciesRec> rows; // by ascending row
  std::vector<ExistingPatch> patches;
  std::vector<ExistingMachines> machines;
  base::Bytes flag_bytes; // the game's row 1
};

// `plan` goes by national number, and `added_moves` comes from `gen4_moves`. Throws `Fail`.
SpeciesSet gen4_species(const CmrData& data, ZorvTables& tables, SpeciesTable disc_rows,
                        const std::map<int, PlanIn>& plan, const std::set<std::string>& added_moves,
                        const PackContent& content);

} // namespace cmr
