/*
 * Keeps the opened SDL controllers in the order in which they were added and answers by position
 * in that list. HandleEvent alone changes the list, so a position that a caller remembers can mean
 * another controller once HandleEvent has returned true. Read and Rumble go through At, which
 * turns a position outside the list into null. List and Handles both walk the list from its start
 * and take the device from KindOf, so their entries match one to one.
 */
#include "launcher/pad/gamepads.h"

#include <algorithm>
#include <array>

namespace launcher {
namespace {

using engine::controls::Device;

// SDL has no type of its own for these two.
constexpr Uint16 kNintendo = 0x057E;
constexpr Uint16 kGameCubeAdapter = 0x0337;
constexpr Uint16 kNsoGameCube = 0x2073;

constexpr Uint16 kRumbleStrength = 0xC000;
constexpr Uint32 kRumbleMilliseconds = 600;

Device KindOf(SDL_Gamepad* gamepad) {
  // The ids come before SDL's type, which would otherwise decide for these two as well. Other
  // products of this vendor go on to the switch.
  if (SDL_GetGamepadVendor(gamepad) == kNintendo) {
    const Uint16 product = SDL_GetGamepadProduct(gamepad);
    if (product == kGameCubeAdapter) return Device::kGameCube;
    if (product == kNsoGameCube) return Device::kNsoGameCube;
  }
  switch (SDL_GetGamepadType(gamepad)) {
  case SDL_GAMEPAD_TYPE_XBOX360:
  case SDL_GAMEPAD_TYPE_XBOXONE:
    return Device::kXbox;
  case SDL_GAMEPAD_TYPE_PS3:
  case SDL_GAMEPAD_TYPE_PS4:
  case SDL_GAMEPAD_TYPE_PS5:
    return Device::kPlayStation;
  case SDL_GAMEPAD_TYPE_NINTENDO_SWITCH_PRO:
  case SDL_GAMEPAD_TYPE_NINTENDO_SWITCH_JOYCON_LEFT:
  case SDL_GAMEPAD_TYPE_NINTENDO_SWITCH_JOYCON_RIGHT:
  case SDL_GAMEPAD_TYPE_NINTENDO_SWITCH_JOYCON_PAIR:
    return Device::kSwitch;
  default:
    return Device::kGeneric;
  }
}

} // namespace

bool Gamepads::HandleEvent(const SDL_Event& event) {
  const auto is_meant = [&](const auto& gamepad) { return SDL_GetGamepadID(gamepad.get()) == event.gdevice.which; };
  // Erasing an entry also closes the controller, through the `Close` deleter. For a controller
  // that was never opened nothing matches, and the answer is false.
  if (event.type == SDL_EVENT_GAMEPAD_REMOVED) return std::erase_if(gamepads_, is_meant) > 0;
  // SDL may tell of a controller twice.
  if (event.type != SDL_EVENT_GAMEPAD_ADDED || std::ranges::any_of(gamepads_, is_meant)) return false;
  SDL_Gamepad* const gamepad = SDL_OpenGamepad(event.gdevice.which);
  // A controller that SDL can't open leaves the list as it was, so the caller isn't told of a
  // change.
  if (gamepad != nullptr) gamepads_.emplace_back(gamepad);
  return gamepad != nullptr;
}

std::vector<engine::settings_ui::ControlsPanel::Pad> Gamepads::List() const {
  std::vector<engine::settings_ui::ControlsPanel::Pad> pads;
  for (const auto& gamepad : gamepads_) {
    // A GUID is written as 32 hexadecimal digits, and the last place is for the terminating zero.
    std::array<char, 33> guid{};
    SDL_GUIDToString(SDL_GetGamepadGUIDForID(SDL_GetGamepadID(gamepad.get())), guid.data(), guid.size());
    const char* const name = SDL_GetGamepadName(gamepad.get());
    pads.push_back({guid.data(), name != nullptr ? name : "", KindOf(gamepad.get())});
  }
  return pads;
}

std::vector<pad::PadInfo> Gamepads::Handles() const {
  std::vector<pad::PadInfo> handles;
  for (const auto& gamepad : gamepads_) handles.push_back({gamepad.get(), KindOf(gamepad.get())});
  return handles;
}

engine::controls::RawInputs Gamepads::Read(int position) const {
  engine::controls::RawInputs raw;
  SDL_Gamepad* const gamepad = At(position);
  if (gamepad == nullptr) return raw;
  for (std::size_t i = 0; i < raw.buttons.size(); ++i) {
    raw.buttons[i] = SDL_GetGamepadButton(gamepad, static_cast<SDL_GamepadButton>(i));
  }
  for (std::size_t i = 0; i < raw.axes.size(); ++i) {
    // SDL's axes reach from -32768 to 32767, so full way one way gives 1 and the other very
    // slightly less than -1.
    raw.axes[i] = static_cast<float>(SDL_GetGamepadAxis(gamepad, static_cast<SDL_GamepadAxis>(i))) / 32767;
  }
  return raw;
}

void Gamepads::Rumble(int position) const {
  SDL_Gamepad* const gamepad = At(position);
  if (gamepad != nullptr) SDL_RumbleGamepad(gamepad, kRumbleStrength, kRumbleStrength, kRumbleMilliseconds);
}

SDL_Gamepad* Gamepads::At(int position) const {
  const auto i = static_cast<std::size_t>(position); // a negative one is past every list
  return i < gamepads_.size() ? gamepads_[i].get() : nullptr;
}

} // namespace launcher
