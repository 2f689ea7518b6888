// Tries pictures that lie about what is in them.
#include "engine/modcheck/contents.h"

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  engine::modcheck::Report report;
  const base::ByteView bytes(data, size);
  size > 0 && data[0] == 'D' ? engine::modcheck::CheckDds("p", bytes, {}, report)
                             : engine::modcheck::CheckPng("p", bytes, {}, report);
  return 0;
}
