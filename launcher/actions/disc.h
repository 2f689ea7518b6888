// The player's disc, and the pictures that are made of it.
#pragma once

#include "engine/settings/settings.h"
#include "launcher/background.h"
#include "launcher/pictures/pictures.h"

#include <optional>

namespace launcher {

inline constexpr char kPlainDiscFile[] = "plain_game_disc.txt"; // in the settings folder

struct DiscState {
  void StopWorker();
  void StartDiscWork();  // reads the active save, then makes pictures and prepares shaders
  void ReadActiveSave(); // leaves the rest of that work alone
  void MakeDiscIcon(const std::string& disc, const std::string& disc_id, const StopFlag& stop);
  const DiscVerdict* Verdict() const; // of the chosen disc; null until it is there
  bool DiscHasChanged() const;        // since its check began: replaced, or unplugged
  bool DiscPlayable(std::string& reason) const;
  std::string NamesDisc() const; // the disc that save hooks may use; empty: none
  std::string ModTarget() const; // the disc's target key; empty while there is no verdict
  std::string RememberedPlainDisc() const;
  // Lists the discs and dumps that the player has chosen, for the game or for extra assets, as far as they exist.
  std::vector<std::filesystem::path> ChosenDiscs() const;
  std::string ResolvedIconId();
  void ApplyIconChoice(SDL_Window* window);
  int GroundIndex() const; // in `grounds`, or -1

  const GameInfo& info;
  const engine::settings::Registry& settings;
  Text disc_error; // why the file that was chosen last isn't used
  int pictures_seen = 0;
  std::optional<std::string> applied_icon;
  std::filesystem::path icon_file; // empty: the program's own icon
  Texture icon_texture;
  std::vector<Texture> own_icon_textures;
  std::vector<Texture> disc_icon_textures;
  std::vector<std::pair<std::string, Text>> grounds; // ids and labels of the launcher's backgrounds
  std::vector<Texture> ground_textures;
  Background background;
};

} // namespace launcher
