#include "platform/folder_claim.h"

#include "base/files.h"
#include "base/hash.h"
#include "base/text.h"

#include <cerrno>
#include <csignal>
#include <cstdlib>
#include <fcntl.h>
#include <filesystem>
#include <sys/file.h>
#include <unistd.h>

namespace {

namespace fs = std::filesystem;

enum class Lock { kHeld, kElsewhere, kFailed };

Lock TryLock(int file) {
  if (flock(file, LOCK_EX | LOCK_NB) == 0) return Lock::kHeld;
  return errno == EWOULDBLOCK ? Lock::kElsewhere : Lock::kFailed;
}

// The folder's lock file; -1 when there is none to be had.
int OpenLockFile(const char* folder) {
  if (folder == nullptr || *folder == '\0') return -1;
  std::error_code error;
  const fs::path canonical = base::WithoutTrailingSeparators(fs::weakly_canonical(folder, error));
  if (error || canonical.empty()) return -1;
  const char* temporary = std::getenv("TMPDIR");
  const std::string file =
      base::Fmt("%s/PortFolderClaim-%016llx.lock", temporary != nullptr && *temporary != '\0' ? temporary : "/tmp",
                static_cast<unsigned long long>(base::Fnv1a(base::kFnvStandardStart, canonical.native())));
  return open(file.c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600);
}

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
  const int file = OpenLockFile(folder);
  if (file < 0) return true;
  Lock lock = TryLock(file);
  if (const pid_t before = ProcessBefore(); lock == Lock::kElsewhere && before != 0) lock = LockAfter(before, file);
  if (lock == Lock::kHeld) return true; // the file stays open, and with it the lock, until the process ends
  close(file);
  return lock == Lock::kFailed;
}

bool PortFolderClaim_IsFree(const char* folder) {
  const int file = OpenLockFile(folder);
  if (file < 0) return true;
  const Lock lock = TryLock(file);
  close(file);
  return lock == Lock::kHeld;
}
