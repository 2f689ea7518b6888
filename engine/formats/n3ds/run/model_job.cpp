/*
 * Converts plan items on several threads and lets a later run skip what is finished.
 * `run_model_jobs` hands each item to `make_one`, which returns early for a whole earlier result.
 * Otherwise it drops the old report, lets `write_model` read, convert and write, and writes the
 * new report last. The path functions serve the writing, the check for earlier results and the
 * callers alike, so a change to one moves all of them together. The threads share the tally and
 * the progress count under one mutex.
 */
#include "engine/formats/n3ds/run/model_job.h"

#include "base/files.h"
#include "base/folders.h"
#include "engine/formats/cmr/drive_failed.h"
#include "engine/formats/cmr/source/fsys_members.h"
#include "engine/formats/cmr/source/names.h"
#include "engine/formats/cmr/support/workers.h"
#include "engine/formats/fsys_write.h"
#include "engine/formats/n3ds/convert/convert.h"
#include "engine/formats/n3ds/plan/model_results.h"
#include "engine/formats/n3ds/run/job_report.h"
#include "engine/formats/n3ds/support/files.h"
#include "engine/formats/n3ds/support/output.h"

#include <chrono>
#include <cmath>
#include <map>
#include <mutex>

namespace n3ds {
namespace {

namespace fs = std::filesystem;

fs::path folder_or_default(const JobContext& context, const fs::path& folder, const char* below_out) {
  return folder.empty() ? context.out / below_out : folder;
}

base::Bytes read_template(const JobContext& context, const PlanItem& item) {
  const std::string_view prefix = kDiscSourcePrefix;
  // An empty source means the disc model that the item names in `zorv_model`. With the prefix, the
  // number after it picks the disc model instead. Anything else is the path of a file and needs no
  // disc.
  if (item.source.empty() || item.source.starts_with(prefix)) {
    if (context.side == nullptr) throw Fail(kPlanNeedsDisc);
    return context.side->pkx_of(item.source.empty() ? item.zorv_model
                                                    : cmr::leading_number(item.source.substr(prefix.size())));
  }
  std::error_code error;
  std::optional<base::Bytes> file = base::ReadFile(item.source, kLargestMember, error);
  if (!file) throw Fail("cannot read " + item.source);
  return std::move(*file);
}

base::Bytes convert_item(const PlanItem& item, const Species& species, base::ByteView shell, JobFigures& figures) {
  const std::string mode = item.conversion_mode();
  if (mode == "zorv") return convert_one(species, shell, opts_zorv_species(), &figures.info, &figures.log);
  if (mode == "g4") return convert_one(species, shell, opts_gen4(item.scale), &figures.info, &figures.log);
  // Every other mode comes here. This is the one call that uses the item's step, and it gets no
  // log to fill, so the report of such a model has no "log".
  return convert_ladder(species, shell, item.scale, item.step, &figures.info);
}

base::Bytes in_own_archive(const PlanItem& item, base::Bytes model) {
  // The member takes over the bytes by move, so the model isn't copied here. `file_id` belongs to
  // the member, `gid` to the archive around it.
  const engine::formats::FsysMember member{
      .id = item.file_id, .type = cmr::kModelKind, .name = item.name, .stored = std::move(model)};
  return engine::formats::MakeFsys(item.gid, {&member, 1});
}

// Does all but the writing of the report.
JobResult write_model(const JobContext& context, const PlanItem& item) {
  const auto start = std::chrono::steady_clock::now();
  // An item that the plan has ruled out fails like any other, so `make_one` leaves a report with
  // the reason.
  if (!item.skip_reason.empty()) throw Fail(item.skip_reason);
  const Species species =
      read_part("model group " + std::to_string(item.group), [&] { return load_species(*context.garc, item.group); });
  const base::Bytes shell = read_template(context, item);

  JobFigures figures{.template_size = shell.size()};
  base::Bytes file = convert_item(item, species, shell, figures);
  // This stands before the first write, so such a model leaves no new file, and the report's
  // "scale" can be written as a number.
  if (!std::isfinite(figures.info.scale)) throw Fail("the model has no size that the game can show");
  // The size is taken before the wrapping: the report's "size" is the model alone, while the
  // result's `bytes` count the archive too.
  figures.model_size = file.size();
  if (!is_in_models_mod(item)) file = in_own_archive(item, std::move(file));
  write_file(model_path(context, item), file);
  if (item.pack == "gen4") write_file(gen4_source_model_path(gen4_source_folder(context), item), file);

  for (const auto& [role, motion] : species.motions) figures.frames_by_role.emplace_back(role, motion.frames);
  figures.seconds = std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
  return {.bytes = file.size(), .report = success_report(item, figures)};
}

// A model file by itself isn't enough, as a run may have stopped before its report. For "gen4" the
// second copy must also hold the same bytes: if a run stopped between the two writes, or the copy
// was deleted, the item is made again.
bool is_made(const JobContext& context, const PlanItem& item) {
  const fs::path model = model_path(context, item);
  if (!base::IsFile(model) || !read_whole_report(report_path(context, item), model)) return false;
  return item.pack != "gen4" ||
         text_or_empty(gen4_source_model_path(gen4_source_folder(context), item)) == text_or_empty(model);
}

} // namespace

bool is_in_models_mod(const PlanItem& item) { return item.pack == "nuvo" || item.pack == "gen4"; }

fs::path models_mod_folder(const JobContext& context) { return folder_or_default(context, context.stage, "nuvo"); }

fs::path archives_folder(const JobContext& context) {
  return context.single_folder ? context.out : folder_or_default(context, context.gen57, "gen57");
}

fs::path gen4_source_folder(const JobContext& context) {
  return folder_or_default(context, context.gen4_source, "gen4src");
}

fs::path model_path(const JobContext& context, const PlanItem& item) {
  // A plan file's run puts every model here, whatever its pack, under the item's name.
  if (context.single_folder || !is_in_models_mod(item)) {
    return archives_folder(context) / "files" / ("pkx_" + item.name + ".fsys");
  }
  // In the mod an archive is a folder, with a file for each member. Member 3 of "a.fsys" becomes
  // "fsys/a.fsys/#3"; a "gen4" item labelled "x" has an archive to itself,
  // "fsys/pkx_g4_x.fsys/#0".
  const fs::path archives = models_mod_folder(context) / "fsys";
  if (item.pack == "gen4") return archives / ("pkx_g4_" + item.label + ".fsys") / "#0";
  return archives / item.archive / ("#" + std::to_string(item.member));
}

// The folder is chosen by the same test as in `model_path`, so a report goes with its model. The
// file is named after the item even where the model is named after a member.
fs::path report_path(const JobContext& context, const PlanItem& item) {
  const fs::path folder = context.single_folder || !is_in_models_mod(item)
                              ? archives_folder(context) / "reports"
                              : folder_or_default(context, context.reports, "nuvo/reports");
  return folder / (item.name + ".json");
}

fs::path gen4_source_model_path(const fs::path& gen4_source, const PlanItem& item) {
  return gen4_source / "models" / (item.label + ".pkx");
}

JobResult make_one(const JobContext& context, const PlanItem& item) {
  const fs::path model = model_path(context, item), report = report_path(context, item);
  if (is_made(context, item)) return {.bytes = fs::file_size(model), .already_done = true};

  // An old report goes first. A run that stops after writing the model would else leave it beside the report of an
  // earlier failure, for good.
  std::error_code shows_in_the_write;
  fs::remove(report, shows_in_the_write);
  try {
    JobResult result = write_model(context, item);
    // Written only once the model is on disk, since `is_made` takes a whole report as the sign of
    // a finished model.
    write_file(report, result.report);
    return result;
  } catch (const cmr::DriveFailed&) {
    // Handlers are tried in order. This one and the next must stay above the general one, which
    // would also catch `bad_alloc` and write a report that blames the model.
    throw;
  } catch (const std::bad_alloc&) {
    throw; // this is no fault of the model's, and a mod with gaps would replace a whole one
  } catch (const std::exception& failure) {
    write_file(report, error_report(item, failure.what()));
    // The caller gets the whole reason, escaped; only the report's copy is cut.
    throw std::runtime_error(jesc(failure.what()));
  }
}

JobTally run_model_jobs(const JobContext& context, const std::vector<const PlanItem*>& items, int threads,
                        std::string_view prefix) {
  JobTally tally;
  std::int64_t done = 0;
  std::mutex mutex;
  // `emplace` keeps the index that is there already: when jobs 0 and 2 share a path the map holds
  // 0, and job 2 fails instead of writing the file at the same time as job 0. The map is filled
  // before the threads start and then only read, so it needs no lock.
  std::map<fs::path, std::size_t> first_job_of;
  for (std::size_t index = 0; index < items.size(); ++index)
    first_job_of.emplace(model_path(context, *items[index]), index);

  cmr::run_jobs(items.size(), threads, [&](std::size_t index) {
    const PlanItem& item = *items[index];
    // The lock is taken only after `make_one`, or the conversions would run one at a time. The
    // counting after it in the `try` can't throw, so the handler below doesn't lock a second time.
    std::unique_lock lock(mutex, std::defer_lock);
    try {
      if (first_job_of.at(model_path(context, item)) != index) throw Fail("an earlier job makes the same file");
      const JobResult result = make_one(context, item);
      lock.lock();
      // A model that was already done counts as made too, with the size of its file.
      ++tally.made;
      tally.bytes += result.bytes;
    } catch (const cmr::DriveFailed&) {
      throw;
    } catch (const std::bad_alloc&) {
      throw;
    } catch (const std::exception& failure) {
      lock.lock();
      tally.failures.push_back(item.name + ": " + failure.what());
    }
    // Success and failure both arrive with the lock held, so the count and the progress lines go
    // up in step.
    say_progress(++done, std::ssize(items), std::string(prefix) + item.name);
  });
  return tally;
}

} // namespace n3ds
