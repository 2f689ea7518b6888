/*
 * Notes the device and inode of what fsync and syncfs are called on, then makes the real system
 * call. A new FlushWatch empties this shared set, and Saw looks a path up in it; the lock lets
 * several threads flush meanwhile.
 */
#include "testkit/flushes.h"

#include <mutex>
#include <set>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <unistd.h>

namespace {

std::mutex sLock;
std::set<std::pair<dev_t, ino_t>> sFlushed;

int Flush(int descriptor, long call) {
  struct stat status {};
  if (fstat(descriptor, &status) == 0) {
    const std::lock_guard lock(sLock);
    sFlushed.emplace(status.st_dev, status.st_ino);
  }
  return static_cast<int>(syscall(call, descriptor));
}

} // namespace

// Every program that this library is linked into calls these in place of the system's.
extern "C" int fsync(int descriptor) { return Flush(descriptor, SYS_fsync); }
extern "C" int syncfs(int descriptor) noexcept { return Flush(descriptor, SYS_syncfs); }

namespace testkit {

FlushWatch::FlushWatch() {
  const std::lock_guard lock(sLock);
  sFlushed.clear();
}

bool FlushWatch::Saw(const std::filesystem::path& path) const {
  struct stat status {};
  const std::lock_guard lock(sLock);
  // A missing path gives false, and a symbolic link stands for itself, not its target.
  return lstat(path.c_str(), &status) == 0 && sFlushed.contains({status.st_dev, status.st_ino});
}

} // namespace testkit
