/*
 * Feeds arbitrary bytes to the JSON parser and a lookup; a `Fail` is an accepted outcome.
 */
#include "engine/formats/n3ds/fail.h"
#include "engine/formats/n3ds/support/json_value.h"

#include <cstddef>
#include <cstdint>
#include <string>

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  try {
    n3ds::json_parse(std::string(data, data + size)).at("nat").integer();
  } catch (const n3ds::Fail&) {
  }
  return 0;
}
