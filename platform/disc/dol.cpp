#include "platform/disc/dol.h"

#include "base/bytes.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <optional>

namespace {

constexpr std::uint64_t kHeader = 0x100;

// A range of the console's memory.
struct Range {
  std::uint64_t address = 0;
  std::uint64_t size = 0;

  std::uint64_t end() const { return address + size; }
  bool Holds(std::uint64_t at) const { return at >= address && at < end(); }
  bool Holds(const Range& other) const { return other.address >= address && other.end() <= end(); }
};

struct Section : Range {
  std::uint64_t offset = 0; // the section's place in the file
};

// The sections of a program. One of size 0 is absent: it holds no address.
using Sections = std::array<Section, 18>;

Sections ReadSections(const base::BigEndian& dol) {
  Sections sections;
  for (std::uint64_t i = 0; i < sections.size(); ++i) {
    sections[i].offset = dol.U32(4 * i);
    sections[i].address = dol.U32(0x48 + 4 * i);
    sections[i].size = dol.U32(0x90 + 4 * i);
  }
  return sections;
}

std::optional<base::BigEndian> Open(const uint8_t* dol, size_t dol_size) {
  if (dol == nullptr || dol_size < kHeader) return std::nullopt;
  return base::BigEndian({dol, dol_size});
}

// Zeroes the range but for the sections that lie within it.
void ZeroBetweenSections(const Range& zeros, const Sections& sections, std::uint8_t* memory, std::uint64_t base) {
  for (std::uint64_t at = zeros.address; at < zeros.end();) {
    const auto covering = std::ranges::find_if(sections, [&](const Section& section) { return section.Holds(at); });
    if (covering != sections.end()) {
      at = covering->end();
      continue;
    }
    std::uint64_t next = zeros.end();
    for (const Section& section : sections) {
      if (section.size != 0 && section.address > at) next = std::min(next, section.address);
    }
    std::memset(memory + (at - base), 0, next - at);
    at = next;
  }
}

} // namespace

bool PortDol_Find(const uint8_t* dol, size_t dol_size, uint32_t address, uint32_t length, uint32_t* offset) {
  const std::optional<base::BigEndian> in = Open(dol, dol_size);
  if (!in) return false;
  const Sections sections = ReadSections(*in);
  const auto section = std::ranges::find_if(sections, [&](const Section& s) { return s.Holds(address); });
  if (section == sections.end() || section->end() - address < length) return false;
  const std::uint64_t start = section->offset + (address - section->address);
  if (!in->Holds(start, length)) return false;
  *offset = static_cast<std::uint32_t>(start);
  return true;
}

bool PortDol_Read(const uint8_t* dol, size_t dol_size, uint32_t address, void* out, uint32_t length) {
  uint32_t offset = 0;
  if (!PortDol_Find(dol, dol_size, address, length, &offset)) return false;
  std::copy_n(dol + offset, length, static_cast<std::uint8_t*>(out));
  return true;
}

bool PortDol_Load(const uint8_t* dol, size_t dol_size, uint8_t* memory, uint32_t memory_base, uint32_t memory_size,
                  uint32_t* end) {
  const std::optional<base::BigEndian> in = Open(dol, dol_size);
  if (!in) return false;
  const Range room{memory_base, memory_size};
  const Sections sections = ReadSections(*in);
  std::uint64_t highest = 0;
  for (const Section& section : sections) {
    if (section.size == 0) continue;
    if (!room.Holds(section) || !in->Holds(section.offset, section.size)) return false;
    std::ranges::copy(in->Slice(section.offset, section.size), memory + (section.address - memory_base));
    highest = std::max(highest, section.end());
  }
  const Range zeros{in->U32(0xD8), in->U32(0xDC)};
  if (zeros.size != 0) {
    if (!room.Holds(zeros)) return false;
    ZeroBetweenSections(zeros, sections, memory, memory_base);
    highest = std::max(highest, zeros.end());
  }
  if (end != nullptr) *end = static_cast<std::uint32_t>(highest);
  return true;
}
