// Tells work on another thread to end soon.
#pragma once

#include <atomic>

namespace launcher {

using StopFlag = std::atomic<bool>;

} // namespace launcher
