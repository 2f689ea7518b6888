// The plugged-in controllers, as the Controls page and the launcher's own controls want to know them.
#pragma once

#include "engine/settings_ui/controls_panel.h"
#include "launcher/pad/pad.h"

#include <SDL3/SDL.h>

#include <memory>
#include <vector>

namespace launcher {

class Gamepads {
public:
  // Opens and closes controllers as they come and go. Returns whether the list has changed.
  bool HandleEvent(const SDL_Event& event);

  std::vector<engine::settings_ui::ControlsPanel::Pad> List() const;
  std::vector<pad::PadInfo> Handles() const; // in the same order

  // Reads the buttons and axes of the controller at a position of the list. At any other position nothing is pressed.
  engine::controls::RawInputs Read(int position) const;
  void Rumble(int position) const;

private:
  struct Close {
    void operator()(SDL_Gamepad* gamepad) const { SDL_CloseGamepad(gamepad); }
  };
  SDL_Gamepad* At(int position) const;

  std::vector<std::unique_ptr<SDL_Gamepad, Close>> gamepads_;
};

} // namespace launcher
