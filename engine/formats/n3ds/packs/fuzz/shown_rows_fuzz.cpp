// The input is what zorv_data_mods prints for a table; the names in it are the disc's.
#include "engine/formats/cmr/fail.h"
#include "engine/formats/n3ds/packs/zorv_tables.h"

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  try {
    for (const auto& [number, row] : n3ds::parse_shown_rows({reinterpret_cast<const char*>(data), size})) {
      row.dump(-1, true);
    }
  } catch (const cmr::Fail&) {
  }
  return 0;
}
