// Keeps the sanitizers from blaming the layer for what the system's drivers do.
#pragma once

namespace testkit {

// Before the first device. Calling it also links the sanitizers' options into the program.
void ExcuseDrivers();

} // namespace testkit
