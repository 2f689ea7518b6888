// Makes a folder for a test, and removes it with the object.
#pragma once

#include "base/files.h"

#include <cstdlib>
#include <filesystem>
#include <map>
#include <string>

namespace testkit {

class ScratchFolder {
public:
  ScratchFolder() {
    std::string name = (std::filesystem::temp_directory_path() / "test_XXXXXX").string();
    if (mkdtemp(name.data())) path_ = name;
  }
  ~ScratchFolder() { Clear(), std::filesystem::remove(path_); }
  ScratchFolder(const ScratchFolder&) = delete;
  ScratchFolder& operator=(const ScratchFolder&) = delete;

  const std::filesystem::path& path() const { return path_; }
  std::filesystem::path operator/(const std::filesystem::path& below) const { return path_ / below; }

  void Clear() {
    for (const auto& entry : std::filesystem::directory_iterator(path_)) std::filesystem::remove_all(entry);
  }

  // Writes a file, and makes the folders above it.
  std::filesystem::path Write(const std::filesystem::path& file, auto content) const {
    std::filesystem::create_directories((path_ / file).parent_path());
    base::ReplaceFileUnflushed(path_ / file, content);
    return path_ / file;
  }

  // Returns every file below the folder by name, with its content.
  std::map<std::string, std::string> Files() const {
    std::map<std::string, std::string> files;
    for (const auto& entry : std::filesystem::recursive_directory_iterator(path_)) {
      std::error_code error;
      if (!entry.is_regular_file()) continue;
      files[entry.path().lexically_relative(path_)] = base::ReadTextFile(entry, ~0ULL, error).value_or("");
    }
    return files;
  }

private:
  std::filesystem::path path_;
};

} // namespace testkit
