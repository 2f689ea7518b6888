// Finds which battle-game model replaces which of the game's: those that bear the same name.
#pragma once

#include "engine/formats/cmr/source/disc_source.h"
#include "engine/formats/cmr/support/records.h"

#include <set>
#include <string>
#include <vector>

namespace cmr {

// The battle-game models of two discs, in the order of their archives' names.
struct DiscModels {
  std::vector<PairRow> pairs;        // those that have a counterpart, the first of each name
  std::vector<PairRow> all;          // these too, and those without one
  std::set<std::string> passed_over; // a sentence for each damaged archive of either disc
};

// Throws when a drive fails. A damaged archive costs only its own models.
DiscModels read_models(const DiscSource& cmr_source, const DiscSource& zorv_source, int workers = 1);

} // namespace cmr
