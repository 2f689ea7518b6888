/*
 * Splits a model container into its header, sections, extra bytes and archive, and joins them
 * again. `parse` and `build` share one layout: the header, the sections straight after it, then
 * the extra bytes and the archive, both starting at multiples of 32. The other methods read and
 * change fields inside the kept bytes, while `build` writes the sizes and the section count anew.
 */
#include "engine/formats/cmr/model/pkx.h"

#include "engine/formats/cmr/checked_reader.h"

namespace cmr {
namespace {

constexpr std::uint64_t kHeaderSize = 0x84;
constexpr std::uint64_t kArchiveSizeAt = 0x00, kExtraSizeAt = 0x08, kSectionCountAt = 0x10;
constexpr std::uint64_t kTypeAt = 0x1A, kHeadJointAt = 0x6E;
constexpr std::uint16_t kTypeOfModels = 12;

constexpr std::uint64_t kSectionSize = 0xD0;
constexpr std::uint64_t kSectionWordAt = 0x04, kSectionJointsAt = 0x4C, kSectionMotionsAt = 0x8C;
constexpr std::size_t kSectionJoints = 16, kSectionMotions = 8;

constexpr std::uint64_t kAlignment = 32;

CheckedBigEndian fields_of(base::ByteView bytes) { return {bytes, buffer_too_short}; }

// `T` alone sets the width: a joint of -1 stored in 32 bits becomes 0xFFFFFFFF, which
// `section_joints` reads back as -1.
template <typename T>
void store(base::Bytes& bytes, std::uint64_t offset, std::integral auto value) {
  if (!base::PutNumber<std::endian::big>(bytes, offset, static_cast<T>(value))) {
    fail("pack_into requires a buffer of at least " + std::to_string(offset + sizeof(T)) + " bytes");
  }
}

} // namespace

void Pkx::parse(base::ByteView file) {
  const CheckedBigEndian in = fields_of(file);
  const std::uint64_t archive_size = in.u32(kArchiveSizeAt);
  const std::uint64_t extra_size = in.u32(kExtraSizeAt);
  const std::uint64_t count = in.u32(kSectionCountAt);
  if (in.u16(kTypeAt) != kTypeOfModels || archive_size == 0) {
    fail("not an ZORV PKX (type word is not 0x000C or the archive size is 0)");
  }

  Allowance allowance(file.size());
  // The count comes from the file, so the list's cost is drawn before the list is made.
  allowance.draw(count * sizeof(base::Bytes));
  header = allowance.copy(in.clipped(0, kHeaderSize));
  sections.assign(count, {});
  for (std::uint64_t k = 0; k < count; ++k) {
    sections[k] = allowance.copy(in.clipped(kHeaderSize + k * kSectionSize, kSectionSize));
  }
  // With one section the sections end at 0x154, so the extra bytes start at 0x160; ten of them put
  // the archive at 0x180.
  const std::uint64_t extra_at = base::RoundUp(kHeaderSize + count * kSectionSize, kAlignment);
  extra = allowance.copy(in.clipped(extra_at, extra_size));
  archive = allowance.copy(in.clipped(extra_at + base::RoundUp(extra_size, kAlignment), archive_size));
}

// Takes the sizes and the count from the pieces themselves, so a caller may replace the archive
// without touching the header. The words after the two sizes become 0. The changes go to a copy,
// and `header` stays as it was.
base::Bytes Pkx::build() const {
  base::Bytes start = header;
  store<std::uint32_t>(start, kArchiveSizeAt, archive.size());
  store<std::uint32_t>(start, kArchiveSizeAt + 4, 0);
  store<std::uint32_t>(start, kExtraSizeAt, extra.size());
  store<std::uint32_t>(start, kExtraSizeAt + 4, 0);
  store<std::uint32_t>(start, kSectionCountAt, sections.size());

  base::BigEndianWriter out;
  out.Add(start);
  for (const base::Bytes& section : sections) out.Add(section);
  return out.PadTo(kAlignment).Add(extra).PadTo(kAlignment).Add(archive).PadTo(kAlignment).Take();
}

int Pkx::head_joint() const { return fields_of(header).u16(kHeadJointAt); }

void Pkx::set_head_joint(int joint) { store<std::uint16_t>(header, kHeadJointAt, joint); }

std::vector<int> Pkx::section_joints(std::size_t section) const {
  const CheckedBigEndian in = fields_of(list_at(sections, section));
  std::vector<int> joints;
  for (std::size_t i = 0; i < kSectionJoints; ++i) joints.push_back(in.i32(kSectionJointsAt + 4 * i));
  return joints;
}

void Pkx::set_section_joints(std::size_t section, const std::vector<int>& joints) {
  if (joints.size() != kSectionJoints) fail("pack_into expected 16 items");
  // Works on a copy, so a section too short for sixteen joints throws and stays unchanged.
  base::Bytes changed = list_at(sections, section);
  for (std::size_t i = 0; i < kSectionJoints; ++i) store<std::uint32_t>(changed, kSectionJointsAt + 4 * i, joints[i]);
  sections[section] = std::move(changed);
}

std::vector<std::pair<std::uint32_t, std::uint32_t>> Pkx::section_motions(std::size_t section, int* word) const {
  const CheckedBigEndian in = fields_of(list_at(sections, section));
  if (word) *word = in.i32(kSectionWordAt);
  std::vector<std::pair<std::uint32_t, std::uint32_t>> motions;
  for (std::size_t i = 0; i < kSectionMotions; ++i) {
    // Read in a statement of its own, since the order in which a call's arguments are evaluated
    // isn't fixed.
    const std::uint32_t used = in.u32(kSectionMotionsAt + 8 * i);
    motions.emplace_back(used, in.u32(kSectionMotionsAt + 8 * i + 4));
  }
  return motions;
}

} // namespace cmr
