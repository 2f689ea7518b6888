#include "launcher/sys/job.h"

#include <gtest/gtest.h>

#include <stdexcept>
#include <thread>

namespace launcher {
namespace {

std::string EndOf(Job<int>& job) {
  std::string end;
  while (!job.Take([&](int result) { end = std::to_string(result); },
                   [&](const engine::i18n::Text& sentence) { end = sentence.Words(); }, [&] { end = "stopped"; })) {
    std::this_thread::yield();
  }
  EXPECT_FALSE(job.Running());
  return end;
}

JobEnd<int> UntilStopped(const StopFlag& stop) {
  while (!stop) std::this_thread::yield();
  return JobStopped{};
}

TEST(Job, EndsInOneOfThreeWays) {
  const std::pair<Job<int>::Work, const char*> cases[] = {
      {[](const StopFlag&) { return 7; }, "7"},
      {[](const StopFlag&) { return JobFailed{std::string("No.")}; }, "No."},
      {[](const StopFlag&) -> int { throw std::runtime_error("full"); }, "The launcher couldn't finish this (full)."},
      {[](const StopFlag&) -> int { throw 1; }, "The launcher couldn't finish this (?)."},
      {UntilStopped, "stopped"},
  };
  Job<int> job;
  for (const auto& [work, end] : cases) {
    job.Start(work);
    job.Stop();
    EXPECT_EQ(EndOf(job), end);
  }
  job.Start(UntilStopped);
  job.Start([](const StopFlag& stop) { return stop ? 1 : 0; });
  EXPECT_EQ(EndOf(job), "0");
  job.Start(UntilStopped); // ends with the job
}

} // namespace
} // namespace launcher
