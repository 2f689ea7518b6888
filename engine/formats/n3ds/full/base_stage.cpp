// Runs the first stage: makes the models mod, and the Gen 4 pack, which cmr_models builds from its models.
#include "base/folders.h"
#include "engine/formats/converter_lines.h"
#include "engine/formats/n3ds/full/internal.h"
#include "engine/formats/n3ds/full/models_report.h"
#include "engine/formats/n3ds/full/stamps.h"
#include "engine/formats/n3ds/packs/files.h"
#include "engine/formats/n3ds/run/model_job.h"
#include "engine/formats/n3ds/support/files.h"
#include "engine/formats/n3ds/support/process.h"

#include <cstdlib>

namespace n3ds {
namespace {

namespace fs = std::filesystem;

// The folder itself is never gone, not for a moment.
void make_empty(const fs::path& folder) {
  // A link standing in the folder's place is removed by itself and a real folder made instead, so
  // the loop below cannot empty the folder that the link led to.
  if (fs::is_symlink(folder)) fs::remove(folder);
  fs::create_directories(folder);
  for (const fs::directory_entry& entry : base::ListFolder(folder)) fs::remove_all(entry);
}

// A path given in the arguments is returned without checking that it exists. Otherwise each name
// is tried in all three folders before the next name, so a cmr_models.exe in the outermost folder
// wins over a cmr_models beside this program.
std::string find_gen4_builder(const FullArgs& args) {
  if (!args.gen4_builder.empty()) return args.gen4_builder;
  const fs::path own = fs::path(args.self_path).parent_path(), above = own.parent_path();
  for (const char* name : {"cmr_models.exe", "cmr_models"}) {
    for (const fs::path& folder : {own, above / "cmr_models", above}) {
      if (base::IsFile(folder / name)) return folder / name;
    }
  }
  throw Fail("the Gen 4 pack builder (cmr_models) was not found next to this program");
}

// Fails in two cases: the builder printed an error line, or it ended with a status other than 0.
// The line is tested first because it says more than a number, and it counts even when the status
// is 0.
void run_gen4_builder(const std::string& program, const std::vector<std::string>& arguments) {
  using engine::formats::converter_lines::kError;
  std::string first_error;
  const int status = run_process(program, arguments, nullptr, {}, [&](const std::string& line) {
    if (first_error.empty() && line.starts_with(kError)) first_error = line;
  });
  // This program's own line begins with the word too.
  if (first_error.starts_with(engine::formats::converter_lines::Error(""))) first_error.erase(0, kError.size() + 1);
  if (!first_error.empty()) throw Fail(first_error);
  if (status != 0) throw Fail("the Gen 4 pack builder stopped (exit " + std::to_string(status) + ")");
}

} // namespace

void make_models_mod(const FullRun& run) {
  const FullArgs& args = run.args;
  const JobContext context{.garc = &run.dump.models,
                           .side = &run.disc.side,
                           .out = run.folders.models.path(),
                           .stage = run.folders.models.begin(),
                           .gen4_source = run.folders.gen4_source(),
                           .reports = run.folders.reports()};
  fs::create_directories(context.stage / "fsys");
  make_empty(context.gen4_source);
  make_empty(context.reports);

  std::vector<const PlanItem*> items;
  for (const PlanItem& item : run.plan.items) {
    if (is_in_models_mod(item)) items.push_back(&item);
  }
  run_model_jobs(context, items, args.jobs);

  ModelsReport report;
  // The jobs hand over their results as record files in the reports folder. That folder is emptied
  // before they run, or a record of an earlier run could be counted as one of this run.
  for (const PlanItem* item : items) report.add(*item, read_record(report_path(context, *item)));
  const PackFiles files{context.stage, args.crlf};
  cmr::Json manifest = models_manifest(run.inputs.dump, run.dump.rom.product_code, report.converted());
  set_inputs(manifest, run.inputs);
  const std::vector<std::string>& passed_over = run.disc.side.passed_over;
  // With two failed models and one damaged place passed over on the disc, the detail reads "3
  // could not be converted". Without failures neither the detail nor the contents are set.
  if (const std::size_t failed = report.failed() + passed_over.size(); failed > 0) {
    // The launcher shows it beside the number of models.
    manifest.set("detail", std::to_string(failed) + " could not be converted: see conversion_log.txt");
    set_contents(manifest, run.inputs);
  }
  if (!args.only.empty()) manifest.set("complete", false);
  files.write("mod.json", manifest.dump(2, true));
  const double seconds = run.stopwatch.seconds();
  files.write("nuvo_report.json", report.json(run.plan, seconds, args.jobs).dump(1, true));
  std::string log = report.log(seconds, args.jobs);
  for (const std::string& damage : passed_over) log += '\n' + damage + '\n';
  files.write("conversion_log.txt", log);
  // This comes after the last write to the stage folder. An exception on the way here skips the
  // commit.
  run.folders.models.commit();
}

// Needs the source folder that make_models_mod filled, and the plan. The builder makes the pack
// from that source, and only after it has succeeded are the recipe and the inputs added to the
// pack's description.
void make_gen4_pack(FullRun& run) {
  const fs::path source = run.folders.gen4_source(), pack = run.folders.gen4_path();
  complete_gen4_source(run.args, run.plan, source, {});
  // The builder is a separate process that writes to the pack's folder, so the claim on that
  // folder is lent for the length of this call.
  run.claims.lend(pack, [&] {
    run_gen4_builder(find_gen4_builder(run.args), gen4_builder_arguments(source, run.args.zorv_disc, pack));
  });

  cmr::Json description = read_json(pack / cmr::kGen4PackWork.file);
  description.set("recipe", kGen4Recipe);
  set_inputs(description, run.inputs);
  write_file(pack / cmr::kGen4PackWork.file, record_text(description, run.args.crlf));
  std::error_code only_costs_room;
  if (std::getenv("NUVO_KEEP_SOURCE") == nullptr) fs::remove_all(source, only_costs_room);
  std::error_code only_costs_time;
  // The reports folder goes last, since run_full takes its presence to mean that the first stage
  // did not finish. If it can't be removed, the next run makes the mod and the pack again.
  fs::remove_all(run.folders.reports(), only_costs_time);
}

} // namespace n3ds
