/*
 * Opens a file or folder just long enough to call fsync on its descriptor. A name is kept by the
 * folder that holds it, so flushing a name means flushing the parent. `FlushTree` lists all its
 * paths before it flushes one, and an error in the listing ends it there.
 */
#include "base/flush.h"

#include <cerrno>
#include <fcntl.h>
#include <unistd.h>
#include <vector>

namespace base {
namespace {

namespace fs = std::filesystem;

std::error_code LastError() { return {errno, std::generic_category()}; }

std::error_code WithOpened(const fs::path& path, std::error_code (*action)(int descriptor)) {
  const int descriptor = open(path.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK);
  if (descriptor < 0) return LastError();
  const std::error_code error = action(descriptor);
  close(descriptor);
  return error;
}

std::error_code BeginWriting(int descriptor) {
  // Length 0 means up to the end of the file. This only starts the writing; the result is dropped
  // because the `Flush` that follows waits and reports.
  sync_file_range(descriptor, 0, 0, SYNC_FILE_RANGE_WRITE);
  return {};
}

} // namespace

std::error_code Flush(int descriptor) {
  return fsync(descriptor) == 0 || errno == EINVAL || errno == ENOTSUP ? std::error_code{} : LastError();
}

std::error_code Flush(const fs::path& path) { return WithOpened(path, Flush); }

// A bare name like "a.sav" has no parent, so the current folder is flushed for it.
std::error_code FlushName(const fs::path& path) { return Flush(path.has_parent_path() ? path.parent_path() : "."); }

std::error_code FlushTree(const fs::path& folder) {
  std::vector<fs::path> paths = {folder};
  std::error_code error;
  for (fs::recursive_directory_iterator entry(folder, error), end; !error && entry != end; entry.increment(error)) {
    const fs::file_status status = entry->symlink_status(error);
    if (error) break;
    if (fs::is_regular_file(status) || fs::is_directory(status)) paths.push_back(entry->path());
  }
  if (error) return error;
  // Begin to write all of them first: that is faster than to wait for the disk once for each file.
  for (const fs::path& path : paths) WithOpened(path, BeginWriting);
  for (const fs::path& path : paths) {
    if ((error = Flush(path))) break;
  }
  return error;
}

std::error_code MakeFolders(const fs::path& folder) {
  std::vector<fs::path> missing;
  std::error_code error;
  // This must run before the folders are made. If only "a" exists, "a/b/c" notes "a/b/c" and
  // "a/b", so that "a/b" and "a" are flushed below.
  for (fs::path path = folder; path.has_relative_path() && !fs::exists(path, error); path = path.parent_path()) {
    missing.push_back(path);
  }
  fs::create_directories(folder, error);
  if (error) return error;
  for (const fs::path& path : missing) FlushName(path); // ignore errors: the folder may be unreadable
  return {};
}

} // namespace base
