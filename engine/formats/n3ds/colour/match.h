// Brings the colours of a handheld model nearer to those of the game's own model of the species.
#pragma once

#include "engine/formats/cmr/log.h"
#include "engine/formats/n3ds/model/model.h"
#include "engine/formats/n3ds/model/texture.h"
#include "engine/formats/n3ds/options.h"

#include <optional>
#include <vector>

namespace n3ds::kqi {

// The lists have an entry for each cluster of the handheld's colours.
struct MatchPlan {
  // Each pixel moves like the clusters that it is near. With `spare_neutrals`, dark and grey pixels stay.
  cmr::Rgba apply(const cmr::Rgba& picture, bool spare_neutrals) const;

  std::vector<Vec3> centres; // Lab
  std::vector<double> dl;    // added to the lightness
  std::vector<double> gain;  // multiplies the chroma
  std::vector<double> dh;    // degrees added to the hue
  double sigma = 12;         // how far a cluster reaches
};

// Gives a plan when one helps. Never throws, and logs one line that says what it decided. With N3DS_DBG_MATCH set, its
// figures go to standard error.
std::optional<MatchPlan> colour_match_plan(const KqModel& model, const Pictures& pictures, base::ByteView game_model,
                                           const Opts& opts, int species, const cmr::Log& log);

} // namespace n3ds::kqi
