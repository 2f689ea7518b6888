// The made-up disc of the game, "GQVE01", and discs that only resemble it.
#pragma once

#include "testkit/common_module.h"
#include "testkit/disc.h"

#include <string>
#include <vector>

namespace testkit {

// The American edition, which the suite supports.
Disc GameDisc();

// The same with other tables and texts. Its main program stays, so the suite reads them.
Disc GameDisc(const CommonModule& module, const base::Bytes& texts);

// The derived game Tessiv: the same but for its main program.
Disc TessivDisc();

struct NamedDisc {
  std::string name; // of its file, without ".iso"
  std::string what;
  DiscImage image{};
};

// The game's disc, other editions, other games, and damaged copies.
std::vector<NamedDisc> GameDiscs();

} // namespace testkit
