// The disc worker: judges the player's disc, reads the active save with it, then makes pictures and has the game
// prepare its shaders.
#include "base/files.h"
#include "base/text.h"
#include "engine/i18n/i18n.h"
#include "launcher/app.h"
#include "launcher/sys/job_thread.h"

#include <algorithm>

namespace launcher {
namespace {

using engine::i18n::Tr;

constexpr char kPlainDiscFile[] = "plain_game_disc.txt";

std::string OnOneLine(std::string text) {
  std::ranges::replace(text, '\n', ' ');
  return text;
}

class DiscWork {
public:
  DiscWork(App& app, const std::string& disc) : app_(app), info_(app.info), work_(app.background), disc_(disc) {}

  void Run() {
    const bool usable = !disc_.empty() && Judge();
    if (work_.stop) return;
    ReadSave(usable ? disc_ : "");
    if (!usable) return;
    if (!work_.stop) app_.MakeDiscIcon(disc_, disc_id_);
    work_.busy = false;
    if (!work_.stop && info_.prepare_shaders) PrepareShaders();
    work_.shaders_pending = false;
    if (!work_.stop && !work_.skip_pictures && info_.render_pictures) RenderPictures();
  }

private:
  // Whether the game can use the disc.
  bool Judge() {
    DiscVerdict verdict = info_.check_disc(disc_, [this](std::uint64_t done, std::uint64_t total) {
      work_.check_progress.done = done;
      work_.check_progress.total = total;
      return !work_.stop;
    });
    if (!work_.stop) Log("disc check: " + OnOneLine(verdict.message));
    disc_id_ = verdict.disc_id;
    const bool usable = verdict.type != DiscVerdict::kUnusable;
    if (verdict.type == DiscVerdict::kGood && verdict.edition.empty()) RememberPlainDisc();
    if (usable) UseEdition(verdict.edition);
    const std::lock_guard lock(work_.mutex);
    work_.verdict = std::move(verdict);
    work_.verdict_ready = true;
    return usable;
  }

  void RememberPlainDisc() {
    if (info_.player_files_read_only || app_.RememberedPlainDisc() == disc_) return;
    std::error_code error;
    std::filesystem::create_directories(info_.settings_folder, error);
    base::ReplaceFile(info_.settings_folder / kPlainDiscFile, disc_ + "\n");
  }

  // The UI thread looks at the saves anew as soon as it sees the key: they have to be those of the edition by then.
  void UseEdition(const std::string& edition) {
    if (info_.saves.use_saves_of) info_.saves.use_saves_of(edition);
    const std::lock_guard lock(app_.key_mutex);
    app_.disc_key = edition;
  }

  void ReadSave(const std::string& disc) {
    SaveSummary summary = info_.read_save(disc, work_.stop);
    const std::lock_guard lock(work_.mutex);
    work_.summary = std::move(summary);
    work_.summary_ready = true;
  }

  void PrepareShaders() {
    const std::uint64_t start = SDL_GetTicks();
    const auto progress = [this](std::uint32_t done, std::uint32_t total) {
      work_.shader_progress.done = done;
      work_.shader_progress.total = total;
      work_.shader_reported = true;
    };
    std::string error;
    if (!info_.prepare_shaders(
            disc_, progress, [this] { return work_.stop.load(); }, error)) {
      Log("shaders: " + error);
    } else if (work_.shader_reported) {
      Log(base::Fmt("shaders: %u prepared for this PC in %.1f s", work_.shader_progress.total.load(),
                    static_cast<double>(SDL_GetTicks() - start) / 1000));
    }
  }

  void RenderPictures() {
    const auto start = [this] {
      const std::lock_guard lock(work_.mutex);
      work_.status = Tr("Drawing more icons and backgrounds from the game's own 3D models (about a minute; once for "
                        "this disc)...");
    };
    const auto stopped = [this] { return work_.stop || work_.skip_pictures; };
    std::string error;
    if (!info_.render_pictures(disc_, disc_id_, start, stopped, error)) Log("pictures from the game: " + error);
    if (!work_.stop) app_.MakeDiscIcon(disc_, disc_id_);
  }

  App& app_;
  const GameInfo& info_;
  Background& work_;
  const std::string& disc_;
  std::string disc_id_;
};

} // namespace

void App::WorkOnDisc(const std::string& disc) {
  const ClearAtEnd preparing{background.preparing}, shaders{background.shaders_pending}, busy{background.busy};
  DiscWork(*this, disc).Run();
}

std::string App::RememberedPlainDisc() const { return FirstLine(info.settings_folder / kPlainDiscFile); }

std::string App::NamesDisc() {
  const std::string disc = settings.Text("system.disc_path");
  const std::lock_guard lock(background.mutex);
  const bool usable =
      background.verdict_ready && background.disc == disc && background.verdict.type != DiscVerdict::kUnusable;
  return usable ? disc : "";
}

bool App::DiscPlayable(std::string& reason) {
  const std::string disc = settings.Text("system.disc_path");
  const std::lock_guard lock(background.mutex);
  if (disc.empty()) {
    reason = Tr("Choose your disc image first (Disc page).");
  } else if (!background.verdict_ready || background.disc != disc) {
    reason = Tr("The disc is being checked...");
  } else if (background.verdict.type == DiscVerdict::kUnusable) {
    reason = Tr("This disc image can't be used (see the Disc page).");
  } else {
    return true;
  }
  return false;
}

} // namespace launcher
