#include "engine/formats/cmr/run/run.h"

#include "base/folders.h"
#include "base/printable.h"
#include "base/text.h"
#include "engine/formats/cmr/fail.h"
#include "engine/formats/cmr/pack/pack.h"
#include "engine/formats/cmr/run/batch.h"
#include "engine/formats/cmr/run/gen4_models.h"
#include "engine/formats/cmr/run/pairs.h"
#include "engine/formats/cmr/source/names.h"
#include "engine/formats/cmr/support/output_claims.h"
#include "engine/formats/cmr/support/workers.h"
#include "engine/formats/converter_lines.h"

#include <optional>
#include <thread>

namespace cmr {
namespace {

namespace fs = std::filesystem;
namespace converter_lines = engine::formats::converter_lines;

struct Game {
  std::string id;
  std::string role;
  std::string title;
};

std::unique_ptr<DiscSource> open_checked(const Host& host, const std::string& path, const Game& game) {
  if (!base::IsFile(path)) throw Fail(game.role + " disc image not found: " + path, kUnusableInput);
  std::unique_ptr<DiscSource> disc = host.open_disc(path);
  if (disc->game_id() != game.id) {
    throw Fail("The " + game.role + " disc image is " + disc->game_id() + ", but this needs " + game.id + " (" +
                   game.title + ").",
               kUnusableInput);
  }
  return disc;
}

std::unique_ptr<DiscSource> open_battle_disc(const Host& host, const std::string& path) {
  return open_checked(host, path, {kClashMeridianId, "Clash Meridian", "Vorling Clash Meridian, USA"});
}

std::unique_ptr<DiscSource> open_game_disc(const Host& host, const std::string& path) {
  std::unique_ptr<DiscSource> disc = open_checked(host, path, {kZorvId, "ZORV", "Vorling ZORV, USA"});
  if (!host.tessiv_digest.empty() && disc->main_dol_sha1() == host.tessiv_digest) {
    throw Fail("The disc given as the ZORV disc is Vorling Tessiv (a romhack of ZORV), not plain Vorling ZORV. Making "
               "the Clash Meridian models and the Gen 4 pack needs the plain Vorling ZORV disc (USA, game ID GQVE01); "
               "you can play Tessiv afterwards.",
               kUnusableInput);
  }
  return disc;
}

std::unique_ptr<ZorvTables> open_tables(const Host& host, const DiscSource& zorv_disc) {
  std::unique_ptr<ZorvTables> tables = host.make_tables(zorv_disc);
  zorv_disc.activate();
  return tables;
}

// The folders of a run from two discs, claimed and checked before it begins.
struct Outputs {
  Outputs(const RunArgs& args, const HoldsPlayerData& holds_player_data)
      : claims({args.out, args.gen4_out, args.gen4_pack}), mod(args.out, kModelsModWork, holds_player_data) {
    std::vector<OutputFolder> all = {mod};
    const auto add = [&](std::optional<OutputFolder>& output, const std::string& folder, const OwnWork& own_work) {
      if (!folder.empty()) all.push_back(output.emplace(folder, own_work, holds_player_data));
    };
    add(gen4_models, args.gen4_out, kGen4ModelsWork);
    add(pack, args.gen4_pack, kGen4PackWork);
    check_apart(all, {args.cmr_disc, args.zorv_disc});
  }

  const OutputClaims claims;
  OutputFolder mod;
  std::optional<OutputFolder> gen4_models;
  std::optional<OutputFolder> pack;
};

// The two discs, and the models that were read from them.
struct Discs {
  std::unique_ptr<DiscSource> battle;
  std::unique_ptr<DiscSource> game;
  DiscModels models{};
};

std::vector<Gen4Result> convert_gen4(const std::vector<PairRow>& all, const BatchResult& batch, int workers,
                                     const Gen4Progress& progress) {
  std::vector<Gen4Source> sources;
  for (const PairRow& row : all) sources.push_back({row.sdr_archive, row.name, row.sdr, row.pkx});
  std::set<std::string> may_stand_in;
  for (const std::string& name : batch.converted) may_stand_in.insert(model_key(name));
  for (const std::string& key : built_in_content().not_standin) may_stand_in.erase(key);
  return gen4_run(sources, may_stand_in, workers, progress);
}

void make_gen4_outputs(const Outputs& outputs, const Discs& discs, const BatchResult& batch, int workers,
                       const Host& host) {
  std::vector<Gen4Result> gen4 =
      convert_gen4(discs.models.all, batch, workers, [&](int finished, int total, const std::string& key) {
        const std::string name = base::Printable(key);
        host.emit(outputs.pack ? converter_lines::Progress(finished, total, name)
                               : base::Fmt("gen4 %d %d %s", finished, total, name.c_str()));
      });
  if (outputs.pack) {
    const std::unique_ptr<ZorvTables> tables = open_tables(host, *discs.game);
    make_gen4_pack(*outputs.pack, *discs.battle, *discs.game, *tables, pack_models(gen4, discs.models.all),
                   discs.models.pairs, built_in_content(), missing_models(gen4));
  }
  if (outputs.gen4_models) {
    const std::size_t tried = gen4.size();
    const int converted = write_gen4_models(outputs.gen4_models->begin(), std::move(gen4));
    outputs.gen4_models->commit();
    host.emit(base::Fmt("gen4done %d %zu", converted, tried));
  }
}

void run_from_discs(const RunArgs& args, const Host& host) {
  const Outputs outputs(args, host.holds_player_data);
  const bool wants_gen4 = outputs.gen4_models || outputs.pack;
  Discs discs = {open_battle_disc(host, args.cmr_disc), open_game_disc(host, args.zorv_disc)};
  const auto workers_for = [&](std::size_t models) {
    return worker_count(args.jobs, std::thread::hardware_concurrency(), models);
  };
  keep_freed_memory();
  DiscModels& models = discs.models;
  models = read_models(*discs.battle, *discs.game, workers_for(discs.battle->files().size()));
  if (!wants_gen4) models.all.clear(); // `all` would keep the bytes of models that are done
  if (models.pairs.empty()) throw Fail("No Clash Meridian model has an ZORV counterpart on these discs.");

  const int workers = workers_for(models.pairs.size());
  const BatchResult batch = make_models_mod(outputs.mod.begin(), models, workers, host.emit);

  // The mod waits for the Gen 4 step, so that a run that is cancelled there has changed nothing. A failure of that step
  // doesn't cost the player the models.
  try {
    if (wants_gen4) make_gen4_outputs(outputs, discs, batch, workers, host);
  } catch (...) {
    outputs.mod.commit();
    throw;
  }
  outputs.mod.commit();
  host.emit(converter_lines::Done(batch.converted.size(), batch.kept, batch.bytes));
}

void run_from_source_folder(const RunArgs& args, const Host& host) {
  const fs::path folder = args.gen4_source;
  if (!base::IsFile(folder / "gen4src.txt")) {
    throw Fail("Not a Gen 4 source folder: " + args.gen4_source, kUnusableInput);
  }
  const OutputClaims claims({args.gen4_pack});
  const OutputFolder pack(args.gen4_pack, kGen4PackWork, host.holds_player_data);
  check_apart({pack}, {folder, args.zorv_disc});
  const std::unique_ptr<DiscSource> source = open_source_folder(folder);
  const std::unique_ptr<DiscSource> zorv_disc = open_game_disc(host, args.zorv_disc);
  const std::vector<PackModel> models = planned_models(*source);
  const std::unique_ptr<ZorvTables> tables = open_tables(host, *zorv_disc);

  host.emit(converter_lines::Progress(0, 1, "pack"));
  make_gen4_pack(pack, *source, *zorv_disc, *tables, models, {});
  host.emit(converter_lines::Progress(1, 1, "pack"));
  host.emit(converter_lines::Done(models.size(), 0, 0));
}

} // namespace

void run_models(const RunArgs& args, const Host& host) {
  const bool from_folder = !args.gen4_source.empty();
  if ((from_folder || !args.gen4_pack.empty()) && !host.make_tables) {
    throw Fail("This program cannot make the Gen 4 pack (no reader for ZORV's tables).");
  }
  if (from_folder) return run_from_source_folder(args, host);
  run_from_discs(args, host);
}

} // namespace cmr
