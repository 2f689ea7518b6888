/*
 * Builds a complete FSYS archive from a list of members in a single pass from front to back.
 * `Packed` can compress a member beforehand, and the unpacked size it sets is what makes
 * `MakeFsys` mark that member as packed. `MakeFsys` joins all names into one block and works out
 * where names, records and data will lie before it writes anything. The writing must then follow
 * exactly the same roundings, or the offsets in the records would miss their targets.
 */
#include "engine/formats/fsys_write.h"

#include "base/c_buffer.h"
#include "engine/formats/fsys_format.h"
#include "engine/formats/lzss.h"

namespace engine::formats {
namespace {

using base::RoundUp;

// The positions count from the start of the text; `MakeFsys` adds the offset of the name block.
struct Names {
  std::string text;
  std::vector<std::size_t> at;      // where the members' names begin in the text
  std::vector<std::size_t> full_at; // where their full names begin; 0 for a member without one
};

Names CollectNames(std::span<const FsysMember> members) {
  Names names;
  for (const FsysMember& member : members) {
    names.at.push_back(names.text.size());
    names.text.append(member.name).push_back('\0');
    // Position 0 can stand for no full name, because a full name comes behind its member's own
    // name and zero byte and so begins at 1 or later.
    names.full_at.push_back(member.full_name.empty() ? 0 : names.text.size());
    if (!member.full_name.empty()) names.text.append(member.full_name).push_back('\0');
  }
  return names;
}

} // namespace

// When packing gives no buffer, the member comes back unchanged and is stored plain.
FsysMember Packed(FsysMember member) {
  std::uint32_t packed_size = 0;
  const auto size = static_cast<std::uint32_t>(member.stored.size());
  std::uint8_t* packed = Lzss_Pack(member.stored.data(), size, &packed_size);
  if (std::optional<base::Bytes> bytes = base::TakeBytes(packed, packed_size)) {
    member.stored = std::move(*bytes);
    member.unpacked_size = size;
  }
  return member;
}

// These are 12 bytes, so the entry count that `MakeFsys` writes next falls on `kCount`.
base::Bytes FsysStart(std::uint32_t archive_id) {
  return base::BigEndianWriter().Text("FSYS").U32(0x201).U32(archive_id).Take();
}

base::Bytes MakeFsys(std::uint32_t archive_id, std::span<const FsysMember> members) {
  const Names names = CollectNames(members);
  // For 3 members with 20 bytes of names, the table ends at 0x6C, the names begin at 0x70, the
  // records at 0x90 and the data at 0x1E0.
  const std::uint64_t names_at = RoundUp(fsys::kUsualTable + 4 * members.size(), 16);
  const std::uint64_t records_at = RoundUp(names_at + names.text.size(), 16);
  const std::uint64_t data_at = RoundUp(records_at + fsys::kRecordSize * members.size(), fsys::kMemberAlignment);
  const auto word = [](std::uint64_t value) { return static_cast<std::uint32_t>(value); };

  base::BigEndianWriter out;
  out.Add(FsysStart(archive_id)).U32(word(members.size())).U32(0x80000000).U32(3);
  // The zero behind the data start holds the place of the archive size, which isn't known yet.
  out.U32(word(fsys::kUsualLayout)).U32(word(data_at)).U32(0).PadTo(fsys::kUsualLayout);
  out.U32(word(fsys::kUsualTable)).U32(word(names_at)).U32(word(data_at)).PadTo(fsys::kUsualTable);
  for (std::size_t i = 0; i < members.size(); ++i) out.U32(word(records_at + fsys::kRecordSize * i));
  out.PadTo(16).Text(names.text).PadTo(16);

  std::uint64_t member_at = data_at;
  for (std::size_t i = 0; i < members.size(); ++i) {
    const FsysMember& member = members[i];
    const std::uint32_t stored_size = word(member.stored.size());
    // A plain member has no unpacked size of its own, so both size fields get the stored size.
    out.U32(member.id).U32(word(member_at)).U32(member.unpacked_size.value_or(stored_size));
    out.U8(member.unpacked_size ? fsys::kPackedFlag : 0).Zeros(7).U32(stored_size).U32(0);
    out.U32(names.full_at[i] == 0 ? 0 : word(names_at + names.full_at[i]));
    out.U32(member.type).U32(word(names_at + names.at[i])).Zeros(fsys::kRecordSize - fsys::kRecordFieldsEnd);
    // Must advance just as the padded writing of the members below does: 50 bytes at 0x1E0 put the
    // next member at 0x220.
    member_at = RoundUp(member_at + stored_size, fsys::kMemberAlignment);
  }
  out.PadTo(fsys::kMemberAlignment);
  for (const FsysMember& member : members) out.Add(member.stored).PadTo(fsys::kMemberAlignment);
  out.Zeros(fsys::kFooterSize - 4).Text("FSYS");
  // The size counts the footer too, so it can be filled in only now.
  out.Put(fsys::kArchiveSize, word(out.size()));
  return out.Take();
}

} // namespace engine::formats
