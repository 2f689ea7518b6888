/*
 * Lays a program out as an empty header followed by the sections' contents, and fills the header
 * in place. A section's offset is the file's size at the moment it is added, so the header's space
 * has to be there first.
 */
#include "testkit/dol.h"

namespace testkit {
namespace {

constexpr std::size_t kFirstData = 7;
constexpr std::size_t kOffsets = 0;
constexpr std::size_t kAddresses = 0x48;
constexpr std::size_t kSizes = 0x90;
constexpr std::size_t kBss = 0xD8;

void AddSections(base::BigEndianWriter& file, std::size_t first_slot, const std::vector<DolSection>& sections) {
  for (std::size_t i = 0; i < sections.size(); ++i) {
    const std::size_t field = 4 * (first_slot + i);
    // In SmallDol the loop starts at 0x100, the first data section at 0x200 and the second at
    // 0x320.
    file.Put(kOffsets + field, static_cast<std::uint32_t>(file.size()));
    file.Put(kAddresses + field, sections[i].address);
    file.Put(kSizes + field, static_cast<std::uint32_t>(sections[i].content.size()));
    file.Add(sections[i].content).PadTo(32);
  }
}

} // namespace

Dol SmallDol() {
  const auto loop = base::BigEndianWriter().U32(0x48000000).Zeros(252).Take();
  return {
      .text = {{0x80003100, loop}},
      .data = {{0x80004000, base::Bytes(0x120, 0x11)}, {0x80005000, base::Bytes(0x100, 0x22)}},
      .bss_address = 0x80004100,
      .bss_size = 0x800,
  };
}

base::Bytes MakeDol(const Dol& dol) {
  base::BigEndianWriter file;
  file.Zeros(kDolHeaderSize);
  file.Put(kBss, dol.bss_address);
  file.Put(kBss + 4, dol.bss_size);
  file.Put(kBss + 8, dol.entry);
  AddSections(file, 0, dol.text);
  AddSections(file, kFirstData, dol.data);
  return file.Take();
}

} // namespace testkit
