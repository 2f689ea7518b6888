// Times our code beside a known tool and prints a line for every figure. Benchmarks use it.
#pragma once

#include <algorithm>
#include <chrono>
#include <cstdio>

#include <sys/resource.h>

namespace testkit {

template <typename Work>
double BestSeconds(const Work& work, int runs = 9) {
  double best = 1e9;
  for (int run = 0; run < runs; ++run) {
    const auto start = std::chrono::steady_clock::now();
    work();
    best = std::min(best, std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count());
  }
  return best;
}

// The most memory that this process has had so far.
inline double PeakMegabytes() {
  rusage usage{};
  getrusage(RUSAGE_SELF, &usage);
  return static_cast<double>(usage.ru_maxrss) / 1024;
}

inline void PrintFigure(const char* name, double figure, double goal, bool reached) {
  std::printf("%-36s %9.2f  goal %8.2f  %s\n", name, figure, goal, reached ? "ok" : "short");
}

// Use this for speeds, and for how many times faster we are.
inline void ExpectAtLeast(const char* name, double figure, double goal) {
  PrintFigure(name, figure, goal, figure >= goal);
}
// Use this for times.
inline void ExpectAtMost(const char* name, double figure, double goal) {
  PrintFigure(name, figure, goal, figure <= goal);
}

} // namespace testkit
