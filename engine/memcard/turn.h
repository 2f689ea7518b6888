// Launchers take turns at a folder of saves. Otherwise one would clear away what another is still writing, or write a
// list without what another has just added.
//
// Take the turn at the card root before you look at a save that you will change, and keep it until the new one is in
// its place.
#pragma once

#include <cerrno>
#include <chrono>
#include <fcntl.h>
#include <filesystem>
#include <limits>
#include <sys/file.h>
#include <unistd.h>

namespace engine::memcard {

// The milliseconds that a game which has to save waits for each turn. A launcher may stand still in the middle of its
// turn; it looks at the save again before it replaces that.
inline constexpr int kLongestWaitOfGame = 5000;

// Waits until nobody else has the turn at the folder. If you need two turns, take that at the card root first, then
// that at its backups: when all keep this order, nobody waits in a circle. A second turn at the same folder would wait
// for the first for ever.
class Turn {
public:
  explicit Turn(const std::filesystem::path& folder, int longest_wait = std::numeric_limits<int>::max())
      : folder_(open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC)) {
    using Clock = std::chrono::steady_clock;
    const Clock::time_point end = Clock::now() + std::chrono::milliseconds(longest_wait);
    while (folder_ >= 0 && !is_skipped_ && flock(folder_, LOCK_EX | LOCK_NB) != 0) {
      if (errno != EWOULDBLOCK && errno != EINTR) return; // this file system has no locks
      is_skipped_ = Clock::now() >= end;
      usleep(1000);
    }
  }
  ~Turn() {
    if (folder_ >= 0) close(folder_);
  }
  Turn(const Turn&) = delete;
  Turn& operator=(const Turn&) = delete;

  // Whether the wait was given up, so that somebody else may still be at the folder.
  bool is_skipped() const { return is_skipped_; }

private:
  int folder_;
  bool is_skipped_ = false;
};

} // namespace engine::memcard
