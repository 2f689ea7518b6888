// Reads the open disc's files for callers who must not mistake a failing drive for a disc without the file.
#pragma once

#include "base/bytes.h"

#include <optional>
#include <stdexcept>
#include <string>

namespace port_disc {

// Thrown when the disc has the file, but the drive reports an error or the image is damaged.
struct ReadFailed : std::runtime_error {
  ReadFailed(const std::string& file_name, const std::string& why);

  std::string file;
  std::string reason;
};

// Reads a whole file as it is on the disc. Returns nothing when the disc has none of that name, or no disc is open.
// Throws `ReadFailed`.
std::optional<base::Bytes> ReadOriginalFile(const std::string& path);

} // namespace port_disc
