// Reads FSYS archives.
#include "engine/formats/fsys.h"

#include "base/bytes.h"
#include "base/c_buffer.h"
#include "engine/formats/fsys_format.h"
#include "engine/formats/lzss.h"

namespace {

// Any archive this long holds the fixed header fields whole, so `Fsys_Open` may read the count and
// the layout offset without further checks.
constexpr std::size_t kSmallestArchive = 0x60;
constexpr std::uint64_t kLongestName = 4096;

base::BigEndian Reader(const FsysArchive& archive) {
  return base::BigEndian({archive.data, static_cast<std::size_t>(archive.size)});
}

// A text shorter than the limit stopped either at its zero byte or at the archive's end, and one
// more byte behind it inside the archive tells the two apart. In an archive of 100 bytes, a name
// at 96 without a zero byte gives 4 characters; byte 100 doesn't exist, so the name counts as
// empty.
const char* Name(const base::BigEndian& archive, std::uint32_t offset) {
  const std::string_view name = archive.Text(offset, kLongestName);
  const bool ends_in_archive = name.size() < kLongestName && archive.Holds(offset + name.size(), 1);
  return ends_in_archive ? name.data() : "";
}

} // namespace

bool Fsys_Open(const void* data, std::size_t size, FsysArchive* out) {
  const auto* bytes = static_cast<const std::uint8_t*>(data);
  const base::BigEndian in({bytes, size});
  if (size < kSmallestArchive || in.Text(0, 4) != "FSYS") return false;
  const std::uint32_t layout = in.U32(fsys::kLayout);
  // The layout offset comes from the archive itself, so it must be checked before the table offset
  // is read through it.
  if (!in.Holds(layout, 4)) return false;
  *out = {bytes, size, in.U32(fsys::kCount), in.U32(layout + fsys::kLayoutTable)};
  // The product needs 64 bits: a count of 0x40000000 would give a table size of 0 in 32. `out` is
  // filled even when this fails, so it may be used only after true.
  return in.Holds(out->table, std::uint64_t{out->count} * 4);
}

bool Fsys_Entry(const FsysArchive* archive, std::uint32_t index, FsysEntryInfo* out) {
  if (index >= archive->count) return false;
  const base::BigEndian in = Reader(*archive);
  const std::uint64_t record = in.U32(archive->table + std::uint64_t{index} * 4);
  // This covers the fields up to the name, 0x28 of the record's 0x70 bytes. Code that reads or
  // copies a whole record needs its own check.
  if (!in.Holds(record, fsys::kRecordFieldsEnd)) return false;
  const std::uint32_t full_name = in.U32(record + fsys::kRecordFullName);
  *out = {
      .id = in.U16(record + fsys::kRecordId),
      .type = in.U32(record + fsys::kRecordType),
      .name = Name(in, in.U32(record + fsys::kRecordName)),
      .full_name = full_name == 0 ? "" : Name(in, full_name),
      .offset = in.U32(record + fsys::kRecordOffset),
      .size = in.U32(record + fsys::kRecordUnpackedSize),
      .stored_size = in.U32(record + fsys::kRecordStoredSize),
      .packed = (in.U8(record + fsys::kRecordFlags) & fsys::kPackedFlag) != 0,
  };
  return true;
}

int Fsys_Find(const FsysArchive* archive, const char* name) {
  const std::string_view wanted = name;
  FsysEntryInfo entry;
  for (std::uint32_t i = 0; i < archive->count; ++i) {
    // An unreadable entry is skipped and doesn't end the search.
    if (Fsys_Entry(archive, i, &entry) && wanted == entry.name) return static_cast<int>(i);
  }
  return -1;
}

std::uint8_t* Fsys_Extract(const FsysArchive* archive, std::uint32_t index, std::uint32_t* out_size) {
  FsysEntryInfo entry;
  if (!Fsys_Entry(archive, index, &entry)) return nullptr;
  const base::BigEndian in = Reader(*archive);
  // A plain member is as long as its unpacked size says; its stored size is ignored. `DataEnd`
  // makes the same choice.
  const std::uint32_t length = entry.packed != 0 ? entry.stored_size : entry.size;
  if (!in.Holds(entry.offset, length)) return nullptr;
  const base::ByteView member = in.Slice(entry.offset, length);
  if (entry.packed != 0) return Lzss_Unpack(member.data(), member.size(), out_size);

  base::CBuffer<std::uint8_t> copy = base::AllocateCBuffer<std::uint8_t>(length);
  if (!copy) return nullptr;
  std::copy(member.begin(), member.end(), copy.get());
  if (out_size != nullptr) *out_size = length;
  return copy.release();
}
