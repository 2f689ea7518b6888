// What input layers receive, and where it comes from. Every id counts from 1 and is never used again; 0 is none.
#pragma once

#include <SDL3/SDL_gamepad.h>
#include <SDL3/SDL_keycode.h>
#include <SDL3/SDL_scancode.h>

#include <array>
#include <cstdint>
#include <string>
#include <variant>

namespace duvire::input {

struct InputSource {
  enum class Kind : std::uint32_t {
    Keyboard,
    Mouse,
    Gamepad,
    Touch,
    Device, // the machine's own motion sensors
  };
  enum class Origin : std::uint32_t {
    System,
    Virtual, // made by `create_source`
  };

  std::uint64_t id = 0;
  Kind kind = Kind::Keyboard;
  Origin origin = Origin::System;
};

// SDL's sensor types, less one.
enum class SensorKind : std::uint8_t { Accel, Gyro, AccelLeft, GyroLeft, AccelRight, GyroRight };
inline constexpr std::size_t kSensorKindCount = 6;

struct SensorReading {
  std::array<float, 3> values{};
  std::uint64_t sensor_timestamp = 0; // on the sensor's own clock
};

enum class TextInputState : std::uint32_t {
  Ended,
  Pending,   // not looked at yet
  Suspended, // another session has the text, a layer above has the keyboard, or the window has no focus
  Active,
  Unavailable, // its turn, but the system gives no text
};

template <typename... Alternatives>
using Enum = std::variant<Alternatives...>;

// Positions are in the window's points.
struct InputEvent {
  struct KeyChanged {
    SDL_Scancode scancode;
    SDL_Keycode key;
    SDL_Keymod mods;
    bool down;
    bool repeat;
  };
  struct ButtonChanged {
    SDL_GamepadButton button;
    bool down;
  };
  struct AxisChanged {
    SDL_GamepadAxis axis;
    float value; // sticks from -1 to 1, triggers from 0
  };
  struct PointerChanged {
    enum class Phase : std::uint32_t { Move, Down, Up, Cancel };

    std::uint64_t pointer; // the finger; 0 for the mouse
    Phase phase;
    float x, y;
    float dx, dy;
    std::uint8_t button; // SDL's number of a mouse button that changed
    float pressure;
    SDL_Keymod mods;
  };
  struct Scroll {
    float x, y;
    float dx, dy;
    SDL_Keymod mods;
  };
  struct TextInput {
    std::string text;
  };
  // What an input method is composing.
  struct TextEditing {
    std::string text;
    std::int32_t start;
    std::int32_t length;
  };
  // Whatever the layer has received from this source is void: no releases will follow.
  struct Cancelled {};
  struct SourceChanged {
    enum class Change : std::uint32_t { Added, Removed, Remapped };

    Change change;
  };
  struct SensorChanged {
    SensorKind sensor;
    std::array<float, 3> values;
    std::uint64_t sensor_timestamp;
  };
  struct TextInputStateChanged {
    std::uint64_t session;
    TextInputState state;
  };

  using Data = Enum<KeyChanged, ButtonChanged, AxisChanged, PointerChanged, Scroll, TextInput, TextEditing, Cancelled,
                    SourceChanged, SensorChanged, TextInputStateChanged>;

  template <typename... Alternatives>
  bool is() const {
    return (std::holds_alternative<Alternatives>(data) || ...);
  }

  InputSource source;          // on the way in, only the id counts
  std::uint64_t timestamp = 0; // as `SDL_GetTicksNS`; on the way in, 0 is now
  Data data;
};

} // namespace duvire::input
