// Draws the Controls page: which PC controller and which keys play each of the four controller ports.
#pragma once

#include "engine/controls/bindings.h"
#include "engine/controls/controls_settings.h"
#include "engine/controls/gc_adapter.h"
#include "engine/settings_ui/settings_ui.h"

namespace engine::settings_ui {

// Says which cell of the mapping table waits for an input.
struct BindingCapture {
  bool capturing = false;
  bool capture_keyboard = true; // otherwise it waits for a pad's button or stick
  bool capture_add = false;     // the new input joins those that are there
  bool capture_walk = false;
  int capture_port = 0;
  unsigned capture_input = 0; // a `GcInput`
  int capture_action = -1;    // an `Action`, or none
};

// Lives as long as the launcher and keeps no bindings of its own: every frame reads them from the registry, every
// change is written back at once. The launcher fills in `pads`, the adapter's state and `live` before it draws, hands
// over what is pressed while `capturing`, and answers `rumble_test`.
struct ControlsPanel : BindingCapture {
  struct Pad {
    std::string guid; // 32 lower-case hexadecimal digits
    std::string name;
    controls::Device kind = controls::Device::kGeneric;
  };

  controls::Device fallback_device = controls::Device::kGeneric; // of a port without a PC controller
  std::vector<Pad> pads;
  controls::AdapterState adapter_status = controls::AdapterState::kNoLibrary;
  int adapter_error = 0;
  controls::RawInputs live; // of the port shown

  int port = 0;
  int shown_tab = 0;
  bool keyboard_test = false;
  bool rumble_test = false; // the launcher rumbles the port's controller once and clears this

  // These draw the whole panel, or its sections one by one. True when a value was stored, but for what a capture
  // stores.
  bool Draw(settings::Registry& registry, int shown_port, const Options& options);
  bool DrawPortTabs(settings::Registry& registry, const Options& options);
  bool DrawController(settings::Registry& registry, const Options& options);
  bool DrawMapping(settings::Registry& registry, const Options& options);
  bool DrawSticks(settings::Registry& registry, const Options& options);
  void DrawLiveTest(const settings::Registry& registry, const Options& options);

  // Gives the position in `pads` of the controller that plays a port, or -1.
  int AssignedPad(const settings::Registry& registry, int of_port) const;
  controls::Device DetectedDevice(const settings::Registry& registry) const; // what that of the port shown says it is
  controls::Device Device(const settings::Registry& registry) const;         // what it counts as
  bool AdapterPadShown() const;
  controls::PadState LiveReading(const settings::Registry& registry) const; // what the game would read now

  // These hand inputs to the waiting cell. What doesn't fit there is ignored, and Escape ends the wait.
  void FeedKey(settings::Registry& registry, std::uint16_t code);
  void FeedPadButton(settings::Registry& registry, int button);
  void FeedPadAxis(settings::Registry& registry, int axis, float value); // -1 to 1
  void Store(settings::Registry& registry, const controls::Input& input);
  void Capture(const BindingCapture& cell) { static_cast<BindingCapture&>(*this) = cell; }
  void ClearCapture() { Capture({}); }
};

// Gives the ids of the settings that `DrawSticks` shows.
std::vector<std::string> StickSettings(int port);

} // namespace engine::settings_ui
