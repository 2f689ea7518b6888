// Takes the player's choice of a disc, and the disc worker's results.
#include "base/text.h"
#include "engine/i18n/i18n.h"
#include "launcher/app.h"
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
    disc_error = Text("This file name can't be used: %s", path);
    return;
  }
  disc_error = play_error = {};
  SaveSettingsIfChanged();
  StartWorker(path);
}

void App::TakeDiscResults() {
  // A settings file that was read again may name another disc.
  if (const std::string disc = settings.Text("system.disc_path"); disc != background.disc) StartWorker(disc);
  TakeWorkerEnd();
  if (UseSavesOfDisc()) ReadActiveSave();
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
  if (settings.Text("system.app_icon") != applied_icon) ApplyIconChoice(window);
}

} // namespace launcher
