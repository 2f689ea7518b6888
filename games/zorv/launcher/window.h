// The window in which a player sets up the game. Every change is in settings.ini at once.
#pragma once

#include "games/zorv/launcher/pages.h"

namespace zorv {

struct WindowOptions {
  std::filesystem::path folder; // of settings.ini
  Page page = Page::kPreset;
  int width = 1280, height = 800;
  float scale = 0;               // of texts and widgets; 0: the display's
  std::filesystem::path picture; // when set, the first settled frame is saved there as a PNG, and that is all
};

// Runs until the window is closed. Throws `std::runtime_error` when there is no window to be had.
void RunWindow(const WindowOptions& options);

} // namespace zorv
