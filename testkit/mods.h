// Makes a player's mods for the made-up game disc: good ones, and one of each kind that the loader refuses.
#pragma once

#include "base/bytes.h"

#include <string>
#include <vector>

namespace testkit {

struct PlayerFile {
  std::string name; // the path below the settings folder
  std::string what;
  base::Bytes content{};
};

// Makes the folder "mods", its list "mods.ini" and an HD texture pack in "textures".
std::vector<PlayerFile> PlayerMods();

// Makes two more mods with a list of their own. They bring rooms, species, moves, sounds and battle rules.
std::vector<PlayerFile> ContentMods();

} // namespace testkit
