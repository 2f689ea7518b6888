// Pictures with or without alpha, as PNG files hold them.
#pragma once

#include "base/bytes.h"

namespace n3ds {

struct Image8 {
  int width = 0;
  int height = 0;
  int channels = 4;   // red, green, blue and, with 4, alpha
  base::Bytes pixels; // rows from the top

  bool operator==(const Image8&) const = default;
};

// Takes files of 8 bits a part that aren't interlaced, and always gives 4 channels. Throws `std::runtime_error`.
Image8 png_decode(base::ByteView file);

// Gives the same bytes on every machine.
base::Bytes png_encode(const Image8& picture);

} // namespace n3ds
