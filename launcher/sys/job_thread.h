// Threads for slow work. What goes wrong in one is logged; the launcher goes on.
#pragma once

#include "launcher/sys/text.h"

#include <atomic>
#include <exception>
#include <thread>
#include <utility>

namespace launcher {

template <typename Work>
std::thread StartJob(Work work) {
  return std::thread([work = std::move(work)] {
    try {
      work();
    } catch (const std::exception& error) {
      Log(std::string("background work failed: ") + error.what());
    }
  });
}

// `stop` tells the thread to end soon.
inline void StopAndJoin(std::thread& thread, std::atomic<bool>& stop) {
  if (!thread.joinable()) return;
  stop = true;
  thread.join();
  stop = false;
}

// Tells that the work is over, however it ends. What it has found must be stored by then.
struct ClearAtEnd {
  std::atomic<bool>& busy;
  ~ClearAtEnd() { busy = false; }
};

} // namespace launcher
