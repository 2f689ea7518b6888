// Sets the odds and adds the rows of the places where wild creatures appear.
#include "base/text.h"
#include "engine/formats/cmr/errors.h"
#include "engine/formats/cmr/rows/content.h"
#include "engine/formats/n3ds/data/numbering.h"
#include "engine/formats/n3ds/fail.h"
#include "engine/formats/n3ds/packs/gen57/steps.h"
#include "engine/formats/n3ds/support/json_value.h"

#include <algorithm>
#include <array>

namespace n3ds::gen57 {
namespace {

using cmr::Json;

// The odds are in percent: the game's three rows, each of the five of the Gen 4 pack, and each of ours.
constexpr std::array kOrig{24, 16, 5};
// Together the odds make 100: 24 + 16 + 5 = 45 for the game's rows, 5 * 5 = 25 for the Gen 4 rows
// and 5 * 6 = 30 for ours. A change to one of them has to be made up for in the others.
constexpr int kGen4Odds = 5, kGen57Odds = 6;
constexpr std::size_t kGen4Rows = 5;

// Each of our rows starts from one of the game's, whose rate it takes.
constexpr std::array<std::size_t, 5> kRateOf{0, 1, 2, 2, 2};

// Names each row after the number of rows before it, so the game's rows become "#0" to "#2" and
// the five of Gen 4 "#3" to "#7". The order of the two loops therefore decides which row gets
// which odds.
Json odds_of_earlier_rows(const cmr::SpotTable& spot) {
  Json rows;
  const auto add = [&](int odds, int rate) {
    rows.member("#" + std::to_string(rows.members.size())).set("prob, rate", jints({odds, rate}));
  };
  for (std::size_t row = 0; row < kOrig.size(); ++row) add(kOrig[row], spot.rate[row]);
  // A Gen 4 row takes the rate of the slot it was made from: slot 1 with the rates 300, 240, 150
  // gives 240.
  for (const cmr::SpotAdd& entry : spot.adds) add(kGen4Odds, cmr::list_at(spot.rate, entry.slot));
  return rows;
}

// Writes one line for each species listed for the table, which may be fewer than five. More than
// five are refused, since `kRateOf` has no row for a sixth.
std::string spot_lines(const cmr::SpotTable& spot, const Json& spots57) {
  const std::vector<int> species = ints_of(jget(spots57, spot.table));
  if (species.size() > kRateOf.size())
    throw Fail("spots57 has more than five species for " + spot.table + in_file(spots57.file));
  std::string lines;
  for (std::size_t position = 0; position < species.size(); ++position) {
    const int nat = species[position];
    if (nat < 1 || nat > kLastGen57Species) {
      throw Fail(base::Fmt("spots57 names the unknown species %d", nat) + in_file(spots57.file));
    }
    // The place in the list decides both the new row's number and the row it starts from. The
    // first species gets row 3 + 5 + 0 = 8, made from row 0; the fifth gets row 12, made from row
    // 2.
    const std::size_t like = kRateOf[position];
    lines += base::Fmt("row %s %zu 1 %zu 0:1:10 1:1:%d 2:2:%d 4:4:%d 8:4:%d\n", spot.table.c_str(),
                       kOrig.size() + kGen4Rows + position, like, spot.max_level, gen57_species_row(nat), kGen57Odds,
                       spot.rate[like]);
  }
  return lines;
}

} // namespace

// Writes nothing at all unless every species of the pack is built and every table has its five Gen
// 4 rows, because our rows are numbered to follow directly on those. An empty list is tested for
// separately, as `all_of` is true for it.
void add_spots(const Build& build, const std::vector<cmr::SpotTable>& spots) {
  const auto has_gen4_rows = [](const cmr::SpotTable& spot) { return spot.adds.size() == kGen4Rows; };
  if (std::ssize(build.species) != kGen57SpeciesCount) return;
  if (spots.empty() || !std::ranges::all_of(spots, has_gen4_rows)) return;

  const Json& spots57 = jget(jget(build.tables, "all"), "spots57");
  Json odds;
  odds.set("_note", "Zibb Spot odds with the Gen 4 and Gen 5-7 sets: the originals 45 %, the five Gen 4 entries 5 % "
                    "each, the five Gen 5-7 entries 6 % each");
  std::string lines = "format 1\n";
  for (const cmr::SpotTable& spot : spots) {
    odds.set(spot.table, odds_of_earlier_rows(spot));
    lines += spot_lines(spot, spots57);
  }
  build.files.write("optional/spots.json", odds.dump(1, true));
  build.files.write("optional/spots_tables.txt", lines);
}

} // namespace n3ds::gen57
