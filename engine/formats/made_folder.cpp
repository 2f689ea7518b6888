#include "engine/formats/made_folder.h"

#include "base/links.h"

#include <fcntl.h>
#include <sys/stat.h>

namespace engine::formats {

namespace fs = std::filesystem;
namespace {

// By way of no other links; the last part of the path may be one.
fs::path ItsOwnName(const fs::path& named) {
  std::error_code error;
  fs::path path = fs::absolute(named, error);
  while (path.has_relative_path() && (path.filename().empty() || path.filename() == ".")) path = path.parent_path();
  const fs::path above = base::Resolved(path.parent_path(), error);
  return error ? path : above / path.filename();
}

} // namespace

MadeFolder::MadeFolder(const fs::path& named) : named_(ItsOwnName(named)) {
  std::error_code error;
  path_ = base::Resolved(named, error);
  if (error) path_ = named_;
}

bool MadeFolder::IsWholeDisk() const {
  struct statx status {};
  return statx(AT_FDCWD, path_.c_str(), 0, 0, &status) == 0 && (status.stx_attributes & STATX_ATTR_MOUNT_ROOT) != 0;
}

fs::path MadeFolder::Beside(std::string_view ending) const { return fs::path(path_) += ending; }

std::vector<fs::path> MadeFolder::WithAllBeside() const {
  return {Beside(kUnfinished), Beside(kAside), Beside(kWork), Beside(kGen4Source), Beside(kReports), path_};
}

} // namespace engine::formats
