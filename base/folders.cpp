/*
 * Looks into folders through error codes, so that an unreadable entry gives a false or a shorter
 * list. `Swap` and `RemoveByWayOf` work by renaming, and each needs a spare name whose old content
 * it may delete. `Swap` touches that name only when the kernel can't exchange the two folders
 * itself.
 */
#include "base/folders.h"

#include <algorithm>
#include <cerrno>
#include <fcntl.h>
#include <sys/syscall.h>
#include <unistd.h>

namespace base {

bool IsFolder(const std::filesystem::path& path) {
  std::error_code error;
  return std::filesystem::is_directory(path, error);
}

bool IsFile(const std::filesystem::path& path) {
  std::error_code error;
  return std::filesystem::is_regular_file(path, error);
}

std::vector<std::filesystem::directory_entry> ListFolder(const std::filesystem::path& folder, std::error_code& error) {
  std::vector<std::filesystem::directory_entry> entries;
  for (std::filesystem::directory_iterator entry(folder, error), end; !error && entry != end; entry.increment(error)) {
    entries.push_back(*entry);
  }
  std::sort(entries.begin(), entries.end());
  return entries;
}

std::vector<std::filesystem::directory_entry> ListFolder(const std::filesystem::path& folder) {
  std::error_code unused;
  return ListFolder(folder, unused);
}

void VisitFilesBelow(const std::filesystem::path& folder,
                     const std::function<bool(const std::filesystem::directory_entry&)>& visit) {
  constexpr auto kOptions = std::filesystem::directory_options::skip_permission_denied;
  std::error_code error;
  std::filesystem::recursive_directory_iterator entry(folder, kOptions, error);
  for (const std::filesystem::recursive_directory_iterator end; !error && entry != end; entry.increment(error)) {
    // This code is kept apart from `error`, which would end the walk: an entry whose type can't be
    // read is just passed over.
    std::error_code no_status;
    if (entry->is_regular_file(no_status) && !visit(*entry)) return;
  }
}

std::error_code Swap(const std::filesystem::path& fresh, const std::filesystem::path& target,
                     const std::filesystem::path& aside) {
  constexpr unsigned kExchange = 2;
  if (syscall(SYS_renameat2, AT_FDCWD, fresh.c_str(), AT_FDCWD, target.c_str(), kExchange) == 0) return {};
  // Only these two errors lead to the renames below; any other, such as for a missing folder, is
  // returned with nothing moved.
  if (errno != EINVAL && errno != ENOSYS) return {errno, std::generic_category()};
  std::error_code error, unused;
  // A rename can't land on a folder that holds something, so the name is cleared first.
  std::filesystem::remove_all(aside, unused);
  std::filesystem::rename(target, aside, error);
  if (error) return error;
  std::filesystem::rename(fresh, target, error);
  // After a success the old folder takes the name `fresh`; after a failure it goes back to
  // `target`.
  std::filesystem::rename(aside, error ? target : fresh, unused);
  return error;
}

std::error_code RemoveByWayOf(const std::filesystem::path& folder, const std::filesystem::path& doomed) {
  std::error_code error_before, stays, error;
  std::filesystem::remove_all(doomed, error_before);
  std::filesystem::rename(folder, doomed, stays);
  // When the rename failed, the folder is removed where it stands. A missing folder comes this way
  // too, and `remove_all` doesn't count that as an error.
  std::filesystem::remove_all(stays ? folder : doomed, error);
  return error ? error : error_before;
}

} // namespace base
