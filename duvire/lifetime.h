// How long the layer runs: up to its shutdown, or to the end of the process, whichever thread ends that.
#pragma once

#include <atomic>

namespace duvire {

// Once all that the layer needs is there. From here on `shut_down` runs once, at `end_running` or as the process ends.
void begin_running(void (*shut_down)());
void end_running();
bool is_running();
bool process_ends();

// Stands around what the layer's own thread does with it: another thread that ends the process waits for that. False
// once the process ends, and then the call has no effect. Otherwise a layer that doesn't run is the game's mistake.
class Call {
public:
  explicit Call(const char* name);
  ~Call();
  Call(const Call&) = delete;
  Call& operator=(const Call&) = delete;

  explicit operator bool() const { return has_effect_; }

private:
  bool has_effect_;
};

extern std::atomic<bool> g_in_frame; // set by the game's calls for the frame

} // namespace duvire
