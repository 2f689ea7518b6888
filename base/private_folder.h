// A scratch folder that nobody else can put anything into. It is removed with its object.
#pragma once

#include <filesystem>
#include <string>
#include <system_error>

namespace base {

class PrivateFolder {
public:
  PrivateFolder();
  ~PrivateFolder();
  PrivateFolder(const PrivateFolder&) = delete;
  PrivateFolder& operator=(const PrivateFolder&) = delete;

  // The reason why the folder couldn't be made, if it couldn't.
  std::error_code problem() const { return problem_; }
  std::filesystem::path path() const { return name_; }

private:
  std::string name_;
  std::error_code problem_;
};

} // namespace base
