// The Controls page: who plays which of the game's four controllers, and with which buttons and keys.
#include "base/text.h"
#include "engine/controls/gc_adapter.h"
#include "engine/i18n/i18n.h"
#include "launcher/app.h"
#include "launcher/look/areas.h"
#include "launcher/look/widgets.h"
#include "launcher/sys/text.h"

#include <algorithm>

namespace launcher {
namespace {

using base::Fmt;
using engine::controls::AdapterState;
using engine::i18n::Tr;
using engine::settings::Category;

constexpr std::uint64_t kProbePause = 3000; // milliseconds
constexpr int kFakeError = -99;
constexpr int kLastKey = 511;

AdapterState FakeAdapter(const std::string& name) {
  constexpr std::pair<const char*, AdapterState> kStates[] = {{"reachable", AdapterState::kWorking},
                                                              {"nodriver", AdapterState::kNoDriver},
                                                              {"nopermission", AdapterState::kNoPermission},
                                                              {"inuse", AdapterState::kBusy},
                                                              {"unknown", AdapterState::kOtherError}};
  const auto state = std::ranges::find(kStates, base::AsciiLower(name), [](const auto& known) { return known.first; });
  return state != std::end(kStates) ? state->second : AdapterState::kNoAdapter;
}

engine::controls::AdapterProbe LookForAdapter(ControllerState& controllers) {
  const std::string fake = Environment("ZORV_GC_ADAPTER_FAKE");
  if (!fake.empty()) return {FakeAdapter(fake), kFakeError};
  if (controllers.controls.AdapterPadShown()) return {AdapterState::kWorking, 0};
  const engine::controls::AdapterProbe probe = engine::controls::ProbeGameCubeAdapter();
  const int state = static_cast<int>(probe.state);
  if (std::exchange(controllers.adapter_logged_state, state) != state) {
    Log(Fmt("adapter: GameCube adapter state %d (libusb error %d)", state, probe.error));
  }
  return probe;
}

// Asks the adapter again and again, since the reason why its controllers don't show up may change at any time.
void UpdateAdapter(ControllerState& controllers) {
  const std::uint64_t now = SDL_GetTicks();
  if (controllers.adapter_probed_at != 0 && now - controllers.adapter_probed_at < kProbePause) return;
  controllers.adapter_probed_at = std::max<std::uint64_t>(now, 1);
  const engine::controls::AdapterProbe probe = LookForAdapter(controllers);
  controllers.controls.adapter_status = probe.state;
  controllers.controls.adapter_error = probe.error;
}

std::vector<std::uint16_t> HeldKeys(const ControllerState& controllers) {
  if (!controllers.controls.keyboard_test) return {};
  std::vector<std::uint16_t> held;
  int count = 0;
  const bool* const keys = SDL_GetKeyboardState(&count);
  for (int key = 0; key < std::min(count, kLastKey + 1); ++key) {
    if (keys[key]) held.push_back(static_cast<std::uint16_t>(key));
  }
  held.insert(held.end(), controllers.test_keys.begin(), controllers.test_keys.end());
  return held;
}

void UpdateLiveReading(App& app) {
  engine::settings_ui::ControlsPanel& controls = app.controls;
  const int pad = controls.AssignedPad(app.settings, controls.port);
  controls.live = app.gamepads.Read(pad);
  controls.live.keys = HeldKeys(app);
  if (pad >= 0 && std::exchange(controls.rumble_test, false)) app.gamepads.Rumble(pad);
}

template <typename DrawContent>
void Box(const WindowState& window, const char* id, const std::string& heading, const DrawContent& draw) {
  ImGui::PushID(id);
  {
    const Panel panel(window.scale);
    WrappedText(window.fonts.heading, kText, heading);
    draw();
  }
  ImGui::PopID();
  ImGui::Spacing();
}

} // namespace

void App::DrawControlsPage() {
  PageTitle(Tr("Controls"), Tr("Which PC controller and which keys play each of the four GameCube controllers. "
                               "Controls are yours in every preset, Original too: they change how you press the "
                               "buttons, never what the game does with them."));
  UpdateAdapter(*this);
  UpdateLiveReading(*this);
  controls.DrawPortTabs(settings, options);
  const TabArea area;
  Box(*this, "##ctl_pc", Fmt(Tr("Controller %d"), controls.port + 1),
      [&] { controls.DrawController(settings, options); });
  Box(*this, "##ctl_test", Tr("Try it"), [&] { controls.DrawLiveTest(settings, options); });
  Box(*this, "##ctl_map", Tr("Buttons"), [&] { controls.DrawMapping(settings, options); });
  Box(*this, "##ctl_sticks", Tr("Sticks and triggers"), [&] { controls.DrawSticks(settings, options); });

  engine::settings_ui::Options shared = options; // what belongs to no single controller
  shared.hidden_prefixes = {"keyboard", "gamepad"};
  if (!engine::settings_ui::VisibleSettings(settings, Category::kControls, shared).empty()) {
    Box(*this, "##ctl_all", Tr("For every controller"),
        [&] { engine::settings_ui::DrawCategory(settings, Category::kControls, shared); });
  }
}

} // namespace launcher
