/*
 * Runs the modes that do a part of the work: convert a plan file, plan and convert, or build data
 * around models that are there already. The last two begin with a `PlannedRun`, which opens the
 * dump and the disc and makes the plan; the first two convert through `convert_stages`, which also
 * divides the progress bar. Folders are claimed before models or packs are written, and the claims
 * last until the mode ends. Stages and contexts only point to items, dump and disc, so whatever
 * owns these has to outlive the conversion.
 */
#include "engine/formats/n3ds/run/modes.h"

#include "base/text.h"
#include "engine/formats/cmr/support/output_claims.h"
#include "engine/formats/cmr/support/output_folder.h"
#include "engine/formats/n3ds/data/dex_entries.h"
#include "engine/formats/n3ds/data/text.h"
#include "engine/formats/n3ds/packs/forms/forms.h"
#include "engine/formats/n3ds/packs/gen57/gen57.h"
#include "engine/formats/n3ds/plan/lists.h"
#include "engine/formats/n3ds/plan/model_results.h"
#include "engine/formats/n3ds/plan/plan_file.h"
#include "engine/formats/n3ds/run/job_report.h"
#include "engine/formats/n3ds/run/model_job.h"
#include "engine/formats/n3ds/run/steps.h"
#include "engine/formats/n3ds/support/files.h"
#include "engine/formats/n3ds/support/fingerprint.h"
#include "engine/formats/n3ds/support/output.h"
#include "engine/formats/n3ds/support/process.h"

#include <algorithm>
#include <cinttypes>
#include <optional>
#include <thread>

namespace n3ds {
namespace {

namespace fs = std::filesystem;

// The items belong to a plan or a list, which must neither go away nor grow while the stage is in
// use.
struct Stage {
  std::string name;
  std::vector<const PlanItem*> items;
};

// The plan takes a twentieth of the run's share of the bar.
std::int64_t percent_after_plan(const Options& options) {
  // A run from 10 to 50 ends its plan at 10 + 40 / 20 = 12. With a share below 20 the division
  // gives 0, and the plan takes no room. The subtraction is done in 64 bits, so it can't overflow
  // an `int`.
  return options.percent_from + (std::int64_t{options.percent_to} - options.percent_from) / 20;
}

// The stages share the bar from `first_percent` on by their numbers of models.
JobTally convert_stages(const Options& options, const JobContext& context, const std::vector<Stage>& stages,
                        std::int64_t first_percent) {
  const int threads = options.jobs > 0 ? options.jobs : static_cast<int>(std::thread::hardware_concurrency());
  std::int64_t total = 0, earlier = 0;
  for (const Stage& stage : stages) total += std::ssize(stage.items);
  // With `first_percent` 4, an end at 100 and stages of 10 and 30 models, the first stage ends at
  // 4 + 10 * 96 / 40 = 28 and the second at 100. Multiplying before dividing keeps the rounding
  // below one percent.
  const auto percent_at = [&](std::int64_t models) {
    return first_percent + models * (options.percent_to - first_percent) / total;
  };

  JobTally tally;
  for (const Stage& stage : stages) {
    // An empty stage prints nothing. This also keeps `percent_at` from dividing by 0, as it is
    // called only when some stage has items.
    if (stage.items.empty()) continue;
    say_stage(stage.name, percent_at(earlier), percent_at(earlier + std::ssize(stage.items)));
    earlier += std::ssize(stage.items);
    const JobTally of_stage = run_model_jobs(context, stage.items, threads);
    tally.made += of_stage.made;
    tally.bytes += of_stage.bytes;
    tally.failures.insert(tally.failures.end(), of_stage.failures.begin(), of_stage.failures.end());
  }
  return tally;
}

// Begins the model and data-only modes. Fills in the folder of the lists.
struct PlannedRun {
  explicit PlannedRun(Options& options) : dump(options.rom) {
    say_stage("plan", options.percent_from, percent_after_plan(options));
    // As an optional the disc opens here, after the stage line; the dump is opened before it,
    // ahead of the constructor's body.
    disc.emplace(options.zorv_disc);
    options.data = find_lists(options.data);
    plan = make_plan(dump.rom, dump.detected, dump.models, disc->side,
                     {.dump = options.rom,
                      .data = options.data,
                      .packs = name_set(options.packs),
                      .only = number_set(options.only),
                      .log = say});
    // Written here and not in the modes, so a run that only plans leaves the file too.
    if (!options.write_plan.empty()) write_file(options.write_plan, plan_text(plan.items));
  }

  OpenDump dump;
  std::optional<OpenZorvDisc> disc;
  Plan plan;
};

void write_manifest(const Options& options, const PlannedRun& run, const JobContext& context) {
  const fs::path mod = models_mod_folder(context);
  // Without the folder there is no mod to describe, as when the plan has no model for it.
  if (!fs::exists(mod)) return;
  // Counts files and not the tally: the tally covers the other packs as well, while a model that
  // an earlier run left in the mod belongs in the number.
  const auto count = static_cast<std::uint64_t>(std::ranges::count_if(run.plan.items, [&](const PlanItem& item) {
    return is_in_models_mod(item) && fs::exists(model_path(context, item));
  }));
  const cmr::Json manifest = models_manifest(dump_fingerprint(options.rom), run.dump.rom.product_code, count);
  write_file(mod / "mod.json", manifest.dump(-1, false));
}

// The Gen 4 pack's builder replaces its folder too, and doesn't know of the dump.
void check_nothing_is_lost(const Options& options, const cmr::OutputFolder& pack) {
  std::vector<cmr::OutputFolder> replaced = {pack};
  std::vector<fs::path> needed = {options.rom, options.zorv_disc, options.data, options.out, options.work};
  // With both a pack folder and a builder this run replaces the Gen 4 pack, so it has to lie apart
  // from the input like `pack`. Otherwise the folder is one of those to keep.
  if (options.gen4_pack.empty() || options.gen4_builder.empty()) {
    needed.emplace_back(options.gen4_pack);
  } else {
    replaced.emplace_back(options.gen4_pack, cmr::kGen4PackWork, options.holds_player_data);
  }
  cmr::check_apart(replaced, needed);
}

void build_gen4_pack(const Options& options, const Plan& plan, cmr::OutputClaims& claims) {
  const fs::path source = gen4_source_folder({.out = options.out});
  complete_gen4_source(options, plan, source, say);
  // Without a builder the completed source is the result, and the pack is left as it is.
  if (options.gen4_builder.empty()) return;
  // The builder is a process of its own that writes the pack's folder, so the claim on that folder
  // is lent to it while it runs. Any exit code but 0 ends the mode.
  claims.lend(options.gen4_pack, [&] {
    if (run_process(options.gen4_builder, gen4_builder_arguments(source, options.zorv_disc, options.gen4_pack)) == 0) {
      return;
    }
    throw Fail("the Gen 4 pack builder (cmr_models) stopped");
  });
}

// The earlier pack gives way only to one that has its forms too.
void build_gen57_pack(const Options& options, const Plan& plan, const ModelResults& results,
                      const cmr::OutputFolder& pack) {
  DataOptions data = data_options(options);
  // The data is built where `begin` says, and `commit` puts it in place. An exception from either
  // step skips the `commit`.
  data.out = pack.begin();
  data.work = options.work;
  data.models = options.out;
  data.only = number_set(options.only);
  // The steps see only the work folder, so their messages name it. The lines shown name the folder
  // where the pack ends up.
  data.log = [&](const std::string& line) { say(replace_all(line, pack.work().string(), pack.path().string())); };
  make_gen57_data(data, plan, results);
  make_gen57_forms_data(data, plan, results);
  pack.commit();
}

} // namespace

void run_plan_file(const Options& options) {
  const cmr::OutputClaims claims({options.out});
  const OpenDump dump(options.rom);
  const std::vector<PlanItem> items = read_plan_file(options.plan);
  // The disc is optional here. `side` is built on `*disc` and is declared after it, so it is
  // destroyed first.
  const std::unique_ptr<cmr::DiscSource> disc = options.zorv_disc.empty() ? nullptr : open_iso(options.zorv_disc);
  const std::unique_ptr<ZorvSide> side = disc ? std::make_unique<ZorvSide>(*disc) : nullptr;

  Stage stage{options.stage};
  for (const PlanItem& item : items) {
    // All lines are checked before the first conversion, so a missing disc stops the run at once
    // and not after hours of models.
    if (!side && item.source.starts_with(kDiscSourcePrefix)) throw Fail(kPlanNeedsDisc);
    stage.items.push_back(&item);
  }
  const JobContext context{.garc = &dump.models, .side = side.get(), .out = options.out, .single_folder = true};
  fs::create_directories(context.out / "files");
  fs::create_directories(context.out / "reports");
  // This mode has no "plan" stage, so the models get the bar from its start.
  const JobTally tally = convert_stages(options, context, {stage}, options.percent_from);
  say_done(tally.made, tally.failures.size(), tally.bytes);
}

void run_models(Options options) {
  // A full run may have been given these folders below `out` as its own.
  const JobContext folders{.out = options.out};
  // The claims come before the plan, so a folder that can't be claimed stops the run before the
  // dump is read.
  const cmr::OutputClaims claims({options.out, models_mod_folder(folders), archives_folder(folders)});
  const PlannedRun run(options);
  if (options.plan_only) return say_done(0, 0, 0);

  Stage of_mod{"base"}, species{"models"}, forms{"forms"};
  // "nuvo" and "gen4" items go to the first stage, "g57" to the second and all others to the
  // third. The stages run in that order.
  for (const PlanItem& item : run.plan.items) {
    (is_in_models_mod(item) ? of_mod : item.pack == "g57" ? species : forms).items.push_back(&item);
  }
  const JobContext context{.garc = &run.dump.models, .side = &run.disc->side, .out = options.out};
  fs::create_directories(context.out);
  const JobTally tally = convert_stages(options, context, {of_mod, species, forms}, percent_after_plan(options));

  // This follows the conversion because the manifest counts the models on disk.
  write_manifest(options, run, context);
  // Models that failed are listed here and counted in the "done" line; they don't make the mode
  // throw.
  write_file(context.out / "nuvo_cpp_report.json",
             base::Fmt(R"({"converter": "nuvo_models_cpp %s", "failed": %s, "made": %)" PRIu64 R"(, "bytes": %)" PRIu64
                       "}",
                       kConverterVersion, quoted_list(tally.failures).c_str(), tally.made, tally.bytes));
  say_done(tally.made, tally.failures.size(), tally.bytes);
}

void run_data_only(Options options) {
  const PlannedRun run(options);
  if (options.plan_only) return say_done(0, 0, 0);

  // The default is set before the paths are made absolute, so it becomes absolute with them.
  if (options.work.empty()) options.work = options.out + "/work";
  make_absolute({&options.rom, &options.zorv_disc, &options.data, &options.out, &options.work, &options.gen4_pack,
                 &options.data_mods_exe, &options.gen4_builder, &options.dex_out});
  // Only a pack that this run builds is claimed. Without a builder the entry is empty.
  const std::string made_gen4_pack = options.gen4_builder.empty() ? "" : options.gen4_pack;
  cmr::OutputClaims claims({options.out, options.work, made_gen4_pack, options.pack_out});
  const cmr::OutputFolder pack(options.pack_out, kGen57PackWork, options.holds_player_data);
  // This has to come before the Gen 4 source and either pack are built, while nothing has been
  // replaced yet.
  check_nothing_is_lost(options, pack);

  // With `no_models` the results stay empty, and the builders learn from `models_made` that none
  // were meant to be read.
  ModelResults results{.models_made = !options.no_models};
  if (results.models_made) read_model_results(options.out, options.data, run.plan.items, results);

  if (!options.gen4_pack.empty()) build_gen4_pack(options, run.plan, claims);
  require_gen57_lists(options.data);
  say_stage("data", options.percent_from, options.percent_to);
  build_gen57_pack(options, run.plan, results, pack);
  // No entries at all count as a failure. The gen57 pack is already in place by then and stays.
  if (!options.dex_out.empty() && make_dex_entries(options.rom, options.dex_out, say) == 0) throw Fail(kNoDexEntries);
  say_done(0, 0, 0);
}

} // namespace n3ds
