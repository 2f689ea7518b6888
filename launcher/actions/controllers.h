// Controllers: how they drive the launcher, and the page on which they are set up for the game.
#pragma once

#include "engine/settings_ui/controls_panel.h"
#include "launcher/pad/gamepads.h"
#include "launcher/pad/pad.h"

namespace launcher {

struct ControllerState {
  Gamepads gamepads;
  pad::Input pad_input;
  pad::Keyboard keyboard;
  pad::FileBrowser browser;
  bool browser_drawn = false; // in this frame
  bool controller_mode = false;
  bool pad_forced = false; // the mode stays
  bool focus_nav = false;  // moves of the focus, due in the next frame
  bool nav_focused = false;
  bool enter_page = false;
  int enter_page_countdown = 0;

  engine::settings_ui::ControlsPanel controls;
  std::vector<std::uint16_t> test_keys; // count as held on the Controls page
  std::uint64_t adapter_probed_at = 0;
  int adapter_logged_state = -1;
};

} // namespace launcher
