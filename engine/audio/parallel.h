// Splits work over the processor's cores.
#pragma once

#include "base/crash_stack.h"

#include <algorithm>
#include <system_error>
#include <thread>
#include <vector>

namespace engine::audio {

// Calls `work(first, last)` for ranges that make up [0, count), on several threads. `work` must not throw.
template <typename Work>
void SplitOverThreads(std::size_t count, std::size_t least_per_thread, Work work) {
  const std::size_t cores = std::max(1U, std::thread::hardware_concurrency());
  const std::size_t parts = std::clamp<std::size_t>(count / least_per_thread, 1, cores);
  std::vector<std::jthread> threads;
  threads.reserve(parts);
  for (std::size_t part = 1; part < parts; ++part) {
    const std::size_t first = count * part / parts, last = count * (part + 1) / parts;
    try {
      threads.emplace_back([=] {
        const base::CrashStack stack;
        work(first, last);
      });
    } catch (const std::system_error&) { // the system has no thread left
      work(first, last);
    }
  }
  work(0, count / parts);
}

} // namespace engine::audio
