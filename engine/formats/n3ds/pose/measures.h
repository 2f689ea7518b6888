// Measures a moving model for a conversion: where its vertices are, how it meets the floor, and when it acts.
#pragma once

#include "engine/formats/n3ds/pose/skeleton.h"

#include <string_view>
#include <vector>

namespace n3ds {

// A creature that is higher above the floor floats.
inline constexpr double kLeastHover = 0.35;

struct SubRef {
  const std::vector<int>* palette;
  const KqVerts* verts;
};

// Gives every vertex of a submesh in a pose. Throws for a bone that the skeleton or the palette lacks.
std::vector<Vec3> skin_points(const Skeleton& skeleton, const std::vector<M4>& world, const std::vector<int>& palette,
                              const KqVerts& verts);

// Tells for each pose how far to lift it so that it doesn't sink into the floor; one that doesn't hover is also
// lowered.
std::vector<double> ground_offsets(const Skeleton& skeleton, const std::vector<Pose>& poses,
                                   const std::vector<SubRef>& subs, double shift, double hover);

// Tells how much the bones move in each frame.
std::vector<double> motion_energy(const Skeleton& skeleton, const KqMotion& motion);

// Retimes a motion of `n` frames for a role that the game gives `frames`: the motion's time for each frame of the game.
std::vector<double> role_warp(std::string_view role, int n, int frames, const std::vector<double>& energy);

} // namespace n3ds
