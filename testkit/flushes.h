// Watches what this process flushes to the disk. A power cut can take whatever it hasn't flushed.
#pragma once

#include <filesystem>

namespace testkit {

// One at a time.
class FlushWatch {
public:
  FlushWatch();

  // Whether a file or folder was flushed since the watch began, be it under another name.
  bool Saw(const std::filesystem::path& path) const;
};

} // namespace testkit
