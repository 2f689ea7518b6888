/*
 * Fixes a made folder's path once, links resolved where possible, and derives from it the paths
 * beside it.
 */
#include "engine/formats/made_folder.h"

#include "base/files.h"
#include "base/links.h"

#include <fcntl.h>
#include <sys/stat.h>

namespace engine::formats {

namespace fs = std::filesystem;

MadeFolder::MadeFolder(const fs::path& named) {
  std::error_code error, no_folder;
  path_ = base::Resolved(named, error);
  // Beside appends its ending straight to the last name, so after a trailing separator "a/b/" the
  // result would lie inside the folder.
  if (error) path_ = base::WithoutTrailingSeparators(fs::absolute(named, no_folder));
}

bool MadeFolder::IsWholeDisk() const {
  struct statx status {};
  // A path that can't be examined, such as a missing folder, counts as no disk.
  return statx(AT_FDCWD, path_.c_str(), 0, 0, &status) == 0 && (status.stx_attributes & STATX_ATTR_MOUNT_ROOT) != 0;
}

fs::path MadeFolder::Beside(std::string_view ending) const { return fs::path(path_) += ending; }

std::vector<fs::path> MadeFolder::WithAllBeside() const {
  return {Beside(kUnfinished), Beside(kAside), Beside(kWork), Beside(kGen4Source), Beside(kReports), path_};
}

} // namespace engine::formats
