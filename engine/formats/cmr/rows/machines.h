// The machines of the battle game that the game lacks: their items, and who can learn them.
#pragma once

#include "engine/formats/cmr/json/json.h"
#include "engine/formats/cmr/rows/cmr_data.h"
#include "engine/formats/cmr/rows/content.h"
#include "engine/formats/cmr/rows/zorv_tables.h"

#include <string>
#include <utility>
#include <vector>

namespace cmr {

struct MachinesOut {
  std::vector<std::pair<std::string, Json>> item_rows; // by keys such as "TM51"
  std::vector<std::string> names;                      // the keys of these rows
  std::string text;                                    // the content of "machines.txt"
};

// `species` has the key and the national number of each row that the pack adds. Throws `Fail`.
MachinesOut gen4_machines(const CmrData& data, ZorvTables& tables,
                          const std::vector<std::pair<std::string, int>>& species, const PackContent& content);

} // namespace cmr
