// The wall time that a piece of work has taken, for the logs.
#pragma once

#include <chrono>

namespace cmr {

class Stopwatch {
public:
  double seconds() const { return std::chrono::duration<double>(std::chrono::steady_clock::now() - start_).count(); }

private:
  std::chrono::steady_clock::time_point start_ = std::chrono::steady_clock::now();
};

} // namespace cmr
