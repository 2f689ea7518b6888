// The items that the Gen 4 pack adds, and the list of goods in which the coupon shops offer them.
#pragma once

#include "engine/formats/cmr/rows/machines.h"

#include <string>
#include <vector>

namespace cmr {

struct ItemsOut {
  std::string text;               // the content of "00_items.json"
  std::vector<std::string> lines; // for "tables.txt", without their line feeds
};

// Throws `Fail`.
ItemsOut gen4_items(ZorvTables& tables, const MachinesOut& machines, const PackContent& content);

} // namespace cmr
