/*
 * Runs the game program hidden to draw pictures or prepare shaders, and keeps mark files so that
 * finished work isn't repeated. Both methods of HiddenRuns end up in Play, which starts the game
 * with variables that choose its task, waits for it, and stops it on request or after a time
 * limit. For pictures, a Renderer goes through icons, portraits and the offer, and writes each
 * mark only after the run, so a stopped run is done again. For shaders, the game itself has to
 * leave a mark with the expected key.
 */
#include "games/zorv/launcher/hidden_runs.h"

#include "base/files.h"
#include "base/hash.h"
#include "base/text.h"
#include "games/zorv/launcher/run_mode.h"
#include "games/zorv/launcher/updates.h"
#include "launcher/sys/sys.h"
#include "launcher/sys/text.h"

#include <SDL3/SDL.h>

#include <algorithm>
#include <fstream>
#include <optional>
#include <unistd.h>

namespace zorv {
namespace {

namespace fs = std::filesystem;
namespace sys = launcher::sys;
using base::Fmt;
using launcher::FirstLine;
using Stopped = HiddenRuns::Stopped;

constexpr char kPictureVersion[] = "2"; // another one has all pictures drawn anew
constexpr int kMostTries = 2;           // how often a disc's pictures are tried
constexpr int kLastTrainer = 66;
// Numbers without a portrait. The last trainer is among them, so the loop in DrawPortraits must
// still send off its remaining items when it skips a number.
constexpr int kMissingTrainers[] = {42, 64, 66};
constexpr std::size_t kTrainersInARun = 20;

bool Exists(const fs::path& path) {
  std::error_code error;
  return fs::exists(path, error);
}

// Ignores errors, so a file that isn't there is no problem.
void Remove(const fs::path& path) {
  std::error_code error;
  fs::remove(path, error);
}

void MakeFolder(const fs::path& folder) {
  std::error_code error;
  fs::create_directories(folder, error);
}

// A mark that can't be written costs a second run, no more.
void Write(const fs::path& file, const std::string& text) { base::ReplaceFileUnflushed(file, std::string_view(text)); }

// 1 and the codes above 3 mean that the game failed; with 2 and 3 it made what it could.
bool HasDoneItsBest(std::int32_t exit_code) { return exit_code == 0 || exit_code == 2 || exit_code == 3; }

// What differs between runs. The defaults fit picture runs in the background: five minutes at
// lower priority. The phrases go into the caller's `error`.
struct Run {
  std::vector<std::string> variables; // "NAME=value"
  std::int32_t limit = 300000;        // milliseconds
  bool lower_priority = true;
  const char* not_started = "could not start the game program";
  const char* stopped = "stopped (the launcher closed, or Play was pressed)";
  const char* too_long = "the game took too long";
};

// Runs the game and returns its exit code; nothing, with a phrase, when it didn't come to an end.
std::optional<std::int32_t> Play(
    const fs::path& program, const std::string& disc, const Run& run, const Stopped& stop, std::string& error,
    const std::function<void()>& each_time = [] {}) {
  // How long each wait for the game lasts, and thus how soon a stop is noticed. A run that the
  // player waits for is checked more often.
  const std::int32_t pause = run.lower_priority ? 250 : 100;
  // Variables with the dropped prefixes are not passed on from the launcher's own environment, so
  // that `run.variables` alone choose the task: a render setting of the launcher doesn't reach a
  // shader run.
  sys::StartRequest request{
      .program = program.string(),
      .arguments = {disc},
      .folder = program.parent_path().string(),
      .hidden = true,
      .lower_priority = run.lower_priority,
      .custom_environment = true,
      .drop_prefixes = {"ZORV_RENDER_", "ZORV_INPUT_SCRIPT=", "ZORV_REPLAY", "ZORV_PREPARE_SHADERS"},
      .set_variables = run.variables,
      .new_process_group = true};
  request.set_variables.push_back("ZORV_PARENT_PID=" + std::to_string(getpid()));
  std::string reason;
  sys::Process* const game = sys::StartProgram(request, reason);
  if (game == nullptr) {
    launcher::Log("the game program couldn't be started: " + reason);
    error = run.not_started;
    return std::nullopt;
  }
  // Counts the waits, not the clock, and is one wait behind at each check. With 250 ms and the
  // limit of 300000, the check first fails at 300250, after 1202 waits or about 300.5 seconds.
  for (std::int32_t waited = 0; !sys::Ended(game, pause); waited += pause) {
    each_time();
    const bool stopped = stop();
    if (!stopped && waited <= run.limit) continue;
    sys::Stop(game);
    sys::Close(game);
    // When both apply at once, the stop gives the phrase, not the time limit.
    error = stopped ? run.stopped : run.too_long;
    return std::nullopt;
  }
  // Read before Close, after which `game` must not be used. Each way out of this function closes
  // it once.
  const std::int32_t exit_code = sys::ExitCode(game);
  sys::Close(game);
  return exit_code;
}

// The pictures of one disc: icons and backgrounds, the trainers' portraits, and those of an offer in the game. A mark
// for each tells that they are there.
class Renderer {
public:
  Renderer(const fs::path& program, const std::string& disc, const std::string& disc_id,
           const std::function<void()>& start, const Stopped& stop, std::string& error)
      : program_(program), disc_(disc), start_(start), stop_(stop), error_(error),
        rendered_(DataFolder() / "icons" / "rendered"), portraits_(SettingsFolder() / "trainer_card" / "icons"),
        offer_(DataFolder() / "icons" / "offer"), key_(launcher::SafeId(disc_id)),
        rendered_mark_(rendered_ / ("render_" + key_ + ".done")),
        portraits_mark_(portraits_ / ("portraits_" + key_ + ".done")),
        offer_mark_(offer_ / ("render_offer_" + key_ + ".done")) {}

  bool DrawAll() {
    ForgetOlderVersion();
    // A part that returns false keeps the later ones from running. Icons that end with code 2 or 3
    // leave their mark but still return false, so the portraits wait for the next call.
    return (Exists(rendered_mark_) || DrawIcons()) && DrawPortraits() && DrawOffer();
  }

private:
  void ForgetOlderVersion() {
    const fs::path version = rendered_ / "renderer_version.txt";
    if (FirstLine(version) == kPictureVersion) return;
    MakeFolder(rendered_);
    for (const fs::path& mark : {rendered_mark_, portraits_mark_, offer_mark_}) Remove(mark);
    // Written after the marks are removed: if the launcher ends in between, the next call removes
    // them again.
    Write(version, std::string(kPictureVersion) + "\n");
  }

  bool DrawIcons() {
    if (!Exists(program_)) {
      error_ = Fmt("the game program isn't there: %s", program_.c_str());
      return false;
    }
    MakeFolder(rendered_);
    // Comes only when a run is due; with the mark in place, DrawIcons isn't called at all.
    start_();
    const std::optional<std::int32_t> exit_code =
        Play(program_, disc_, {.variables = {"ZORV_RENDER_ICON=all"}}, stop_, error_);
    // Leaves before the tries are counted, so a run that was stopped or took too long doesn't use
    // one up.
    if (!exit_code) return false;
    if (*exit_code != 0) {
      error_ = Fmt("the game's render mode ended with code %lu (render_icon.txt in %s)",
                   static_cast<unsigned long>(*exit_code), rendered_.c_str());
    }
    const fs::path tries_file = rendered_ / ("render_" + key_ + ".tries");
    // Without a number in the file atoi gives 0, so this is try 1. If the game fails with code 1,
    // "1" is stored and no mark is written. The next failure makes 2, which is no longer below
    // kMostTries, so the mark is written and the disc isn't tried for ever.
    const int tries = std::atoi(FirstLine(tries_file).c_str()) + 1;
    if (!HasDoneItsBest(*exit_code) && tries < kMostTries) {
      Write(tries_file, std::to_string(tries) + "\n");
      return false;
    }
    Remove(tries_file);
    Write(rendered_mark_,
          Fmt("zorv.exe ZORV_RENDER_ICON=all exit code %d (0: all made; see render_icon.txt)\n", *exit_code));
    // Codes 2 and 3 have their mark by now but still report the error set above.
    return *exit_code == 0;
  }

  bool DrawPortraits() {
    if (Exists(portraits_mark_)) return true;
    MakeFolder(portraits_);
    std::int32_t worst = 0;
    std::vector<std::string> items;
    for (int trainer = 1; trainer <= kLastTrainer; ++trainer) {
      if (std::ranges::find(kMissingTrainers, trainer) == std::end(kMissingTrainers)) {
        items.push_back(Fmt("trainer:%d:zorv_%d:anim2", trainer, trainer));
      }
      // Sends off a batch when it is full or the numbers end. Of 66 trainers 63 remain, which
      // makes four runs: 1 to 20, 21 to 40, 41 to 61 without 42, and then 62, 63 and 65.
      if (items.empty() || (items.size() < kTrainersInARun && trainer < kLastTrainer)) continue;
      const std::optional<std::int32_t> exit_code = DrawTrainers(items);
      // The mark is still missing, so the next call draws the earlier batches again too.
      if (!exit_code) return false;
      worst = std::max(worst, *exit_code);
      items.clear();
    }
    // Unlike the icons, failed portraits aren't counted: they are tried again at each call until
    // the mark is written.
    if (!HasDoneItsBest(worst)) {
      error_ = "the trainer pictures were interrupted";
      return false;
    }
    Write(portraits_mark_, Fmt("trainer portraits: worst exit code %d\n", worst));
    return true;
  }

  // One start of the game draws the whole batch, named in a list with commas. Each batch has the
  // full time limit to itself.
  std::optional<std::int32_t> DrawTrainers(const std::vector<std::string>& items) {
    return Play(program_, disc_,
                {.variables = {"ZORV_RENDER_ICON=" + base::Join(items, ","),
                               "ZORV_RENDER_ICON_DIR=" + portraits_.string(), "ZORV_RENDER_ICON_SIZE=512"},
                 .stopped = "the trainer pictures took too long or were stopped",
                 .too_long = "the trainer pictures took too long or were stopped"},
                stop_, error_);
  }

  // The offer's creatures come with the Gen 4 pack, so a new pack has them drawn anew.
  bool DrawOffer() {
    std::error_code no_pack;
    const fs::file_time_type time =
        fs::last_write_time(SettingsFolder() / "extra_assets" / "cmr_gen4" / "gen4.json", no_pack);
    // The offer is an extra: without the pack or the program there is nothing to draw, and that is
    // no failure.
    if (no_pack || !Exists(program_)) return true;
    // The file clock's starting point differs between standard libraries, so the time is converted
    // to the system clock before it becomes the stamp.
    const auto since_1970 = std::chrono::file_clock::to_sys(time).time_since_epoch();
    const std::string stamp = std::to_string(std::chrono::duration_cast<std::chrono::nanoseconds>(since_1970).count());
    // Compares for equality, not for newer, so an older pack that is put back also has the offer
    // drawn anew.
    if (FirstLine(offer_mark_) == stamp) return true;

    MakeFolder(offer_);
    start_();
    const std::optional<std::int32_t> exit_code =
        Play(program_, disc_,
             {.variables = {"ZORV_RENDER_ICON=offer", "ZORV_CHALLENGES=gen4_rules"},
              .limit = 180000,
              .not_started = "could not start the game program for the Tamsel offer pictures",
              .too_long = "the game took too long for the Tamsel offer pictures"},
             stop_, error_);
    if (!exit_code) return false;
    if (*exit_code != 0) {
      error_ = Fmt("the game's render mode for the Tamsel offer ended with code %d", *exit_code);
      return false;
    }
    // The time was read before the run. If the pack is replaced during the drawing, the stamp no
    // longer fits and the next call draws again.
    Write(offer_mark_, stamp + "\n");
    return true;
  }

  // References to the caller's objects, so a Renderer must not outlive the call that made it.
  // RenderPictures uses it within a single expression.
  const fs::path& program_;
  const std::string& disc_;
  const std::function<void()>& start_;
  const Stopped& stop_;
  std::string& error_;
  fs::path rendered_;
  fs::path portraits_;
  fs::path offer_;
  // Members are set up in the order they are declared. The key and the folders have to stay above
  // the marks, whose paths are made of them.
  std::string key_;
  fs::path rendered_mark_;
  fs::path portraits_mark_;
  fs::path offer_mark_;
};

// The environment comes first, then SDL's folder for the user. An empty path means that neither
// could be had, and PrepareShaders gives up on it.
fs::path CacheFolder() {
  if (fs::path folder = sys::EnvPath("ZORV_CACHE_DIR"); !folder.empty()) return folder;
  char* const preferred = SDL_GetPrefPath(nullptr, kProduct);
  // Copies the path before SDL_free releases it.
  fs::path folder = preferred != nullptr ? base::WithoutTrailingSeparators(preferred) : fs::path();
  SDL_free(preferred);
  return folder;
}

// The game's list of shaders decides what there is to prepare.
std::string PreparationKey(const fs::path& list) {
  std::uint64_t hash = base::kFnvSuiteStart;
  std::ifstream file(list, std::ios::binary);
  // Reads in blocks of 65536 bytes. The last, shorter read ends the loop only after its bytes are
  // hashed, and gcount keeps leftovers of the block before out: a list of 100000 bytes is hashed
  // as 65536 and then 34464.
  for (base::Bytes block(1 << 16); file;) {
    file.read(reinterpret_cast<char*>(block.data()), static_cast<std::streamsize>(block.size()));
    hash = base::Fnv1a(hash, base::ByteView(block).first(static_cast<std::size_t>(file.gcount())));
  }
  // One line, as FirstLine compares it with the mark. A new program version or a changed list
  // gives another key, and the shaders are prepared again.
  return Fmt("1|%s|list %016llx|adapters not listed on this system", kThisVersion,
             static_cast<unsigned long long>(hash));
}

} // namespace

bool HiddenRuns::RenderPictures(const std::string& disc, const std::string& disc_id, const std::function<void()>& start,
                                const Stopped& stop, std::string& error) const {
  return Renderer(program_, disc, disc_id, start, stop, error).DrawAll();
}

bool HiddenRuns::PrepareShaders(const std::string& disc,
                                const std::function<void(std::uint32_t, std::uint32_t)>& progress, const Stopped& stop,
                                std::string& error) const {
  const fs::path list = program_.parent_path() / "initial_pipeline_cache.db";
  // Without a list or a program there is nothing to prepare, which counts as success.
  if (!Exists(list) || !Exists(program_)) return true;
  const fs::path folder = CacheFolder();
  if (folder.empty()) {
    error = "no folder for the shader caches";
    return false;
  }
  MakeFolder(folder);
  const fs::path mark = folder / "shaders_prepared.txt", progress_file = folder / "shaders_prepared.txt.progress";
  const std::string key = PreparationKey(list);
  if (FirstLine(mark) == key) return true;

  launcher::Log("shaders: preparing for this PC (" + key + ")");
  // An old mark must not pass for the result of this run, and old progress must not be reported as
  // new.
  Remove(mark);
  Remove(progress_file);
  progress(0, 0);
  // Passes progress on only when both numbers can be read, so a missing or half-written file is
  // skipped until the next wait.
  const auto report = [&] {
    unsigned done = 0, total = 0;
    if (std::sscanf(FirstLine(progress_file).c_str(), "%u %u", &done, &total) == 2) progress(done, total);
  };
  // Allows 20 minutes, with a look at the progress file about every 100 ms.
  const std::optional<std::int32_t> exit_code =
      Play(program_, disc,
           {.variables = {"ZORV_PREPARE_SHADERS=" + mark.string(), "ZORV_PREPARE_SHADERS_KEY=" + key},
            .limit = 1200000,
            .lower_priority = false, // the player waits for it
            .stopped = "stopped (the launcher closed)",
            .too_long = "took too long"},
           stop, error, report);
  if (!exit_code) return false;
  // Catches what the game wrote between the last wait and its end.
  report();
  Remove(progress_file);
  // Exit code 0 alone isn't enough: the game must also have written this very key, or the next
  // call would prepare everything again.
  if (*exit_code == 0 && FirstLine(mark) == key) return true;
  error = Fmt("the game's shader preparation ended with code %d (see its log in %s)", *exit_code,
              (DataFolder() / "logs").c_str());
  return false;
}

} // namespace zorv
