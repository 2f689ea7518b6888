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

std::string SizeAndTimeOf(const struct stat& status) {
  return base::Fmt("%jd %jd.%ld", std::intmax_t{status.st_size}, std::intmax_t{status.st_ctim.tv_sec},
                   status.st_ctim.tv_nsec);
}

} // namespace

std::string base::StampOf(const std::filesystem::path& file) {
  const struct stat status = StatusOf(file);
  return Fmt("%ju ", std::uintmax_t{status.st_ino}) + SizeAndTimeOf(status);
}

std::string base::LastingStampOf(const std::filesystem::path& file) { return SizeAndTimeOf(StatusOf(file)); }
