#include "vantor/data_paths.h"

#include "base/files.h"
#include "base/links.h"

namespace vantor::data {

namespace fs = std::filesystem;

fs::path normalized_path(const fs::path& path) {
  std::error_code error;
  const fs::path resolved = base::Resolved(path, error);
  return error ? base::WithoutTrailingSeparators(absolute_path(path)) : resolved;
}

bool same_path(const fs::path& a, const fs::path& b) { return normalized_path(a) == normalized_path(b); }

fs::path absolute_path(const fs::path& path) {
  std::error_code error;
  const fs::path absolute = fs::absolute(path, error);
  return (error ? path : absolute).lexically_normal();
}

fs::path path_named_in(const fs::path& file, const fs::path& path) {
  return path.empty() ? path : absolute_path(file.parent_path() / path);
}

bool lies_within(const fs::path& path, const fs::path& folder) {
  const fs::path relative = path.lexically_relative(folder);
  return !relative.empty() && *relative.begin() != "..";
}

bool is_inside(const fs::path& path, const fs::path& folder) {
  if (path.empty() || folder.empty()) return false;
  const auto as_written = [](const fs::path& written) {
    return base::WithoutTrailingSeparators(absolute_path(written));
  };
  if (lies_within(as_written(path), as_written(folder))) return true;
  const fs::path resolved = normalized_path(path);
  if (lies_within(resolved, normalized_path(folder))) return true;
  // One folder may have two names: by a mount, or where capital letters don't count.
  std::error_code error;
  for (fs::path above = resolved; above.has_relative_path(); above = above.parent_path()) {
    if (fs::equivalent(above, folder, error)) return true;
  }
  return false;
}

} // namespace vantor::data
