#include "base/stamp.h"

#include "base/text.h"

#include <cstdint>
#include <sys/stat.h>

std::string base::StampOf(const std::filesystem::path& file) {
  struct stat status {};
  stat(file.c_str(), &status);
  return Fmt("%ju %jd %jd.%ld", std::uintmax_t{status.st_ino}, std::intmax_t{status.st_size},
             std::intmax_t{status.st_ctim.tv_sec}, status.st_ctim.tv_nsec);
}
