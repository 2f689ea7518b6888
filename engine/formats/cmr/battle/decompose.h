// Splits a battle-game pose into what the game's joints can hold: scale, three angles and translation, but no shear.
#pragma once

#include "engine/formats/cmr/battle/eval.h"

#include <set>
#include <span>
#include <vector>

namespace cmr {

// Entries stand at frame * nodes + entry: first the pose's nodes, then the joint added above each split node.
struct Decomp {
  std::size_t frames = 0;
  std::size_t nodes = 0;
  std::vector<Vec3> scales;
  std::vector<Vec3> eulers;
  std::vector<Vec3> translations;
};

// Gives the angles of `n` rotations a frame, each as near as it can be to those of the frame before.
std::vector<Vec3> continuous_euler(std::span<const Mat3> rotations, std::size_t n);

// A split node keeps its rotation and scale; its added joint takes its place and undoes the parent's scale.
Decomp decompose(const Pose& pose, const std::set<int>& split);

// Puts the parts together again: one local matrix for each frame and node of the pose.
std::vector<Mat4> compose_local(const Decomp& decomp, const std::set<int>& split);

// Tells for each node how much of its matrix is lost without a split, as a share of its size.
std::vector<double> shear_error(const Pose& pose);

} // namespace cmr
