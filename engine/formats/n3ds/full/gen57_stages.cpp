// Runs the stages of the Gen 5-7 pack. It is built in a work folder, where a later run goes on after the last finished
// step.
#include "base/folders.h"
#include "base/text.h"
#include "engine/formats/n3ds/data/dex_entries.h"
#include "engine/formats/n3ds/faces/index_pictures.h"
#include "engine/formats/n3ds/full/face_rows.h"
#include "engine/formats/n3ds/full/internal.h"
#include "engine/formats/n3ds/full/pack_check.h"
#include "engine/formats/n3ds/full/stamps.h"
#include "engine/formats/n3ds/full/work_folder.h"
#include "engine/formats/n3ds/packs/files.h"
#include "engine/formats/n3ds/packs/forms/forms.h"
#include "engine/formats/n3ds/packs/gen57/gen57.h"
#include "engine/formats/n3ds/packs/zorv_tables.h"
#include "engine/formats/n3ds/plan/lists.h"
#include "engine/formats/n3ds/run/model_job.h"
#include "engine/formats/n3ds/support/files.h"
#include "engine/formats/n3ds/support/output.h"

#include <algorithm>
#include <cinttypes>

namespace n3ds {
namespace {

namespace fs = std::filesystem;
using cmr::Json;

constexpr std::size_t kMostProblemsTold = 4;

// The run must have a Gen 5-7 folder. run_full returns before make_gen57_pack when there is none.
fs::path work_folder_of(const FullRun& run) { return run.folders.gen57->beside(engine::formats::MadeFolder::kWork); }

void remove_work_folder(const FullRun& run) {
  std::error_code only_costs_room;
  fs::remove_all(work_folder_of(run), only_costs_room);
}

// Files of a pack are replaced, never written into, so the two can share them where the file system allows it.
void copy_pack(const fs::path& from, const fs::path& to) {
  fs::remove_all(to);
  std::error_code no_links;
  fs::copy(from, to, fs::copy_options::recursive | fs::copy_options::create_hard_links, no_links);
  if (!no_links) return;
  // A failed attempt may have linked some of the files already, so the folder is cleared before
  // the plain copy. That copy has no error code and throws if it fails too.
  fs::remove_all(to);
  fs::copy(from, to, fs::copy_options::recursive);
}

bool skips(const FullRun& run, const std::string& step) { return name_set(run.args.gen57_skip).contains(step); }

// Does nothing when the first stage has made its plan in this run. That plan holds items of other
// packs as well, so the stages select theirs by item.pack.
void need_gen57_plan(FullRun& run) { run.need_plan({"g57", "form", "gen4"}); }

void log_nothing(const std::string&) {}

// The Gen 4 pack gets its faces together with `pack`, and is without them when it was made anew since.
bool gen4_faces_are_lost(FullRun& run, const fs::path& pack) {
  const fs::path gen4_pack = run.folders.gen4_path();
  // The two cheap tests come first, so that a plan is made only if this pack has its list of faces
  // and the Gen 4 pack lacks its own.
  if (!fs::exists(pack / kFaceList) || fs::exists(gen4_pack / kGen4FaceList)) return false;
  if (skips(run, "faces") || !base::IsFile(run.args.zorv_exe)) return false;
  need_gen57_plan(run);
  FacesArgs faces{.gen4_pack = gen4_pack, .log = log_nothing};
  add_gen4_species(faces, run.plan);
  // This tries out which species would be drawn. If there are none, name_gen4_faces writes no
  // list, and without this test a missing list would cause the same work in every run.
  return !faces.extra.empty();
}

void say_pictures_stage() { say_stage("pictures", 78, 95); }

void draw_pictures(const FullRun& run, const fs::path& pack, const fs::path& folder, const cmr::Log& log) {
  make_pictures({run.args.zorv_exe, run.args.zorv_disc}, pack, run.folders.gen4_path(), folder, say_progress, log);
}

// Pictures that are missing don't keep a pack from being complete; the player is told to make it again for them.
void draw_missing_pictures(const FullRun& run) {
  const fs::path &pack = run.folders.gen57->path(), &folder = run.destinations.pictures;
  if (folder.empty() || skips(run, "pictures") || !base::IsFile(run.args.zorv_exe)) return;
  if (!lacks_pictures(pack, folder)) return;
  say_pictures_stage();
  draw_pictures(run, pack, folder, log_nothing);
}

// A missing count gives 0. The number passes through 32 bits, so -1 would come out as 4294967295.
std::uint64_t count_in(const Json& stamp, std::string_view key) {
  const Json* const count = stamp.find(key);
  return count != nullptr ? static_cast<std::uint32_t>(count->integer) : 0;
}

// Builds the pack in steps and lets the work folder remember which are done. build_pack fills
// first_pack(); add_forms copies that to pack(), and the later steps change only the copy. Since a
// step may have been finished by an earlier run, steps pass their results on through files in the
// work folder and not through members.
class Gen57Stages {
public:
  explicit Gen57Stages(FullRun& run) : run_(run), work_(work_folder_of(run), run.inputs, run.args) {
    const std::set<int> only = number_set(args_.gen57_only);
    // An empty gen57_only means the whole range. A number outside the range is dropped without a
    // message.
    for (int nat = kFirstGen57Species; nat <= kLastGen57Species; ++nat) {
      if (only.empty() || only.contains(nat)) species_.insert(nat);
    }
  }

  void run_all() {
    if (!base::IsFile(toc_of(run_.folders.gen4_path()))) {
      throw Fail("The Gen 4 pack is not there yet (" + args_.gen4_pack + "): it is made first.");
    }
    // The plan, the tables and the review are not steps: they run every time, also when all the
    // steps are already done.
    need_gen57_plan(run_);
    read_tables();
    review_earlier_work();
    step("pack", &Gen57Stages::build_pack);
    step("forms", &Gen57Stages::add_forms);
    // This must wait until "forms" is marked as done. Until then a repeated add_forms needs the
    // first pack to copy from. Files that the copy shares as hard links stay there when these
    // names are removed.
    fs::remove_all(work_.first_pack());
    step("faces", &Gen57Stages::draw_faces);
    step("entries", &Gen57Stages::write_entries);
    step("pictures", &Gen57Stages::draw_all_pictures);
    check();
    finish();
  }

private:
  // A step is marked only after its method returns. If it throws or the program is stopped, the
  // next run starts that step from the beginning, so each step must cope with what a broken
  // attempt left behind.
  void step(std::string_view name, void (Gen57Stages::*work)()) {
    if (work_.is_done(name)) return;
    (this->*work)();
    work_.mark_done(name);
  }

  // Fills the cache from which the builders read the tables.
  void read_tables() {
    say_stage("tables", 8, 9);
    load_zorv_tables(args_.data_mods_exe, args_.zorv_disc, work_.path());
    say_progress(1, 1, "tables");
  }

  void review_earlier_work() {
    // The builder gives its folder that name last.
    if (fs::exists(work_.first_pack() / kGen57PackWork.file)) work_.mark_done("pack");
    // Once the forms are in, the first pack may be gone, so the copy is the one to compare.
    const fs::path so_far = work_.is_done("forms") ? work_.pack() : work_.first_pack();
    // The work was made to fit a certain Gen 4 pack. If that has been replaced, the steps are
    // forgotten and the pack is built again.
    if (work_.is_done("pack") && !fits_gen4_pack(so_far, run_.folders.gen4_path())) work_.forget_steps();
    if (work_.is_done("faces") && gen4_faces_are_lost(run_, work_.pack())) work_.forget_steps();
  }

  void convert_models(std::string_view pack, std::string_view progress_prefix) {
    const std::set<int> only = number_set(args_.gen57_only);
    std::vector<const PlanItem*> items;
    for (const PlanItem& item : run_.plan.items) {
      // Only items of the pack asked for are converted, "g57" or "form". The pointers lead into
      // the run's plan, which stays as it is once it has items.
      if (item.pack == pack && (only.empty() || only.contains(item.nat))) items.push_back(&item);
    }
    run_model_jobs({.garc = &run_.dump.models, .side = &run_.disc.side, .out = work_.models()}, items, args_.jobs,
                   progress_prefix);
    if (failed_models() > 0) work_.keep_for(run_.inputs);
  }

  // Reads the results from the models folder on each call. So stamp_pack still counts the failures
  // when the models were converted by an earlier run.
  ModelResults model_results() const {
    ModelResults results{.models_made = true};
    read_model_results(work_.models(), args_.data, run_.plan.items, results);
    return results;
  }

  DataOptions options_for(const fs::path& pack) const {
    DataOptions options = data_options(args_);
    options.gen4_pack = run_.folders.gen4_path();
    options.out = pack;
    options.work = work_.path();
    options.models = work_.models();
    options.converter = kConverterVersion;
    options.only = number_set(args_.gen57_only);
    options.log = log_;
    return options;
  }

  void build_pack() {
    say_stage("models", 9, 44);
    convert_models("g57", "models ");
    say_stage("data", 44, 47);
    // Removes what a stopped attempt left, including a description that would make
    // review_earlier_work take the pack for finished.
    fs::remove_all(work_.first_pack());
    make_gen57_data(options_for(work_.first_pack()), run_.plan, model_results());
  }

  void add_forms() {
    say_stage("forms", 47, 55);
    const bool wanted = !skips(run_, "forms");
    if (wanted) convert_models("form", "form model ");
    // The copy is made even if the forms are skipped, because all later steps work in pack(). A
    // stopped attempt does no harm, as copy_pack starts again from the first pack.
    copy_pack(work_.first_pack(), work_.pack());
    if (wanted) make_gen57_forms_data(options_for(work_.pack()), run_.plan, model_results());
    // Flushed before step() marks the forms as done, so that after a power cut the mark doesn't
    // stand for files that never reached the disk.
    cmr::flush_folder(work_.pack());
  }

  FacesArgs faces_args() const {
    FacesArgs faces{.game = args_.zorv_exe,
                    .zorv_disc = args_.zorv_disc,
                    .pack = work_.pack(),
                    .gen4_pack = run_.folders.gen4_path(),
                    .work = work_.faces(),
                    .data = args_.data,
                    .dump = run_.inputs.dump,
                    .garc = &run_.dump.models,
                    .species = species_,
                    .jobs = args_.jobs,
                    .runs = zorv_runs(),
                    .crlf = args_.crlf,
                    .run = [](const auto&... start) { return run_process(start...); },
                    .progress = say_progress,
                    .log = log_};
    // Gives the groups for the Gen 5-7 species. add_gen4_species then adds the Gen 4 species with
    // their groups and archives, so that one drawing serves both packs.
    for (const PlanItem& item : run_.plan.items) {
      if (item.pack == "g57" && item.skip_reason.empty()) faces.groups[item.nat] = item.group;
    }
    add_gen4_species(faces, run_.plan);
    return faces;
  }

  void draw_faces() {
    say_stage("faces", 55, 76);
    if (skips(run_, "faces")) return log_("faces skipped (test run)");
    const FacesArgs faces = faces_args();
    // A missing game program is logged but is no failure: the method returns, the step is marked
    // as done and the later steps follow.
    if (!base::IsFile(faces.game)) {
      log_("faces: the game program (zorv) was not found: the faces are not drawn");
      return say_progress(1, 1, "faces (not drawn: zorv was not found)");
    }
    try {
      // A Fail goes on with its own text. Other exceptions are turned into a Fail whose text says
      // that it was the faces that went wrong.
      make_faces(faces);
    } catch (const Fail&) {
      throw;
    } catch (const std::exception& failure) {
      throw Fail(base::Fmt("The faces could not be drawn (%s).", failure.what()));
    }
    name_gen4_faces(faces);
    name_gen57_faces(faces);
    cmr::flush_folder(faces.pack);
  }

  void write_entries() {
    say_stage("entries", 76, 78);
    // install moves every .txt file of this folder, so texts from a stopped attempt must not stay
    // in it.
    fs::remove_all(work_.entries());
    fs::create_directories(work_.entries());
    if (make_dex_entries(args_.rom, work_.entries(), log_) == 0) throw Fail(kNoDexEntries);
    cmr::flush_folder(work_.entries());
    say_progress(1, 1, "entries");
  }

  void draw_all_pictures() {
    say_pictures_stage();
    if (skips(run_, "pictures")) return log_("pictures skipped (test run)");
    draw_pictures(run_, work_.pack(), work_.pictures(), log_);
  }

  void check() {
    say_stage("check", 95, 100);
    // The check expects as many species as the constructor chose, so a run limited by gen57_only
    // is measured by its own number.
    std::vector<std::string> problems =
        check_pack(work_.pack(), species_.size(), args_.gen57_skip, !skips(run_, "faces"));
    if (problems.empty()) return;
    work_.forget_steps(); // or every later run would check the same pack
    // The minimum keeps resize from adding empty texts: of seven problems four are told, of two
    // both.
    problems.resize(std::min(problems.size(), kMostProblemsTold));
    throw Fail("The finished pack did not pass its own checks: " + base::Join(problems, " "));
  }

  // Counts the failed models among those that the dump has. Their creatures look like others in the game.
  std::int64_t failed_models() const {
    // Items of "g57" are looked up by national number, the others by name, since forms share the
    // number of their species. An item without a result is not counted as failed.
    const ModelResults results = model_results();
    return std::ranges::count_if(run_.plan.items, [&](const PlanItem& item) {
      if (!item.skip_reason.empty()) return false;
      const auto species = results.by_nat.find(item.nat);
      if (item.pack == "g57") return species != results.by_nat.end() && species->second.find("error") != nullptr;
      const auto form = results.by_name.find(item.name);
      return form != results.by_name.end() && form->second.find("error") != nullptr;
    });
  }

  Json stamp_pack() const {
    const fs::path file = work_.pack() / kGen57PackWork.file;
    Json stamp = read_json(file);
    // Adds the members that tell later runs what the pack was made from. They replace members of
    // the same name that the builder wrote.
    const Json maker = maker_members(run_.inputs);
    for (const auto& [key, value] : maker.members) stamp.set(key, value);
    // Any limit or skipped step makes the pack incomplete, even if all that was asked for has
    // succeeded.
    stamp.set("complete", args_.only.empty() && args_.gen57_only.empty() && args_.gen57_skip.empty());
    if (const std::int64_t failed = failed_models(); failed > 0) {
      stamp.set("detail", "Models that could not be converted: " + std::to_string(failed) +
                              ". The pack's folder \"reports\" says why.");
      set_contents(stamp, run_.inputs);
    }
    write_file(file, record_text(stamp, args_.crlf));
    return stamp;
  }

  void finish() {
    // The stamp is written before the pack is moved and travels with it. The counts below come
    // from the returned copy, as the work folder's pack may be gone after install.
    const Json stamp = stamp_pack();
    const Installed installed =
        install({work_.pack(), work_.entries(), work_.pictures()}, *run_.folders.gen57, run_.destinations);
    const std::uint64_t species = count_in(stamp, "species"), forms = count_in(stamp, "forms");
    log_(base::Fmt("done: %" PRIu64 " species, %" PRIu64 " forms, %" PRIu64 " bytes, %" PRIu64 " pictures", species,
                   forms, installed.bytes, installed.pictures));
    // Comes only after install has returned. If the installing is stopped, the work folder is
    // still there and the next run can go on from it.
    remove_work_folder(run_);
    say_done(species, forms, installed.bytes);
  }

  FullRun& run_;
  const FullArgs& args_ = run_.args;
  WorkFolder work_;
  // Holds `this`, and copies of it go into the options and the face arguments. The object must
  // therefore stay where it was built and outlive them.
  const cmr::Log log_ = [this](const std::string& line) { work_.log_line(line); };
  std::set<int> species_; // the species that the pack is to have
};

} // namespace

void make_gen57_pack(FullRun& run) {
  const fs::path& pack = run.folders.gen57->path();
  // A run limited by gen57_only goes through the stages even if the pack is complete. Otherwise a
  // complete pack whose Gen 4 faces are in place needs at most its missing pictures.
  if (run.args.gen57_only.empty() && gen57_pack_is_complete(pack, run.folders.gen4_path(), run.inputs) &&
      !gen4_faces_are_lost(run, pack)) {
    remove_work_folder(run); // a run may have been stopped in its last moment
    draw_missing_pictures(run);
    return say_done(0, 0, 0);
  }
  require_gen57_lists(run.args.data);
  Gen57Stages(run).run_all();
}

} // namespace n3ds
