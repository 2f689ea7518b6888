#include "platform/claim/folder_claim.h"

#include "base/environment.h"
#include "testkit/scratch.h"

#include <gtest/gtest.h>

#include <atomic>
#include <csignal>
#include <cstdlib>
#include <sys/stat.h>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>
#include <vector>

namespace port_claim {
namespace {

namespace fs = std::filesystem;

TEST(FolderClaim, AFolderBelongsToOneProcessUntilItEnds) {
  const testkit::ScratchFolder scratch;
  const std::string folder = scratch / "data";
  fs::create_directory(folder);
  fs::create_directory_symlink(folder, folder + "_link");
  int ready[2];
  ASSERT_EQ(pipe(ready), 0);
  const pid_t other = fork();
  if (other == 0) {
    const char taken = PortFolderClaim_Take((folder + "/").c_str()) ? 'y' : 'n';
    _exit(write(ready[1], &taken, 1) == 1 && pause() == 0);
  }
  char taken = '\0';
  ASSERT_EQ(read(ready[0], &taken, 1), 1);
  EXPECT_EQ(taken, 'y');
  EXPECT_FALSE(PortFolderClaim_IsFree(folder.c_str()));
  EXPECT_FALSE(PortFolderClaim_Take((folder + "_link").c_str()));

  // A restarted game waits for the one before it.
  setenv("PORT_RESET_PARENT", std::to_string(other).c_str(), 1);
  std::jthread end([other] {
    std::this_thread::sleep_for(std::chrono::milliseconds(100));
    kill(other, SIGKILL);
    waitpid(other, nullptr, 0);
  });
  EXPECT_TRUE(PortFolderClaim_Take(folder.c_str()));
  unsetenv("PORT_RESET_PARENT");
  EXPECT_FALSE(PortFolderClaim_IsFree(folder.c_str()));
  EXPECT_TRUE(PortFolderClaim_IsFree((folder + "/other").c_str()));
  EXPECT_TRUE(PortFolderClaim_Take(nullptr));
}

TEST(FolderClaim, AFolderBelongsToOneRunAtATime) {
  const testkit::ScratchFolder scratch;
  fs::create_directory_symlink(scratch.path(), scratch / "link");
  fs::create_directory_symlink("models", scratch / "link_to_models");
  fs::current_path(scratch.path());
  FolderClaims later;
  {
    FolderClaims first;
    EXPECT_TRUE(first.Take(scratch / "link/models")); // the link's target isn't there yet
    EXPECT_FALSE(later.Take("models"));
    EXPECT_FALSE(later.Take("link_to_models"));
    fs::create_directory(scratch / "models");
    EXPECT_TRUE(first.Take(scratch / "models/"));
    EXPECT_FALSE(later.Take(scratch / "models"));
    EXPECT_TRUE(later.Take(scratch / "models.work"));
    EXPECT_TRUE(later.Take(""));

    first.GiveBack(scratch / "models");
    EXPECT_TRUE(later.Take(scratch / "models"));
    EXPECT_FALSE(first.Take(scratch / "link/models"));
    later.GiveBack(scratch / "models");
    EXPECT_TRUE(first.Take(scratch / "models"));
  }
  EXPECT_TRUE(later.Take(scratch / "models"));
  fs::current_path("/");
}

TEST(FolderClaim, IsSharedByProgramsWithDifferentTemporaryFolders) {
  const testkit::ScratchFolder scratch;
  const std::string before = base::Environment("TMPDIR");
  FolderClaims first;
  for (const std::string& place : {std::string(scratch.path()), std::string("/tmp/"), std::string("/missing")}) {
    setenv("TMPDIR", place.c_str(), 1);
    EXPECT_TRUE(first.Take(scratch / "models"));
    unsetenv("TMPDIR");
    EXPECT_FALSE(FolderClaims().Take(scratch / "models")) << place;
    first.GiveBack(scratch / "models");
  }
  if (!before.empty()) setenv("TMPDIR", before.c_str(), 1);
}

TEST(FolderClaim, NeedsEveryLockFileThatIsThereAndLeavesNone) {
  const testkit::ScratchFolder scratch;
  const std::string before = base::Environment("TMPDIR");
  fs::create_directory(scratch / "locks");
  setenv("TMPDIR", (scratch / "locks").c_str(), 1);
  const mode_t mask = umask(0077);
  std::string lock_file;
  {
    FolderClaims first;
    EXPECT_TRUE(first.Take(scratch / "models"));
    ASSERT_EQ(scratch.Files().size(), 1);
    lock_file = scratch / scratch.Files().begin()->first;
    EXPECT_EQ(fs::status(lock_file).permissions(), fs::perms(0666)) << "other users have to lock it too";
  }
  umask(mask);
  EXPECT_FALSE(fs::exists(lock_file));

  fs::create_symlink(scratch / "planted", lock_file);
  EXPECT_FALSE(FolderClaims().Take(scratch / "models"));
  EXPECT_FALSE(PortFolderClaim_IsFree((scratch / "models").c_str()));
  EXPECT_FALSE(fs::exists(scratch / "planted"));
  fs::remove(lock_file);
  EXPECT_TRUE(FolderClaims().Take(scratch / "models"));
  before.empty() ? unsetenv("TMPDIR") : setenv("TMPDIR", before.c_str(), 1);
}

// While a run waits for a lock file, it has the file open, and the run before it removes the file.
TEST(FolderClaim, IsHeldByOneOfManyThatTakeTurns) {
  constexpr int kTurns = 2000;
  const testkit::ScratchFolder scratch;
  const auto deadline = std::chrono::steady_clock::now() + std::chrono::minutes(1);
  std::atomic<int> holders = 0, turns = 0;
  std::atomic<bool> shared = false;
  {
    std::vector<std::jthread> runs;
    for (int i = 0; i < 4; ++i) {
      runs.emplace_back([&] {
        while (turns < kTurns && std::chrono::steady_clock::now() < deadline) {
          FolderClaims claims;
          if (!claims.Take(scratch / "models")) continue;
          if (++holders != 1) shared = true;
          std::this_thread::sleep_for(std::chrono::microseconds(10));
          ++turns;
          --holders;
        }
      });
    }
  }
  EXPECT_FALSE(shared);
  EXPECT_GE(turns, kTurns) << "a lock was kept";
}

// A program that is just being started has a copy of all open files.
TEST(FolderClaim, IsNotKeptByAnotherProgramsStart) {
  const testkit::ScratchFolder scratch;
  FolderClaims claims;
  ASSERT_TRUE(claims.Take(scratch.path()));
  const pid_t program = fork();
  if (program == 0) _exit(pause());
  claims.GiveBack(scratch.path());
  EXPECT_TRUE(PortFolderClaim_IsFree(scratch.path().c_str()));
  EXPECT_TRUE(FolderClaims().Take(scratch.path()));
  kill(program, SIGKILL);
  waitpid(program, nullptr, 0);
}

} // namespace
} // namespace port_claim
