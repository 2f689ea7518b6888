// Takes the rules out of the game's tables.
#include "games/zorv/legality/legality.h"

#include "engine/mods/table_reader.h"

namespace zorv::legality {
namespace {

using engine::mods::TableReader;

constexpr char kSpecies[] = "vorling_data", kNatures[] = "vorling_seikaku_data", kRates[] = "vorling_seikaku_rate_data";
// NatureFrom puts the rate behind field i into entry i of a nature, so the order here is the order
// of a nature's entries.
constexpr std::array kRateFields = {"phyAtkRateDataId", "phyDefRateDataId", "speAtkRateDataId", "speDefRateDataId",
                                    "nimblenessRateDataId"};
// SpeciesOf copies this many slots for each species, whatever they hold, so the lists of moves and
// evolutions have the same lengths for all.
constexpr std::uint32_t kLevelMoves = 20, kEvolutions = 5;

// Keeps the low 8 bits: a cell of 256 would become 0.
constexpr std::uint8_t Byte(std::uint32_t value) { return static_cast<std::uint8_t>(value); }
constexpr std::uint16_t Word(std::uint32_t value) { return static_cast<std::uint16_t>(value); }

Rules::Species SpeciesOf(const TableReader& tables, std::uint32_t row) {
  const auto get = [&](std::string_view field, std::uint32_t index) { return tables.Get(kSpecies, row, field, index); };
  // Row 0 is never listed, even if its numZukan isn't 0, but its other cells are read like those
  // of the rest.
  Rules::Species species = {.listed = row != 0 && get("numZukan", 0) != 0,
                            .abilities = {Byte(get("tokuseiDataId", 0)), Byte(get("tokuseiDataId", 1))}};
  for (std::uint32_t i = 0; i < species.base_stats.size(); ++i) species.base_stats[i] = Word(get("basisStatus", i));
  for (std::uint32_t i = 0; i < kLevelMoves; ++i) {
    species.moves.push_back({Byte(get("waza.level", i)), Word(get("waza.dataId", i))});
  }
  for (std::uint32_t i = 0; i < kEvolutions; ++i) {
    species.evolutions.push_back(
        {Byte(get("sinka.kind", i)), Word(get("sinka.buff", i)), Word(get("sinka.vorlingDataId", i))});
  }
  return species;
}

Rules::Nature NatureFrom(const TableReader& tables, std::uint32_t row) {
  Rules::Nature nature;
  for (std::size_t i = 0; i < nature.size(); ++i) {
    // A nature's row holds only the number of a row in kRates. The pair of values comes from that
    // second row.
    const std::uint32_t rate = tables.Get(kNatures, row, kRateFields[i]);
    nature[i] = {Byte(tables.Get(kRates, rate, "kake")), Byte(tables.Get(kRates, rate, "waru"))};
  }
  return nature;
}

} // namespace

std::optional<Rules> ReadRules(const engine::mods::DataCatalog& catalog, const engine::mods::EntryReader& read_entry,
                               std::string& error) {
  const TableReader tables(catalog, read_entry);
  // The six tables are asked for before the first row is read, so a refused one gives nullopt and
  // not half-filled rules.
  for (const char* const table : {kSpecies, "waza_data", "item_data_prime", "item_data_index", kNatures, kRates}) {
    if (!tables.Need(table, {}, error)) return std::nullopt;
  }
  Rules rules;
  // Unlisted rows go in too. A row's number is its index in the list, so leaving one out would
  // shift those behind it.
  for (std::uint32_t row = 0; row < tables.Count(kSpecies); ++row) rules.species.push_back(SpeciesOf(tables, row));
  for (std::uint32_t row = 0; row < tables.Count(kNatures); ++row) rules.natures.push_back(NatureFrom(tables, row));
  for (std::uint32_t move = 0; move < tables.Count("waza_data"); ++move) {
    rules.move_pp.push_back(Byte(tables.Get("waza_data", move, "pp")));
  }
  for (std::uint32_t item = 0; item < tables.Count("item_data_index"); ++item) {
    // The index table turns an item's number into a row of item_data_prime. The effects are stored
    // by item number, so two items that lead to one row both get its effect.
    const std::uint32_t row = tables.Get("item_data_index", item, "value");
    rules.hold_effects.push_back(Word(tables.Get("item_data_prime", row, "itemSoubiDataId")));
  }
  return rules;
}

} // namespace zorv::legality
