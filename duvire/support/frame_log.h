// The channel of the frame cycle, the recorder and the encoder.
#pragma once

#include "duvire/os/log.h"

namespace duvire::gfx {

inline constexpr Module kFrameLog{"duvire::gfx"};

} // namespace duvire::gfx
