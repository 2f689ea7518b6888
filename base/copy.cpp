/*
 * Copies through the standard library, then puts the errno of the failed call in place of a bare
 * input/output error.
 */
#include "base/copy.h"

#include <cerrno>

namespace base {

std::error_code CopyFile(const std::filesystem::path& from, const std::filesystem::path& to,
                         std::filesystem::copy_options options) {
  std::error_code error;
  // Otherwise an older failure's number could pass for this copy's.
  errno = 0;
  std::filesystem::copy_file(from, to, options, error);
  if (error == std::errc::io_error && errno != 0) error.assign(errno, std::generic_category());
  return error;
}

} // namespace base
