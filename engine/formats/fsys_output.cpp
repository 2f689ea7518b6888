/*
 * Prepares new members and measures the old archive, so that the builders know how long their
 * output must be before they allocate it. `DataEnd` finds where the old data stops, and
 * `SizeWithoutFooter` needs that result to tell a footer from member data. `Place` then gives the
 * new members their offsets, and the end it returns sizes the `Output`.
 */
#include "engine/formats/fsys_output.h"

#include "engine/formats/lzss.h"

namespace fsys {

std::optional<Member> MakeMember(const std::uint8_t* data, std::uint32_t size, bool pack) {
  if (data == nullptr && size != 0) return std::nullopt;
  Member member;
  member.unpacked_size = size;
  member.stored = {data, size};
  if (pack) {
    std::uint32_t packed_size = 0;
    member.packed.reset(Lzss_Pack(data, size, &packed_size));
    if (!member.packed) return std::nullopt;
    // The view points into `packed`, so it's valid only while the buffer is owned.
    member.stored = {member.packed.get(), packed_size};
  }
  return member;
}

// Only the beginnings are aligned, not the returned end. From 100, members of 10 and 40 bytes go
// to 128 and 160, and the result is 200.
std::uint64_t Place(std::span<Member> members, std::uint64_t end) {
  for (Member& member : members) {
    member.offset = base::RoundUp(end, kMemberAlignment);
    end = member.offset + member.stored.size();
  }
  return end;
}

std::optional<std::uint64_t> DataEnd(const FsysArchive& archive, std::uint64_t start) {
  std::uint64_t end = start;
  for (std::uint32_t i = 0; i < archive.count; ++i) {
    FsysEntryInfo entry;
    if (!Fsys_Entry(&archive, i, &entry)) return std::nullopt;
    end = std::max(end, std::uint64_t{entry.offset} + (entry.packed != 0 ? entry.stored_size : entry.size));
  }
  return end;
}

bool EndsWithMark(const base::BigEndian& archive) {
  return archive.size() >= kFooterSize && archive.Text(archive.size() - 4, 4) == "FSYS";
}

std::uint64_t SizeWithoutFooter(const base::BigEndian& archive, std::uint64_t data_end) {
  // `EndsWithMark` must come first: it rules out archives shorter than 32 bytes, for which the
  // subtraction would wrap around.
  const bool has_footer = EndsWithMark(archive) && data_end <= archive.size() - kFooterSize;
  return has_footer ? archive.size() - kFooterSize : archive.size();
}

std::uint64_t RecordOf(const FsysArchive& archive, std::uint32_t index) {
  const base::BigEndian in({archive.data, archive.size});
  return in.U32(archive.table + std::uint64_t{index} * 4);
}

} // namespace fsys
