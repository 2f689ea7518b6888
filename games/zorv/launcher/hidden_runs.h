// The game program at work without a window, before the player starts it: it draws pictures from the game's own models
// and prepares its shaders for this computer. Files that it leaves behind keep it from doing anything twice.
#pragma once

#include "launcher/game/game_info.h"

namespace zorv {

class HiddenRuns {
public:
  using Stopped = launcher::GameInfo::Stopped;

  explicit HiddenRuns(std::filesystem::path program) : program_(std::move(program)) {}

  // Both return false with a phrase in `error`; what is missing is made next time. `start` is called before the game
  // starts on pictures that take long.
  bool RenderPictures(const std::string& disc, const std::string& disc_id, const std::function<void()>& start,
                      const Stopped& stop, std::string& error) const;
  bool PrepareShaders(const std::string& disc, const std::function<void(std::uint32_t, std::uint32_t)>& progress,
                      const Stopped& stop, std::string& error) const;

private:
  std::filesystem::path program_;
};

} // namespace zorv
