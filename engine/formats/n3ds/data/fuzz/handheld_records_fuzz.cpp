// The input becomes each of the dump's records in turn, and a line of text.
#include "engine/formats/n3ds/data/nuvo.h"
#include "engine/formats/n3ds/data/text.h"
#include "engine/formats/n3ds/dump/packing.h"

#include <algorithm>
#include <stdexcept>

// Runs arbitrary bytes through the text helpers and the record parsers. The calls before the try
// block must accept any input; the last two parsers may refuse theirs with a logic_error. The move
// pack is reached only when the personal record was accepted.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  const base::ByteView bytes(data, size);
  std::u16string units;
  for (std::size_t at = 0; at < size; at += 2) units += static_cast<char16_t>(base::LittleEndian(bytes).U16(at));
  n3ds::move_desc(n3ds::text_of_line(units));
  n3ds::move_upper(n3ds::py_strip({reinterpret_cast<const char*>(data), size}));
  n3ds::parse_levelup(n3ds::unpack_record({data, data + std::min<std::size_t>(size, 4096)}));
  n3ds::parse_evolutions(bytes);
  try {
    n3ds::parse_personal(bytes).learns_machine(0);
    n3ds::parse_move_pack(bytes);
  } catch (const std::logic_error&) {
  }
  return 0;
}
