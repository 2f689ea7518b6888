/*
 * Builds the Gen 5-7 pack from a dump of the handheld game, the battle game's disc and the lists.
 * The names and the plan are checked before the working folder is made. The steps then share one
 * Build, and what they make of models, cries and faces gathers in the assets, from which the
 * language and table files are written. Their order matters, as later steps take the results of
 * earlier ones. All files go into the working folder, which is committed at the end, so a failure
 * on the way commits nothing.
 */
#include "engine/formats/n3ds/packs/gen57/gen57.h"

#include "base/text.h"
#include "engine/formats/cmr/source/disc_source.h"
#include "engine/formats/n3ds/data/numbering.h"
#include "engine/formats/n3ds/data/nuvo.h"
#include "engine/formats/n3ds/fail.h"
#include "engine/formats/n3ds/packs/abilities.h"
#include "engine/formats/n3ds/packs/gen57/steps.h"
#include "engine/formats/n3ds/packs/languages.h"
#include "engine/formats/n3ds/packs/model_files.h"
#include "engine/formats/n3ds/plan/zorv_side.h"

#include <cinttypes>

namespace n3ds {
namespace {

using cmr::Json;

// The length is in bytes; a real name has a dozen letters.
constexpr std::size_t kLongestSpeciesName = 255;

// An English name is a word of "tables.txt", is repeated for every evolution into its species, and is the key of its
// row. The game numbers the rows as they come, so one key for two species would move all later ones.
void check_species_names(Nuvo& dump, const std::vector<int>& species) {
  constexpr char kDamaged[] = "the dump's species names are damaged: ";
  // The length is checked for all names of the dump, but line breaks and doubles only for the
  // species of this pack.
  for (const std::string& name : dump.lines("en", kSpeciesNames)) {
    if (name.size() > kLongestSpeciesName) throw Fail(base::Fmt("%sone has %zu bytes", kDamaged, name.size()));
  }
  std::set<std::string_view> taken;
  for (const int nat : species) {
    const std::string& name = dump.line("en", kSpeciesNames, nat);
    if (name.find_first_of("\r\n") != std::string::npos) throw Fail(base::Fmt("%s%d has two lines", kDamaged, nat));
    if (!taken.insert(name).second) throw Fail(base::Fmt("%s%d has that of another", kDamaged, nat));
  }
}

// An empty `only` means all species of the range. Numbers outside the range are passed over, and
// the result rises by number.
std::vector<int> species_of(const std::set<int>& only) {
  std::vector<int> species;
  for (int nat = kFirstGen57Species; nat <= kLastGen57Species; ++nat) {
    if (only.empty() || only.contains(nat)) species.push_back(nat);
  }
  return species;
}

// Maps each species to the battle game's model that the plan gives it. A species without one is an
// error here, so that later steps can look up any species of the pack.
std::map<int, int> stand_ins_of(const Plan& plan, const std::vector<int>& species) {
  std::map<int, int> stand_ins;
  for (const PlanItem& item : plan.items) {
    if (item.pack == "g57") stand_ins[item.nat] = item.zorv_model;
  }
  for (const int nat : species) {
    if (stand_ins.contains(nat)) continue;
    throw Fail(base::Fmt("The Gen 5-7 pack needs species %d, which --only or --packs has left out of the plan.", nat));
  }
  return stand_ins;
}

// Makes the working folder, with the folders that every pack has.
std::string begin_pack(const cmr::OutputFolder& out) {
  const std::filesystem::path work = out.begin();
  for (const char* folder : {"files", "data", "reports", "textures/faces"}) {
    std::filesystem::create_directories(work / folder);
  }
  return work;
}

std::string toc_name_on(const cmr::DiscSource& disc) {
  std::string name;
  for (const auto& [path, size] : disc.files()) {
    // The name is returned as the disc spells it, whatever its case.
    if (base::SameIgnoringCase(path, kTocName)) name = path;
  }
  if (name.empty()) throw Fail("the ZORV disc has no Jnfsys.toc", kUnusableInput);
  return name;
}

Json index_of(const gen57::Build& build, const gen57::Models& models, const MovesBuilt& moves) {
  Json fairy_moves = Json::array();
  for (const Json& move : moves.report.items) {
    if (jget(move, "type").integer == kFairyType) fairy_moves.items.push_back(jget(move, "name"));
  }
  Json index;
  index.set("id", "nuvo-solenne-lunette-gen57");
  index.set("version", 1);
  index.set("species", build.species.size());
  index.set("moves", moves.report.items.size());
  index.set("fairy_moves", std::move(fairy_moves));
  index.set("abilities", new_abilities(build.dump).size());
  index.set("game", cmr::kZorvId);
  index.set("generated_from", build.dump.rom.product_code);
  index.set("needs", "gen4-rows");
  index.set("evolution_rule", jget(jget(build.tables, "all"), "evo_notes"));
  if (build.options.cries) {
    // By these members the launcher sees whether the installed Gen 4 pack is the one that this pack extends.
    index.set("cry_archive", "own");
    index.set("cry_rows_reserved", gen57::kCryRowsReserved);
    // The hash is text of 16 digits with its leading zeros: 0xab becomes "00000000000000ab".
    index.set("gen4_toc", base::Fmt("%016" PRIx64, models.gen4_toc_hash));
  }
  return index;
}

} // namespace

void make_gen57_data(const DataOptions& options, const Plan& plan, const ModelResults& results,
                     const cmr::PackContent& content) {
  const cmr::OutputFolder out(options.out, kGen57PackWork, options.holds_player_data);
  // Comes before any reading or writing, so that the output can't fall together with a folder or
  // file that the pack is made from.
  cmr::check_apart({out}, {options.rom, options.zorv_disc, options.data, options.gen4_pack, options.models});

  Nuvo dump(options.rom);
  Json tables = read_json(options.data + "/gen57_tables.json");
  gen57::Assets assets{.cry_waves = read_json(options.data + "/gen57_cry_waves.json")};
  const ZorvTablesCache zorv = load_zorv_tables(options.data_mods, options.zorv_disc, options.work);
  const std::vector<int> species = species_of(options.only);
  check_species_names(dump, species);
  const std::set<int> evolved = evolved_species(dump);
  // The members are set in the order written, so a plan that lacks a species fails before
  // begin_pack() makes the folder. `tables` is moved from here; what follows must use
  // `build.tables`.
  const gen57::Build build{.options = options,
                           .dump = dump,
                           .tables = std::move(tables),
                           .species = species,
                           .stand_ins = stand_ins_of(plan, species),
                           .files = {.root = begin_pack(out), .crlf = options.crlf}};

  const std::unique_ptr<cmr::DiscSource> disc = open_iso(options.zorv_disc);
  assets.models = gen57::add_models(build, results, toc_name_on(*disc));
  // Without cries the assets keep an empty set, and index_of() leaves out the members about the
  // Gen 4 pack.
  if (options.cries) assets.cries = gen57::add_cries(build, assets.cry_waves, *disc);
  assets.faces = gen57::add_faces(build);

  const MovesBuilt moves = build_all_moves(dump, build.tables, zorv.moves, {kDumpLang.begin(), kDumpLang.end()});
  // Must follow the models, cries, faces and moves, which it takes, and come before the table
  // files and the report, which need its rows.
  const gen57::SpeciesRows rows =
      gen57::add_language_files(build, {.dump = dump, .tables = zorv, .evolved = evolved}, assets, moves);
  gen57::add_spots(build, content.spots);
  gen57::add_table_files(build, assets, moves, rows);
  build.files.write("gen57.json", index_of(build, assets.models, moves).dump(1, true));
  build.files.write("report.json", rows.reports.dump(1, true));
  // Stays behind the last write, since files written later would not be part of what is committed.
  out.commit();

  // The log is optional, and the pack is complete by now.
  if (!options.log) return;
  options.log(base::Fmt("pack %s %zu species %zu models %zu pending move entries %zu abilities", out.path().c_str(),
                        build.species.size(), assets.models.kept.size(), rows.pending.size(),
                        new_abilities(dump).size()));
}

} // namespace n3ds
