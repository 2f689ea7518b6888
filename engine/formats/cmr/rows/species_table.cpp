/*
 * Finds the species table by its contents, as its place in the module isn't fixed here. The path
 * runs from the disc's "common.fsys" through its "common_rel" member to a search for known stats,
 * from which the table's start is counted back. The module then moves into the `SpeciesTable`,
 * whose `row` cuts single rows out of it.
 */
#include "engine/formats/cmr/rows/species_table.h"

#include "engine/formats/cmr/source/disc_source.h"
#include "engine/formats/cmr/source/fsys_members.h"

#include <algorithm>
#include <array>
#include <optional>
#include <utility>

namespace cmr {
namespace {

// Gives the unpacked module, or nothing when there is none.
std::optional<base::Bytes> read_common_rel(base::ByteView common_fsys) {
  for (const FsysEntry& entry : fsys_entries(common_fsys)) {
    if (entry.name == "common_rel") return fsys_extract(common_fsys, entry);
  }
  return std::nullopt;
}

// Finds the table by the stats of row 25.
std::optional<SpeciesTable> find_species_table(base::Bytes common_rel) {
  constexpr std::array<std::uint8_t, 12> kStatsOfRow25 = {0, 35, 0, 55, 0, 30, 0, 50, 0, 40, 0, 90};
  constexpr std::size_t kTheirOffset = 25 * species_row::kSize + species_row::kStats;
  const auto found = std::ranges::search(common_rel, kStatsOfRow25);
  const auto offset = static_cast<std::size_t>(found.begin() - common_rel.begin());
  // The stats lie 25 × 292 + 142 = 7442 bytes into the table, so an earlier match would put its
  // start before the module. A match at 7542 gives 100.
  if (found.empty() || offset < kTheirOffset) return std::nullopt;
  return SpeciesTable{std::move(common_rel), offset - kTheirOffset};
}

} // namespace

base::BigEndian SpeciesTable::row(int number) const {
  const std::size_t offset = start + static_cast<std::size_t>(number) * species_row::kSize;
  return base::BigEndian(base::BigEndian(module).Slice(offset, species_row::kSize));
}

SpeciesTable read_species_table(const DiscSource& zorv_disc) {
  std::optional<SpeciesTable> table;
  read_disc_file(zorv_disc, "common.fsys", [&](base::ByteView archive) {
    std::optional<base::Bytes> module = read_common_rel(archive);
    if (!module) throw Fail("common_rel is missing");
    table = find_species_table(std::move(*module));
    if (!table) throw Fail("species table not found in common_rel");
  });
  // `table` is set once the callback has run, since its failures throw.
  return std::move(*table);
}

} // namespace cmr
