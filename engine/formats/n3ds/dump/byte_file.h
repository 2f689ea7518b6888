// A file that is too large to read whole.
#pragma once

#include "base/bytes.h"

#include <cstdint>
#include <memory>
#include <string>

namespace n3ds {

// It is cheap to copy. Copies share one open file, which has no position: any number of threads may read at once.
class ByteFile {
public:
  // Throws when the path isn't a file that can be read.
  explicit ByteFile(std::string file_path);

  // Gives fewer bytes where the file ends. Throws `DriveFailed` when the drive reports an error.
  base::Bytes read(std::uint64_t offset, std::uint64_t length) const;

  std::string path;
  std::uint64_t size = 0;

private:
  struct Handle;
  std::shared_ptr<const Handle> handle_;
};

// Adds offsets that a dump states: a sum that doesn't fit lies past the end of every file.
constexpr std::uint64_t offset_sum(std::uint64_t a, std::uint64_t b) { return a + b < a ? ~std::uint64_t{0} : a + b; }

} // namespace n3ds
