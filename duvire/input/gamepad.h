// The open game controllers, by SDL's joystick id (`instance`). They belong to the thread of the event loop. An unknown
// instance is no error.
#pragma once

#include <SDL3/SDL_gamepad.h>

#include <array>
#include <cstdint>
#include <string>
#include <unordered_map>

namespace duvire::gamepad {

inline constexpr std::uint32_t kNotAdded = 0xFFFFFFFF;

struct GameController {
  SDL_Gamepad* controller = nullptr;
  bool is_gamecube = false; // behind the official adapter
  std::uint32_t instance = 0;
  bool has_rumble = false;
  std::uint16_t vendor = 0;
  std::uint16_t product = 0;
  // The game's own settings for the controller; the layer only gives them their first values.
  std::array<std::uint16_t, 2> game_words{32767, 32767};
  std::array<std::uint8_t, 4> game_bytes{0, 255, 255, 255};
  bool game_flag = true;
  bool has_rgb_led = false;
};

extern std::unordered_map<std::uint32_t, GameController> g_GameControllers;

// The game may set this to hand out player numbers. It is called after a controller came or went, and before
// `get_controller_for_player` looks.
extern void (*resolve_ports)();

// Ends the process if SDL has no gamepads to offer.
void initialize();
void shutdown();

// Returns the instance, or `kNotAdded`.
std::uint32_t add_controller(std::uint32_t instance);
void remove_controller(std::uint32_t instance);
std::size_t controller_count();

// An index of -1 is none.
int player_index(std::uint32_t instance);
void set_player_index(std::uint32_t instance, int index);
// Without a controller these return null and 0.
GameController* get_controller_for_player(std::uint32_t player);
std::uint32_t get_instance_for_player(std::uint32_t player);

std::string controller_name(std::uint32_t instance);
bool is_gamecube(std::uint32_t instance);
bool controller_has_rumble(std::uint32_t instance);
void controller_rumble(std::uint32_t instance, std::uint16_t low, std::uint16_t high, std::uint16_t duration_ms);

// The layer only keeps these for the game.
void get_device_rumble_intensity(std::uint16_t* low, std::uint16_t* high);
void set_device_rumble_intensity(std::uint16_t low, std::uint16_t high);

// The last turn of the mouse wheel in the last poll.
void get_mouse_scroll(float* x, float* y);
void set_mouse_scroll(float x, float y);

} // namespace duvire::gamepad
