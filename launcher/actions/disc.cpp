// The choice of a disc, and what the disc worker made of it.
#include "base/text.h"
#include "engine/i18n/i18n.h"
#include "launcher/app.h"
#include "launcher/sys/job_thread.h"
#include "launcher/sys/text.h"

namespace launcher {
namespace {

std::vector<Texture> MakeTextures(SDL_Renderer* renderer, const auto& choices) {
  std::vector<Texture> textures;
  for (const auto& choice : choices) textures.push_back(MakeTexture(renderer, choice.picture));
  return textures;
}

} // namespace

void App::SelectDisc(const std::string& path) {
  Log("disc: " + path);
  if (!settings.SetText("system.disc_path", path)) {
    play_error = base::Fmt(engine::i18n::Tr("This file name can't be used: %s"), path.c_str());
    return;
  }
  play_error.clear();
  SaveSettingsIfChanged();
  StartWorker(path);
}

void App::StartWorker(const std::string& disc) {
  StopWorker();
  {
    const std::lock_guard lock(background.mutex);
    background.disc = disc;
    background.verdict_ready = background.summary_ready = false;
  }
  background.check_progress.Reset();
  background.shader_progress.Reset();
  background.shader_reported = false;
  background.shaders_pending = info.prepare_shaders != nullptr;
  background.preparing = info.prepare_shaders || info.render_pictures;
  background.skip_pictures = play_pending;
  background.busy = true;
  background.thread = StartJob([this, disc] { WorkOnDisc(disc); });
}

void App::TakeDiscResults() {
  if (!info.saves.saves_root.empty() && DiscEdition() != slots_key) LookAtSlots(true);
  {
    const std::lock_guard lock(background.mutex);
    if (background.pictures_made != pictures_seen) {
      pictures_seen = background.pictures_made;
      disc_icon_textures = MakeTextures(renderer, background.icon_choices);
      ground_textures = MakeTextures(renderer, background.ground_choices);
      grounds.clear();
      for (const Background::GroundChoice& choice : background.ground_choices) {
        grounds.emplace_back(choice.id, choice.label);
      }
    }
  }
  if (settings.Text("system.app_icon") != applied_icon) ApplyIconChoice();
}

std::string App::DiscEdition() {
  const std::lock_guard lock(key_mutex);
  return disc_key;
}

} // namespace launcher
