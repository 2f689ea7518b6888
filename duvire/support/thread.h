// The layer's named threads.
#pragma once

#include "base/crash_stack.h"

#include <cstdint>
#include <stop_token>
#include <string>
#include <thread>
#include <utility>

namespace duvire::thread {

enum class Priority : std::uint32_t { Low, Normal, High };

// Whether a thread belongs to those that should share a processor cache.
enum class CacheDomain : std::uint32_t { Outside, Joined };

struct Options {
  std::string name; // the system keeps 15 bytes; an empty one changes nothing
  Priority priority = Priority::Normal;
  CacheDomain domain = CacheDomain::Outside; // a wish only: no thread is bound to a processor
};

// Names the calling thread and sets its priority.
void set_current(const Options& options);

// Destroying it, or assigning over it, asks the thread to stop and waits for it.
class Thread {
public:
  Thread() = default;

  // `function` takes a `std::stop_token`.
  template <typename Function>
  Thread(Options options, Function&& function)
      : thread_([start = std::move(options), run = std::forward<Function>(function)](std::stop_token stop) mutable {
          const base::CrashStack stack;
          set_current(start);
          run(std::move(stop));
        }) {}

  bool joinable() const { return thread_.joinable(); }
  void join() { thread_.join(); }

private:
  std::jthread thread_;
};

} // namespace duvire::thread
