// Switches between mouse and keyboard on one side and controllers on the other.
#include "launcher/app.h"
#include "launcher/sys/text.h"

namespace launcher {

void App::SetController(bool on) {
  if (on == controller_mode) return;
  controller_mode = on;
  rebuild_fonts = true;
  focus_nav = on;
  Log(std::string("controller mode ") + (on ? "on" : "off"));
}

bool App::BackPressed() const { return controller_mode && pad_input.Pressed(pad::Btn::B) && !keyboard.open; }

} // namespace launcher
