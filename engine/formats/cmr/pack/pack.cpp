/*
 * Builds the Gen 4 pack in a work folder and commits it when all is written. `make_gen4_pack` runs
 * `write_pack`, which converts the moves and species, joins the species rows with their models and
 * media into creatures, and writes the game files, JSON documents and texts from these. The order
 * of the steps is fixed by what they hand on: the species need the added moves, the machines the
 * new species, and the items the machines. The creatures only point to their models and media, so
 * both must outlive the last write.
 */
#include "engine/formats/cmr/pack/pack.h"

#include "base/text.h"
#include "engine/formats/cmr/fail.h"
#include "engine/formats/cmr/pack/internal.h"
#include "engine/formats/cmr/rows/items.h"
#include "engine/formats/cmr/rows/machines.h"
#include "engine/formats/cmr/rows/moves.h"
#include "engine/formats/cmr/rows/names.h"
#include "engine/formats/cmr/source/names.h"
#include "engine/formats/cmr/support/output_folder.h"

#include <algorithm>

namespace cmr {
namespace {

using namespace gen4;
namespace fs = std::filesystem;

constexpr int kPackVersion = 2;

// Of two models for one species, or with one name, the later counts.
struct ModelPlan {
  std::map<int, PlanIn> by_species;
  std::map<std::string, const PackModel*> by_name;
};

// The plan keeps pointers into `models`, so that vector must stay alive and unchanged as long as
// the plan is used.
ModelPlan plan_models(const std::vector<PackModel>& models, const std::vector<PairRow>& pairs) {
  std::map<std::string, int> numbers; // national numbers by model key
  for (const PairRow& pair : pairs) {
    // A pair whose archive name gives no number is left out.
    if (const std::optional<int> number = archive_number(pair.sdr_archive)) numbers[model_key(pair.name)] = *number;
  }

  ModelPlan plan;
  for (const PackModel& model : models) {
    // The name becomes part of a file name in the pack, so a model with any other kind of name
    // enters neither map.
    if (!is_plain_file_name(model.name)) continue;
    const bool is_paired = model.standin_id == 0 && !model.standin.empty();
    plan.by_species[model.number] = {model.name, is_paired ? numbers[model_key(model.standin)] : model.standin_id};
    plan.by_name[model.name] = &model;
  }
  return plan;
}

// The files that the pack extends, as the game's disc spells them.
struct DiscNames {
  // Finds the four files whatever the case of their names, and throws `DamagedSource` when one is
  // absent.
  explicit DiscNames(const DiscSource& disc) {
    const DiscSource::Files files = disc.files();
    const auto spelled = [&files](const char* wanted, const std::string& missing) {
      const auto is_wanted = [wanted](const auto& file) { return base::SameIgnoringCase(file.first, wanted); };
      // Searches from the back, so of several names that differ only in case the last one counts.
      const auto last = std::find_if(files.rbegin(), files.rend(), is_wanted);
      if (last == files.rend())
        throw DamagedSource("The ZORV disc has no " + missing + ". The disc image may be damaged.");
      return last->first;
    };
    // The list and the faces share one message, which names both when either is missing.
    const std::string list_or_faces = std::string(kArchiveList) + " / " + kFaceArchive;
    archive_list = spelled(kArchiveList, list_or_faces);
    faces = spelled(kFaceArchive, list_or_faces);
    cries = spelled(kCryArchive, kCryArchive);
    icons = spelled(kIconArchive, kIconArchive);
  }

  std::string archive_list, faces, cries, icons;
};

// Writes an archive for each creature with a new model, then the four extended files of the disc.
void write_game_files(const fs::path& folder, const DiscSource& disc, const DiscNames& names,
                      const Creatures& creatures) {
  for (const Creature& creature : creatures) {
    if (!creature.pkx) continue;
    write_file(folder / (model_archive_name(*creature.pkx.thing) + ".fsys"), model_archive(creature.pkx));
  }
  const auto extend = [&](const std::string& name, base::Bytes (*with_new)(base::ByteView, const Creatures&)) {
    // The pack's file keeps the disc's own spelling of the name. It is made and written inside the
    // callback, while the view of the disc's file is at hand.
    read_disc_file(disc, name, [&](base::ByteView file) { write_file(folder / name, with_new(file, creatures)); });
  };
  extend(names.cries, with_cries);
  extend(names.archive_list, with_models);
  extend(names.faces, with_faces);
  extend(names.icons, with_icons);
}

// When there is nobody to add, the files would only lower the odds of the game's own.
void write_spots(const fs::path& folder, const Creatures& creatures, const std::vector<SpotTable>& spots) {
  if (spots.empty()) return;
  const SpotFiles files = spot_files(creatures, spots);
  write_file(folder / "spots.json", file_text(files.odds));
  write_file(folder / "spots_tables.txt", files.rows);
}

// Gives the key of each new species, as one word, and its national number.
std::vector<std::pair<std::string, int>> new_species(const Creatures& creatures) {
  std::vector<std::pair<std::string, int>> species;
  for (const Creature& creature : creatures) {
    if (creature.is_new()) species.emplace_back(underscored(creature.key), creature.species);
  }
  return species;
}

// The counts take in the game's own rows among the creatures, not only the new species. A source
// whose id isn't that of the source folder is described as the battle game's disc.
Json description(const DiscSource& source, const Creatures& creatures, std::size_t missing) {
  const bool is_from_handheld = source.game_id() == kSourceFolderId;
  Json pack;
  pack.set("id", is_from_handheld ? "nuvo-gen4" : "clash-meridian-gen4");
  pack.set("version", kPackVersion);
  pack.set("species", creatures.size());
  pack.set("models", std::ranges::count_if(creatures, [](const Creature& one) { return bool(one.pkx); }));
  pack.set("cries", std::ranges::count_if(creatures, [](const Creature& one) { return bool(one.cry); }));
  if (missing > 0) { // the launcher shows it with the pack
    pack.set("detail", base::Fmt("%zu could not be converted: see conversion_log.txt", missing));
  }
  pack.set("game", kZorvId);
  pack.set("generated_from", is_from_handheld ? "CTR-P-H5T" : kClashMeridianId);
  return pack;
}

void write_pack(const OutputFolder& folder, const DiscSource& gen4_source, const DiscSource& zorv_disc,
                ZorvTables& tables, const std::vector<PackModel>& models, const std::vector<PairRow>& pairs,
                const PackContent& content, const MissingModels& missing) {
  const CmrData data(gen4_source);
  const MovesOut moves = gen4_moves(data, tables, content);
  const ModelPlan plan = plan_models(models, pairs);
  // Stands ahead of the first write and of the costly media steps, so a disc without one of the
  // files stops the build early.
  const DiscNames names(zorv_disc);
  const SpeciesSet species =
      gen4_species(data, tables, read_species_table(zorv_disc), plan.by_species, moves.added_moves, content);

  const fs::path work = folder.begin();
  const Media media = {gen4_cries(gen4_source), gen4_faces(gen4_source, zorv_disc), gen4_icons(gen4_source, zorv_disc)};
  const Creatures creatures = gather_creatures(species.rows, plan.by_name, media);
  const SpeciesDocument document = species_document(creatures, species, content);
  write_file(work / "data" / "02_species.json", file_text(document.json));
  write_game_files(work / "files", zorv_disc, names, creatures);
  write_spots(work / "optional", creatures, content.spots);
  write_file(work / "data" / "01_moves.json", moves.text);

  // Machines are given the new species only, while the texts below go by all creatures.
  const MachinesOut machines = gen4_machines(data, tables, new_species(creatures), content);
  const ItemsOut items = gen4_items(tables, machines, content);
  write_file(work / "machines.txt", machines.text);
  write_file(work / "data" / "00_items.json", items.text);
  write_file(work / "tables.txt", tables_text(creatures, species.flag_bytes, items.lines));
  write_file(work / "evolutions.txt", evolutions_text(creatures, content.evolution_words, document.evolution_lines));
  write_file(work / "randomizer.txt", randomizer_text(creatures));
  // Goes by the same count as the "detail" in the description, which sends the reader to this log.
  if (missing.count > 0) write_file(work / "conversion_log.txt", missing.log);
  write_file(work / kGen4PackWork.file, file_text(description(gen4_source, creatures, missing.count)));
}

} // namespace

// The commit is reached only when `write_pack` returns. If it throws, the work folder isn't
// committed, which is how an earlier pack stays in place.
void make_gen4_pack(const OutputFolder& out, const DiscSource& gen4_source, const DiscSource& zorv_disc,
                    ZorvTables& tables, const std::vector<PackModel>& models, const std::vector<PairRow>& pairs,
                    const PackContent& content, const MissingModels& missing) {
  // When the tables of the two discs don't fit each other, either may be wrong.
  blame_for_damage("common.fsys: " + disc_image_of(gen4_source) + " or " + disc_image_of(zorv_disc),
                   [&] { write_pack(out, gen4_source, zorv_disc, tables, models, pairs, content, missing); });
  out.commit();
}

} // namespace cmr
