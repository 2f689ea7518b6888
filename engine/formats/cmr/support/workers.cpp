#include "engine/formats/cmr/support/workers.h"

#include "base/crash_stack.h"

#include <atomic>
#include <exception>
#include <malloc.h>
#include <system_error>
#include <thread>
#include <utility>
#include <vector>

namespace cmr {

void run_jobs(std::size_t count, int workers, const std::function<void(std::size_t)>& job) {
  std::atomic<std::size_t> next = 0;
  std::atomic<bool> failed = false;
  std::exception_ptr first_failure;
  const auto work = [&] {
    const base::CrashStack stack;
    try {
      for (std::size_t index; !failed && (index = next++) < count;) job(index);
    } catch (...) {
      if (!failed.exchange(true)) first_failure = std::current_exception();
    }
  };

  std::vector<std::jthread> threads;
  try {
    for (int i = 1; i < workers && std::cmp_less(i, count); ++i) threads.emplace_back(work);
  } catch (const std::system_error&) {
    // The system has no more threads to give.
  }
  work();
  threads.clear();
  if (first_failure) std::rethrow_exception(first_failure);
}

void keep_freed_memory() {
  constexpr int kLargestKeptBlock = 32 << 20; // the most that the C library allows
  constexpr int kMostKept = 256 << 20;
  constexpr int kTakenAtOnce = 64 << 20; // a thread's whole heap, which would else grow by a few pages at a time
  mallopt(M_TOP_PAD, kTakenAtOnce);
  mallopt(M_MMAP_THRESHOLD, kLargestKeptBlock);
  mallopt(M_TRIM_THRESHOLD, kMostKept);
}

} // namespace cmr
