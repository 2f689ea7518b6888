// Finds the vertices of a handheld model that make its head.
#pragma once

#include "engine/formats/n3ds/pose/skeleton.h"

#include <cstddef>
#include <optional>
#include <set>
#include <vector>

namespace n3ds {

// Finds the head bone by its name, or else the neck.
std::optional<std::size_t> head_bone(const Skeleton& skeleton);

// Gives a bone and all below it. With `stop`, leaves out ears, horns and other thin parts, and what hangs on them.
std::set<std::size_t> subtree(const Skeleton& skeleton, std::size_t root, bool stop);

// Gives the vertices that have half their weight or more on these bones.
std::vector<Vec3> head_points(const KqModel& model, const std::set<std::size_t>& bones);

} // namespace n3ds
