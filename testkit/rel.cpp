/*
 * Turns the description of a module into the bytes of a big-endian REL file, and writes PowerPC
 * code for a prolog. AddProlog adds a section and relocations to the Rel, so it has to run before
 * MakeRel reads them. MakeRel lays out the header, section table, contents and relocation lists in
 * that order. It first writes zeros where a position isn't known yet, and fills them in as the
 * file grows.
 */
#include "testkit/rel.h"

#include <algorithm>
#include <map>
#include <tuple>

namespace testkit {
namespace {

constexpr std::uint8_t kLowHalf = 4;
// This half is one higher if the lower half has its top bit set, since the instruction that uses
// the lower half takes it as a signed number: 0x80018000 is made from 0x8002 and -0x8000.
constexpr std::uint8_t kHighHalf = 6;
constexpr std::uint8_t kSkip = 201;
constexpr std::uint8_t kStartSection = 202;
constexpr std::uint8_t kEnd = 203;

// Instructions with 0 in the place where a relocation puts half an address.
constexpr std::uint32_t kLoadHighR0 = 0x3C000000;
// Takes its half unsigned, so a constant is simply cut in two: 0x12348000 becomes 0x3C001234 and
// 0x60008000.
constexpr std::uint32_t kOrLowR0 = 0x60000000;
constexpr std::uint32_t kLoadHighR3 = 0x3C600000;
constexpr std::uint32_t kAddLowR3 = 0x38630000;
constexpr std::uint32_t kLoadHighR4 = 0x3C800000;
constexpr std::uint32_t kStoreR0AtR4 = 0x90040000;
constexpr std::uint32_t kStoreR3AtR4 = 0x90640000;
constexpr std::uint32_t kReturn = 0x4E800020;

class PrologWriter {
public:
  PrologWriter(Rel& rel, std::uint8_t section) : rel_(rel), section_(section) {}

  // Each store takes four instructions: two load the value, into r3 for an address or r0 for a
  // constant, one loads the upper half of the target into r4, and the last stores with the lower
  // half as its offset.
  void Add(const RelPrologStore& store) {
    if (store.is_address != 0) {
      AddHalf(kLoadHighR3, kHighHalf, rel_.id, store.section, store.offset);
      AddHalf(kAddLowR3, kLowHalf, rel_.id, store.section, store.offset);
    } else {
      code_.U32(kLoadHighR0 | store.value >> 16).U32(kOrLowR0 | (store.value & 0xFFFF));
    }
    AddHalf(kLoadHighR4, kHighHalf, 0, 0, store.address);
    AddHalf(store.is_address != 0 ? kStoreR3AtR4 : kStoreR0AtR4, kLowHalf, 0, 0, store.address);
  }

  // Ends the code with the return and moves the bytes out, so it has to be the last call.
  base::Bytes Finish() { return code_.U32(kReturn).Take(); }

private:
  // Adds an instruction whose lower half is a half of the address.
  void AddHalf(std::uint32_t instruction, std::uint8_t type, std::uint32_t module, std::uint8_t target_section,
               std::uint32_t addend) {
    // The half to patch is the last two bytes of the four-byte instruction: the first instruction
    // has its place at 2, the second at 6. It has to be computed before the instruction is added.
    const auto place = static_cast<std::uint32_t>(code_.size() + 2);
    rel_.relocs.push_back({module, section_, type, target_section, place, addend});
    code_.U32(instruction);
  }

  Rel& rel_;
  std::uint8_t section_;
  base::BigEndianWriter code_;
};

// Adds the relocations that need addresses of one module. They have to be in the order of their places.
void AddRelocList(base::BigEndianWriter& file, const std::vector<RelReloc>& relocs) {
  // No section has this number, so the first relocation always writes a start entry.
  int section = -1;
  std::uint32_t offset = 0;
  for (const RelReloc& reloc : relocs) {
    if (reloc.section != section) {
      file.U16(0).U8(kStartSection).U8(reloc.section).U32(0);
      section = reloc.section;
      offset = 0;
    }
    // An entry holds the distance from the one before in 16 bits, so wider gaps are bridged by
    // skips. A gap of 0x12000 becomes one skip of 0xFFFF and a distance of 0x2001.
    for (; reloc.offset - offset > 0xFFFF; offset += 0xFFFF) file.U16(0xFFFF).U8(kSkip).U8(0).U32(0);
    file.U16(static_cast<std::uint16_t>(reloc.offset - offset)).U8(reloc.type).U8(reloc.target_section);
    file.U32(reloc.addend);
    offset = reloc.offset;
  }
  file.U16(0).U8(kEnd).U8(0).U32(0);
}

// Sorts a copy before splitting it by module. Appending keeps that order within each module, as
// AddRelocList needs; otherwise the unsigned distances would wrap around.
std::map<std::uint32_t, std::vector<RelReloc>> ByModule(std::vector<RelReloc> relocs) {
  std::sort(relocs.begin(), relocs.end(), [](const RelReloc& a, const RelReloc& b) {
    return std::tie(a.section, a.offset) < std::tie(b.section, b.offset);
  });
  std::map<std::uint32_t, std::vector<RelReloc>> imports;
  for (const RelReloc& reloc : relocs) imports[reloc.module].push_back(reloc);
  return imports;
}

} // namespace

std::uint8_t Rel::AddSection(base::Bytes content, bool executable) {
  sections.push_back({std::move(content), executable});
  return static_cast<std::uint8_t>(sections.size() - 1);
}

void AddProlog(Rel& rel, std::span<const RelPrologStore> stores) {
  // The section is added empty first, because the relocations need its number before its code is
  // complete.
  rel.prolog_section = rel.AddSection({}, true);
  PrologWriter prolog(rel, rel.prolog_section);
  for (const RelPrologStore& store : stores) prolog.Add(store);
  rel.sections[rel.prolog_section].content = prolog.Finish();
}

base::Bytes MakeRel(const Rel& rel) {
  constexpr std::uint32_t kSectionTable = 0x40;
  const auto imports = ByModule(rel.relocs);
  const auto word = [](std::size_t value) { return static_cast<std::uint32_t>(value); };

  base::BigEndianWriter file;
  file.U32(rel.id).Zeros(8).U32(word(rel.sections.size())).U32(kSectionTable).Zeros(kSectionTable - 0x14);
  file.Put(0x30, rel.prolog_section);
  file.Zeros(8 * rel.sections.size()).PadTo(32);
  for (std::size_t i = 0; i < rel.sections.size(); ++i) {
    const Rel::Section& section = rel.sections[i];
    // An empty section keeps its zeroed entry in the table, so that the numbers of the later
    // sections don't shift.
    if (section.content.empty()) continue;
    // Contents start at multiples of 32, which leaves the lowest bit free to mark code. With two
    // sections the table ends at 0x50, so the first content lies at 0x60 and is entered as 0x61 if
    // executable.
    file.Put(kSectionTable + 8 * i, word(file.size()) | (section.executable ? 1U : 0U));
    file.Put(kSectionTable + 8 * i + 4, word(section.content.size()));
    file.Add(section.content).PadTo(32);
  }

  std::size_t import = file.size();
  file.Put(0x28, word(import));
  file.Put(0x2C, word(8 * imports.size()));
  // Reserves eight bytes for each module: its number and the position of its list, which is known
  // only once the lists before it are written.
  file.Zeros(8 * imports.size());
  for (const auto& [module, relocs] : imports) {
    file.Put(import, module);
    file.Put(import + 4, word(file.size()));
    AddRelocList(file, relocs);
    import += 8;
  }
  return file.Take();
}

} // namespace testkit
