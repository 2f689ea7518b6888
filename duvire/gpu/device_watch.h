// Turns a wait for a lost device, which would never end, into a fatal error that says what was awaited.
#pragma once

#include <cstdint>
#include <string>

namespace duvire::gfx::device_watch {

// The reason is empty while the device is well.
std::string lost_reason();

// Make one of these for each wait.
class Watch {
public:
  // Ends the process once the device has been lost for ten seconds of this wait.
  void check(const char* what, double waited_seconds);

private:
  double first_seen_ = -1;
};

// Tests of such waits use these. A stall of 0 seconds never ends.
void lose_device();
void stall_render_worker(std::uint32_t seconds);

} // namespace duvire::gfx::device_watch
