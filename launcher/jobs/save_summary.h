// The summary of the open save, unless that is the active one.
#pragma once

#include "launcher/game/game_info.h"

namespace launcher {

struct SummaryState {
  using SummarySource = std::pair<std::filesystem::path, std::string>; // a card root, and the disc with the names

  SummarySource open_summary_request;
  std::filesystem::path open_summary_of; // empty: there is none yet
  SaveSummary open_summary;
  bool open_summary_stale = false;
};

} // namespace launcher
