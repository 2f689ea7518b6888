// Whatever is read must come back the same after it has been written.
#include "engine/formats/cmr/fail.h"
#include "engine/formats/cmr/json/json.h"

#include <cstdlib>

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  using cmr::Json;
  Json value;
  try {
    value = Json::parse({reinterpret_cast<const char*>(data), size});
  } catch (const cmr::Fail&) {
    return 0;
  }
  if (Json::parse(value.dump(1, false)).dump(-1, false) != value.dump(-1, false)) std::abort();
  Json::parse(value.dump(0, true));
  return 0;
}
