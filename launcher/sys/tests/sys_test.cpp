#include "launcher/sys/sys.h"

#include "base/files.h"
#include "base/folders.h"
#include "platform/log_tee.h"
#include "testkit/scratch.h"

#include <gmock/gmock.h>

#include <csignal>
#include <cstdlib>
#include <sys/fsuid.h>
#include <sys/wait.h>

namespace launcher::sys {
namespace {

namespace fs = std::filesystem;
using testing::ElementsAre;
using testing::EndsWith;
using testing::HasSubstr;
using testing::StartsWith;

std::string Text(const fs::path& file) {
  std::error_code error;
  return base::ReadTextFile(file, 1 << 20, error).value_or("(" + error.message() + ")");
}

std::vector<std::string> Names(const fs::path& folder) {
  std::vector<std::string> names;
  for (const fs::directory_entry& entry : base::ListFolder(folder)) names.push_back(entry.path().filename());
  return names;
}

std::size_t OpenFiles() { return base::ListFolder("/proc/self/fd").size(); }

bool HasChildren() { return waitpid(-1, nullptr, WNOHANG) >= 0 || errno != ECHILD; }

StartRequest Shell(const std::string& script) { return {.program = "/bin/sh", .arguments = {"-c", script}}; }

class ProcessTest : public testing::Test {
protected:
  // What a shell script writes.
  std::string Run(StartRequest request) {
    request.keep_output = true;
    Process* const process = StartProgram(request, error_);
    EXPECT_TRUE(Ended(process, 10000));
    exit_code_ = ExitCode(process);
    std::string output = ReadOutput(process);
    EXPECT_EQ(ReadOutput(process), "");
    Close(process);
    return output;
  }

  testkit::ScratchFolder scratch_;
  std::string error_;
  std::int32_t exit_code_ = 0;
};

TEST_F(ProcessTest, TellsHowAProgramEnded) {
  Run(Shell("exit 3"));
  EXPECT_EQ(exit_code_, 3);
  Run(Shell("kill -TERM $$"));
  EXPECT_EQ(exit_code_, 128 + SIGTERM);
}

TEST_F(ProcessTest, SaysWhyAProgramDidNotStartAndLeavesNothingBehind) {
  const std::size_t open_files = OpenFiles();
  const std::string missing = "No such file or directory";
  EXPECT_EQ(StartProgram({.program = "/no/such/program"}, error_), nullptr);
  EXPECT_EQ(error_, missing);
  EXPECT_EQ(StartProgram({.program = "true", .folder = "/no/such/folder"}, error_), nullptr);
  EXPECT_EQ(error_, missing);
  EXPECT_EQ(StartProgram({.program = "/no/such/program", .keep_output = true}, error_), nullptr);
  EXPECT_FALSE(HasChildren());
  EXPECT_EQ(OpenFiles(), open_files);
}

TEST_F(ProcessTest, GivesAProgramItsFolderAndItsOutput) {
  StartRequest request = Shell("pwd; echo oops >&2; nice");
  request.folder = "/usr";
  request.lower_priority = true;
  const std::size_t open_files = OpenFiles();
  EXPECT_EQ(Run(request), "/usr\noops\n10\n");
  EXPECT_EQ(OpenFiles(), open_files);
}

TEST_F(ProcessTest, KeepsItsOwnFilesFromAProgram) {
  const fs::path path = scratch_.Write("own", "text");
  std::FILE* const own = OpenFile(path, "rb");
  Process* const process = StartProgram({.program = "sleep", .arguments = {"60"}}, error_);
  const fs::path files = "/proc/" + std::to_string(IdOf(process)) + "/fd";
  for (const std::string& file : Names(files)) {
    std::error_code closed_meanwhile; // the program has just begun and opens files of its own
    EXPECT_NE(fs::read_symlink(files / file, closed_meanwhile), path);
  }
  Stop(process);
  Close(process);
  std::fclose(own);
}

// The launcher's own output leads into its log, which ends with the launcher.
TEST_F(ProcessTest, LetsAProgramGoOnWritingWhenTheLauncherHasEnded) {
  const fs::path witness = scratch_ / "witness";
  const auto launch = [&] {
    setenv("ZORV_DATA_FOLDER", scratch_.path().c_str(), 1);
    PortLog_Start("test", "test", 1);
    StartRequest request = Shell("sleep 0.2; echo; echo >&2; touch '" + witness.string() + "'");
    request.inherit_output = true;
    std::_Exit(StartProgram(request, error_) != nullptr ? 0 : 1);
  };
  EXPECT_EXIT(launch(), testing::ExitedWithCode(0), "");
  for (int i = 0; i < 200 && !fs::exists(witness); ++i) usleep(10'000);
  EXPECT_TRUE(fs::exists(witness));
}

TEST_F(ProcessTest, EndsAProgramWithAKilledLauncher) {
  const auto launch = [&] {
    StartRequest request = {
        .program = "sleep", .arguments = {"60"}, .new_process_group = true, .ends_with_launcher = true};
    std::fprintf(stderr, "%d", static_cast<int>(IdOf(StartProgram(request, error_))));
    raise(SIGKILL);
  };
  const auto ends = [](const std::string& id) {
    for (int i = 0; i < 500 && fs::exists("/proc/" + id + "/exe"); ++i) usleep(10'000);
    return !fs::exists("/proc/" + id + "/exe");
  };
  EXPECT_EXIT(launch(), testing::KilledBySignal(SIGKILL), testing::Truly(ends));
}

TEST_F(ProcessTest, ChangesOnlyTheVariablesThatItWasAskedTo) {
  setenv("ZORV_TEST_A", "1", 1);
  setenv("ZORV_TEST_B", "1", 1);
  setenv("ZORV_KEPT", "yes", 1);
  StartRequest request = {.program = "/usr/bin/env"};
  request.drop_prefixes = {"ZORV_TEST_"};
  request.set_variables = {"ZORV_TEST_B=2"};
  EXPECT_THAT(Run(request), HasSubstr("ZORV_TEST_A=1\n"));
  request.custom_environment = true;
  const std::string changed = Run(request);
  EXPECT_THAT(changed, AllOf(HasSubstr("ZORV_KEPT=yes\n"), HasSubstr("PATH="), EndsWith("ZORV_TEST_B=2\n")));
  EXPECT_THAT(changed, AllOf(Not(HasSubstr("ZORV_TEST_A=")), Not(HasSubstr("ZORV_TEST_B=1"))));
}

TEST_F(ProcessTest, WaitsNoLongerThanAskedAndStopsAWholeGroup) {
  const fs::path witness = scratch_ / "witness";
  StartRequest request = Shell("(sleep 0.4; touch '" + witness.string() + "') & echo ready; sleep 60");
  request.new_process_group = true;
  Process* const process = StartProgram(request, error_);
  ASSERT_NE(process, nullptr);
  EXPECT_FALSE(Ended(process, 100));
  Stop(process);
  EXPECT_TRUE(process->ended);
  EXPECT_EQ(ExitCode(process), 128 + SIGKILL);
  Close(process);
  usleep(500'000);
  EXPECT_FALSE(fs::exists(witness));
}

TEST_F(ProcessTest, LetsGoOfARunningProgramWithoutLeavingAZombie) {
  Process* const process = StartProgram(Shell("sleep 0.2"), error_);
  const pid_t pid = static_cast<pid_t>(IdOf(process));
  Close(process);
  EXPECT_EQ(kill(pid, 0), 0);
  for (int i = 0; i < 200 && kill(pid, 0) == 0; ++i) usleep(10'000);
  EXPECT_EQ(kill(pid, 0), -1);
}

class TrashTest : public testing::Test {
protected:
  TrashTest() { setenv("XDG_DATA_HOME", (scratch_ / "data").c_str(), 1); }
  ~TrashTest() override { unsetenv("XDG_DATA_HOME"); }

  fs::path Make(const std::string& name) { return scratch_.Write("mods/" + name, name); }

  testkit::ScratchFolder scratch_;
  fs::path trash_ = scratch_ / "data/Trash";
  engine::i18n::Text message_;
};

TEST_F(TrashTest, KeepsItemsOfOneNameApartAndNotesWhereTheyWere) {
  for (int i = 0; i < 2; ++i) EXPECT_TRUE(ToRecycleBin(Make("Größe 1%.zip"), message_)) << message_.English();
  EXPECT_THAT(Names(scratch_ / "mods"), ElementsAre());
  EXPECT_THAT(Names(trash_ / "files"), ElementsAre("Größe 1%.zip", "Größe 1%.zip 1"));
  EXPECT_THAT(Names(trash_ / "info"), ElementsAre("Größe 1%.zip 1.trashinfo", "Größe 1%.zip.trashinfo"));
  const std::string real_folder = fs::canonical(scratch_ / "mods");
  EXPECT_THAT(Text(trash_ / "info/Größe 1%.zip.trashinfo"),
              AllOf(StartsWith("[Trash Info]\nPath=" + real_folder + "/Gr%C3%B6%C3%9Fe%201%25.zip\nDeletionDate=20"),
                    EndsWith("\n")));
}

TEST_F(TrashTest, TakesFoldersAndLinksAsTheyAre) {
  const fs::path kept = Make("kept");
  const fs::path link = scratch_ / "link";
  fs::create_symlink(kept, link);
  EXPECT_TRUE(ToRecycleBin(link, message_));
  EXPECT_TRUE(fs::exists(kept));
  EXPECT_TRUE(ToRecycleBin(scratch_ / "mods/", message_));
  EXPECT_EQ(Text(trash_ / "files/mods/kept"), "kept");
  EXPECT_TRUE(ToRecycleBin(scratch_ / "mods", message_)) << "nothing is left there";
}

TEST_F(TrashTest, SaysThatAnItemIsStillThere) {
  fs::create_directories(trash_);
  EXPECT_FALSE(ToRecycleBin("/proc/self/status", message_));
  EXPECT_EQ(message_.English(), "It couldn't be moved to the trash: /proc/self/status (Operation not permitted)");
  EXPECT_THAT(Names(trash_ / "info"), ElementsAre()) << "a note of nothing";
  EXPECT_THAT(Names(trash_ / "files"), ElementsAre()) << "a copy of what stays";
}

// The whole lies in the trash of another disk, where its note says so; the torn rest goes nowhere else.
TEST_F(TrashTest, KeepsTheNoteOfWhatCouldOnlyBeRemovedInPart) {
  const fs::path disk = "/dev/shm" / scratch_.path().filename();
  std::error_code error;
  if (geteuid() != 0 || !fs::create_directory(disk, error)) GTEST_SKIP() << "no rights to give up, or no second disk";
  setenv("XDG_DATA_HOME", disk.c_str(), 1);
  Make("slot/alex.gci");
  for (const fs::path& open : {disk, scratch_ / "mods/slot"}) fs::permissions(open, fs::perms::all);
  fs::permissions(scratch_.path(), fs::perms{0755});
  setfsuid(65534);
  EXPECT_FALSE(ToRecycleBin(scratch_ / "mods/slot", message_));
  setfsuid(0);
  EXPECT_THAT(message_.English(),
              HasSubstr("all that was in it is in " + (disk / "Trash/files/slot").string() + " now"));
  EXPECT_EQ(Text(disk / "Trash/files/slot/alex.gci"), "slot/alex.gci");
  EXPECT_THAT(Names(disk / "Trash/info"), ElementsAre("slot.trashinfo"));
  fs::remove_all(disk);
}

TEST(OpenerTest, TellsWhetherTheSystemCouldOpenAFile) {
  const std::string path = getenv("PATH");
  const testkit::ScratchFolder programs;
  const auto install = [&](const std::string& name, const std::string& script) {
    fs::permissions(programs.Write(name, "#!/bin/sh\n" + script + "\n"), fs::perms::owner_all);
  };
  setenv("PATH", programs.path().c_str(), 1);
  EXPECT_FALSE(OpenInSystem("/a file"));
  install("gio", R"([ "$1" = open ] && [ "$2" = "/a file" ])");
  EXPECT_TRUE(OpenInSystem("/a file"));
  install("xdg-open", "exit 4");
  EXPECT_FALSE(OpenInSystem("/a file"));
  install("xdg-open", "exec /bin/sleep 1"); // shows the file itself
  EXPECT_TRUE(OpenInSystem("/a file"));
  setenv("PATH", path.c_str(), 1);
}

TEST(PlacesTest, FindsTheProgramAndTheUsersFolders) {
  EXPECT_EQ(ProgramFile().filename(), "launcher_sys_test");
  EXPECT_EQ(ProgramFile(), ProgramFolder() / "launcher_sys_test");
  EXPECT_TRUE(KnownFolder(Folder::ProgramsMenu, true).empty());
  setenv("ZORV_TEST_EMPTY", "", 1);
  EXPECT_TRUE(EnvPath("ZORV_TEST_EMPTY").empty());
}

} // namespace
} // namespace launcher::sys
