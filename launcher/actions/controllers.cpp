// Switches between mouse and keyboard on one side and controllers on the other.
#include "launcher/app.h"
#include "launcher/look/widgets.h"
#include "launcher/sys/text.h"

namespace launcher {

void App::SetController(bool on) {
  if (on == controller_mode) return;
  controller_mode = on;
  rebuild_fonts = true;
  focus_nav = on;
  Log(std::string("controller mode ") + (on ? "on" : "off"));
}

void App::TakeBackPress(bool escape) {
  const bool button = controller_mode && pad_input.Pressed(pad::Btn::B) && !keyboard.open;
  const ImGuiID front = FrontWindow();
  cancelled_window = button || (escape && front != 0) ? std::optional(front) : std::nullopt;
}

bool WindowState::BackPressed() const { return cancelled_window == WindowBeingDrawn(); }

} // namespace launcher
