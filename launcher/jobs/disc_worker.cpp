// The disc worker: judges the player's disc, reads the active save with it, then makes pictures and has the game
// prepare its shaders.
#include "base/files.h"
#include "base/text.h"
#include "launcher/app.h"
#include "launcher/sys/text.h"

#include <algorithm>
#include <utility>

namespace launcher {
namespace {

std::string OnOneLine(std::string text) {
  std::ranges::replace(text, '\n', ' ');
  return text;
}

// The disc worker's last part, once there are a verdict and a summary of the active save.
class DiscWork {
public:
  DiscWork(DiscState& state, const std::string& disc, const std::string& disc_id, const StopFlag& stop)
      : state_(state), info_(state.info), work_(state.background), disc_(disc), disc_id_(disc_id), stop_(stop) {}

  void Prepare() {
    if (!stop_) state_.MakeDiscIcon(disc_, disc_id_, stop_);
    work_.phase = DiscPhase::kShaders;
    if (!stop_ && info_.prepare_shaders) PrepareShaders();
    work_.phase = DiscPhase::kPictures;
    if (!stop_ && !work_.skip_pictures && info_.render_pictures) RenderPictures();
  }

private:
  void PrepareShaders() {
    const std::uint64_t start = SDL_GetTicks();
    const auto progress = [this](std::uint32_t done, std::uint32_t total) {
      work_.shader_progress.done = done;
      work_.shader_progress.total = total;
      work_.shader_reported = true;
    };
    std::string error;
    if (!info_.prepare_shaders(
            disc_, progress, [this] { return stop_.load(); }, error)) {
      Log("shaders: " + error);
    } else if (work_.shader_reported) {
      Log(base::Fmt("shaders: %u prepared for this PC in %.1f s", work_.shader_progress.total.load(),
                    static_cast<double>(SDL_GetTicks() - start) / 1000));
    }
  }

  void RenderPictures() {
    const auto start = [this] {
      const std::lock_guard lock(work_.mutex);
      work_.status = Text("Drawing more icons and backgrounds from the game's own 3D models (about a minute; once for "
                          "this disc)...");
    };
    const auto stopped = [this] { return stop_ || work_.skip_pictures; };
    std::string error;
    if (!info_.render_pictures(disc_, disc_id_, start, stopped, error)) Log("pictures from the game: " + error);
    if (!stop_) state_.MakeDiscIcon(disc_, disc_id_, stop_);
  }

  DiscState& state_;
  const GameInfo& info_;
  Background& work_;
  const std::string& disc_;
  const std::string& disc_id_;
  const StopFlag& stop_;
};

void RememberPlainDisc(const DiscState& state, const std::string& disc) {
  if (state.info.player_files_read_only || state.RememberedPlainDisc() == disc) return;
  std::error_code error;
  std::filesystem::create_directories(state.info.settings_folder, error);
  base::ReplaceFile(state.info.settings_folder / kPlainDiscFile, disc + "\n");
}

// Changes the edition on the UI thread, so never in the middle of an action on the saves.
void TakeVerdict(App& app, DiscVerdict verdict) {
  Log("disc check: " + OnOneLine(verdict.message.English()));
  if (verdict.type == DiscVerdict::kGood && verdict.edition.empty()) RememberPlainDisc(app, app.background.disc);
  app.background.verdict = std::move(verdict);
  app.background.verdict_ready = true;
  app.UseSavesOfDisc();
  app.StartDiscWork();
}

void Prepare(DiscState& state) {
  const std::string disc = state.NamesDisc();
  if (disc.empty()) {
    state.background.phase = DiscPhase::kDone;
    return;
  }
  state.background.work.Start([&state, disc, disc_id = state.background.verdict.disc_id](const StopFlag& stop) {
    DiscWork(state, disc, disc_id, stop).Prepare();
    return JobDone{};
  });
}

} // namespace

void App::StartWorker(const std::string& disc) {
  StopWorker();
  background.disc = disc;
  background.disc_stamp = port_disc::StampOf(disc);
  background.verdict_ready = false;
  background.check_progress.Reset();
  background.shader_progress.Reset();
  background.shader_reported = false;
  background.skip_pictures = play_pending;
  background.phase = DiscPhase::kReading;
  if (disc.empty()) return StartDiscWork();
  background.check.Start([this, disc](const StopFlag& stop) {
    return info.check_disc(disc, [&](std::uint64_t done, std::uint64_t total) {
      background.check_progress.done = done;
      background.check_progress.total = total;
      return !stop;
    });
  });
}

void DiscState::StartDiscWork() {
  background.to_prepare = true;
  ReadActiveSave();
}

void DiscState::ReadActiveSave() {
  background.save.Start([this, disc = NamesDisc()](const StopFlag& stop) { return info.read_save(disc, stop); });
}

void DiscState::StopWorker() {
  background.check.Drop();
  background.save.Drop();
  background.work.Drop();
  background.to_prepare = false;
  // Work that is stopped half way begins anew when somebody next asks for the active save.
  background.verdict_ready &= background.phase == DiscPhase::kDone;
  background.phase = DiscPhase::kDone;
}

void App::TakeWorkerEnd() {
  background.check.Take([this](DiscVerdict verdict) { TakeVerdict(*this, std::move(verdict)); },
                        [this](const Text& sentence) { TakeVerdict(*this, {.message = sentence}); },
                        [this] { background.phase = DiscPhase::kDone; });
  const auto read = [this](SaveSummary summary) {
    background.summary = std::move(summary);
    background.summary_of = ActiveRoot();
  };
  const auto unreadable = [&](const Text& sentence) { read({.state = SaveSummary::kUnreadable, .message = sentence}); };
  if (background.save.Take(read, unreadable, [] {}) && std::exchange(background.to_prepare, false)) Prepare(*this);
  const auto failed = [this](const Text& sentence) {
    const std::lock_guard lock(background.mutex);
    background.icons_made = true;
    background.status = sentence;
  };
  if (background.work.Take([](JobDone) {}, failed, [] {})) background.phase = DiscPhase::kDone;
}

} // namespace launcher
