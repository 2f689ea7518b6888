// The machine's own motion sensors, each opened when first asked for. They belong to the thread of the event loop.
#pragma once

#include <SDL3/SDL_sensor.h>
#include <SDL3/SDL_video.h>

#include <cstdint>

namespace duvire::device {

// Returns null for any type but the accelerometer and the gyroscope.
SDL_Sensor* sensor(SDL_SensorType type);
bool gyro_available();
bool accel_available();

// Both write the newest `count` values, turned like the display.
bool gyro(float* out, int count);
bool accel(float* out, int count);

// Turns the first two values from the primary display's natural orientation to its current one.
void rotate_sensor(float* values, int count);
void rotate_sensor(float* values, int count, SDL_DisplayOrientation natural, SDL_DisplayOrientation current);

// A desktop machine doesn't rumble.
inline bool rumble_available() { return false; }
inline void rumble(std::uint16_t /*low*/, std::uint16_t /*high*/, std::uint16_t /*duration_ms*/) {}

void shutdown();

} // namespace duvire::device
