// The names of creatures and items, which only the player's disc has.
#pragma once

#include "launcher/game_info.h"

#include <map>
#include <memory>

namespace zorv {

struct GameNames {
  std::map<std::uint32_t, std::string> species;
  std::map<std::uint32_t, std::string> items;
};

struct NamesOfDisc {
  std::shared_ptr<const GameNames> names; // null when there are none
  bool failed = false;                    // the disc has none that could be read
};

// Reads each disc once; without a disc, the names read last stay in use. Any thread may ask. It may have to wait for
// the open disc, and gives up when `stop` is set.
NamesOfDisc NamesFrom(const std::string& disc, const launcher::StopFlag& stop);

} // namespace zorv
