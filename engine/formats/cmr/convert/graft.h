// Some creatures of the game carry flames that their battle-game models lack: they are copied onto the new body.
#pragma once

#include "engine/formats/cmr/log.h"
#include "engine/formats/cmr/model/model.h"

#include <functional>
#include <map>
#include <string>
#include <vector>

namespace cmr {

// A part of the body that flames follow: one joint, or the stretch between two.
struct GraftRegion {
  std::vector<std::string> joints; // of the new model
  std::vector<int> anchors;        // the game's joints at the same places
  std::vector<int> pieces;         // the game's joints whose flames follow it
};

// The regions of each model that has flames, by its name.
const std::map<std::string, std::vector<GraftRegion>, std::less<>>& graft_table();

// Hangs the flame pieces of `game`, which was read with its geometry, on one new joint of `out`, with their materials,
// pictures and picture animations. The first frame of the animation `slot` is the pose in which the two bodies are
// compared. `image_pass` grows with the pictures. After an exception `out` is half done.
void graft_zorv_pieces(Model& out, const Model& game, const std::vector<GraftRegion>& regions, int slot,
                       std::vector<std::string>& image_pass, const Log& log, double weight_step);

} // namespace cmr
