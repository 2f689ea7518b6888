#include "platform/log_tee.h"
#include "platform/message.h"
#include "platform/program_places.h"
#include "platform/run_status.h"
#include "platform/user_folder.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <atomic>
#include <csignal>
#include <cstdlib>
#include <fstream>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>

namespace {

namespace fs = std::filesystem;
using testing::AllOf;
using testing::ExitedWithCode;
using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;

// Tests that change the whole process run in one of their own. It starts the test anew and finds the folder by this
// name.
constexpr const char* kFolderVariable = "SERVICES_TEST_FOLDER";

fs::path TestFolder() {
  const fs::path own = fs::path(testing::TempDir()) / ("services_test_" + std::to_string(getpid()));
  setenv(kFolderVariable, own.c_str(), 0);
  return std::getenv(kFolderVariable);
}

class Services : public testing::Test {
protected:
  Services() {
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    setenv("ZORV_DATA_FOLDER", folder_.c_str(), 1);
    fs::create_directories(folder_);
  }
  ~Services() override { fs::remove_all(folder_); }

  static std::string Content(const fs::path& file) {
    std::ifstream in(file, std::ios::binary);
    return {std::istreambuf_iterator<char>(in), {}};
  }
  static fs::path OnlyFileIn(const fs::path& folder) {
    const fs::directory_iterator entry(folder);
    return entry != fs::directory_iterator() ? entry->path() : fs::path();
  }

  const fs::path folder_ = TestFolder();
};

// The program knows its folder again after it was moved and came back, and takes no other one at its place for it.
TEST_F(Services, MissTheFolderThatWasMovedAway) {
  const char* const name = "Moved";
  const fs::path data = folder_ / "data", elsewhere = folder_ / "elsewhere";
  setenv("ZORV_DATA_FOLDER", data.c_str(), 1);
  EXPECT_TRUE(PortUser_FolderIsThere(name));
  fs::rename(data, elsewhere);
  EXPECT_FALSE(PortUser_FolderIsThere(name));
  fs::create_directory_symlink(elsewhere, data);
  EXPECT_TRUE(PortUser_FolderIsThere(name)) << "the player's own link";
  fs::remove(data);
  fs::remove_all(elsewhere);
  fs::create_directory(data); // the system may give it the number of the old folder
  EXPECT_FALSE(PortUser_FolderIsThere(name));
}

TEST_F(Services, ProgramsKnowTheirPlace) {
  const struct {
    const char* executable;
    const char* above;
    const char* base;
  } cases[] = {{"/opt/x/game-1.2/p", "/opt/x", "/opt/x"},
               {"/opt/x/game/p", "/opt/x", "/opt/x"},
               {"/opt/x/game-/p", "/opt/x", "/opt/x/game-"},
               {"/opt/x/game-1a/p", "/opt/x", "/opt/x/game-1a"},
               {"/opt/x/Game/p", "/opt/x", "/opt/x/Game"},
               {"/p", "", "/"},
               {"/A/G.app/Contents/MacOS/p", "/A", "/A"},
               {"", "", ""},
               {"/A/G/Contents/MacOS/p", "/A/G/Contents", "/A/G/Contents/MacOS"}};
  for (const auto& wanted : cases) {
    const Places places = PlacesOf(wanted.executable);
    EXPECT_EQ(places.aboveFolder, wanted.above) << wanted.executable;
    EXPECT_EQ(places.baseFolder, wanted.base) << wanted.executable;
  }
}

TEST_F(Services, WithoutWindowsQuestionsAnswerThemselves) {
  const auto ask = [] {
    PortMessage_SetWindows(false);
    PortMessage_Show(kPortMessageWarning, "Title", "100% of the text");
    std::exit(PortMessage_Ask(kPortMessageNote, "T", "Really?", "Yes", "No", false) ? 1 : 0);
  };
  EXPECT_EXIT(ask(), ExitedWithCode(0),
              AllOf(HasSubstr("\n==== WARNING: Title ====\n100% of the text\n\n"),
                    HasSubstr("(No message windows: answering \"No\".)\n")));
}

TEST_F(Services, TheLogHoldsWhatTheTerminalGets) {
  fs::create_directories(folder_ / "logs");
  for (const char* name : {"t_2000.log", "t_2001.log", "t_2002.log", "t_2003.txt", "other_1999.log"}) {
    std::ofstream(folder_ / "logs" / name) << name;
  }
  const auto program = [this] {
    if (PortLog_OriginalError() != 2 || !PortLog_Start("x", "t", 3) || !PortLog_Start("x", "u", 1)) std::exit(1);
    std::fwrite("zero\0s\0\n", 1, 8, stderr);
    for (int i = 0; i < 3; ++i) std::fprintf(stderr, "line %d\n", i);
    PortLog_Flush();
    if (Content(PortLog_Path()) != "zeros\nline 0\nline 1\nline 2\n") std::exit(2);

    const fs::path tail = folder_ / "tail";
    if (!PortLog_CopyTail(tail.wstring().c_str(), 16)) std::exit(3);
    if (Content(tail) !=
        "(the start of this log is left out: the whole log is " + std::string(PortLog_Path()) + ")\nline 1\nline 2\n") {
      std::exit(4);
    }
    if (!PortLog_CopyTail(tail.wstring().c_str(), 1000) || Content(tail) != Content(PortLog_Path())) std::exit(5);
    if (PortLog_CopyTail(L"/missing/tail", 10)) std::exit(6);
    std::exit(0);
  };
  EXPECT_EXIT(program(), ExitedWithCode(0), AllOf(HasSubstr("zeros\nline 0\nline 1\n"), Not(HasSubstr("[log]"))));
  EXPECT_FALSE(fs::exists(folder_ / "logs/t_2000.log"));
  EXPECT_TRUE(fs::exists(folder_ / "logs/t_2001.log"));
  EXPECT_TRUE(fs::exists(folder_ / "logs/t_2003.txt"));
  EXPECT_TRUE(fs::exists(folder_ / "logs/other_1999.log"));
}

TEST_F(Services, AFlushDoesNotWaitForAStoppedTerminal) {
  const auto program = [] {
    int terminal[2];
    if (pipe(terminal) != 0) std::exit(1);
    dup2(terminal[1], STDOUT_FILENO);
    PortLog_Start("x", "t", 3);
    std::thread([] {
      for (;;) std::puts(std::string(1000, 'x').c_str());
    }).detach();
    std::this_thread::sleep_for(std::chrono::milliseconds(100));
    const auto start = std::chrono::steady_clock::now();
    PortLog_Flush();
    _exit(std::chrono::steady_clock::now() - start < std::chrono::seconds(3) ? 0 : 2);
  };
  EXPECT_EXIT(program(), ExitedWithCode(0), "");
}

TEST_F(Services, ARunThatStandsStillIsEnded) {
  const auto stuck = [] {
    PortRunStatus_SetNote("on the title screen");
    PortRunStatus_Start(
        "x", "test", [] { return 7U; }, 1, true);
    std::this_thread::sleep_for(std::chrono::seconds(20));
    std::exit(0);
  };
  EXPECT_EXIT(stuck(), ExitedWithCode(124), HasSubstr("[watchdog] STUCK: no new game frame for 2 s (at frame 7)."));
  const std::string status = Content(OnlyFileIn(folder_ / "running"));
  EXPECT_THAT(status, StartsWith("pid "));
  for (const char* line :
       {"\nlabel test\n", "\nstate STUCK (ended)\nframe 7\nstill_seconds 2\nnote on the title screen\n",
        "\nlog \ncommand "}) {
    EXPECT_THAT(status, HasSubstr(line));
  }
}

TEST_F(Services, ARunThatWaitsForThePlayerIsNotStuck) {
  const auto waits_for_the_player = [this] {
    PortRunStatus_Start(
        "x", nullptr, [] { return 7U; }, 1, true);
    PortRunStatus_MessageWindow(true);
    PortRunStatus_MessageWindow(true);
    PortRunStatus_MessageWindow(false);
    std::this_thread::sleep_for(std::chrono::milliseconds(4200));
    std::fputs(Content(OnlyFileIn(folder_ / "running")).c_str(), stderr);
    std::exit(0);
  };
  EXPECT_EXIT(waits_for_the_player(), ExitedWithCode(0),
              HasSubstr("\nstate waiting for the player\nframe 7\nstill_seconds 0\n"));
  EXPECT_EQ(OnlyFileIn(folder_ / "running"), "");
}

} // namespace
