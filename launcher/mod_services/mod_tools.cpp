#include "launcher/mod_services/mod_tools.h"
#include "base/copy.h"
#include "base/fail.h"
#include "base/text.h"
#include "engine/i18n/i18n.h"
#include "engine/mods/junk.h"
#include "engine/update/download.h"

#include <algorithm>

namespace launcher::modtools {

namespace fs = std::filesystem;
using base::Fmt;
using engine::i18n::Text;
using engine::i18n::Tr;
using engine::modcheck::Category;
using engine::modcheck::Severity;

namespace {

constexpr std::chrono::seconds kLongestDiscWait{10};

// Whether the same files get this remark depends on the disc too. "more" may stand for what the game's loader says.
bool NeedsDisc(std::string_view code) {
  return code == "applies-claim" || code == "game-loader" || code == "loader-not-run" || code == "more";
}

// An older file stays until the new one is whole.
std::error_code CopyOver(const fs::path& from, const fs::path& to) {
  fs::path part = to;
  part += ".part";
  std::error_code unused;
  fs::create_directories(to.parent_path(), unused);
  std::error_code error = base::CopyFile(from, part, fs::copy_options::overwrite_existing);
  if (!error) fs::rename(part, to, error);
  if (error) fs::remove(part, unused);
  return error;
}

} // namespace

std::vector<std::string> RemarksIn(const engine::modcheck::Report& report) {
  if (report.Count(Severity::problem) > 0 || report.Count(Severity::warning) == 0) return {};
  const auto files = engine::update::Sha256Lines(report.folder);
  if (!files) return {};
  std::set<std::string> lines;
  for (const std::string& file : *files) {
    if (!engine::mods::IsJunkPath(file.substr(file.find("  ") + 2))) lines.insert(file);
  }
  bool loader_warns = false;
  for (const engine::modcheck::Finding& finding : report.findings) {
    if (finding.severity != Severity::warning) continue;
    loader_warns |= finding.code == "game-loader";
    // Its text may be in the player's language, and names folders.
    if (!NeedsDisc(finding.code)) lines.insert(finding.code + " " + finding.path + " " + std::to_string(finding.line));
  }
  std::vector<std::string> remarks = {engine::update::Sha256Hex(base::Join(lines, "\n"))};
  if (loader_warns) { // whose places are found in such texts, so only their number is the same everywhere
    lines.insert(std::to_string(report.Count(Severity::warning)));
    remarks.push_back(engine::update::Sha256Hex(base::Join(lines, "\n")));
  }
  return remarks;
}

void Tools::Init(const Host& host) {
  host_ = host;
  known_.Read(host.checked_file);
}

bool Tools::WaitPending() const { return job_.Running() || (!waiting_.empty() && !window_open_); }

void Tools::StartCheck(const std::string& id) {
  const engine::mods::ModFolder* const mod = Find(id);
  if (mod != nullptr && !Busy()) Start(TaskFor(Kind::kCheck, *mod));
}

void Tools::StartPack(const std::string& id) {
  const engine::mods::ModFolder* const mod = Find(id);
  if (mod == nullptr || Busy()) return;
  const engine::mods::Manifest& manifest = mod->manifest;
  const std::string version = manifest.version.empty() ? "" : "-" + manifest.version;
  host_.choose_zip(manifest.id + version + ".zip", [this, id](const std::string& path) { PackTo(id, path); });
}

void Tools::PackTo(const std::string& id, const std::string& zip) {
  const engine::mods::ModFolder* const mod = Find(id);
  if (mod == nullptr || zip.empty() || Busy()) return;
  if (const engine::i18n::Text refusal = host_.save_refusal(zip); !refusal.empty()) return host_.notice(refusal);
  Task task = TaskFor(Kind::kPack, *mod);
  task.zip = zip;
  Start(task);
}

void Tools::BeforeOn(const std::string& id, Checked done) { Enqueue({id, std::move(done)}); }

void Tools::BeforePlay(const std::string& id, UseNow use, Checked done) {
  Enqueue({id, std::move(done), std::move(use)});
}

void Tools::Enqueue(Waiting mod) {
  const engine::mods::ModFolder* const folder = Find(mod.id);
  if (folder != nullptr && folder->texture_pack) return mod.done(true);
  waiting_.push_back(std::move(mod));
  CheckNextWaiting();
}

bool Tools::IsPending(const std::string& id, Pending which) const {
  const auto is_it = [&](const Waiting& mod) {
    return base::SameIgnoringCase(mod.id, id) && (which == Pending::kAny || !mod.use);
  };
  return (checked_ && is_it(*checked_)) || std::ranges::any_of(waiting_, is_it);
}

void Tools::Accept(const std::string& id, const std::vector<std::string>& remarks) { known_.Add(id, remarks); }

bool Tools::WasChecked(const engine::mods::ModFolder& mod) const {
  return known_.Has(mod.manifest.id, engine::mods::ContentOf(mod.folder));
}

// Downloaded mods aren't switched on before they were looked at, however busy the launcher is.
void Tools::CheckNextWaiting() {
  while (!Busy() && !window_open_ && !waiting_.empty()) {
    Waiting next = std::move(waiting_.front());
    waiting_.pop_front();
    const engine::mods::ModFolder* const mod = Find(next.id);
    if (mod == nullptr) {
      next.done(false);
      continue;
    }
    Task task = TaskFor(Kind::kCheckBeforeOn, *mod);
    task.content = engine::mods::ContentOf(mod->folder);
    checked_ = std::move(next);
    if (approved_.contains({task.id, task.content})) {
      Decide(task, true);
    } else {
      Start(task);
    }
  }
}

std::optional<Tools::Use> Tools::UseOfChecked() const {
  return checked_ && checked_->use ? checked_->use() : std::nullopt;
}

bool Tools::NobodyUsesChecked() const {
  return checked_ && !UseOfChecked() && !IsPending(checked_->id, Pending::kToGoOn);
}

bool Tools::KnowsRemarks() const {
  return !result_.remarks.empty() && known_.Has(result_.task.id, result_.remarks.back());
}

void Tools::Decide(const Task& task, bool may_be_used, std::vector<std::string> remarks) {
  remarks.push_back(task.content);
  if (may_be_used) known_.Add(task.id, remarks);
  std::vector<Checked> waited = {std::exchange(checked_, {})->done};
  std::erase_if(waiting_, [&](Waiting& mod) {
    const bool is_it = base::SameIgnoringCase(mod.id, task.id);
    if (is_it) waited.push_back(std::move(mod.done));
    return is_it;
  });
  for (const Checked& done : waited) done(may_be_used);
}

Tools::Task Tools::TaskFor(Kind kind, const engine::mods::ModFolder& mod) const {
  const engine::mods::Manifest& manifest = mod.manifest;
  return {.kind = kind,
          .id = manifest.id,
          .name = manifest.name.empty() ? manifest.id : manifest.name,
          .version = manifest.version,
          .folder = mod.folder,
          .disc = host_.disc_path()};
}

void Tools::Start(const Task& task) {
  Log((task.kind == Kind::kPack            ? "pack "
       : task.kind == Kind::kCheckBeforeOn ? "check before switching on "
                                           : "check ") +
      task.id);
  running_ = task;
  job_.Start([this, task](const StopFlag& stop) { return Run(task, stop); });
}

JobEnd<Tools::Result> Tools::Run(const Task& task, const StopFlag& stop) const {
  Result result{.task = task};
  engine::modcheck::Options options{.folder = task.folder,
                                    .rules = host_.rules,
                                    .mods_folder = host_.mods_folder,
                                    .stop = [&] { return stop.load(); }};
  WithDisc(task.disc, stop, result.disc_note, [&](const engine::mods::LoadOptions* load) {
    options.load = load;
    if (task.kind == Kind::kPack) {
      Pack(options, result);
    } else {
      result.report = engine::modcheck::CheckMod(options);
    }
  });
  if (task.kind == Kind::kCheckBeforeOn) result.remarks = RemarksIn(result.report);
  if (result.report.Has("stopped")) return JobStopped{};
  return result;
}

void Tools::WithDisc(const std::string& disc, const StopFlag& stop, std::string& why,
                     const std::function<void(const engine::mods::LoadOptions* load)>& work) const {
  engine::mods::LoadOptions load;
  port_disc::DiscLease lease; // until the disc is closed again
  if (disc.empty() || !OpenDisc(disc, stop, lease, load, why)) return work(nullptr);
  const AtEnd close_disc(host_.close_disc);
  work(&load);
}

bool Tools::OpenDisc(const std::string& disc, const StopFlag& stop, port_disc::DiscLease& lease,
                     engine::mods::LoadOptions& load, std::string& why) const {
  if (!host_.open_disc) return base::Fail(why, Tr("this game has no deeper check"));
  lease = port_disc::DiscLease::TakeUnlessStopped(stop, kLongestDiscWait);
  if (!lease) return base::Fail(why, Tr("the launcher is still reading the disc; try again in a moment"));
  return host_.open_disc(disc, load, why);
}

void Tools::Pack(const engine::modcheck::Options& check, Result& result) const {
  const fs::path out = host_.work_folder / ("pack_" + result.task.id);
  const auto remove_out = [&] {
    std::error_code unused;
    fs::remove_all(out, unused);
  };
  remove_out();
  const AtEnd clean_up(remove_out);
  engine::modcheck::PackOptions options{.check = check, .out_folder = out};
  if (check.load != nullptr) options.disc = &check.load->disc;
  result.pack = engine::modcheck::PackMod(options);
  result.report = result.pack.report;
  if (result.pack.ok) {
    const fs::path zip = result.task.zip;
    const std::error_code error = CopyOver(result.pack.zip, zip);
    result.saved = !error;
    if (error) result.save_error = error.message();
    const fs::path& update_file = result.pack.update_file;
    if (result.saved && !update_file.empty()) {
      const std::error_code problem = CopyOver(update_file, zip.parent_path() / update_file.filename());
      if (problem) result.update_file_error = problem.message();
    }
  }
}

void Tools::Poll() {
  const auto failed = [this](const Text& text) {
    // What couldn't be checked counts as a mod with a problem.
    Result result{.task = running_, .failure = text};
    const std::string sentence = text.English();
    result.report.Problem("not-checked", "", 0, sentence.substr(0, sentence.find_last_not_of('.') + 1));
    TakeResult(std::move(result));
  };
  const auto stopped = [this] {
    Log("stopped: " + running_.id);
    if (running_.kind == Kind::kCheckBeforeOn) Decide(running_, false);
  };
  job_.Take([this](Result result) { TakeResult(std::move(result)); }, failed, stopped);
  if (window_open_ && NobodyUsesChecked()) Close(false);
  UseScriptAnswer();
  CheckNextWaiting();
}

void Tools::TakeResult(Result result) {
  result_ = std::move(result);
  const Task& task = result_.task;
  Log("done: " + task.id + ": " + (result_.failure.empty() ? Verdict(result_.report) : result_.failure).English() +
      (task.kind != Kind::kPack ? ""
       : result_.saved          ? " packed"
                                : " not packed"));
  const bool has_warnings = result_.Count(Severity::warning) > 0;
  const bool has_news = result_.Count(Severity::problem) > 0 ||
                        result_.report.Count(Severity::note, Category::safety) > 0 || (has_warnings && !KnowsRemarks());
  window_open_ = task.kind != Kind::kCheckBeforeOn || has_news;
  if (window_open_) return;
  approved_.emplace(task.id, task.content);
  if (!has_warnings && UseOfChecked() != Use::kPlaythrough && !NobodyUsesChecked()) {
    host_.notice(Text("Checked \"%s\" before switching it on: nothing wrong found.", task.name));
  }
  Decide(task, true, result_.remarks); // anew, so that they stay known for as long as the mod is used
}

void Tools::Close(bool may_be_used) {
  window_open_ = false;
  script_answer_.reset();
  const Task& task = result_.task;
  if (task.kind != Kind::kCheckBeforeOn) return;
  if (may_be_used && result_.Count(Severity::problem) == 0) approved_.emplace(task.id, task.content);
  Log((!may_be_used                          ? "kept off after the check: "
       : UseOfChecked() == Use::kPlaythrough ? "used by the playthrough after the check: "
                                             : "switching on after the check: ") +
      task.id);
  Decide(task, may_be_used, result_.remarks);
}

void Tools::UseScriptAnswer() {
  if (!window_open_ || !script_answer_) return;
  if (!*script_answer_ || result_.task.kind == Kind::kCheckBeforeOn) Close(*script_answer_);
}

Text Tools::Verdict(const engine::modcheck::Report& report) {
  const int problems = static_cast<int>(report.Count(Severity::problem));
  const int warnings = static_cast<int>(report.Count(Severity::warning));
  const int notes = static_cast<int>(report.Count(Severity::note));
  if (problems > 0) {
    return Text("Problems: %d, warnings: %d. The mod may not work, or may not be safe, as it is.", problems, warnings);
  }
  if (warnings > 0) return Text("No problems, but there are warnings to read: %d.", warnings);
  return notes > 0 ? Text("Nothing wrong found (notes to read: %d).", notes) : Text("Nothing wrong found.");
}

std::string Tools::DeepNote(const Result& result) {
  if (result.report.loader_ran) {
    const auto said = std::ranges::count(result.report.findings, "game-loader", &engine::modcheck::Finding::code);
    if (said == 0) {
      return Tr(
          "Checked against your disc: the game's own loader read the mod and found nothing wrong (table and field "
          "names, number ranges).");
    }
    return Fmt(Tr("Checked against your disc: the game's own loader read the mod and said %d things (below)."),
               static_cast<int>(said));
  }
  if (!result.task.disc.empty()) {
    return Fmt(Tr("The disc could not be used for the deeper check (%s). The other checks ran."),
               result.disc_note.c_str());
  }
  return Tr(
      "Not checked against a disc: choose your disc on the Disc page and check again to test table and field names "
      "and number ranges.");
}

void Tools::DoStep(const std::string& name, const std::string& argument, bool& ok) {
  const std::string word = base::AsciiLower(argument);
  const std::size_t equals = argument.find('=');
  if (name == "modcheck" && word != "close") {
    StartCheck(argument);
  } else if (name == "modpack" && equals != argument.npos) {
    PackTo(argument.substr(0, equals), argument.substr(equals + 1));
  } else if (name == "modcheck" || (name == "modtools" && (word == "close" || word == "keep"))) {
    script_answer_ = false;
  } else if (name == "modtools" && word == "on") {
    script_answer_ = true;
  } else {
    ok = false;
  }
  UseScriptAnswer();
}

} // namespace launcher::modtools
