// Puts the graphics layer in a window of its own, which needs an X screen.
#pragma once

#include "duvire/os/config.h"
#include "testkit/picture.h"

namespace testkit {

// The configuration is that of `HeadlessConfig`, but with a window at the screen's upper left corner, of at least 640 x
// 480.
DuvireConfig WindowConfig(DuvireBackend backend, std::uint32_t width, std::uint32_t height);

// Returns what the X server shows in the layer's window once every ended frame is presented. The window must lie on the
// screen.
Picture ReadWindow();

// Returns all that the X server shows, other programs' windows included.
Picture ReadScreen();

// Gives the window the keyboard, as a window manager would.
void FocusWindow();

} // namespace testkit
