// The player's choices from other saves for the one that is open: a trade, or copies of creatures.
#pragma once

#include "launcher/game/game_info.h"

namespace launcher {

struct TradeState {
  std::string trade_slot; // empty: its section is closed
  std::filesystem::path trade_file;
  GameInfo::Saves::TradeView trade;
  bool trade_loaded = false;
  Text trade_error;
  int trade_yours = -1;
  int trade_theirs = -1;
};

enum class MonsMode { kSibling, kModded }; // the save that creatures come from

struct MonsState {
  std::string mons_slot; // empty: its section is closed
  MonsMode mons_mode = MonsMode::kSibling;
  std::filesystem::path mons_file;
  GameInfo::Saves::MonsView mons;
  bool mons_loaded = false;
  Text mons_error;
  std::vector<char> mons_ticked; // one for each row
};

} // namespace launcher
