// Reads all controllers as one, and moves Dear ImGui's focus with it.
#include "base/text.h"
#include "engine/controls/port_map.h"
#include "launcher/pad/pad.h"
#include "launcher/sys/text.h"

#include <imgui_internal.h>
#include <misc/cpp/imgui_stdlib.h>

#include <algorithm>
#include <cmath>
#include <set>

namespace launcher::pad {
namespace {

using engine::controls::FaceLabel;

constexpr float kDirection = 0.55F; // of the stick's way
constexpr float kTouched = 0.6F;
constexpr float kPulled = 0.5F;                                  // of a trigger's way
constexpr std::uint64_t kRepeatsAfter = 420, kRepeatsEvery = 75; // milliseconds

using Buttons = std::array<bool, kBtnCount>;
using RawButtons = std::array<bool, engine::controls::kPadButtonCount>;

// Takes the left stick's position once, when constructed. Both axes run from about -1 to 1, and
// `y` grows downwards, which is why up is the negative side in AddButtons.
struct Stick {
  explicit Stick(SDL_Gamepad* gamepad)
      : x(Axis(gamepad, SDL_GAMEPAD_AXIS_LEFTX)), y(Axis(gamepad, SDL_GAMEPAD_AXIS_LEFTY)) {}

  static float Axis(SDL_Gamepad* gamepad, SDL_GamepadAxis axis) {
    return static_cast<float>(SDL_GetGamepadAxis(gamepad, axis)) / 32767;
  }

  float x;
  float y;
};

// Joins this controller's buttons to those already in `buttons` with a logical or, so a button
// counts as held as long as one controller holds it. The stick past kDirection counts as the
// D-pad.
void AddButtons(const PadInfo& pad, Buttons& buttons) {
  const auto down = [&](int button) {
    return SDL_GetGamepadButton(pad.gamepad, static_cast<SDL_GamepadButton>(button));
  };
  // Looks up where this device has the letter, as the same letter can sit at another position on
  // another controller.
  const auto face = [&](FaceLabel label) { return down(engine::controls::LabelPosition(label, pad.device)); };
  const auto pulled = [&](SDL_GamepadAxis trigger) { return Stick::Axis(pad.gamepad, trigger) > kPulled; };
  const Stick stick(pad.gamepad);
  // The entries have to stay in the order of `Btn`, as their position here is the index that
  // Input::Index gives.
  const Buttons own = {
      down(SDL_GAMEPAD_BUTTON_DPAD_UP) || stick.y < -kDirection,
      down(SDL_GAMEPAD_BUTTON_DPAD_DOWN) || stick.y > kDirection,
      down(SDL_GAMEPAD_BUTTON_DPAD_LEFT) || stick.x < -kDirection,
      down(SDL_GAMEPAD_BUTTON_DPAD_RIGHT) || stick.x > kDirection,
      face(FaceLabel::kA),
      face(FaceLabel::kB),
      face(FaceLabel::kX),
      face(FaceLabel::kY),
      down(SDL_GAMEPAD_BUTTON_LEFT_SHOULDER),
      down(SDL_GAMEPAD_BUTTON_RIGHT_SHOULDER),
      pulled(SDL_GAMEPAD_AXIS_LEFT_TRIGGER),
      pulled(SDL_GAMEPAD_AXIS_RIGHT_TRIGGER),
      down(SDL_GAMEPAD_BUTTON_START),
      down(SDL_GAMEPAD_BUTTON_BACK),
  };
  std::ranges::transform(buttons, own, buttons.begin(), std::logical_or());
}

// Adds a controller's buttons. Returns whether one is down that wasn't down on any controller before.
bool AddRawButtons(const PadInfo& pad, const RawButtons& before, RawButtons& buttons) {
  bool pressed = false;
  for (std::size_t i = 0; i < buttons.size(); ++i) {
    if (!SDL_GetGamepadButton(pad.gamepad, static_cast<SDL_GamepadButton>(i))) continue;
    buttons[i] = true;
    if (!before[i]) pressed = true;
  }
  return pressed;
}

// Takes the larger of the two deflections: a stick at (0.65, 0.1) is touched, one at (0.5, 0.5) is
// not.
bool IsTouched(const PadInfo& pad) {
  const Stick stick(pad.gamepad);
  return std::max(std::abs(stick.x), std::abs(stick.y)) > kTouched;
}

// Pairs a button with the ImGui key it stands for. Feed can hold back the ones marked `shoulder`
// on their own.
struct Fed {
  ImGuiKey key;
  Btn button;
  bool shoulder = false;
};
constexpr Fed kFed[] = {
    {ImGuiKey_GamepadDpadUp, Btn::Up},     {ImGuiKey_GamepadDpadDown, Btn::Down},
    {ImGuiKey_GamepadDpadLeft, Btn::Left}, {ImGuiKey_GamepadDpadRight, Btn::Right},
    {ImGuiKey_GamepadFaceDown, Btn::A},  // activates
    {ImGuiKey_GamepadFaceRight, Btn::B}, // goes back
    {ImGuiKey_GamepadL1, Btn::LB, true},   {ImGuiKey_GamepadR1, Btn::RB, true},
};

} // namespace

// Has to run once per frame and before Feed: Pressed compares `held` with the previous call, and
// repeats and forced presses are counted here too.
void Input::Update(const std::vector<PadInfo>& pads, bool active, std::uint64_t now) {
  Buttons buttons{};
  RawButtons raw{};
  bool stick = false;
  new_press = false;
  connected = !pads.empty();
  if (active) {
    for (const PadInfo& pad : pads) {
      AddButtons(pad, buttons);
      stick = stick || IsTouched(pad);
      // Only a newly pressed button changes `last_device`. A moved stick sets `new_press` further
      // down but leaves the device alone. If two controllers are pressed in the same frame, the
      // later one in the list wins.
      if (!AddRawButtons(pad, raw_prev, raw)) continue;
      new_press = true;
      if (!device_locked) last_device = pad.device;
    }
  }
  new_press = new_press || (stick && !stick_prev);
  // Without `active` empty states are stored here, so a button that is held throughout counts as
  // newly pressed once `active` is back.
  raw_prev = raw;
  stick_prev = stick;

  prev_held = held;
  for (std::size_t i = 0; i < kBtnCount; ++i) {
    // Force sets the counter to 2: this call and the next see the button held, and the one after
    // sees it released.
    held[i] = buttons[i] || forced_frames[i] > 0;
    if (forced_frames[i] > 0) --forced_frames[i];
    const bool pressed = held[i] && !prev_held[i];
    if (pressed) down_since[i] = now;
    // A button pressed at 1000 ms fires at once, again in the first frame after 1420 ms, and from
    // then on with at least 75 ms between repeats. `now` must not run backwards, as the unsigned
    // differences would become huge.
    fired[i] = pressed || (held[i] && now - down_since[i] > kRepeatsAfter && now - last_fired[i] >= kRepeatsEvery);
    if (fired[i]) last_fired[i] = now;
  }
}

void Input::Feed(ImGuiIO& io, bool suppress, bool shoulders) {
  if (connected || synthetic) io.BackendFlags |= ImGuiBackendFlags_HasGamepad;
  // A button held while `suppress` is set stays taken until it is released, even if `suppress`
  // ends earlier. Without this, the rest of a press meant for something else would reach the UI as
  // a fresh one.
  for (std::size_t i = 0; i < kBtnCount; ++i) taken[i] = held[i] && (suppress || taken[i]);
  for (const Fed& fed : kFed) {
    const std::size_t button = Index(fed.button);
    // Each key is reported in every frame, also as up, so that ImGui sees the release of a button
    // that was let go or taken.
    io.AddKeyEvent(fed.key, held[button] && !taken[button] && (shoulders || !fed.shoulder));
  }
}

bool Input::AnyDown() const { return std::ranges::find(held, true) != held.end(); }

// Works on the item submitted just before the call, so it has to follow that item directly, inside
// its window. Clearing NavDisableHighlight makes the focus frame visible, which ImGui hides while
// the mouse is in use.
void FocusLastItem() {
  ImGuiContext& context = *ImGui::GetCurrentContext();
  if (context.CurrentWindow == nullptr || context.LastItemData.ID == 0) return;
  ImGui::SetFocusID(context.LastItemData.ID, context.CurrentWindow);
  context.NavDisableHighlight = false;
}

// Has to be called between the window's Begin and End. The `true` makes ImGui choose a starting
// item afresh even if it remembers one for this window.
void EnterCurrentWindow() {
  ImGuiContext& context = *ImGui::GetCurrentContext();
  if (context.CurrentWindow == nullptr) return;
  ImGui::SetNavWindow(context.CurrentWindow);
  ImGui::NavInitWindow(context.CurrentWindow, true);
  context.NavDisableHighlight = false;
}

std::string FocusInfo() {
  const ImGuiContext& context = *ImGui::GetCurrentContext();
  return base::Fmt("window \"%s\", item 0x%08X%s", context.NavWindow != nullptr ? context.NavWindow->Name : "(none)",
                   context.NavId, context.NavDisableHighlight ? " (no highlight)" : "");
}

void WarnAboutChildWindows() {
  // Keeps the names for as long as the program runs, so a window that is drawn in each frame is
  // logged only once.
  static std::set<std::string> named;
  constexpr unsigned kMainLayer = 1 << ImGuiNavLayer_Main;
  for (const ImGuiWindow* const window : ImGui::GetCurrentContext()->Windows) {
    // Comparing the three masked flags with ChildWindow alone leaves out popups and flattened
    // children, both of which a controller can enter.
    const ImGuiWindowFlags kind =
        window->Flags & (ImGuiWindowFlags_ChildWindow | ImGuiWindowFlags_Popup | ImGuiWindowFlags_NavFlattened);
    // ImGui fills this mask while the frame's items are submitted, so the check belongs after the
    // windows have been drawn.
    const bool has_items = (static_cast<unsigned>(window->DC.NavLayersActiveMaskNext) & kMainLayer) != 0;
    if (!window->Active || kind != ImGuiWindowFlags_ChildWindow || !has_items) continue;
    if (!named.insert(window->Name).second) continue;
    Log(base::Fmt("pad: child window \"%s\" holds controls but is not NavFlattened: a controller can't reach them "
                  "(BeginChild needs ImGuiWindowFlags_NavFlattened)",
                  window->Name));
  }
}

bool InputText(const char* label, std::string* text, ImGuiInputTextFlags flags) {
  const ImGuiID id = ImGui::GetID(label);
  // The field has the focus but isn't being edited yet. `label` has to be hashed in the same ID
  // scope as the field below, or the two ids would differ.
  const bool waits = ImGui::GetFocusID() == id && ImGui::GetActiveID() != id;
  if (waits && (flags & ImGuiInputTextFlags_ReadOnly) == 0 && ImGui::IsKeyPressed(ImGuiKey_GamepadFaceDown, false)) {
    // Applies to the next item, so it has to come before the InputText call. The key is asked for
    // without repeats, so holding the button doesn't start the field again.
    ImGui::SetKeyboardFocusHere();
  }
  return ImGui::InputText(label, text, flags);
}

} // namespace launcher::pad
