// What a conversion asks of the game's model that it imitates.
#pragma once

#include "engine/formats/cmr/model/hsd_read.h"

#include <cstddef>
#include <string_view>
#include <vector>

namespace n3ds {

// The last frame of an animation's joints; `without_joints` when it moves none. Throws for an absurd one.
double end_frame_of(const cmr::Animation& animation, double without_joints);
// The same in whole frames, 0 without joints.
int frames_of(const cmr::Animation& animation);

// The role of each animation, by the sections that play it; empty for one that has none.
std::vector<std::string_view> animation_roles(const cmr::ReadResult& game);

// The mean height and the mean floor of an animation's boxes; -1 and 0 when there are none.
double mean_box_height(const cmr::Model& model, std::size_t animation);
double mean_box_floor(const cmr::Model& model, std::size_t animation);

// How far above the floor the body of the model in `file` is while it idles.
double idle_clearance(const cmr::ReadResult& game, base::ByteView file);

// Where its joints are as it begins to idle.
std::vector<cmr::Vec3> idle_joint_positions(const cmr::ReadResult& game);

std::vector<cmr::Vec3> positions_of(const std::vector<cmr::Mat34>& joints);

} // namespace n3ds
