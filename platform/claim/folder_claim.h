// Lets one process at a time own a data folder, and one run at a time work in the folders that it makes.
#pragma once

#include <filesystem>
#include <map>
#include <string>
#include <vector>

extern "C" {

// True when this process holds the folder from now until it ends, or when there is nothing to hold. False while another
// process holds it. A restarted game waits here for the process that PORT_RESET_PARENT names.
bool PortFolderClaim_Take(const char* folder);

// False while any process, this one included, holds the folder.
bool PortFolderClaim_IsFree(const char* folder);
}

namespace port_claim {

struct LockFile {
  std::string path;
  int file = -1; // open while it is held
};

// Holds folders until it is destroyed, or until the process ends in whatever way.
class FolderClaims {
public:
  FolderClaims() = default;
  ~FolderClaims();
  FolderClaims(const FolderClaims&) = delete;
  FolderClaims& operator=(const FolderClaims&) = delete;

  // False while somebody else, in this process or another, holds the folder. It may be named again, and it needn't
  // exist yet. An empty name is no folder.
  bool Take(const std::filesystem::path& folder);
  void GiveBack(const std::filesystem::path& folder);

private:
  std::map<std::string, std::vector<LockFile>> locked_; // by the path of the first
};

} // namespace port_claim
