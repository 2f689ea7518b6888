#include "base/private_folder.h"

#include <cerrno>
#include <cstdlib>

namespace base {

namespace fs = std::filesystem;

PrivateFolder::PrivateFolder() {
  std::error_code error;
  const fs::path shared = fs::temp_directory_path(error);
  name_ = ((error ? "/tmp" : shared) / "zorv-XXXXXX").string();
  if (mkdtemp(name_.data()) == nullptr) problem_ = std::error_code(errno, std::generic_category());
}

PrivateFolder::~PrivateFolder() {
  std::error_code unused;
  if (!problem_) fs::remove_all(name_, unused);
}

} // namespace base
