// Writes the data files that add the new moves and species. In every language a row's key is its English name.
#include "engine/formats/cmr/errors.h"
#include "engine/formats/n3ds/data/numbering.h"
#include "engine/formats/n3ds/data/nuvo.h"
#include "engine/formats/n3ds/data/text.h"
#include "engine/formats/n3ds/packs/gen57/steps.h"
#include "engine/formats/n3ds/packs/languages.h"

namespace n3ds::gen57 {
namespace {

using cmr::Json;

constexpr char kProvenance[] = "Made by nuvo_models from your own dump: game data, never in the repository.";

// Nests the rows two levels deep, so that the file reads {"_note": ..., "add": {table: rows}}. The
// rows are moved along, not copied, so a caller hands them over for good.
void write_added_rows(const Build& build, const std::string& member, std::string_view table, Json rows) {
  Json add;
  add.set(table, std::move(rows));
  build.files.write(member, noted(kProvenance, "add", std::move(add)).dump(1, false));
}

// Leaves out the members that are the builder's own.
Json move_entries(const std::vector<std::pair<std::string, Json>>& rows) {
  // An explicit object, since a default Json is null: without new moves the table is still written
  // as an empty object.
  Json entries = Json::object();
  for (const auto& [name, row] : rows) {
    // `set` gives back the stored copy, and the underscored members, such as "_fairy", are erased
    // from that copy. The rows in `MovesBuilt` stay whole.
    std::erase_if(entries.set(name, row).members, [](const auto& member) { return member.first.starts_with('_'); });
  }
  return entries;
}

// Takes the row by value, because the same row serves every language and each call adds its own
// texts. The face and the two cry fields are set only for a species that has them; otherwise they
// are absent, not null or 0.
Json species_entry(const Build& build, const Assets& assets, int nat, Json row, const char* lang) {
  Json text;
  text.set("name", shown(build.dump.line(lang, kSpeciesNames, nat)));
  text.set("typeName", shown_category(build.dump.line(lang, kSpeciesKinds, nat)));
  row.set("text", std::move(text));
  if (assets.faces.contains(nat)) row.set("face", face_member(nat));
  if (const auto cry = assets.cries.by_nat.find(nat); cry != assets.cries.by_nat.end()) {
    row.set("nakigoeId", cry->second.number);
    row.set("voice", cry->second.voice);
  }
  return row;
}

// Starts from the summary that `build_row` made and adds what the earlier steps found. Unlike in
// the data files, a missing model, wave or cry is set as null here, so each report has the same
// members.
Json species_report(const Build& build, const Assets& assets, int nat, const RowBridge& made) {
  const auto model = assets.models.reports.find(nat);
  const Json* wave = assets.cry_waves.find(std::to_string(nat));
  const auto cry = assets.cries.by_nat.find(nat);
  Json report = made.summary;
  report.set("notes", jstrs(made.notes));
  report.set("nat", nat);
  report.set("name", build.dump.line("en", kSpeciesNames, nat));
  report.set("row", gen57_species_row(nat));
  report.set("standin", cmr::map_at(build.stand_ins, nat));
  report.set("model", model != assets.models.reports.end() ? model->second : Json());
  report.set("cry_wave", wave ? *wave : Json());
  report.set("cry", cry != assets.cries.by_nat.end() ? cry->second.report : Json());
  return report;
}

} // namespace

// Builds each species' row once, then writes it out per language. Were the rows built inside the
// language loop, `build_row` would be handed the same pending list again for each language.
SpeciesRows add_language_files(const Build& build, const RowContext& context, const Assets& assets,
                               const MovesBuilt& moves) {
  SpeciesRows species{.reports = Json::array()};
  for (const int nat : build.species) {
    const int stand_in = cmr::map_at(build.stand_ins, nat);
    RowBridge made = build_row(context, nat, stand_in, nat, gen57_model_number(nat), &species.pending);
    species.reports.items.push_back(species_report(build, assets, nat, made));
    species.by_nat[nat] = std::move(made.row);
  }
  // `pass` indexes `kLangs`, `kDumpLang` and `moves.rows` alike, so the three must keep the same
  // order and length.
  for (std::size_t pass = 0; pass < kLangs.size(); ++pass) {
    const std::string folder = data_folder_of(kLangs[pass]);
    write_added_rows(build, folder + "/01_moves.json", "moves", move_entries(moves.rows.at(pass)));
    Json entries = Json::object();
    for (const auto& [nat, row] : species.by_nat) {
      // The key is read from the English names, while the texts come from the language of this
      // pass.
      entries.set(build.dump.line("en", kSpeciesNames, nat), species_entry(build, assets, nat, row, kDumpLang[pass]));
    }
    write_added_rows(build, folder + "/02_species.json", "vorling", std::move(entries));
  }
  return species;
}

} // namespace n3ds::gen57
