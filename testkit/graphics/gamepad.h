// A gamepad that exists only in SDL.
#pragma once

#include <SDL3/SDL_gamepad.h>

namespace testkit {

// The gamepad has every button and axis, numbered as a gamepad's. Returns 0 on failure.
inline SDL_JoystickID PlugInGamepad(const char* name, Uint16 vendor = 0, Uint16 product = 0) {
  SDL_VirtualJoystickDesc description;
  SDL_INIT_INTERFACE(&description);
  description.type = SDL_JOYSTICK_TYPE_GAMEPAD;
  description.vendor_id = vendor;
  description.product_id = product;
  description.naxes = SDL_GAMEPAD_AXIS_COUNT;
  description.nbuttons = SDL_GAMEPAD_BUTTON_COUNT;
  description.name = name;
  return SDL_AttachVirtualJoystick(&description);
}

} // namespace testkit
