// Counters of the command processor's and the texture cache's work, kept only while ZORV_GXHASH_STATS is set.
#pragma once

#include <chrono>
#include <cstdint>
#include <cstdlib>

namespace duvire::gx::perf {

// Times are in nanoseconds.
struct Counters {
  std::uint64_t frames;
  std::uint64_t process_batches, process_time;
  std::uint64_t hash_calls, hash_bytes, hash_time;
  std::uint64_t memo_hits, memo_bytes;
  std::uint64_t same_count, changed_count, new_count, same_bytes;
  std::uint64_t arrays_hashed, array_bytes, array_hash_time, arrays_fast, arrays_copied;
  std::uint64_t scan_time, scanned_vertices;
};

inline Counters g{};

inline bool stats_on() {
  static const bool on = std::getenv("ZORV_GXHASH_STATS") != nullptr;
  return on;
}

inline void count(std::uint64_t& counter, std::uint64_t amount = 1) {
  if (stats_on()) counter += amount;
}

// Adds its own lifetime to a counter.
class Timer {
public:
  explicit Timer(std::uint64_t& counter) : counter_(stats_on() ? &counter : nullptr), start_(counter_ ? now() : 0) {}
  Timer(const Timer&) = delete;
  Timer& operator=(const Timer&) = delete;
  ~Timer() {
    if (counter_) *counter_ += now() - start_;
  }

private:
  static std::uint64_t now() {
    return static_cast<std::uint64_t>(
        std::chrono::nanoseconds(std::chrono::steady_clock::now().time_since_epoch()).count());
  }

  std::uint64_t* counter_;
  std::uint64_t start_;
};

} // namespace duvire::gx::perf
