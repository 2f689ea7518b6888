// The made-up disc of the game, "GQVE01", and discs that only resemble it.
#pragma once

#include "testkit/common_module.h"
#include "testkit/disc.h"

#include <string>
#include <vector>

namespace testkit {

// Makes the American edition, which the suite supports.
Disc GameDisc();

// Makes the same disc with other tables and texts. Its main program stays, so the suite reads them.
Disc GameDisc(const CommonModule& module, const base::Bytes& texts);

// Makes the disc of the derived game Tessiv, which differs in its main program only.
Disc TessivDisc();

struct NamedDisc {
  std::string name; // the file's name, without ".iso"
  std::string what;
  DiscImage image{};
};

// Makes the game's disc, other editions, other games, and damaged copies.
std::vector<NamedDisc> GameDiscs();

} // namespace testkit
