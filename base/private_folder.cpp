#include "base/private_folder.h"

#include <cstdlib>

namespace base {

namespace fs = std::filesystem;

PrivateFolder::PrivateFolder() {
  std::error_code error;
  const fs::path shared = fs::temp_directory_path(error);
  name_ = ((error ? "/tmp" : shared) / "zorv-XXXXXX").string();
  made_ = mkdtemp(name_.data()) != nullptr;
}

PrivateFolder::~PrivateFolder() {
  std::error_code unused;
  if (made_) fs::remove_all(name_, unused);
}

} // namespace base
