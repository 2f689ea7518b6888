// Makes the game's textures for the materials of a handheld model.
#pragma once

#include "engine/formats/cmr/model/model.h"
#include "engine/formats/n3ds/colour/match.h"

#include <string>
#include <utility>
#include <vector>

namespace n3ds::kqi {

// A mode is a drawing pass of the game: `cmr::kOpaque`, `cmr::kCutOut` or `cmr::kSeeThrough`.
struct MadeImages {
  std::vector<cmr::Image> images;
  std::vector<std::pair<int, std::string>> materials; // each one's image, -1 for none, and its mode
  std::vector<std::string> modes;                     // the drawing pass of each image
};

// Materials that treat one texture alike share an image. `plan` may be null.
MadeImages make_images(const KqModel& model, const Pictures& textures, const Opts& opts, int species,
                       const MatchPlan* plan);

} // namespace n3ds::kqi
