#include "platform/claim/folder_claim.h"

#include "base/environment.h"
#include "base/hash.h"
#include "base/links.h"
#include "base/text.h"

#include <cerrno>
#include <csignal>
#include <cstdlib>
#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

namespace {

namespace fs = std::filesystem;

enum class Lock { kHeld, kElsewhere, kFailed };

Lock TryLock(int file) {
  if (flock(file, LOCK_EX | LOCK_NB) != 0) return errno == EWOULDBLOCK ? Lock::kElsewhere : Lock::kFailed;
  futimens(file, nullptr); // what clears away old temporary files takes this for a new one
  return Lock::kHeld;
}

// Closing alone isn't enough: a program that another thread starts just now has the file open too, for a moment.
void Unlock(int file) {
  flock(file, LOCK_UN);
  close(file);
}

// The path of the folder's lock file, the same for every way to name the folder. Empty when there is nothing to lock.
std::string LockFileOf(const fs::path& folder) {
  if (folder.empty()) return {};
  std::error_code error;
  const fs::path resolved = base::Resolved(folder, error);
  if (error) return {};
  const std::string temporary = base::Environment("TMPDIR");
  return base::Fmt("%s/PortFolderClaim-%016llx.lock", temporary.empty() ? "/tmp" : temporary.c_str(),
                   static_cast<unsigned long long>(base::Fnv1a(base::kFnvStandardStart, resolved.native())));
}

// -1 when there is none to be had.
int OpenLockFile(const std::string& path) {
  return path.empty() ? -1 : open(path.c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600);
}

int OpenLockFileOf(const char* folder) { return folder != nullptr ? OpenLockFile(LockFileOf(folder)) : -1; }

// The process that a restarted game takes over from; 0 when there is none.
pid_t ProcessBefore() {
  const char* text = std::getenv("PORT_RESET_PARENT");
  const long process = text != nullptr ? std::strtol(text, nullptr, 10) : 0;
  return process > 0 && process != getpid() ? static_cast<pid_t>(process) : 0;
}

// For about 20 seconds.
Lock LockAfter(pid_t process, int file) {
  Lock lock = Lock::kElsewhere;
  for (int attempt = 0; attempt < 2000 && lock == Lock::kElsewhere; ++attempt) {
    const bool gone = kill(process, 0) != 0 && errno == ESRCH;
    lock = TryLock(file);
    if (gone) break;
    if (lock == Lock::kElsewhere) usleep(10'000);
  }
  return lock;
}

} // namespace

bool PortFolderClaim_Take(const char* folder) {
  const int file = OpenLockFileOf(folder);
  if (file < 0) return true;
  Lock lock = TryLock(file);
  if (const pid_t before = ProcessBefore(); lock == Lock::kElsewhere && before != 0) lock = LockAfter(before, file);
  if (lock == Lock::kHeld) return true; // the file stays open, and with it the lock, until the process ends
  close(file);
  return lock == Lock::kFailed;
}

bool PortFolderClaim_IsFree(const char* folder) {
  const int file = OpenLockFileOf(folder);
  if (file < 0) return true;
  const Lock lock = TryLock(file);
  if (lock == Lock::kHeld) {
    Unlock(file);
  } else {
    close(file);
  }
  return lock == Lock::kHeld;
}

namespace port_claim {

FolderClaims::~FolderClaims() {
  for (const auto& [path, file] : locked_) Unlock(file);
}

bool FolderClaims::Take(const fs::path& folder) {
  const std::string path = LockFileOf(folder);
  if (locked_.contains(path)) return true;
  const int file = OpenLockFile(path);
  if (file < 0) return true;
  const Lock lock = TryLock(file);
  if (lock == Lock::kHeld) {
    locked_.emplace(path, file);
  } else {
    close(file);
  }
  return lock != Lock::kElsewhere;
}

void FolderClaims::GiveBack(const fs::path& folder) {
  const auto found = locked_.find(LockFileOf(folder));
  if (found == locked_.end()) return;
  Unlock(found->second);
  locked_.erase(found);
}

} // namespace port_claim
