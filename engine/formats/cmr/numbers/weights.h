// Coarsens skin weights, so that neighbouring vertices share theirs: each different set costs room in the file.
#pragma once

#include "engine/formats/cmr/model/model.h"

namespace cmr {

// The `max_count` heaviest influences as multiples of `step` that add up to 1, in ascending order of influence.
Weights quantise_weights(const Weights& weights, double step, int max_count);

} // namespace cmr
