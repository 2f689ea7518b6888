// A scratch folder that nobody else can put anything into. It goes with the object.
#pragma once

#include <filesystem>
#include <string>

namespace base {

class PrivateFolder {
public:
  PrivateFolder();
  ~PrivateFolder();
  PrivateFolder(const PrivateFolder&) = delete;
  PrivateFolder& operator=(const PrivateFolder&) = delete;

  bool made() const { return made_; }
  std::filesystem::path path() const { return name_; }

private:
  std::string name_;
  bool made_ = false;
};

} // namespace base
