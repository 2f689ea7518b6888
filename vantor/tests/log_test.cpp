/*
 * Exercises the logger through its C++ calls, its C functions and the callback it supplies for
 * DUVIRE messages. The logger's state is global to the process, so tests configure it with
 * `log::init`, and the fixture's destructor sets it back and deletes the folder used for log
 * files. Results are read back from the message ring, the files on disk or a counting sink. Where
 * the program must exit or abort, a child process runs it and its stderr is matched.
 */
#include "vantor/log.h"
#include "vantor/log_c.h"
#include "vantor/log_files.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <fstream>
#include <thread>

namespace vantor {
namespace {

namespace fs = std::filesystem;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

std::vector<std::string> ring_texts() {
  std::vector<std::string> texts;
  log::visit_ring([&](const log::Message& message) { texts.emplace_back(message.text); });
  return texts;
}

std::vector<std::string> names_in(const fs::path& folder) {
  std::vector<std::string> names;
  for (const auto& entry : fs::directory_iterator(folder)) names.push_back(entry.path().filename());
  // Directory iteration has no specified order.
  std::sort(names.begin(), names.end());
  return names;
}

std::string content(const fs::path& file) {
  std::ifstream in(file, std::ios::binary);
  return {std::istreambuf_iterator<char>(in), {}};
}

class LogTest : public testing::Test {
protected:
  LogTest() {
    GTEST_FLAG_SET(death_test_style, "threadsafe"); // run each death test in a process of its own, before any `init`
  }
  ~LogTest() override {
    log::init({.console = false});
    log::clear_module_levels();
    fs::remove_all(folder_);
  }

  // The process id keeps parallel runs apart. A death test's child gets a folder of its own this
  // way, which it must delete itself because `std::exit` skips the fixture's destructor.
  const fs::path folder_ = fs::path(testing::TempDir()) / ("log_test_" + std::to_string(getpid()));
};

TEST_F(LogTest, MessagesBeforeInitReachTheOtherOutputsLater) {
  const auto program = [this] {
    Log("early").report(LogLevel::TRACE, "too fine");
    Log("early").report(LogLevel::ERROR, "number {}", 5);
    log::init({.console = false, .directory = folder_, .file_prefix = ""});
    std::fputs(content(log::file_path()).c_str(), stderr);
    fs::remove_all(folder_);
    std::exit(log::file_descriptor() >= 0 ? 0 : 1);
  };
  // Expected twice in a row: once written to stderr before `init`, once from the file printed by
  // `program`. A TRACE line in the file would come between the two.
  const std::string line = "[ERROR | early] number 5\n";
  EXPECT_EXIT(program(), testing::ExitedWithCode(0),
              HasSubstr(line + line + "[INFO | vantor::log] File logging initialized\n"));
}

TEST_F(LogTest, TheLongestModuleNameDecides) {
  log::init({.level = LogLevel::WARNING, .console = false});
  log::set_module_level("vantor", LogLevel::ERROR);
  log::set_module_level("vantor::data", LogLevel::TRACE);
  log::set_module_level("", LogLevel::FATAL);
  // Both "vantor" and "vantor::data" match here, and the longer one allows TRACE. "vantor::other"
  // falls back to "vantor", and "else" matches only the empty name.
  EXPECT_TRUE(log::detail::enabled(LogLevel::TRACE, "vantor::data::files"));
  EXPECT_FALSE(log::detail::enabled(LogLevel::WARNING, "vantor::other"));
  EXPECT_FALSE(log::detail::enabled(LogLevel::ERROR, "else"));
  log::clear_module_levels();
  EXPECT_FALSE(log::detail::enabled(LogLevel::INFO, "vantor::data"));
  EXPECT_TRUE(log::detail::enabled(LogLevel::WARNING, "else"));
}

TEST_F(LogTest, TheRingKeepsTheLatestAndTheFilterDropsAllButTheFatal) {
  log::init({.console = false, .ring_capacity = 3});
  // Neither the level number 9 nor a null module keeps a message out of the ring. Of 0 to 4, the
  // last three stay.
  for (int i = 0; i < 5; ++i) vantor_log_printf(9, nullptr, "%d", i);
  vantor_log_write(1, "app", "below the level");
  EXPECT_THAT(ring_texts(), ElementsAre("2", "3", "4"));

  log::init({.console = false, .filter = [](const log::Message& message) { return message.module == "noise"; }});
  Log("noise").report(LogLevel::ERROR, "dropped");
  // The length 4 cuts the text to "kept". The filter returns true for messages to drop, and the
  // earlier 2, 3 and 4 are gone after the second `init`.
  log::duvire_callback()(DUVIRE_LOG_INFO, nullptr, "kept, not more", 4);
  EXPECT_THAT(ring_texts(), ElementsAre("kept"));

  const auto fatal = [] {
    log::init(
        {.filter = [](const log::Message&) { return true; },
         .fatal_handler = [](std::string_view text) { std::fprintf(stderr, "<%s>", std::string(text).c_str()); }});
    log::duvire_callback()(DUVIRE_LOG_FATAL, "gpu", "lost", 4);
  };
  EXPECT_EXIT(fatal(), testing::KilledBySignal(SIGABRT), HasSubstr("[FATAL | gpu] lost\n<lost>"));
}

TEST_F(LogTest, SinksSeeWholeMessagesFromManyThreads) {
  // The counts are plain ints, so the logger must not call a sink from two threads at once.
  struct Counter : log::Sink {
    int written = 0;
    int flushed = 0;
    void write(const log::Message&) override { ++written; }
    void flush() override { ++flushed; }
  };
  const auto counter = std::make_shared<Counter>();
  log::init({.console = false, .directory = folder_, .file_prefix = "t"});
  log::add_sink(counter);
  std::vector<std::jthread> threads;
  for (int t = 0; t < 4; ++t) {
    threads.emplace_back([] {
      // Padding to 50 characters gives each text the same length, so torn or mixed lines show up
      // below. The one WARNING per thread accounts for the four flushes.
      for (int i = 0; i < 250; ++i) Log("thread").report(i == 0 ? LogLevel::WARNING : LogLevel::INFO, "{:0>50}", i);
    });
  }
  // Destroying a `jthread` joins it, so the counts are final when read.
  threads.clear();
  EXPECT_EQ(counter->written, 1000);
  EXPECT_EQ(counter->flushed, 4);
  const std::string path = log::file_path();
  log::shutdown();
  EXPECT_EQ(log::file_path(), nullptr);
  std::ifstream file(path);
  int lines = 0;
  for (std::string line; std::getline(file, line); ++lines) {
    const std::size_t head = std::string_view(line[1] == 'W' ? "[WARNING | thread] " : "[INFO | thread] ").size();
    ASSERT_TRUE(lines == 0 || line.size() == head + 50) << line;
  }
  EXPECT_EQ(lines, 1001);
}

TEST_F(LogTest, LevelsHaveNames) {
  EXPECT_EQ(level_from_string("warn"), LogLevel::WARNING);
  EXPECT_EQ(level_from_string("Warning"), LogLevel::WARNING);
  EXPECT_EQ(level_from_string("WARNINGS"), std::nullopt);
  EXPECT_EQ(fmt::format("{} {}", LogLevel::FATAL, static_cast<LogLevel>(6)), "FATAL ??");
}

TEST_F(LogTest, OnlyNamesThatItMadeCountAsLogFiles) {
  const auto matches = [](std::string_view name) { return log::detail::matches_generated_log_name(name, "a-b"); };
  // Only the digit counts matter, not a valid date, and a further number may follow.
  for (const char* name : {"a-b-20260102-030405.log", "a-b-99999999-999999-12.log"}) EXPECT_TRUE(matches(name)) << name;
  for (const char* name : {"a-b", "a-b-20260102-030405", "a-b-20260102-030405.LOG", "a-b-20260102-030405-.log",
                           "a-b-2026010-030405.log", "a-b-20260102_030405.log", "a-20260102-030405.log"}) {
    EXPECT_FALSE(matches(name)) << name;
  }
}

TEST_F(LogTest, OldFilesArePrunedByNumberAndSize) {
  const auto left_of = [this](std::vector<int> sizes_newest_first, log::Options options) {
    fs::remove_all(folder_);
    fs::create_directories(folder_ / "p-20000101-000000.log"); // a folder is no log file
    for (std::size_t i = 0; i < sizes_newest_first.size(); ++i) {
      // Index 0 gets day 31, the newest name, though it is written first; age is thus judged by
      // name, not by writing time.
      std::ofstream(folder_ / fmt::format("older-202001{:02}-000000.log", 31 - i))
          << std::string(static_cast<std::size_t>(sizes_newest_first[i]), 'x');
    }
    options.console = false;
    options.directory = folder_;
    options.file_prefix = "p";
    options.legacy_prefixes = {"older"};
    log::init(options);
    // Leaves out the folder made above and the new log file. The new file counts towards
    // `max_files`, so a limit of 4 keeps 3 old ones.
    return names_in(folder_).size() - 2;
  };
  EXPECT_EQ(left_of({1, 1, 1, 1, 1}, {.max_files = 1}), 0U);
  EXPECT_EQ(left_of({1, 1, 1, 1, 1}, {.max_files = 4}), 3U);
  // 60 fits, 60 + 50 exceeds 100, and everything older goes too, even the 10 that would still fit.
  EXPECT_EQ(left_of({60, 50, 10}, {.max_total_bytes = 100}), 1U);
  EXPECT_EQ(left_of({150, 50, 10}, {.max_total_bytes = 100}), 0U);

  // A second program that starts within the same second finds another name.
  const std::string first = log::file_path();
  log::init({.console = false, .directory = folder_, .file_prefix = "p", .max_files = 5});
  EXPECT_NE(log::file_path(), first);
}

} // namespace
} // namespace vantor
