// Takes input and the results of jobs, and draws, until the launcher ends.
#pragma once

#include "launcher/app.h"
#include "launcher/look/display.h"

namespace launcher {

class MainLoop {
public:
  MainLoop(App& app, Display& display) : app_(app), display_(display) {}

  void Run();

private:
  bool Lively() const;
  void HandleEvents();
  void HandleEvent(const SDL_Event& event);
  bool TakeKey(const SDL_KeyboardEvent& key);
  void LeaveControllerMode();
  void UpdateControllers();
  void PressForScript();
  void EndSlowCapture();
  void TakeResults();
  void DrawFrame();
  void SaveShot();

  App& app_;
  Display& display_;
  bool close_asked_ = false;          // by the window's button or the system
  bool escape_pressed_ = false;       // on a real keyboard; the one on the screen uses Escape to end the typing
  ImGuiID pressed_item_ = 0;          // by the last click
  int settling_frames_ = 0;           // a layout takes some to find its sizes
  std::uint64_t capture_started_ = 0; // 0: nothing is captured
};

} // namespace launcher
