// Launchers take turns at a folder of saves. Otherwise one would clear away what another is still writing, or write a
// list without what another has just added.
//
// Who changes a save has the turn at its card root, from the look at the save until the new one is in its place.
#pragma once

#include <fcntl.h>
#include <filesystem>
#include <sys/file.h>
#include <unistd.h>

namespace engine::memcard {

// Waits for whoever is at the folder. Who needs two turns takes that at the card root first, then that at its backups:
// in one order for all, nobody waits in a circle. A second turn at the same folder would wait for the first for ever.
class Turn {
public:
  explicit Turn(const std::filesystem::path& folder)
      : folder_(open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC)) {
    if (folder_ >= 0) flock(folder_, LOCK_EX);
  }
  ~Turn() {
    if (folder_ >= 0) close(folder_);
  }
  Turn(const Turn&) = delete;
  Turn& operator=(const Turn&) = delete;

private:
  int folder_;
};

} // namespace engine::memcard
