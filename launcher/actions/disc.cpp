// Takes the player's choice of a disc and the disc worker's results, and tells what the disc may be used for.
#include "base/folders.h"
#include "engine/i18n/i18n.h"
#include "launcher/app.h"
#include "launcher/sys/text.h"

namespace launcher {
namespace {

using engine::i18n::Tr;

std::vector<Texture> MakeTextures(SDL_Renderer* renderer, const auto& choices) {
  std::vector<Texture> textures;
  for (const auto& choice : choices) textures.push_back(MakeTexture(renderer, choice.picture));
  return textures;
}

} // namespace

const DiscVerdict* DiscState::Verdict() const {
  const bool ready = background.verdict_ready && background.disc == settings.Text("system.disc_path");
  return ready ? &background.verdict : nullptr;
}

std::string DiscState::NamesDisc() const {
  const DiscVerdict* const verdict = Verdict();
  return verdict != nullptr && verdict->type != DiscVerdict::kUnusable ? background.disc : "";
}

bool DiscState::DiscPlayable(std::string& reason) const {
  const DiscVerdict* const verdict = Verdict();
  if (settings.Text("system.disc_path").empty()) {
    reason = Tr("Choose your disc image first (Disc page).");
  } else if (verdict == nullptr) {
    reason = Tr("The disc is being checked...");
  } else if (verdict->type == DiscVerdict::kUnusable) {
    reason = Tr("This disc image can't be used (see the Disc page).");
  } else {
    return true;
  }
  return false;
}

bool DiscState::DiscHasChanged() const { return port_disc::StampOf(background.disc) != background.disc_stamp; }

std::string DiscState::RememberedPlainDisc() const { return FirstLine(info.settings_folder / kPlainDiscFile); }

std::vector<std::filesystem::path> DiscState::ChosenDiscs() const {
  std::vector<std::filesystem::path> discs = {settings.Text("system.disc_path"), RememberedPlainDisc()};
  for (const GameInfo::ExtraSource& source : info.extra.sources) discs.emplace_back(settings.Text(source.disc_setting));
  std::erase_if(discs, [](const std::filesystem::path& disc) { return !base::IsFile(disc); });
  return discs;
}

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
