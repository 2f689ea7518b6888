// Takes the rules out of the game's tables.
#include "games/zorv/legality/legality.h"

#include <algorithm>

namespace zorv::legality {
namespace {

using engine::mods::DataField;

// The disc's own rows of one table. What it lacks is named in `missing`, and reads as 0.
class Rows {
public:
  Rows(const engine::mods::DataCatalog& catalog, const engine::mods::EntryReader& read_entry, std::string_view name,
       std::string& missing)
      : table_(catalog.FindTable(name)), missing_(missing) {
    if (table_ != nullptr && !table_->places.empty()) {
      const engine::mods::DataPlace& place = table_->places.front();
      const std::uint64_t size = std::uint64_t{table_->row_count} * table_->row_size;
      if (read_entry(place.archive, place.entry, entry_) && base::BigEndian(entry_).Holds(place.offset, size)) {
        count_ = table_->row_count;
      }
    }
    if (count_ == 0) missing_ = name;
  }

  std::uint32_t count() const { return count_; }

  // All elements of a field.
  std::vector<std::uint16_t> List(std::uint32_t row, std::string_view name) const {
    std::vector<std::uint16_t> values;
    if (row >= count_) return values;
    const auto field = std::ranges::find(table_->fields, name, &DataField::name);
    if (field == table_->fields.end()) {
      missing_ = name;
      return values;
    }
    const std::uint64_t at = table_->places.front().offset + std::uint64_t{row} * table_->row_size;
    const base::ByteView bytes = base::BigEndian(entry_).Slice(at, table_->row_size);
    for (std::uint32_t i = 0; i < field->count; ++i) {
      values.push_back(static_cast<std::uint16_t>(engine::mods::ReadDataField(bytes, *field, i)));
    }
    return values;
  }

  template <typename Number = std::uint16_t>
  Number Value(std::uint32_t row, std::string_view name, std::size_t index = 0) const {
    const std::vector<std::uint16_t> values = List(row, name);
    return index < values.size() ? static_cast<Number>(values[index]) : 0;
  }

private:
  const engine::mods::DataTable* table_;
  std::string& missing_;
  base::Bytes entry_;
  std::uint32_t count_ = 0;
};

Rules::Species SpeciesOf(const Rows& table, std::uint32_t row) {
  Rules::Species species{.listed = row != 0 && table.Value(row, "numZukan") != 0};
  for (std::size_t i = 0; i < 2; ++i) species.abilities[i] = table.Value<std::uint8_t>(row, "tokuseiDataId", i);
  for (std::size_t i = 0; i < 6; ++i) species.base_stats[i] = table.Value(row, "basisStatus", i);
  for (std::size_t i = 0; const std::uint16_t move : table.List(row, "waza.dataId")) {
    species.moves.push_back({table.Value<std::uint8_t>(row, "waza.level", i++), move});
  }
  for (std::size_t i = 0; const std::uint16_t target : table.List(row, "sinka.vorlingDataId")) {
    species.evolutions.push_back(
        {table.Value<std::uint8_t>(row, "sinka.kind", i), table.Value(row, "sinka.buff", i), target});
    ++i;
  }
  return species;
}

Rules::Nature NatureFrom(const Rows& natures, const Rows& rates, std::uint32_t row) {
  constexpr std::array kFields = {"phyAtkRateDataId", "phyDefRateDataId", "speAtkRateDataId", "speDefRateDataId",
                                  "nimblenessRateDataId"};
  Rules::Nature nature;
  for (std::size_t i = 0; i < kFields.size(); ++i) {
    const std::uint32_t rate = natures.Value(row, kFields[i]);
    nature[i] = {rates.Value<std::uint8_t>(rate, "kake"), rates.Value<std::uint8_t>(rate, "waru")};
  }
  return nature;
}

} // namespace

std::optional<Rules> ReadRules(const engine::mods::DataCatalog& catalog, const engine::mods::EntryReader& read_entry,
                               std::string& error) {
  std::string missing;
  const auto rows = [&](std::string_view name) { return Rows(catalog, read_entry, name, missing); };
  const Rows species = rows("vorling_data"), moves = rows("waza_data");
  const Rows items = rows("item_data_prime"), item_rows = rows("item_data_index");
  const Rows natures = rows("vorling_seikaku_data"), rates = rows("vorling_seikaku_rate_data");

  Rules rules;
  for (std::uint32_t row = 0; row < species.count(); ++row) rules.species.push_back(SpeciesOf(species, row));
  for (std::uint32_t row = 0; row < moves.count(); ++row) rules.move_pp.push_back(moves.Value<std::uint8_t>(row, "pp"));
  for (std::uint32_t item = 0; item < item_rows.count(); ++item) {
    rules.hold_effects.push_back(items.Value(item_rows.Value(item, "value"), "itemSoubiDataId"));
  }
  for (std::uint32_t row = 0; row < natures.count(); ++row) rules.natures.push_back(NatureFrom(natures, rates, row));
  if (missing.empty()) return rules;
  error = "the game's tables lack " + missing;
  return std::nullopt;
}

} // namespace zorv::legality
