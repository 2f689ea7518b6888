// Coarsens skin weights, so that neighbouring vertices share theirs: each different set costs room in the file.
#pragma once

#include "engine/formats/cmr/model/model.h"

namespace cmr {

// A model of more pieces gets coarser skin weights, which make fewer, down to thirds.
inline constexpr std::int64_t kMostDrawingPieces = 80;
inline constexpr double kCoarsestWeightStep = 0.34;
double coarser_step(double step);

// Gives the `max_count` heaviest influences as multiples of `step` that add up to 1, in ascending order of influence.
Weights quantise_weights(const Weights& weights, double step, int max_count);

} // namespace cmr
