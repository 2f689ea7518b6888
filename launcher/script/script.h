// A script that drives the launcher in a person's place, and how far it has come.
#pragma once

#include "launcher/pad/pad.h"

#include <deque>

namespace launcher {

struct ScriptState {
  std::vector<std::string> script;
  std::size_t script_next = 0;
  int script_frames = 0;
  std::string script_wait;
  std::string shot_path;            // takes a picture of the next frame
  std::deque<pad::Btn> pad_buttons; // pressed one after the other
  int pad_button_frames = 0;
};

} // namespace launcher
