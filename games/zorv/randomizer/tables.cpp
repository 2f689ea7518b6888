/*
 * Presents the disc's tables and the packs' creatures as one set of rows, and works out from them
 * what the passes need to know about species. Tables sends a read to a pack only for species rows
 * past the end of the disc's table; other reads go to the disc. ReadSpecies sizes its lists by
 * that joint count, then marks legendaries, fills the pool and joins evolution families. PoolFor
 * narrows the finished pool, while NaturalMoves and SetMoves go back to the tables for learned
 * moves.
 */
#include "games/zorv/randomizer/tables.h"

#include "base/fail.h"
#include "base/text.h"

#include <algorithm>
#include <numeric>
#include <set>

namespace zorv::randomizer {
namespace {

constexpr std::uint32_t kAerolith = 249; // its national number
// ReadSpecies refuses a disc with a smaller pool than this; exactly 100 is enough.
constexpr std::size_t kFewestSpecies = 100;

// Lets callers use the disc's field names for a pack's creature too. An unknown field yields an
// empty span, which Tables::Get turns into 0.
std::span<const std::uint32_t> ValuesOf(const Gen4Species& species, std::string_view field) {
  if (field == "basisStatus") return species.stats;
  if (field == "zokuseiDataId") return species.types;
  if (field == "tokuseiDataId") return species.abilities;
  if (field == "sinka.vorlingDataId") return species.evolutions;
  if (field == "waza.level") return species.moveLevels;
  if (field == "waza.dataId") return species.moves;
  return {};
}

// The packs' own flags are assigned first and the disc's list then only adds to them, so a listed
// species stays legendary whatever its pack says. Listed numbers past the last row are skipped.
void MarkLegendary(const Tables& tables, Species& species) {
  for (std::uint32_t row = 1; row < species.size(); ++row) {
    if (const Gen4Species* const extra = tables.Extra(row)) species.legendary[row] = extra->legendary;
  }
  for (std::uint32_t row = 0; row < tables.Count("legendVorlingData"); ++row) {
    const std::uint32_t listed = tables.Get("legendVorlingData", row, "value");
    if (listed < species.size()) species.legendary[listed] = true;
  }
}

void FillPool(const Tables& tables, Species& species) {
  std::set<std::uint32_t> left_out, numbers;
  for (std::uint32_t row = 0; row < tables.Count("esabavorlingdata_EX"); ++row) {
    left_out.insert(tables.Get("esabavorlingdata_EX", row, "id"));
  }
  for (std::uint32_t row = 1; row < species.size(); ++row) {
    // Adds onto the zeros that ReadSpecies has put there; a second run on the same lists would
    // double the sums.
    for (std::uint32_t i = 0; i < 6; ++i) species.strength[row] += tables.Get(kSpeciesTable, row, "basisStatus", i);
    const std::uint32_t national = species.national[row] = tables.Get(kSpeciesTable, row, "numZukan");
    if (national == kAerolith && species.aerolith == 0) species.aerolith = row;
    const bool usable = national != 0 && national <= tables.maxNational() && species.strength[row] != 0;
    // The insert stands last so that a row that is unusable or left out doesn't claim its national
    // number. If two good rows share number 1, the lower row enters the pool and the other
    // doesn't.
    if (usable && !left_out.contains(row) && numbers.insert(national).second) species.pool.push_back(row);
  }
}

void JoinFamilies(const Tables& tables, Numbers& family) {
  // Follows the links up to the row that points to itself, the family's head, and shortens the
  // path on the way.
  const auto head_of = [&](std::uint32_t row) {
    while (family[row] != row) row = family[row] = family[family[row]];
    return row;
  };
  std::iota(family.begin(), family.end(), 0U);
  for (std::uint32_t row = 1; row < family.size(); ++row) {
    for (std::uint32_t i = 0; i < 5; ++i) {
      const std::uint32_t target = tables.Get(kSpeciesTable, row, "sinka.vorlingDataId", i);
      // 0 means no evolution in this slot, and a target past the last row has no place in the
      // list.
      if (target == 0 || target >= family.size()) continue;
      const std::uint32_t one = head_of(row), other = head_of(target);
      // The lower head wins, which makes the head the lowest row of the family. If 1 evolves into
      // 2 and 2 into 3, row 2 is linked to 1, and then row 3 to 1 as well.
      family[std::max(one, other)] = std::min(one, other);
    }
  }
  // Rows may still point to a former head; after this, two rows are related exactly when their
  // values are equal.
  for (std::uint32_t row = 0; row < family.size(); ++row) family[row] = head_of(row);
}

} // namespace

Tables::Tables(const engine::mods::DataCatalog& catalog, const engine::mods::EntryReader& read_file, Packs packs)
    : disc_(catalog, read_file) {
  const auto add = [&](const std::vector<Gen4Species>& list, std::uint32_t last_national) {
    // A slot that is already taken keeps its first entry, so the Gen 4 list goes before the Gen
    // 5-7 list.
    for (const Gen4Species& species : list) extra_.emplace(species.slot, &species);
    max_national_ = last_national;
  };
  if (packs != Packs::kNone) add(Gen4List(), 493);
  if (packs == Packs::kGen4And57) add(Gen57List(), 807);
}

const Gen4Species* Tables::Extra(std::uint32_t slot) const {
  const auto found = extra_.find(slot);
  return found == extra_.end() ? nullptr : found->second;
}

std::uint32_t Tables::Get(std::string_view table, std::uint32_t row, std::string_view field,
                          std::uint32_t index) const {
  // A pack can't hide a row of the disc: if the disc has 400 species rows, row 399 is read from it
  // even when a pack lists slot 399.
  const Gen4Species* const extra = table == kSpeciesTable && row >= disc_.Count(table) ? Extra(row) : nullptr;
  if (extra == nullptr) return disc_.Get(table, row, field, index);
  if (field == "numZukan" || field == "numVorling") return extra->national;
  const std::span<const std::uint32_t> values = ValuesOf(*extra, field);
  return index < values.size() ? values[index] : 0;
}

std::uint32_t Tables::Current(const engine::randomizer::ModOutput& changes, std::string_view table, std::uint32_t row,
                              std::string_view field) const {
  const std::optional<std::uint32_t> changed = changes.Find(table, row, field);
  // Tests whether there is a change, not its value, so a change to 0 counts.
  return changed ? *changed : Get(table, row, field);
}

std::uint32_t Tables::Count(std::string_view table) const {
  const std::uint32_t count = disc_.Count(table);
  // The map is sorted, so its last key is the highest slot: slot 500 makes 501 rows. Rows in a gap
  // before it read as 0, and FillPool passes over them.
  return table == kSpeciesTable && !extra_.empty() ? std::max(count, extra_.rbegin()->first + 1) : count;
}

std::string Tables::Name(std::string_view list, std::uint32_t number) const {
  if (const Gen4Species* const extra = list == "species" ? Extra(number) : nullptr) return extra->name;
  if (const engine::mods::NameList* const names = disc_.catalog().FindList(list)) {
    const auto entry = std::ranges::find(names->entries, number, &engine::mods::NameList::Entry::number);
    if (entry != names->entries.end()) return entry->name;
  }
  return base::Fmt("#%u", number);
}

bool Tables::HasName(std::string_view list, std::uint32_t number) const {
  const std::string name = Name(list, number);
  return !name.starts_with('#') && name.find_first_not_of('?') != std::string::npos;
}

std::string Field(std::string_view name, std::uint32_t index) {
  return std::string(name) + '[' + std::to_string(index) + ']';
}

bool ReadSpecies(const Tables& tables, Species& species, std::string& error) {
  if (!tables.Need(kSpeciesTable, {"numZukan", "basisStatus", "sinka.vorlingDataId", "tokuseiDataId"}, error))
    return false;
  const Numbers zeros(tables.Count(kSpeciesTable));
  // The helpers below index these lists without growing them, so all must have their full length
  // first.
  species = {.strength = zeros, .legendary = std::vector<bool>(zeros.size()), .family = zeros, .national = zeros};
  MarkLegendary(tables, species);
  FillPool(tables, species);
  JoinFamilies(tables, species.family);
  return species.pool.size() >= kFewestSpecies ||
         base::Fail(error, base::Fmt("too few species found on the disc (%zu)", species.pool.size()));
}

Numbers PoolFor(const Species& species, bool allow_legendary) {
  Numbers pool = species.pool;
  if (!allow_legendary) std::erase_if(pool, [&](std::uint32_t row) { return species.IsLegendary(row); });
  return pool;
}

Moves NaturalMoves(const Tables& tables, std::uint32_t species, std::uint32_t level) {
  Numbers known;
  for (std::uint32_t i = 0; i < 20; ++i) {
    const std::uint32_t move = tables.Get(kSpeciesTable, species, "waza.dataId", i);
    // The scan stops at the first empty entry or the first move above the level, so it counts on a
    // list in order of level.
    if (move == 0 || tables.Get(kSpeciesTable, species, "waza.level", i) > level) break;
    // A move learned again goes to the back instead of appearing twice. The list 1, 2, 3, 1, 4, 5
    // becomes 2, 3, 1, 4, 5, whose last four are 3, 1, 4, 5.
    std::erase(known, move);
    known.push_back(move);
  }
  Moves moves{};
  std::ranges::copy(std::span(known).last(std::min(known.size(), moves.size())), moves.begin());
  return moves;
}

void SetMoves(const Tables& tables, engine::randomizer::ModOutput& out, std::uint32_t row, std::uint32_t species,
              std::uint32_t level) {
  // Writes all four places, zeros included, so that no move of the former species remains.
  for (std::uint32_t i = 0; const std::uint32_t move : NaturalMoves(tables, species, level)) {
    out.Set(kTeamTable, row, Field("wazaID", i++), move);
  }
}

// The search for the second underscore starts behind the first: "M1_rowan_00" gives "M1_rowan". A
// label without a second one is returned whole.
std::string PersonOf(const std::string& label) { return label.substr(0, label.find('_', AreaOf(label).size() + 1)); }

std::string AreaOf(const std::string& label) { return label.substr(0, label.find('_')); }

} // namespace zorv::randomizer
