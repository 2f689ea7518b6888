// The input is a texture of any format and size: the first five bytes give its format, its sides, and the sides to
// scale it to.
#include "engine/formats/cmr/fitting/pictures.h"
#include "engine/formats/cmr/picture/gx_tex.h"

#include <cstdlib>
#include <stdexcept>

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  using namespace cmr;
  if (size < 5) return 0;
  const int format = data[0] % 16, width = data[1], height = data[2];
  const base::ByteView texels(data + 5, size - 5);
  texture_alpha(format, width, height, texels);

  Rgba picture;
  try {
    picture = format == kGxC14x2 ? gx_decode_c14x2(width, height, texels, data[0] / 16U)
                                 : gx_decode(format, width, height, texels);
  } catch (const std::runtime_error&) {
    return 0;
  }
  const Rgba small = gx_resize(picture, data[3] % 32, data[4] % 32);
  gx_decode(kGxIa8, small.width, small.height, gx_encode_ia8(small));
  gx_decode(kGxRgb5a3, small.width, small.height, gx_encode_rgb5a3(small));
  const Rgba compressed = gx_decode(kGxCmpr, small.width, small.height, gx_encode_cmpr(small));
  for (std::size_t alpha = 3; alpha < small.pixels.size(); alpha += 4) {
    if ((small.pixels[alpha] < 128) != (compressed.pixels[alpha] == 0)) std::abort();
  }
  return 0;
}
