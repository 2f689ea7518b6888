// Tries mod archives that were made to break the scan.
#include "engine/modcheck/archive.h"

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  engine::modcheck::Report report;
  engine::modcheck::ScanZip({data, size}, {}, report);
  return 0;
}
