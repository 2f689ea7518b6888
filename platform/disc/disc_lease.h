// The right to use the process's one open disc. Several threads want it: whoever opens the disc takes the lease first
// and keeps it until the disc is closed or left open for the next one.
#pragma once

#include <atomic>
#include <chrono>
#include <utility>

namespace port_disc {

// Gives the disc free when it is destroyed. A lease may move to another thread. A thread that holds one must not take
// another: it would wait for itself.
class DiscLease {
public:
  // A new lease holds nothing yet.
  DiscLease() = default;
  DiscLease(DiscLease&& other) noexcept : held_(std::exchange(other.held_, false)) {}
  DiscLease& operator=(DiscLease&& other) noexcept;
  ~DiscLease() { Release(); }

  // Waits until the disc is free.
  static DiscLease Take();
  // Waits for the disc, but no longer than `limit`. The lease holds nothing when the time is up.
  static DiscLease TakeWithin(std::chrono::milliseconds limit);
  // Waits for the disc until `stop` is set or the time is up. The lease then holds nothing.
  static DiscLease TakeUnlessStopped(const std::atomic<bool>& stop,
                                     std::chrono::seconds limit = std::chrono::hours(24));

  explicit operator bool() const { return held_; }
  void Release();

private:
  explicit DiscLease(bool held) : held_(held) {}

  bool held_ = false;
};

} // namespace port_disc
