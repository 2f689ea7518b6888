// The console's texture formats, to and from plain pictures. The encoders give the same bytes on every machine.
#pragma once

#include "base/bytes.h"

#include <cstdint>

namespace cmr {

enum GxFormat : int {
  kGxI4 = 0,
  kGxI8 = 1,
  kGxIa4 = 2,
  kGxIa8 = 3,
  kGxRgb565 = 4,
  kGxRgb5a3 = 5,
  kGxRgba8 = 6,
  kGxC4 = 8,
  kGxC8 = 9,
  kGxC14x2 = 10,
  kGxCmpr = 14,
};

struct Rgba {
  int width = 0;
  int height = 0;
  base::Bytes pixels; // red, green, blue, alpha; rows from the top

  bool operator==(const Rgba&) const = default;
};

// Gives the tile size of a format that `gx_decode` reads; false, and nothing stored, for any other.
bool gx_tile(int format, int& tile_width, int& tile_height);

// The size of one level of a picture, palette formats included. Throws for an unknown format.
std::uint64_t gx_level_bytes(int format, int width, int height);

// Throws for palette formats and for data that doesn't cover the picture; more data is ignored.
Rgba gx_decode(int format, int width, int height, base::ByteView data);
// The palette follows the indices. Its format: 2 is RGB5A3, 1 RGB565, any other IA8.
Rgba gx_decode_c14x2(int width, int height, base::ByteView data, std::uint32_t tlut_format);

base::Bytes gx_encode_cmpr(const Rgba& picture);
base::Bytes gx_encode_rgb5a3(const Rgba& picture);
base::Bytes gx_encode_ia8(const Rgba& picture);

// Scales with a box filter over colours that are weighted by their alpha.
Rgba gx_resize(const Rgba& picture, int width, int height);

} // namespace cmr
