/*
 * Parses the fuzzer's bytes as a plan and writes it out again; `Fail` is a proper refusal, whereas
 * another exception ends the run.
 */
#include "engine/formats/n3ds/fail.h"
#include "engine/formats/n3ds/plan/plan_file.h"

#include <cstddef>
#include <cstdint>
#include <string>

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  try {
    n3ds::plan_text(n3ds::parse_plan(std::string(data, data + size)));
  } catch (const n3ds::Fail&) {
  }
  return 0;
}
