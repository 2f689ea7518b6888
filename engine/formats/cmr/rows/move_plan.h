// Decides for each Gen 4 move from which of the game's own moves its row starts. Only the move rows use this.
#pragma once

#include "engine/formats/cmr/rows/cmr_data.h"
#include "engine/formats/cmr/rows/content.h"
#include "engine/formats/cmr/rows/zorv_tables.h"

#include <cstdint>
#include <map>
#include <string>
#include <vector>

namespace cmr::move_plan {

// A row of "waza_data"; empty when it couldn't be read.
struct ZorvMove {
  std::string name;
  std::map<std::string, std::int64_t> fields; // the first value of each

  // Throws `Fail` for a field that the row lacks.
  std::int64_t get(const std::string& field) const;
};

// The moves of both games.
struct Data {
  Data(const CmrData& battle, ZorvTables& tables);

  // Finds the row of the game's move with that name in any spelling. Throws `Fail` when there is none.
  int xid(const std::string& name) const;

  std::map<int, ZorvMove> zorv_moves;
  std::map<std::string, int> by_name; // by `norm` of the name
  std::map<int, CmrMove> cmr_moves;
  std::map<int, std::vector<int>> by_effect; // the older moves with this effect, ascending
};

struct Plan {
  int id = 0;
  CmrMove move;
  MoveKind kind = MoveKind::not_offered;
  int xid = -1; // the donor's row; a move that isn't offered has none
  std::string note;
};

// An entry for each Gen 4 move, ascending.
std::vector<Plan> make_plan(const Data& data, const MoveRules& rules);

} // namespace cmr::move_plan
