// What the commands of zorv_data_mods share.
#pragma once

#include "games/zorv/data/disc_entries.h"

#include <string>

namespace zorv::tools {

struct Tool {
  data::DiscEntries entries;
  bool all_passed = true;

  // Prints one line for a check.
  void Verdict(bool passed, const std::string& what);
};

} // namespace zorv::tools
