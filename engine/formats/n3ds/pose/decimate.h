// Takes triangles out of a mesh, by merging vertices into neighbours where that shows least.
#pragma once

#include "engine/formats/cmr/model/model.h"

#include <vector>

namespace n3ds {

struct DecimateResult {
  std::vector<int> kept;            // the vertices that are left, ascending
  std::vector<cmr::Triangle> faces; // their corners are places in `kept`
};

// Stops at `target` triangles, or above it when no further merge is sound. Vertices never move, and those of open edges
// stay. `uvs` may be empty and `weights` short. Throws `std::out_of_range` for a corner without a position or uv.
DecimateResult decimate(const std::vector<cmr::Vec3>& positions, const std::vector<cmr::Vec2>& uvs,
                        const std::vector<cmr::Weights>& weights, const std::vector<cmr::Triangle>& triangles,
                        int target, double uv_weight, double skin_weight);

// Gives the different corners of the triangles, ascending.
std::vector<int> used_vertices(const std::vector<cmr::Triangle>& triangles);

// Gives the same triangle with corners that are places in such a list.
cmr::Triangle renumbered(cmr::Triangle triangle, const std::vector<int>& used);

} // namespace n3ds
