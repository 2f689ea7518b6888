// Turns a creature of the handheld game into a row of the game's species table.
#pragma once

#include "engine/formats/cmr/json/json.h"
#include "engine/formats/n3ds/packs/zorv_tables.h"

#include <set>
#include <string>
#include <vector>

namespace n3ds {

class Nuvo;

struct RowContext {
  Nuvo& dump;
  const ZorvTablesCache& tables;
  const std::set<int>& evolved;
};

struct RowBridge {
  cmr::Json row;
  cmr::Json summary;              // for the pack's report
  std::vector<std::string> notes; // what the game can't express, and what it gets instead
};

// A level-up move beyond those that the packs add.
struct PendingMove {
  int nat = 0;
  int level = 0;
  int move = 0;
};

// Gives every species that some evolution produces.
std::set<int> evolved_species(Nuvo& dump);

// `src` is the dump's record (a form has one of its own), `copy` the row that the new one starts from and `pkx` its
// model number. `pending` may be null.
RowBridge build_row(const RowContext& ctx, int nat, int copy, int src, int pkx, std::vector<PendingMove>* pending);

RowBridge build_row_bridge(Nuvo& dump, const ZorvTablesCache& tables, const std::set<int>& evolved, int nat, int src,
                           int pkx, int copy);

} // namespace n3ds
