#include "platform/crash_report.h"

#include "platform/threads.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <atomic>
#include <csignal>
#include <cstdlib>
#include <cstring>
#include <thread>
#include <unistd.h>

// This stands outside the unnamed namespace and isn't inlined, so that a report can name it.
[[gnu::noipa]] void ReadsFrom(const volatile int* address) { static_cast<void>(*address); }
[[gnu::noipa]] void CallsThrough(void (*function)()) {
  function();
  std::puts(""); // prevents a tail call
}

[[gnu::noipa]] int Deeper(int depth) {
  volatile int room[100] = {depth};
  return depth > 0 ? Deeper(depth + 1) + room[0] : 0;
}

namespace {

using testing::AllOf;
using testing::ExitedWithCode;
using testing::HasSubstr;
using testing::Not;

class CrashReport : public testing::Test {
protected:
  CrashReport() {
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    PortCrash_Install();
  }
};

int* const kNowhere = reinterpret_cast<int*>(0x10);

int PrintJob(PortCrashJob* job) {
  std::fprintf(stderr, "<%s: %s>", job->kind, job->text);
  return 0;
}

TEST_F(CrashReport, ACrashTellsWhatHappenedAndWhere) {
  const auto crash = [] {
    PortCrash_SetReportHook(PrintJob);
    ReadsFrom(kNowhere);
  };
  EXPECT_EXIT(crash(), ExitedWithCode(3),
              AllOf(HasSubstr("\n*** Crash: SIGSEGV (bad memory access) at 0x"), HasSubstr(" (reading address 0x10)\n"),
                    HasSubstr("Registers: rax "), HasSubstr("(most recent first):\n  _Z9ReadsFromPVKi+0x"),
                    HasSubstr("<crash: SIGSEGV (bad memory access) (reading address 0x10) in _Z9ReadsFromPVKi+0x")));
  EXPECT_EXIT(
      CallsThrough(nullptr), ExitedWithCode(3),
      AllOf(HasSubstr("(executing address 0x0)"), HasSubstr("from the first line below)\n  _Z12CallsThroughPFvvE+0x")));
  EXPECT_EXIT(std::raise(SIGFPE), ExitedWithCode(3), HasSubstr("SIGFPE (arithmetic error"));
}

TEST_F(CrashReport, AThreadWithoutAnyStackLeftIsReported) {
  const auto crash = [] {
    StartDetachedThread([] { Deeper(1); });
    pause();
  };
  EXPECT_EXIT(crash(), ExitedWithCode(3), HasSubstr("(most recent first):\n  _Z6Deeperi+0x"));
}

TEST_F(CrashReport, AnAbortIsReportedToo) {
  const auto stop = [] {
    PortCrash_SetReportHook(PrintJob);
    std::abort();
  };
  EXPECT_EXIT(stop(), ExitedWithCode(3),
              AllOf(HasSubstr("\n*** Stopped (abort). Calls"), HasSubstr("<stop: abort() (a failed check)>")));
}

TEST_F(CrashReport, WhateverGoesWrongWhileReportingTheProcessEnds) {
  // The report's own text goes into a closed pipe, whose handler fails in turn.
  for (const int second : {SIGABRT, SIGSEGV}) {
    static int again;
    again = second;
    const auto crash = [] {
      int ends[2];
      if (pipe(ends) != 0) return;
      close(ends[0]);
      dup2(ends[1], STDERR_FILENO);
      std::signal(SIGPIPE, [](int) { std::raise(again); });
      ReadsFrom(kNowhere);
    };
    EXPECT_EXIT(crash(), ExitedWithCode(3), "");
  }
  const auto two_threads = [] {
    const std::jthread other([] { ReadsFrom(kNowhere); });
    ReadsFrom(kNowhere);
  };
  EXPECT_EXIT(two_threads(), ExitedWithCode(3), HasSubstr("*** Crash"));
}

TEST_F(CrashReport, AGuardedCrashReturnsToItsOwner) {
  const auto survives = [] {
    static int round; // use a static, because a jump may restore a local
    for (round = 0; round < 3; ++round) {
      PortSehFrame outer;
      PortSehFrame frame;
      if (sigsetjmp(frame.buffer, 1) == 0) ReadsFrom(kNowhere);
      if (PortSeh_Top() != &frame || frame.next != &outer) std::exit(1);
    }
    std::exit(PortSeh_Top() == nullptr ? 0 : 1);
  };
  EXPECT_EXIT(survives(), ExitedWithCode(0), Not(HasSubstr("***")));
}

TEST_F(CrashReport, AHookThatTakesTooLongKeepsItsRecordAndDoesNotEndTheNextJob) {
  EXPECT_FALSE(PortCrash_RunReportHook("stuck", "", nullptr, 1000)); // there is no hook yet

  static std::atomic<bool> released = false;
  static std::atomic<int> finished = 0;
  PortCrash_SetReportHook([](PortCrashJob* job) {
    if (std::strcmp(job->text, "slow") == 0) released.wait(false);
    std::this_thread::sleep_for(std::chrono::milliseconds(50));
    finished += std::strcmp(job->text, job->context == nullptr ? "slow" : "quick") == 0 ? 1 : 100;
    return 0;
  });
  std::string text = "slow";
  EXPECT_FALSE(PortCrash_RunReportHook("stuck", text.c_str(), nullptr, 20));
  text = "gone";
  released = true;
  released.notify_all();
  EXPECT_TRUE(PortCrash_RunReportHook("stuck", "quick", &text, 5000));
  while (finished < 2) std::this_thread::yield();
  EXPECT_EQ(finished, 2);
  PortCrash_SetReportHook(nullptr);
}

TEST_F(CrashReport, AddressesAreDescribedWithinTheBuffer) {
  char text[8] = "kept";
  PortCrash_DescribeAddress(reinterpret_cast<void*>(&ReadsFrom), text, 0);
  EXPECT_STREQ(text, "kept");
  PortCrash_DescribeAddress(reinterpret_cast<void*>(&ReadsFrom), text, sizeof text);
  EXPECT_STREQ(text, "_Z9Read");
  PortCrash_DescribeAddress(reinterpret_cast<void*>(0x10), text, sizeof text);
  EXPECT_STREQ(text, "0x10");
}

} // namespace
