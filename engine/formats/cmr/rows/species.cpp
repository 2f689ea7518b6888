/*
 * Builds the species rows that the pack adds and the changes that the disc's own rows need.
 * `DiscRows` checks the table and indexes it by national number; `Conv` translates moves, items
 * and evolutions for the new rows. Each row starts as zeros that several setters fill in turn, and
 * a later one may overwrite what an earlier one wrote, so their order matters. Older rows are not
 * changed here: their new evolutions and missing machines go out as patches.
 */
#include "engine/formats/cmr/rows/species.h"

#include "engine/formats/cmr/rows/species_numbers.h"
#include "engine/formats/cmr/source/disc_source.h"

#include <algorithm>
#include <utility>

namespace cmr {
namespace {

using namespace species_numbers;
namespace at = species_row;

// The bases lie 107 apart, so the two runs of flags stay separate for at most 107 consecutive
// species. Number 400 would get 2337 and 2444.
constexpr int kSeenFlags = 1937, kCaughtFlags = 2044; // the flags of national number 0

// The species table as the disc has it.
class DiscRows {
public:
  explicit DiscRows(SpeciesTable table) : table_(std::move(table)) {
    constexpr std::array<std::uint8_t, 12> kStatsOfRow1 = {0, 45, 0, 49, 0, 49, 0, 65, 0, 65, 0, 45};
    // The six stats of row 1, two bytes each, show whether the table is where it should be, and
    // the last row must have its full size. Both are tested before the rows are indexed.
    if (row(kLastSpeciesRow).size() < at::kSize ||
        !std::ranges::equal(row(1).Slice(at::kStats, kStatsOfRow1.size()), kStatsOfRow1)) {
      throw DamagedSource("vorling_data is not where expected in common_rel: the ZORV disc image is damaged");
    }
    for (int number = 1; number <= kLastSpeciesRow; ++number) {
      // Rows with national number 0 stay out of the index.
      if (const int national = row(number).U16(at::kNational)) by_national_[national] = number;
    }
  }

  base::BigEndian row(int number) const { return table_.row(number); }

  // Gives the rows by national number; of rows with the same number, the last.
  const std::map<int, int>& by_national() const { return by_national_; }

private:
  SpeciesTable table_;
  std::map<int, int> by_national_;
};

// A row that is being filled; it begins as zeros.
struct Record {
  void u8(std::size_t offset, int value) { put(offset, static_cast<std::uint8_t>(value)); }
  void u16(std::size_t offset, int value) { put(offset, static_cast<std::uint16_t>(value)); }
  void u32(std::size_t offset, int value) { put(offset, static_cast<std::uint32_t>(value)); }
  // Copies from the same place of another row, which may be empty.
  void copy(base::BigEndian from, std::size_t offset, std::size_t length) {
    std::ranges::copy(from.Slice(offset, length), &bytes[offset]);
  }
  void put(std::size_t offset, auto value) { base::PutNumber<std::endian::big>(bytes, offset, value); }

  // Has its full size from the start, so the setters can write at fixed offsets, and a field that
  // none of them sets stays 0.
  base::Bytes bytes = base::Bytes(at::kSize);
};

void set_numbers(Record& record, const SpeciesRec& rec) {
  constexpr int kFirstNameText = 1391, kFirstModel = 419;
  for (const std::size_t offset : {at::kCry, at::kNational, at::kDexNumber}) record.u16(offset, rec.species);
  // Row kLastSpeciesRow + 1 gets text 1391, the next one 1392. For a species with a row on the
  // disc, `set_borrowed` puts the disc's number in its place and so must run later.
  record.u32(at::kName, kFirstNameText + rec.row - (kLastSpeciesRow + 1));
  record.u32(at::kSeenFlag, rec.seen_flag);
  record.u32(at::kCaughtFlag, rec.caught_flag);
  // The finished species keeps the model it has, so those after it count one less: the next
  // species gets the number that the formula gives the finished one, whose own is then overwritten
  // by `set_borrowed`.
  record.u32(at::kModel, kFirstModel + rec.species - kFirstGen4Species - (rec.species > kFinishedSpecies));
}

// What the battle game doesn't tell comes from the species' own row on the disc, or else from its template's.
void set_borrowed(Record& record, const SpeciesRec& rec, const DiscRows& disc) {
  const bool is_on_disc = rec.row <= kLastSpeciesRow;
  // A `copy_of` of 0 means that there is no template, and an empty view stands in for its row.
  const base::BigEndian from_template = rec.copy_of != 0 ? disc.row(rec.copy_of) : base::BigEndian();
  const base::BigEndian source = is_on_disc ? disc.row(rec.row) : from_template;
  // Comes from the template even when the species has a row of its own.
  record.copy(from_template, at::kTypeName, 4);
  record.copy(source, at::kVoice, 2);
  record.copy(source, at::kShout, 2);
  record.copy(source, at::kPictures, at::kPicturesSize);
  if (is_on_disc) record.copy(source, at::kName, 4);
  if (rec.species == kFinishedSpecies) record.copy(source, at::kModel, 4);
}

void set_values(Record& record, const PersonalRow& personal, const Conv& conv) {
  using enum PersonalRow::Value;
  constexpr int kGrowthCurves = 6, kLastGen4Ability = 123;
  const auto& values = personal.values;
  // Only curves 0 to 5 are passed on; a higher number becomes 0.
  record.u8(at::kGrowth, values[kGrowth] < kGrowthCurves ? values[kGrowth] : 0);
  record.u8(at::kCatchRate, values[kCatchRate]);
  record.u8(at::kSexRatio, values[kSexRatio]);
  record.u16(at::kExperience, values[kExperience]);
  record.u16(at::kFriendship, values[kFriendship]);
  record.u16(at::kHeight, values[kHeight]);
  record.u16(at::kWeight, values[kWeight]);

  std::array<int, 2> abilities{};
  for (std::size_t i = 0; i < 2; ++i) {
    record.u8(at::kTypes + i, values[kTypes + i]);
    record.u16(at::kItems + 2 * i, conv.item(values[kItems + i]));
    // An ability above 123 is dropped and leaves 0 in its place.
    if (values[kAbilities + i] <= kLastGen4Ability) abilities[i] = values[kAbilities + i];
  }
  record.u8(at::kAbilities, abilities[0]);
  // Equal abilities are kept once: 65 and 65 become 65 and 0.
  record.u8(at::kAbilities + 1, abilities[1] == abilities[0] ? 0 : abilities[1]);

  // The battle game has speed as the fourth value, the record as the last: 45, 49, 49, 45, 65, 65
  // is written as 45, 49, 49, 65, 65, 45, just as the check of row 1 expects.
  constexpr std::size_t kWithSpeedLast[] = {0, 1, 2, 4, 5, 3};
  std::size_t offset = at::kStats;
  // The offset runs on from one group to the next, so the effort values start 12 bytes after the
  // stats.
  for (const std::size_t group : {kStats, kEffort}) {
    for (const std::size_t stat : kWithSpeedLast) record.u16(std::exchange(offset, offset + 2), values[group + stat]);
  }
}

void set_teachable(Record& record, const PersonalRow& personal, const std::vector<LevelMove>& learnset,
                   const Conv& conv) {
  const auto by_level = [&](int move) { return std::ranges::count(learnset, move, &LevelMove::move) > 0; };
  for (std::size_t offset = at::kMachines; const int move : conv.machine_moves()) {
    const std::optional<int> machine = conv.battle_machine(move);
    // Where the battle game has a machine for the move, its bit alone decides; otherwise learning
    // the move by level counts.
    record.u8(offset++, machine ? personal.learns(*machine) : by_level(move));
  }
  for (std::size_t offset = at::kTutors; const int move : conv.tutor_moves()) {
    const std::optional<int> machine = conv.battle_machine(move);
    // Less strict than for machines: either way of learning the move is enough.
    record.u8(offset++, (machine && personal.learns(*machine)) || by_level(move));
  }
}

void set_evolutions(Record& record, int species, const CmrData& data, const Conv& conv) {
  std::size_t slot = 0;
  for (const CmrEvo& evolution : data.evolutions(species)) {
    const std::optional<Evolution> entry = conv.evo_entry(species, evolution);
    // The slot moves on only for an entry that is written, so an evolution without a counterpart
    // leaves no gap. Those that find all slots taken are dropped.
    if (!entry || slot == at::kEvolutionSlots) continue;
    const std::size_t offset = at::kEvolutions + at::kEvolutionSize * slot++;
    record.u8(offset, entry->kind);
    record.u16(offset + 2, entry->param);
    record.u16(offset + 4, entry->target_row);
  }
}

// Both games have room for the same number of moves.
void set_level_moves(Record& record, const std::vector<LevelMove>& learnset, const Conv& conv) {
  std::vector<LevelMove> kept;
  for (const LevelMove& learnt : learnset) {
    const int move = conv.move(learnt.move);
    // A move that converts to 0 is skipped. Duplicates are sought after the conversion, so two
    // moves that become the same one take one slot, with the level of the first.
    if (move != 0 && std::ranges::count(kept, move, &LevelMove::move) == 0) kept.push_back({learnt.level, move});
  }
  // Moves of one level keep the learnset's order. Sorting comes before the cut below, so a list
  // that is too long loses its highest levels.
  std::ranges::stable_sort(kept, {}, &LevelMove::level);
  for (std::size_t slot = 0; slot < std::min(kept.size(), at::kMoveSlots); ++slot) {
    record.u8(at::kMoves + at::kMoveSize * slot, kept[slot].level);
    record.u16(at::kMoves + at::kMoveSize * slot + 2, kept[slot].move);
  }
}

SpeciesRec new_species(int species, const CmrData& data, const DiscRows& disc, const std::map<int, PlanIn>& plan,
                       const Conv& conv) {
  SpeciesRec rec = {.species = species,
                    .row = new_row(species),
                    .name = data.species_name(species),
                    .seen_flag = kSeenFlags + species,
                    .caught_flag = kCaughtFlags + species};
  if (const auto planned = plan.find(species); planned != plan.end()) {
    rec.has_model = true;
    rec.model = planned->second.model;
    // The plan names the template by national number. If the disc has no row with it, `copy_of`
    // keeps its default, and the species still has its model.
    const auto found = disc.by_national().find(planned->second.pkx_number);
    if (found != disc.by_national().end()) rec.copy_of = found->second;
  }

  const PersonalRow personal = data.personal(species);
  const std::vector<LevelMove> learnset = data.learnset(species);
  Record record;
  set_numbers(record, rec);
  set_borrowed(record, rec, disc);
  set_values(record, personal, conv);
  set_teachable(record, personal, learnset, conv);
  // Where nothing is known of the game's machines, one of its own rows keeps those that it has.
  if (conv.machine_moves().empty() && rec.row <= kLastSpeciesRow) {
    record.copy(disc.row(rec.row), at::kMachines, kPortMachines);
  }
  set_evolutions(record, species, data, conv);
  set_level_moves(record, learnset, conv);
  rec.personal = std::move(record.bytes);
  return rec;
}

// Gives -1 when no slot is free.
int free_evolution_slot(base::BigEndian row) {
  for (std::size_t slot = 0; slot < at::kEvolutionSlots; ++slot) {
    const std::size_t offset = at::kEvolutions + at::kEvolutionSize * slot;
    // Kind and target must both be 0; the offsets are those that `set_evolutions` writes.
    if (row.U8(offset) == 0 && row.U16(offset + 4) == 0) return static_cast<int>(slot);
  }
  return -1;
}

std::vector<ExistingPatch> evolution_patches(const CmrData& data, const DiscRows& disc, const Conv& conv) {
  std::vector<ExistingPatch> patches;
  for (const auto& [species, row] : disc.by_national()) {
    // The map ascends by national number, so no older species can follow.
    if (species >= kFirstGen4Species) break;
    for (const CmrEvo& evolution : data.evolutions(species)) {
      const int target = evolution.evolves_to;
      if (target < kFirstGen4Species || target > kLastGen4Species) continue;
      const int slot = free_evolution_slot(disc.row(row));
      // Without a free slot the patch is still listed, with slot -1 and an empty entry. Otherwise
      // `conv` must have an entry for the evolution, since `value` throws on an empty result.
      const Evolution entry = slot < 0 ? Evolution() : conv.evo_entry(species, evolution).value();
      patches.push_back({row, species, slot, entry.kind, entry.param, target, data.species_name(target)});
    }
  }
  return patches;
}

std::vector<ExistingMachines> machine_patches(const CmrData& data, const DiscRows& disc, const Conv& conv) {
  constexpr int kLastOlderRow = 411;
  std::vector<ExistingMachines> patches;
  for (int row = 1; row <= kLastOlderRow; ++row) {
    // Goes through the rows and not the index, so rows that share a national number each get a
    // patch of their own.
    const int species = disc.row(row).U16(at::kNational);
    if (species == 0 || species >= kFirstGen4Species) continue;
    const PersonalRow personal = data.personal(species);
    ExistingMachines patch = {.row = row};
    for (std::size_t slot = 0; slot < conv.machine_moves().size(); ++slot) {
      const std::optional<int> machine = conv.battle_machine(conv.machine_moves()[slot]);
      // Lists only the flags that the disc's row lacks; a machine that the row allows and the
      // battle game doesn't stays as it is.
      if (machine && personal.learns(*machine) && disc.row(row).U8(at::kMachines + slot) == 0) {
        patch.slots.push_back(static_cast<int>(slot));
      }
    }
    if (!patch.slots.empty()) patches.push_back(std::move(patch));
  }
  return patches;
}

} // namespace

SpeciesSet gen4_species(const CmrData& data, ZorvTables& tables, SpeciesTable disc_rows,
                        const std::map<int, PlanIn>& plan, const std::set<std::string>& added_moves,
                        const PackContent& content) {
  const DiscRows disc(std::move(disc_rows));
  // Takes the index by national number from `disc`, which must therefore be built and checked
  // first.
  const Conv conv(data, tables, disc.by_national(), added_moves, content);
  SpeciesSet set;
  for (int species = kFirstGen4Species; species <= kLastGen4Species; ++species) {
    set.rows.push_back(new_species(species, data, disc, plan, conv));
  }
  // The species were built by national number, while the set goes by row.
  std::ranges::sort(set.rows, {}, &SpeciesRec::row);
  set.patches = evolution_patches(data, disc, conv);
  set.machines = machine_patches(data, disc, conv);
  const base::ByteView first_row = disc.row(1).bytes();
  // Copies the bytes, because `disc` ends with this function.
  set.flag_bytes.assign(first_row.begin(), first_row.end());
  return set;
}

} // namespace cmr
