// Copies rectangles of pixels. The caller sees to it that they lie inside their pictures.
#pragma once

#include "engine/formats/cmr/picture/gx_tex.h"

namespace cmr {

struct Block {
  int left = 0;
  int top = 0;
  int width = 0;
  int height = 0;
};

Rgba transparent_picture(int width, int height);
Rgba cut_out(const Rgba& picture, const Block& block);
// Replaces what was there, alpha included.
void paste(Rgba& picture, const Rgba& piece, int left, int top);

} // namespace cmr
