#include "base/links.h"

namespace base {

std::filesystem::path BehindLinks(std::filesystem::path file) {
  constexpr int kMostLinks = 40;
  std::error_code error;
  for (int links = 0; links < kMostLinks && std::filesystem::is_symlink(file, error); ++links) {
    const std::filesystem::path target = std::filesystem::read_symlink(file, error);
    if (error) break;
    file = file.parent_path() / target; // an absolute one stands alone
  }
  return file;
}

} // namespace base
