#include "duvire/os/log.h"

#include <gmock/gmock.h>

#include <csignal>

namespace duvire {
namespace {

constexpr Module Log{"duvire::gpu"};

std::vector<std::string> g_heard;

void hear(DuvireLogLevel level, const char* module, const char* message, std::uint32_t length) {
  g_heard.push_back(fmt::format("{}|{}|{}", static_cast<int>(level), module, std::string_view(message, length)));
}

class LogTest : public testing::Test {
  void TearDown() override { g_config = {}; }
};
using LogDeathTest = LogTest;

TEST_F(LogTest, TheCallbackGetsWhatPassesTheThreshold) {
  g_config.log_callback = hear;
  set_log_level(DUVIRE_LOG_WARNING);
  Log.debug("no");
  Log.info("no");
  Log.warn("{} left", 3);
  Log.error("gone");
  log_internal(DUVIRE_LOG_INFO, nullptr, "cut here", 3);
  EXPECT_THAT(g_heard, testing::ElementsAre("2|duvire::gpu|3 left", "3|duvire::gpu|gone", "1||cut"));
}

TEST_F(LogTest, WithoutACallbackLinesGoToStandardError) {
  testing::internal::CaptureStderr();
  Log.warn("x");
  log_internal(static_cast<DuvireLogLevel>(7), "a", "b", 1);
  EXPECT_EQ(testing::internal::GetCapturedStderr(), "[warning] [duvire::gpu] x\n[unknown] [a] b\n");
}

TEST_F(LogDeathTest, AFatalMessageAbortsEvenIfItIsHidden) {
  EXPECT_EXIT(Log.fatal("over"), testing::KilledBySignal(SIGABRT), "\\[fatal\\] \\[duvire::gpu\\] over");
  set_log_level(static_cast<DuvireLogLevel>(5));
  EXPECT_EXIT(Log.fatal("over"), testing::KilledBySignal(SIGABRT), "^$");
}

} // namespace
} // namespace duvire
