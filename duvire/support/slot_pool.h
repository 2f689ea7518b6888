// Limits how many frames, or staging buffers, are in flight. Any thread may call.
#pragma once

#include <algorithm>
#include <condition_variable>
#include <cstddef>
#include <mutex>
#include <optional>
#include <vector>

namespace duvire::gfx::render_worker {

// Hands out the lowest free slot.
class FrameSlotPool {
public:
  explicit FrameSlotPool(std::size_t count) : free_(count, true) {}

  std::size_t acquire() {
    std::unique_lock lock(mutex_);
    for (;; released_.wait(lock)) {
      if (const auto slot = take()) return *slot;
    }
  }

  std::optional<std::size_t> try_acquire() {
    const std::lock_guard lock(mutex_);
    return take();
  }

  void release(std::size_t slot) {
    const std::lock_guard lock(mutex_);
    if (slot < free_.size()) free_[slot] = true;
    released_.notify_one();
  }

  void reset() {
    const std::lock_guard lock(mutex_);
    free_.assign(free_.size(), true);
    released_.notify_all();
  }

  std::size_t free_count() const {
    const std::lock_guard lock(mutex_);
    return static_cast<std::size_t>(std::count(free_.begin(), free_.end(), true));
  }

private:
  std::optional<std::size_t> take() {
    const auto slot = std::find(free_.begin(), free_.end(), true);
    if (slot == free_.end()) return std::nullopt;
    *slot = false;
    return static_cast<std::size_t>(slot - free_.begin());
  }

  mutable std::mutex mutex_;
  std::condition_variable released_;
  std::vector<bool> free_;
};

} // namespace duvire::gfx::render_worker
