// Makes the pictures of the Zibbdex: the hero, and every row of the game and the packs, normal and shiny.
#pragma once

#include "engine/formats/cmr/log.h"
#include "engine/formats/n3ds/faces/game_runs.h"

#include <string>

namespace n3ds {

struct PicturesArgs {
  std::string zorv_exe;
  std::string zorv_disc;
};

// Has the game program draw the pictures that the folder `pictures` lacks, or has in a damaged file. No other file of
// the folder is touched. Pictures that stay undrawn are no failure: `log` and a last `progress` of 1 in 1 tell of them.
// Throws when the folder can't be made, or the pack's "gen57.json" can't be read.
void make_pictures(const PicturesArgs& args, const std::string& pack, const std::string& gen4,
                   const std::string& pictures, const DrawingProgress& progress, const cmr::Log& log);

// Whether `make_pictures` has anything to draw. Changes nothing.
bool lacks_pictures(const std::string& pack, const std::string& pictures);

} // namespace n3ds
