#include "platform/disc/disc_lease.h"

#include <gtest/gtest.h>

#include <thread>

using port_disc::DiscLease;
using namespace std::chrono_literals;

TEST(DiscLease, WaitersGetItInTimeOrGiveUp) {
  std::atomic<bool> stop = false;
  DiscLease lease = DiscLease::Take();
  ASSERT_TRUE(lease);
  EXPECT_FALSE(DiscLease::TakeWithin(1ms));

  std::thread stopped([&] { EXPECT_FALSE(DiscLease::TakeUnlessStopped(stop)); });
  stop = true;
  stopped.join();

  std::thread waiting([] { EXPECT_TRUE(DiscLease::Take()); });
  // Free the disc on another thread than the one that took it.
  std::thread([held = std::move(lease)] {}).join();
  waiting.join();
  EXPECT_FALSE(lease); // NOLINT(bugprone-use-after-move)
  stop = false;
  EXPECT_TRUE(DiscLease::TakeUnlessStopped(stop));
}
