// Keeps every other run away from the folders that this one makes.
#pragma once

#include "platform/claim/folder_claim.h"

#include <filesystem>
#include <functional>
#include <vector>

namespace cmr {

// Make it before anything is looked at or changed in the folders, and keep it until the run ends.
class OutputClaims {
public:
  // Throws `Fail` while another run makes one of them. Empty names are left out.
  explicit OutputClaims(const std::vector<std::filesystem::path>& folders);

  // Calls `work`, which has another program make the folder: that claims it itself.
  void lend(const std::filesystem::path& folder, const std::function<void()>& work);

private:
  void take(const std::filesystem::path& folder);

  port_claim::FolderClaims claims_;
};

} // namespace cmr
