// Measures the game's model that a conversion imitates.
#pragma once

#include "engine/formats/cmr/model/hsd_read.h"

#include <cstddef>
#include <string_view>
#include <vector>

namespace n3ds {

// Gives the last frame of an animation's joints, or `without_joints` when it moves none. Throws for an absurd one.
double end_frame_of(const cmr::Animation& animation, double without_joints);
// Gives the same in whole frames, 0 without joints.
int frames_of(const cmr::Animation& animation);

// Gives the role of each animation, by the sections that play it; empty for one that has none.
std::vector<std::string_view> animation_roles(const cmr::ReadResult& game);

// These two give the mean height and the mean floor of an animation's boxes; -1 and 0 when there are none.
double mean_box_height(const cmr::Model& model, std::size_t animation);
double mean_box_floor(const cmr::Model& model, std::size_t animation);

// Tells how far above the floor the body of the model in `file` is while it idles.
double idle_clearance(const cmr::ReadResult& game, base::ByteView file);

// Tells where its joints are as it begins to idle.
std::vector<cmr::Vec3> idle_joint_positions(const cmr::ReadResult& game);

std::vector<cmr::Vec3> positions_of(const std::vector<cmr::Mat34>& joints);

} // namespace n3ds
