// Inputs for the tests of the pack builders.
#pragma once

#include "base/text.h"
#include "engine/formats/n3ds/data/nuvo.h"
#include "engine/formats/n3ds/packs/files.h"
#include "engine/formats/n3ds/packs/zorv_tables.h"
#include "testkit/handheld/whole_game.h"
#include "testkit/scratch.h"

#include <numeric>

namespace n3ds {

// The made-up game, written out and opened.
struct OpenGame {
  explicit OpenGame(const testkit::WholeGame& game = testkit::WholeGame())
      : dump((game.Write(folder.path()), folder / "NUVO.3ds")), tables(read_json(folder / "lists/gen57_tables.json")) {}

  testkit::ScratchFolder folder;
  Nuvo dump;
  cmr::Json tables;
};

// The moves have only a name, "MOVE0001"; the machines teach 1 to 58, the tutors 101 to 112.
inline ZorvTablesCache plain_zorv_tables() {
  ZorvTablesCache tables{.tm_moves = std::vector<int>(58), .tutors = std::vector<int>(12)};
  for (int row = 0; row < 375; ++row) tables.moves.member(std::to_string(row)).set("_name", base::Fmt("MOVE%04d", row));
  std::iota(tables.tm_moves.begin(), tables.tm_moves.end(), 1);
  std::iota(tables.tutors.begin(), tables.tutors.end(), 101);
  return tables;
}

inline std::string line_of(const cmr::Json& value) { return value.dump(-1, false); }
inline std::string line_of(const cmr::Json& object, std::string_view key) { return line_of(jget(object, key)); }

} // namespace n3ds
