// The input is a menu picture, which is also its own template.
#include "engine/formats/cmr/media/palette_picture.h"

#include <stdexcept>

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  using namespace cmr;
  try {
    encode_c8(decode_c8({data, size}), {data, size});
  } catch (const std::runtime_error&) {
  }
  return 0;
}
