// Turns lengths that a file holds into frame counts that are safe to allocate and to loop over.
#pragma once

#include "engine/formats/cmr/model/animation.h"

#include <cstddef>

namespace cmr {

inline constexpr double kFramesPerSecond = 30.0;

// Gives the nearest integer, halves to even. What no int can hold becomes the largest or the smallest, NaN becomes 0.
int nearest_int(double value);

// Gives at least 1.
int frames_in(double seconds);

// Gives the frame in which the last of its joints stops; 0 without joints.
int length_in_frames(const Animation& animation);

// A posed node takes some 500 bytes a frame, and a vertex 70, so a node counts as this many vertices.
inline constexpr std::size_t kValuesPerNode = 7;

// Throws when an animation is longer than a model file can hold, or when `values_per_frame` for each of its frames are
// more than any real model has.
void check_frames(int frames, std::size_t values_per_frame);
// Sets the same limit on the values of several animations.
void check_frame_values(std::size_t frames, std::size_t values_per_frame);

} // namespace cmr
