#include "platform/claim/folder_claim.h"

#include "base/environment.h"
#include "base/hash.h"
#include "base/links.h"
#include "base/text.h"

#include <cerrno>
#include <csignal>
#include <cstdlib>
#include <fcntl.h>
#include <optional>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

namespace {

namespace fs = std::filesystem;

using port_claim::LockFile;

enum class Lock { kHeld, kElsewhere, kImpossible };

// Returns -1 when the file can't be opened. Others may have put a link in its place, or something that `open` would
// wait for.
int OpenLockFile(const char* path) {
  constexpr int kOpenFlags = O_RDONLY | O_CLOEXEC | O_NOFOLLOW | O_NONBLOCK;
  // Try without O_CREAT first: with it, some systems refuse another user's file.
  int file = open(path, kOpenFlags);
  if (file >= 0 || errno != ENOENT) return file;
  file = open(path, kOpenFlags | O_CREAT | O_EXCL, 0666);
  if (file < 0) return errno == EEXIST ? OpenLockFile(path) : file;
  fchmod(file, 0666); // give everybody the right, whatever the umask is: other users' programs have to lock it too
  return file;
}

bool IsRemoved(int file) {
  struct stat status {};
  return fstat(file, &status) == 0 && status.st_nlink == 0;
}

Lock TryLock(LockFile& lock) {
  const int file = OpenLockFile(lock.path.c_str());
  struct stat status {};
  if (file < 0) return lstat(lock.path.c_str(), &status) == 0 ? Lock::kElsewhere : Lock::kImpossible;
  if (flock(file, LOCK_EX | LOCK_NB) != 0) {
    const Lock failure = errno == EWOULDBLOCK ? Lock::kElsewhere : Lock::kImpossible;
    close(file);
    return failure;
  }
  if (IsRemoved(file)) { // the program that held it has removed it, so make a new file
    close(file);
    return TryLock(lock);
  }
  futimens(file, nullptr); // programs that clear away old temporary files now take this for a new one
  lock.file = file;
  return Lock::kHeld;
}

// Unlocks the file before closing it: a program that another thread starts just now has the file open too, for a
// moment, so closing alone wouldn't free it.
void Unlock(const LockFile& lock) {
  unlink(lock.path.c_str()); // remove it while it is held, so that nobody else's goes
  flock(lock.file, LOCK_UN);
  close(lock.file);
}

// Names the folder's lock files, the same for every path to the folder. Returns none when there is nothing to lock. One
// lies in /tmp, where programs from a desktop and from a terminal meet though their temporary folders differ.
std::vector<std::string> LockFilesOf(const fs::path& folder) {
  if (folder.empty()) return {};
  std::error_code error;
  const fs::path resolved = base::Resolved(folder, error);
  if (error) return {};
  const std::string name =
      base::Fmt("/PortFolderClaim-%016llx.lock",
                static_cast<unsigned long long>(base::Fnv1a(base::kFnvStandardStart, resolved.native())));
  std::vector<std::string> files = {"/tmp" + name};
  const std::string temporary = base::Environment("TMPDIR");
  if (!temporary.empty() && !fs::equivalent(temporary, "/tmp", error)) files.push_back(temporary + name);
  return files;
}

// The process that a restarted game takes over from, or 0 when there is none.
pid_t ProcessBefore() {
  const char* text = std::getenv("PORT_RESET_PARENT");
  const long process = text != nullptr ? std::strtol(text, nullptr, 10) : 0;
  return process > 0 && process != getpid() ? static_cast<pid_t>(process) : 0;
}

// Waits up to 20 seconds for the lock of a process that is about to end.
Lock LockAfter(pid_t process, LockFile& file) {
  Lock lock = Lock::kElsewhere;
  for (int attempt = 0; attempt < 2000 && lock == Lock::kElsewhere; ++attempt) {
    const bool gone = kill(process, 0) != 0 && errno == ESRCH;
    lock = TryLock(file);
    if (gone) break;
    if (lock == Lock::kElsewhere) usleep(10'000);
  }
  return lock;
}

void UnlockAll(const std::vector<LockFile>& files) {
  for (const LockFile& file : files) Unlock(file);
}

// Locks the files, and leaves out those that can't be made. Returns nothing when one is held by somebody else, or is
// there and can't be opened; but first waits for the process `before` to end, unless that is 0. If no file can be made,
// as on a read-only system, no program can keep another away, and each works as if it were alone.
std::optional<std::vector<LockFile>> LockAll(const std::vector<std::string>& paths, pid_t before = 0) {
  std::vector<LockFile> locked;
  for (const std::string& path : paths) {
    LockFile file{path};
    Lock lock = TryLock(file);
    if (lock == Lock::kElsewhere && before != 0) lock = LockAfter(before, file);
    if (lock == Lock::kHeld) locked.push_back(file);
    if (lock != Lock::kElsewhere) continue;
    UnlockAll(locked);
    return std::nullopt;
  }
  return locked;
}

std::vector<std::string> LockFilesOf(const char* folder) {
  return folder != nullptr ? LockFilesOf(fs::path(folder)) : std::vector<std::string>();
}

} // namespace

bool PortFolderClaim_Take(const char* folder) {
  return LockAll(LockFilesOf(folder), ProcessBefore()).has_value(); // the files stay open until the process ends
}

bool PortFolderClaim_IsFree(const char* folder) {
  const std::optional<std::vector<LockFile>> locked = LockAll(LockFilesOf(folder));
  if (locked) UnlockAll(*locked);
  return locked.has_value();
}

namespace port_claim {

FolderClaims::~FolderClaims() {
  for (const auto& [path, files] : locked_) UnlockAll(files);
}

bool FolderClaims::Take(const fs::path& folder) {
  const std::vector<std::string> paths = LockFilesOf(folder);
  if (paths.empty() || locked_.contains(paths.front())) return true;
  std::optional<std::vector<LockFile>> locked = LockAll(paths);
  if (locked) locked_.emplace(paths.front(), *std::move(locked));
  return locked.has_value();
}

void FolderClaims::GiveBack(const fs::path& folder) {
  const std::vector<std::string> paths = LockFilesOf(folder);
  const auto found = paths.empty() ? locked_.end() : locked_.find(paths.front());
  if (found == locked_.end()) return;
  UnlockAll(found->second);
  locked_.erase(found);
}

} // namespace port_claim
