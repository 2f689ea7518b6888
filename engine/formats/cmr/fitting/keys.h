// Turns a channel with a value for every frame into keys. An empty channel gives none.
#pragma once

#include "engine/formats/cmr/model/animation.h"

#include <utility>
#include <vector>

namespace cmr {

// The samples (frame and value) between which straight lines stay within `tol` of all others.
std::vector<std::pair<int, double>> thin(const std::vector<double>& values, double tol);

// Linear keys through those samples; two constant keys for a channel that moves no more than `tol`.
std::vector<Key> keys_of(const std::vector<double>& values, double tol);

// Constant keys of 1 where the flags are set, else 0.
std::vector<Key> vis_keys(const std::vector<char>& flags);

// Constant keys for a channel that jumps from value to value.
std::vector<Key> step_keys(const std::vector<double>& values);

} // namespace cmr
