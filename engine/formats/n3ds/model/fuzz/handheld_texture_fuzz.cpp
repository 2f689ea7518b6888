// The input is one texture of the handheld game.
#include "engine/formats/n3ds/model/texture.h"

#include <stdexcept>

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  using namespace n3ds;
  try {
    decode_texture(parse_texture({data, size}));
  } catch (const std::runtime_error&) {
  } catch (const std::out_of_range&) {
  }
  return 0;
}
