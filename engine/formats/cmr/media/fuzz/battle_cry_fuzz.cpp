// The input is a sound stream of the battle game, or a finished cry: its header, then its body.
#include "engine/formats/cmr/media/cries.h"

#include <stdexcept>

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  using namespace cmr;
  try {
    const base::BigEndian in({data, size});
    if (in.Text(0, 4) == "I_SF") cry_wave_disp(in.Slice(0, 192), in.Slice(192));
    CryOut cry;
    std::vector<std::string> notes;
    cry_build_zorv(parse_rstm(in.bytes()), cry.header, cry.body, notes);
    cry_wave_disp(cry.header, cry.body);
  } catch (const std::runtime_error&) {
  } catch (const std::out_of_range&) {
  }
  return 0;
}
