// Lets some of the new species appear in the wild: the game's own rows of each spot give up a share of their odds.
#include "base/text.h"
#include "engine/formats/cmr/errors.h"
#include "engine/formats/cmr/fail.h"
#include "engine/formats/cmr/pack/internal.h"

#include <algorithm>

namespace cmr::gen4 {
namespace {

constexpr char kNote[] =
    "Zibb Spot odds of the Gen 4 set: the originals keep 65 % (33/23/9); the Gen 4 rows are appended "
    "(spots_tables.txt)";
constexpr int kOwnRows = 3;

int row_of(const Creatures& creatures, const std::string& key) {
  const auto found = std::ranges::find(creatures, key, &Creature::key);
  if (found == creatures.end()) throw Fail("A Zibb Spot species is missing: " + key);
  return found->row;
}

} // namespace

SpotFiles spot_files(const Creatures& creatures, const std::vector<SpotTable>& spots) {
  SpotFiles files = {.rows = kFormatLine};
  files.odds.set("_note", kNote);
  for (const SpotTable& spot : spots) {
    Json& table = files.odds.member(spot.table);
    int row = 0;
    for (; row < kOwnRows; ++row) {
      table.member(row_key(row)).set("prob, rate", Json::array({list_at(spot.prob, row), list_at(spot.rate, row)}));
    }
    for (const SpotAdd& add : spot.adds) {
      files.rows +=
          base::Fmt("row %s %d 1 %d 0:1:10 1:1:%d 2:2:%d 4:4:%d 8:4:%d\n", spot.table.c_str(), row++, add.slot,
                    spot.max_level, row_of(creatures, add.name), add.value, list_at(spot.rate, add.slot));
    }
  }
  return files;
}

} // namespace cmr::gen4
