/*
 * Produces the randomized values for a playthrough from the disc's tables and the player's
 * settings. Generate() first settles which packs take part, then reads the species and checks the
 * tables that are needed in any case. The passes follow in a fixed order, sharing one Run through
 * which they write to the same result. At the end, values equal to the disc's are removed and the
 * rest is verified. A failure at any step ends the run with a phrase, possibly with a result that
 * is half filled.
 */
#include "games/zorv/randomizer/generate.h"

#include "games/zorv/randomizer/passes/run.h"

#include <charconv>

namespace zorv::randomizer {
namespace {

// Chooses the packs, or fails when a switch is on whose species aren't loaded.
std::optional<Packs> PacksFor(const engine::randomizer::Settings& settings, std::string& error) {
  const bool gen4 = settings.Get(GetSchema(), "gen4") != 0, gen57 = settings.Get(GetSchema(), "gen57") != 0;
  if (gen4 && Gen4List().empty()) {
    error = "\"Include Gen 4 Vorling\" is on, but the Gen 4 files are not made (they come from your Vorling Clash "
            "Meridian disc)";
    return std::nullopt;
  }
  if (gen57 && (Gen57List().empty() || Gen4List().empty())) {
    error = "\"Include Gen 5-7 Vorling\" is on, but the Gen 5-7 files (and the Gen 4 ones they continue) are not made "
            "(they come from your Nuvo Solenne / Nuvo Lunette dump)";
    return std::nullopt;
  }
  // "gen57" is looked at first because it brings the Gen 4 pack along, even when the "gen4" switch
  // is off.
  return gen57 ? Packs::kGen4And57 : gen4 ? Packs::kGen4 : Packs::kNone;
}

// Checks what a run needs whatever its switches are. Tables that only one pass uses are checked
// just before that pass, so their absence doesn't stop a run without it.
bool HasBasicTables(const Tables& tables, std::string& error) {
  return tables.Need(kTrainerTable, {"darkVorlingFlags", "vorlingDataID"}, error) &&
         tables.Need(kTeamTable, {"vorlingID", "level", "wazaID"}, error) &&
         tables.Need(kShadowTable, {"deckVorlingID"}, error) && tables.Need(kShadowList, {"vorlingID"}, error) &&
         tables.Need(kBoxTable, {"item"}, error) && tables.Need(kItemTable, {"important", "price", "name"}, error) &&
         tables.Need("item_data_index", {"value"}, error) && tables.Need(kSpotTables[0], {"id"}, error);
}

bool ChangeTeams(const Run& run, std::string& error) {
  // With the three switches off, the extra fields aren't asked for at all.
  if (run.Switch("trainer_levels") + run.Switch("trainer_items") + run.Switch("trainer_natures") == 0) return true;
  if (!run.tables.Need(kTeamTable, {"holdItem", "seikakuID", "randomSetting"}, error)) return false;
  if (!run.tables.Need(kItemTable, {"itemSoubiDataId", "name"}, error)) return false;
  if (run.Switch("trainer_levels")) TrainerLevels(run);
  if (run.Switch("trainer_items") && !TrainerItems(run, error)) return false;
  if (run.Switch("trainer_natures")) TrainerNatures(run);
  return true;
}

// Later passes build on what earlier ones decided.
bool RunPasses(const Run& run, const StarterBase* starter_base, std::string& error) {
  const auto need = [&](std::string_view table, std::initializer_list<std::string_view> fields) {
    return run.tables.Need(table, fields, error);
  };
  if (run.Switch("wild")) WildSpecies(run);
  if (run.Switch("trainers")) TrainerSpecies(run);
  if (run.Switch("shadow")) ShadowSpecies(run);
  if (!ChangeTeams(run, error)) return false;
  if (run.Switch("items.ground")) GroundItems(run, starter_base != nullptr);
  if (run.Switch("abilities")) Abilities(run);
  if (run.Switch("tm_compat")) TmCompat(run);
  if (run.Switch("tm_moves")) {
    if (!need(kMachineTable, {"wazaID"}) || !need(kItemTable, {"kind", "buff", "doc"})) return false;
    if (!need(kMoveTable, {"darkWazaKind", "hidenFlag", "pp", "name", "doc", "seqId"})) return false;
    TmMovesRandom(run);
  }
  if (run.Switch("wild_levels")) {
    if (!need(kSpotTables[0], {"minLevel", "maxLevel"})) return false;
    WildLevels(run);
  }
  if (run.Switch("shops")) {
    if (!need("shopData", {"mode", "goodsIdx"}) || !need(kGoodsTable, {"value"}) || !need(kItemTable, {"kind"}))
      return false;
    ShopStock(run);
  }
  if (run.Switch("tutor_moves")) {
    if (!need(kTutorTable, {"id"}) || !need(kMachineTable, {"wazaID"})) return false;
    if (!need(kMoveTable, {"darkWazaKind", "hidenFlag", "pp", "name", "seqId"})) return false;
    TutorMoves(run);
  }
  // With the switch off this is a success. Otherwise the starter decides the outcome, and a
  // missing base is replaced by a default one.
  return !run.Switch("starter") || Starter(run, starter_base != nullptr ? *starter_base : StarterBase{}, error);
}

// Looks up the disc's value for a key of the result. A key such as "wazaID[2]" means element 2 of
// the field "wazaID"; a key without a bracket means element 0.
std::uint32_t DiscValue(const Tables& tables, std::string_view table, std::uint32_t row, std::string_view key) {
  const std::size_t bracket = key.find('[');
  std::uint32_t index = 0;
  // Reading stops at the closing bracket, which is no digit.
  if (bracket != std::string_view::npos) std::from_chars(key.data() + bracket + 1, key.data() + key.size(), index);
  return tables.Get(table, row, key.substr(0, bracket), index);
}

// Removes values that a pass set to what the disc has already. It works from the inside out:
// fields first, then rows left without a field, then tables left without a row.
void PruneUnchanged(const Tables& tables, Result& result) {
  for (auto& table : result.tables) {
    for (auto& row : table.second) {
      std::erase_if(row.second, [&](const auto& field) {
        return field.second == DiscValue(tables, table.first, row.first, field.first);
      });
    }
    std::erase_if(table.second, [](const auto& row) { return row.second.empty(); });
  }
  std::erase_if(result.tables, [](const auto& table) { return table.second.empty(); });
}

} // namespace

bool Generate(const engine::mods::DataCatalog& catalog, const engine::mods::EntryReader& read_file,
              const engine::randomizer::Settings& settings, Result& out, std::string& error,
              const StarterBase* starter_base) {
  // Clears what an earlier run left, so the passes start from an empty result.
  out = {};
  out.code = engine::randomizer::EncodeCode(GetSchema(), settings);
  const std::optional<Packs> packs = PacksFor(settings, error);
  if (!packs) return false;
  const Tables tables(catalog, read_file, *packs);
  Species species;
  if (!ReadSpecies(tables, species, error) || !HasBasicTables(tables, error)) return false;

  const StoryTeams teams = ReadStoryTeams(tables);
  const Run run = {tables, species, teams, settings, out};
  if (!RunPasses(run, starter_base, error)) return false;
  // This has to wait for the last pass, because a later pass can build on a value that an earlier
  // one wrote, and it comes before Verify(), which then sees the result as it will be handed out.
  PruneUnchanged(tables, out);
  return Verify(run, error);
}

} // namespace zorv::randomizer
