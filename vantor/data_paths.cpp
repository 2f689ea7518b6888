#include "vantor/data_paths.h"

#include "base/files.h"

namespace vantor::data {

namespace fs = std::filesystem;

fs::path normalized_path(const fs::path& path) {
  std::error_code error;
  const fs::path canonical = fs::weakly_canonical(path, error);
  return base::WithoutTrailingSeparators(error ? absolute_path(path) : canonical);
}

bool same_path(const fs::path& a, const fs::path& b) { return normalized_path(a) == normalized_path(b); }

fs::path absolute_path(const fs::path& path) {
  std::error_code error;
  const fs::path absolute = fs::absolute(path, error);
  return (error ? path : absolute).lexically_normal();
}

bool lies_within(const fs::path& path, const fs::path& folder) {
  const fs::path relative = path.lexically_relative(folder);
  return !relative.empty() && *relative.begin() != "..";
}

} // namespace vantor::data
