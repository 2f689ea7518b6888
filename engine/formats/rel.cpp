// Parses REL modules.
#include "engine/formats/rel.h"

#include "base/bytes.h"
#include "base/c_buffer.h"

#include <algorithm>
#include <optional>
#include <tuple>

namespace {

using base::BigEndian;

constexpr std::uint64_t kHeaderSize = 64;
constexpr std::uint32_t kMostSections = 64;
constexpr std::uint64_t kSectionEntrySize = 8;
constexpr std::uint64_t kImportEntrySize = 8;
constexpr std::uint64_t kRelocEntrySize = 8;

// These three types steer the reading of a list and never become a `RelReloc`. A skip moves the
// place on without patching, for gaps that are too long for one 16-bit distance.
constexpr std::uint8_t kSkip = 201;
constexpr std::uint8_t kStartSection = 202;
constexpr std::uint8_t kEnd = 203;

struct Header {
  explicit Header(const BigEndian& in)
      : id(in.U32(0x00)), section_count(in.U32(0x0C)), sections(in.U32(0x10)), imports(in.U32(0x28)),
        imports_size(in.U32(0x2C)), prolog_section(in.U8(0x30)), epilog_section(in.U8(0x31)), prolog(in.U32(0x34)),
        epilog(in.U32(0x38)) {}

  bool HasSections() const { return section_count != 0 && section_count <= kMostSections; }

  std::uint32_t id;
  std::uint32_t section_count;
  std::uint32_t sections;
  std::uint32_t imports;
  std::uint32_t imports_size;
  std::uint8_t prolog_section;
  std::uint8_t epilog_section;
  std::uint32_t prolog;
  std::uint32_t epilog;
};

// The low two bits of the offset word are not part of the offset. A word of 0x1235 means an
// executable section at 0x1234.
struct SectionEntry {
  SectionEntry(const BigEndian& in, const Header& header, std::uint32_t index)
      : offset_word(in.U32(header.sections + kSectionEntrySize * index)),
        size(in.U32(header.sections + kSectionEntrySize * index + 4)) {}

  std::uint32_t offset() const { return offset_word & ~3U; } // 0 when the section has no bytes in the file
  bool executable() const { return (offset_word & 1) != 0; }

  std::uint32_t offset_word;
  std::uint32_t size;
};

struct Import {
  Import(const BigEndian& in, const Header& header, std::uint64_t index)
      : module(in.U32(header.imports + kImportEntrySize * index)),
        relocs(in.U32(header.imports + kImportEntrySize * index + 4)) {}

  std::uint32_t module;
  std::uint32_t relocs; // where the list of its relocations lies
};

// A section without bytes in the file, or whose bytes would run past its end, keeps its size but
// gets null data, so users must check `data` before they read.
RelSection ReadSection(const BigEndian& in, const SectionEntry& entry) {
  const bool has_bytes = entry.offset() != 0 && in.Holds(entry.offset(), entry.size);
  return {
      .data = has_bytes ? in.bytes().data() + entry.offset() : nullptr,
      .size = entry.size,
      .executable = entry.executable(),
  };
}

// Adds the import's relocations. Gives false when all lists together have more entries than fit in the file, which only
// happens when lists overlap.
bool ReadImport(const BigEndian& in, const Import& import, std::uint64_t& entries_left, std::vector<RelReloc>& relocs) {
  std::uint8_t section = 0;
  std::uint32_t offset = 0;
  // A list ends at its end entry or, without one, where the file can't hold another entry. The
  // latter isn't a failure.
  for (std::uint64_t at = import.relocs; in.Holds(at, kRelocEntrySize); at += kRelocEntrySize) {
    if (entries_left-- == 0) return false;
    const std::uint8_t type = in.U8(at + 2);
    if (type == kEnd) break;
    // Each entry holds the distance from the one before: 0x10 and then 8 patch 0x10 and 0x18. A
    // skip adds its distance too, while a new section starts again from 0.
    offset += in.U16(at);
    if (type == kStartSection) {
      section = in.U8(at + 3);
      offset = 0;
    } else if (type != kSkip) {
      relocs.push_back({import.module, section, type, in.U8(at + 3), offset, in.U32(at + 4)});
    }
  }
  return true;
}

std::optional<std::vector<RelReloc>> ReadRelocs(const BigEndian& in, const Header& header) {
  // One budget for all lists, in which steering entries count too. A file of 800 bytes allows 100
  // entries, and the 101st makes the parse fail. This bounds time and memory when many imports
  // point at the same list.
  std::uint64_t entries_left = in.size() / kRelocEntrySize;
  std::vector<RelReloc> relocs;
  for (std::uint64_t i = 0; i < header.imports_size / kImportEntrySize; ++i) {
    if (!ReadImport(in, Import(in, header, i), entries_left, relocs)) return std::nullopt;
  }
  return relocs;
}

// Sorting and searching must use the same order, so both compare through this key: first the
// section, then the offset.
std::tuple<std::uint8_t, std::uint32_t> Place(const RelReloc& reloc) { return {reloc.section, reloc.offset}; }
bool PlacedBefore(const RelReloc& a, const RelReloc& b) { return Place(a) < Place(b); }

} // namespace

// Reads everything into local storage first and fills `module` only once nothing can fail any
// more, so each failure leaves it empty.
bool Rel_Parse(const std::uint8_t* data, std::size_t size, RelModule* module) {
  *module = {};
  const BigEndian in({data, size});
  const Header header(in);
  if (size < kHeaderSize || !header.HasSections()) return false;
  // `ReadSection` relies on this check: the entries of all sections lie inside the file.
  if (!in.Holds(header.sections, kSectionEntrySize * header.section_count)) return false;
  if (!in.Holds(header.imports, header.imports_size)) return false;
  std::optional<std::vector<RelReloc>> found = ReadRelocs(in, header);
  if (!found) return false;
  // The file groups relocations by the module they refer to, so the places in one section can be
  // spread over several lists. `Rel_FindReloc` needs them in order.
  std::sort(found->begin(), found->end(), PlacedBefore);

  // These buffers pass to the caller through `release` and are given back with `std::free` in
  // `Rel_Free`. Until then they free themselves on an early return.
  auto sections = base::AllocateCBuffer<RelSection>(header.section_count);
  auto relocs = base::AllocateCBuffer<RelReloc>(found->size());
  if (!sections || !relocs) return false;
  for (std::uint32_t i = 0; i < header.section_count; ++i) {
    sections[i] = ReadSection(in, SectionEntry(in, header, i));
  }
  std::copy(found->begin(), found->end(), relocs.get());

  *module = {
      .id = header.id,
      .section_count = header.section_count,
      .sections = sections.release(),
      .relocs = relocs.release(),
      .reloc_count = static_cast<std::uint32_t>(found->size()),
      .prolog_section = header.prolog_section,
      .epilog_section = header.epilog_section,
      .prolog_offset = header.prolog,
      .epilog_offset = header.epilog,
  };
  return true;
}

// The section data belongs to the caller and stays. As the module is emptied, a second call does
// nothing.
void Rel_Free(RelModule* module) {
  std::free(module->sections);
  std::free(module->relocs);
  *module = {};
}

const RelReloc* Rel_FindReloc(const RelModule* module, int section, std::uint32_t offset) {
  // Without this check the cast would wrap, and section 256 would find relocations of section 0.
  if (section < 0 || section > 0xFF) return nullptr;
  RelReloc wanted{};
  wanted.section = static_cast<std::uint8_t>(section);
  wanted.offset = offset;
  const RelReloc* end = module->relocs + module->reloc_count;
  const RelReloc* found = std::lower_bound(static_cast<const RelReloc*>(module->relocs), end, wanted, PlacedBefore);
  // `lower_bound` gives the first relocation at or after the place, so it still has to be
  // compared.
  return found != end && Place(*found) == Place(wanted) ? found : nullptr;
}

// The file ends where its furthest part ends: the import table, the bytes of a section or a
// relocation list with its end entry. A list whose end entry lies at 0x1FF8 makes the file at
// least 0x2000 long.
std::uint64_t Rel_FileExtent(const std::uint8_t* data) {
  constexpr std::uint32_t kLongestFile = 0x4000000;
  // Added to the view's length so that an import table that starts at the highest allowed offset
  // still lies inside it.
  constexpr std::uint32_t kLongestImports = 0x10000;
  const BigEndian in({data, kLongestFile + kLongestImports}); // the tables say how much of it is there
  const Header header(in);
  if (!header.HasSections() || header.sections > kLongestFile || header.imports > kLongestFile) return 0;
  if (header.imports_size > kLongestImports) return 0;

  // Added in 64 bits, as the sum of two 32-bit numbers could wrap.
  std::uint64_t extent = std::uint64_t{header.imports} + header.imports_size;
  for (std::uint32_t i = 0; i < header.section_count; ++i) {
    const SectionEntry section(in, header, i);
    // Offset 0 marks a section that takes no room in the file, so its size must not count.
    if (section.offset() != 0) extent = std::max(extent, std::uint64_t{section.offset()} + section.size);
  }
  for (std::uint64_t i = 0; i < header.imports_size / kImportEntrySize; ++i) {
    std::uint64_t at = Import(in, header, i).relocs;
    while (at < kLongestFile && in.U8(at + 2) != kEnd) at += kRelocEntrySize;
    // A list without an end entry below the limit means that this is no module.
    if (at >= kLongestFile) return 0;
    extent = std::max(extent, at + kRelocEntrySize);
  }
  return extent;
}
