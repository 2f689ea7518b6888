// The input layer through which the overlay gets the keyboard, the mouse and text.
#pragma once

namespace duvire::imgui {

inline constexpr int kInputPriority = 200;

// After the platform back end has started, whose hook for the input method this replaces.
void initialize_input();
void shutdown_input();

} // namespace duvire::imgui
