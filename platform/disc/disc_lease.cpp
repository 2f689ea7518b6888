#include "platform/disc/disc_lease.h"

#include <condition_variable>
#include <mutex>

namespace port_disc {
namespace {

// Nobody announces a stop flag, so a waiting thread looks at it this often.
constexpr std::chrono::milliseconds kLookAtStop{20};

struct Disc {
  std::mutex lock;
  std::condition_variable freed;
  bool taken = false;
};

// This object is never destroyed, because detached threads may still use it while the process exits.
Disc& TheDisc() {
  static Disc& disc = *new Disc;
  return disc;
}

} // namespace

DiscLease& DiscLease::operator=(DiscLease&& other) noexcept {
  if (this != &other) {
    Release();
    held_ = std::exchange(other.held_, false);
  }
  return *this;
}

DiscLease DiscLease::Take() {
  Disc& disc = TheDisc();
  std::unique_lock lock(disc.lock);
  disc.freed.wait(lock, [&] { return !disc.taken; });
  disc.taken = true;
  return DiscLease(true);
}

DiscLease DiscLease::TakeWithin(std::chrono::milliseconds limit) {
  Disc& disc = TheDisc();
  std::unique_lock lock(disc.lock);
  if (!disc.freed.wait_for(lock, limit, [&] { return !disc.taken; })) return {};
  disc.taken = true;
  return DiscLease(true);
}

DiscLease DiscLease::TakeUnlessStopped(const std::atomic<bool>& stop, std::chrono::seconds limit) {
  const auto end = std::chrono::steady_clock::now() + limit;
  while (!stop && std::chrono::steady_clock::now() < end) {
    if (DiscLease lease = TakeWithin(kLookAtStop)) return lease;
  }
  return {};
}

void DiscLease::Release() {
  if (!std::exchange(held_, false)) return;
  Disc& disc = TheDisc();
  {
    const std::scoped_lock lock(disc.lock);
    disc.taken = false;
  }
  disc.freed.notify_one();
}

} // namespace port_disc
