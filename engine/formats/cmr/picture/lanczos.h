// Resizes pictures with a three-lobed Lanczos filter, in fixed point.
#pragma once

#include "engine/formats/cmr/picture/gx_tex.h"

namespace cmr {

// Colours are weighted by their alpha, so a transparent pixel adds none. All sizes are positive.
Rgba resize_lanczos(const Rgba& picture, int width, int height);

} // namespace cmr
