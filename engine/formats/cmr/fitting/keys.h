// Turns a channel with a value for every frame into keys. An empty channel gives none.
#pragma once

#include "engine/formats/cmr/model/animation.h"

#include <utility>
#include <vector>

namespace cmr {

// Gives the samples (frame and value) between which straight lines stay within `tol` of all others.
std::vector<std::pair<int, double>> thin(const std::vector<double>& values, double tol);

// Makes linear keys through those samples, or two constant keys for a channel that moves no more than `tol`.
std::vector<Key> keys_of(const std::vector<double>& values, double tol);

// Makes constant keys of 1 where the flags are set, else of 0.
std::vector<Key> vis_keys(const std::vector<char>& flags);

// Makes constant keys for a channel that jumps from value to value.
std::vector<Key> step_keys(const std::vector<double>& values);

} // namespace cmr
