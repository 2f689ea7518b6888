// The rows that the Gen 4 pack adds to the game's move table.
#pragma once

#include "engine/formats/cmr/rows/cmr_data.h"
#include "engine/formats/cmr/rows/content.h"
#include "engine/formats/cmr/rows/zorv_tables.h"

#include <set>
#include <string>

namespace cmr {

struct MovesOut {
  std::string text;                  // the content of "01_moves.json"
  std::set<std::string> added_moves; // the names of those that creatures may learn
};

// A row for each Gen 4 move, offered or not, so that `port_move` holds. Throws `Fail`.
MovesOut gen4_moves(const CmrData& data, ZorvTables& tables, const PackContent& content);

// Tells in a tab-separated table how each of these rows is built.
std::string gen4_moves_classification(const CmrData& data, ZorvTables& tables, const PackContent& content);

} // namespace cmr
