// The input is one wave archive of the handheld game.
#include "engine/formats/n3ds/cries/dump_cries.h"

#include <stdexcept>

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  using namespace n3ds;
  try {
    DumpCry cry;
    cmr::cry_build_zorv(parse_cwav(cwar_first({data, size})), cry.header, cry.body, cry.notes);
    cmr::cry_wave_disp(cry.header, cry.body);
  } catch (const std::runtime_error&) {
  } catch (const std::out_of_range&) {
  }
  return 0;
}
