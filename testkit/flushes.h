// Watches what this process flushes to the disk. A power cut can take whatever it hasn't flushed.
#pragma once

#include <filesystem>

namespace testkit {

// Watches from its making on. There can be one watch at a time.
class FlushWatch {
public:
  FlushWatch();

  // Whether a file or folder was flushed since the watch began, even under another name.
  bool Saw(const std::filesystem::path& path) const;
};

} // namespace testkit
