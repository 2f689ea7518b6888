// Has the game program draw pictures, hidden, in several runs at once.
#pragma once

#include "engine/formats/cmr/log.h"

#include <functional>
#include <string>

namespace n3ds {

// Called from several threads at once, as is the log that goes with it.
using DrawingProgress = std::function<void(int done, int total, const std::string& label)>;

// How many runs the processors and the memory of this machine allow at once, or GEN57_ZORV_RUNS asks for. At least 1.
int zorv_runs();

} // namespace n3ds
