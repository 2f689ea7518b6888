#include "engine/formats/n3ds/full/work_folder.h"

#include "base/folders.h"
#include "engine/formats/n3ds/faces/faces.h"
#include "engine/formats/n3ds/full/stamps.h"
#include "engine/formats/n3ds/packs/files.h"
#include "engine/formats/n3ds/support/files.h"

#include <algorithm>

namespace n3ds {
namespace {

namespace fs = std::filesystem;
using cmr::Json;

constexpr char kLog[] = "gen57.log";
constexpr char kRecord[] = "state.json";

} // namespace

WorkFolder::WorkFolder(fs::path folder, const Inputs& inputs, const FullArgs& args)
    : path_(std::move(folder)), record_(read_record(path_ / kRecord)) {
  fs::create_directories(path_);
  log_.open(path_ / kLog, std::ios::app);
  log_line(std::string("==== run (nuvo_models_cpp) converter ") + kConverterVersion + " dump " + inputs.dump);

  Json maker = maker_members(inputs);
  maker.set("engine", "cpp");
  maker.set("only", args.gen57_only);
  if (!is_made_from(record_, maker)) start_anew(std::move(maker));
  if (!fits_contents(record_, inputs)) {
    forget_steps(); // the models that failed are tried again
    set_contents(record_, inputs);
  }
  write_record();

  // A step that a test run has skipped is recorded too, and mustn't pass for done in a run that wants it.
  const Json* const skipped = record_.find("skip");
  if ((skipped ? text_of(*skipped) : "") == args.gen57_skip) return;
  record_.set("skip", args.gen57_skip);
  forget_steps();
}

void WorkFolder::start_anew(Json record) {
  log_line("a new start (the work folder was for another dump, converter or subset, or other lists): wiped");
  // The record goes first: a run that is stopped half way would else leave the record of steps whose files are gone.
  fs::remove(path_ / kRecord);
  for (const fs::directory_entry& entry : base::ListFolder(path_)) {
    if (entry.path().filename() != kLog) fs::remove_all(entry);
  }
  record_ = std::move(record);
  forget_steps();
}

bool WorkFolder::is_done(std::string_view step) const {
  const Json* const done = record_.find("done");
  return done != nullptr && std::ranges::any_of(done->items, [&](const Json& name) { return text_of(name) == step; });
}

void WorkFolder::mark_done(std::string_view step) {
  if (!is_done(step)) {
    std::vector<Json> done = record_.member("done").items;
    done.emplace_back(step);
    record_.set("done", Json::array(std::move(done)));
  }
  write_record();
}

void WorkFolder::keep_for(const Inputs& inputs) {
  set_contents(record_, inputs);
  write_record();
}

void WorkFolder::forget_steps() {
  fs::remove_all(first_pack());     // it would count as a finished step
  fs::remove(faces() / kViewsFile); // it has no view for a model that was missing then
  record_.set("done", Json::array());
  write_record();
}

void WorkFolder::write_record() const { write_file(path_ / kRecord, record_.dump(-1, true)); }

void WorkFolder::log_line(const std::string& line) {
  const std::lock_guard lock(log_mutex_);
  log_ << line << std::endl;
}

} // namespace n3ds
