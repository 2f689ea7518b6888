// Reads the names of creatures and items from the player's disc, and remembers them.
#pragma once

#include "games/zorv/data/game_names.h"
#include "games/zorv/legality/legality.h"
#include "launcher/game/game_info.h"

#include <memory>

namespace zorv {

struct NamesOfDisc {
  std::shared_ptr<const GameNames> names;       // null when there are none
  std::shared_ptr<const legality::Rules> rules; // null when there are none, which may be so with names too
  bool failed = false;                          // the disc has none that could be read
};

// Reads a disc once, and again when its file has changed or couldn't be read; without a disc, the names read last stay
// in use. Any thread may ask. It may have to wait for the open disc, and gives up when `stop` is set.
NamesOfDisc NamesFrom(const std::string& disc, const launcher::StopFlag& stop);

} // namespace zorv
