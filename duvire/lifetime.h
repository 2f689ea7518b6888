// How long the layer runs: up to its shutdown, or to the end of the process, whichever thread ends that.
#pragma once

namespace duvire {

// Once all that the layer needs is there. From here on `shut_down` runs once, at `end_running` or as the process ends.
void begin_running(void (*shut_down)());
void end_running();
bool is_running();
void require_start(const char* call);

// Around what the layer's own thread does with it, be it a whole frame: another thread that ends the process waits for
// it to finish. False once the process ends: there is nothing more to do.
bool begin_work();
void end_work();

} // namespace duvire
