// Finds a head that the bones didn't: it is the top of the creature's outline.
#pragma once

#include "engine/formats/n3ds/faces/head_view.h"
#include "engine/formats/n3ds/picture/image.h"

#include <optional>

namespace n3ds {

// `picture` was drawn from `wide`. The result frames the upper `share` of what it covers; there is none when that is
// next to nothing.
std::optional<FaceView> view_from_silhouette(const Image8& picture, const FaceView& wide, double share);

} // namespace n3ds
