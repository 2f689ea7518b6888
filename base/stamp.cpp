#include "base/stamp.h"

#include "base/text.h"

#include <cstdint>
#include <sys/stat.h>

namespace {

struct stat StatusOf(const std::filesystem::path& file) {
  struct stat status {};
  stat(file.c_str(), &status);
  return status;
}

} // namespace

std::string base::StampOf(const std::filesystem::path& file) {
  return Fmt("%ju ", std::uintmax_t{StatusOf(file).st_ino}) + LastingStampOf(file);
}

std::string base::LastingStampOf(const std::filesystem::path& file) {
  const struct stat status = StatusOf(file);
  return Fmt("%jd %jd.%ld", std::intmax_t{status.st_size}, std::intmax_t{status.st_ctim.tv_sec},
             status.st_ctim.tv_nsec);
}
