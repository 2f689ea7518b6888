// The input is a PNG file that the game has drawn. What is read must survive being written.
#include "engine/formats/n3ds/picture/image.h"

#include <stdexcept>

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  using namespace n3ds;
  try {
    const Image8 picture = png_decode({data, size});
    if (picture.pixels.size() < 100000 && png_decode(png_encode(picture)) != picture) __builtin_trap();
  } catch (const std::runtime_error&) {
  }
  return 0;
}
