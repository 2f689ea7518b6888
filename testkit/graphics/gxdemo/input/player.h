// Plays a person at the layer's window, through SDL.
#pragma once

#include <SDL3/SDL.h>

#include <istream>
#include <string>

namespace gxdemo {

inline constexpr const char* kPlayerSteps = R"(
      key NAME down|up|repeat    type TEXT    compose TEXT    mouse BUTTON down|up X Y    move X Y    wheel Y
      touch FINGER down|move|up X Y (0 to 1)    pad plug|unplug    button NAME down|up    axis NAME -32768..32767
      window hide|show|minimize|restore|leave|return    resize WIDTH HEIGHT)";

class Player {
public:
  Player() = default;
  ~Player();
  Player(const Player&) = delete;
  Player& operator=(const Player&) = delete;

  // Plays one of the steps above: its first word, and the others. Returns false if it is none, or SDL refuses it.
  bool Play(const std::string& step, std::istream& words);

private:
  bool Pad(const std::string& action);
  bool Window(const std::string& action);

  SDL_Joystick* pad_ = nullptr;
  SDL_Window* other_window_ = nullptr; // takes the focus
  std::string text_;                   // what the last event points to
};

} // namespace gxdemo
