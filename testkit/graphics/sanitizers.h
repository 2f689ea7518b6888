// Keeps the sanitizers from blaming the layer for what the system's drivers do.
#pragma once

namespace testkit {

// Call this before the first device. It also links the sanitizers' options into the program.
void ExcuseDrivers();

} // namespace testkit
