// Replaces members of an FSYS archive, and adds a single one.
#include "engine/formats/fsys_output.h"

#include <set>

namespace {

using base::BigEndian;
using base::RoundUp;
using fsys::Member;
using fsys::Output;
using fsys::RecordOf;

// The result has the order of the replacements, because `Fsys_Rebuild` pairs the two by position.
// A member is packed exactly when the old one was, so the record's packed flag can stay as it is.
std::optional<std::vector<Member>> MakeMembers(const FsysArchive& archive,
                                               std::span<const FsysReplacement> replacements) {
  std::set<std::uint32_t> replaced;
  std::vector<Member> members;
  for (const FsysReplacement& replacement : replacements) {
    FsysEntryInfo entry;
    if (!Fsys_Entry(&archive, replacement.index, &entry)) return std::nullopt;
    // A second replacement of the same entry is refused, since one record can point to only one
    // new member.
    if (!replaced.insert(replacement.index).second) return std::nullopt;
    std::optional<Member> member = fsys::MakeMember(replacement.data, replacement.size, entry.packed != 0);
    if (!member) return std::nullopt;
    members.push_back(std::move(*member));
  }
  return members;
}

// Whether all entries leave the id free and have their records before the data and their members in it.
bool TakesEntry(const FsysArchive& archive, std::uint64_t data, std::uint16_t id) {
  for (std::uint32_t i = 0; i < archive.count; ++i) {
    FsysEntryInfo entry;
    // `MoveEntries` shifts every member offset by the same distance, which is right only for
    // members that lie in the data area.
    if (!Fsys_Entry(&archive, i, &entry) || entry.id == id || entry.offset < data) return false;
    // Records must lie wholly before the data, because that part is copied to the same place while
    // the data behind it moves.
    if (RecordOf(archive, i) + fsys::kRecordFieldsEnd > data) return false;
  }
  return true;
}

// The tables of one more entry, which lie behind the old ones.
struct AddedTables {
  // With old data at 0x200, 3 entries and a name of 4 bytes with its zero, the table goes to
  // 0x200, the name to 0x210 behind 4 slots, the record to 0x214 and the data to 0x2A0, which is
  // 0x284 rounded up to 32.
  AddedTables(std::uint64_t old_data, std::uint32_t old_count, std::size_t name_size)
      : table(RoundUp(old_data, 4)), name(table + 4 * (std::uint64_t{old_count} + 1)),
        record(RoundUp(name + name_size, 4)), data(RoundUp(record + fsys::kRecordSize, fsys::kMemberAlignment)) {}

  // The fields are initialised in the order of their declaration and each later one is worked out
  // from the one before, so this order must stay.
  std::uint64_t table;
  std::uint64_t name;
  std::uint64_t record;
  std::uint64_t data;
};

// The old entries go on using their records, which now point to where the data has moved.
void MoveEntries(const FsysArchive& archive, std::uint64_t old_data, const AddedTables& at, Output& out) {
  const BigEndian in({archive.data, archive.size});
  for (std::uint32_t i = 0; i < archive.count; ++i) {
    const std::uint64_t record = RecordOf(archive, i);
    out.Put(at.table + 4 * std::uint64_t{i}, record);
    // The old offset is read from the input, so a record that two table slots share is still
    // shifted only once. If the data moves from 0x200 to 0x2A0, a member at 0x220 goes to 0x2C0.
    out.Put(record + fsys::kRecordOffset, in.U32(record + fsys::kRecordOffset) - old_data + at.data);
  }
  const std::uint64_t layout_data = fsys::kUsualLayout + fsys::kLayoutDataStart;
  // The layout block's data start is changed only if it agreed with the header's; another value is
  // kept.
  if (in.U32(layout_data) == old_data) out.Put(layout_data, at.data);
  out.Put(fsys::kUsualLayout + fsys::kLayoutTable, at.table);
  out.Put(fsys::kDataStart, at.data);
}

} // namespace

// New content goes behind all the old data, and the records of the replaced entries are pointed to
// it. The old content stays in the archive unused, so no other member moves, but the archive grows
// with each rebuild.
std::uint8_t* Fsys_Rebuild(const std::uint8_t* data, std::size_t size, const FsysReplacement* replacements,
                           std::size_t count, std::size_t* out_size) {
  FsysArchive archive;
  if (!Fsys_Open(data, size, &archive)) return nullptr;
  const BigEndian in({data, size});
  const std::optional<std::uint64_t> data_end = fsys::DataEnd(archive, 0);
  if (!data_end) return nullptr;
  std::optional<std::vector<Member>> members = MakeMembers(archive, {replacements, count});
  if (!members) return nullptr;

  const std::uint64_t kept = fsys::SizeWithoutFooter(in, *data_end);
  // `kept` differs from `size` only when a footer was cut off, and then the output gets it again
  // at its new end.
  Output out(fsys::Place(*members, kept), kept != size);
  if (!out.ready()) return nullptr;
  // The copy must come before `PutMember`, which changes records inside the copied part.
  out.Copy(0, in.Slice(0, kept));
  for (std::size_t i = 0; i < count; ++i) out.PutMember(RecordOf(archive, replacements[i].index), (*members)[i]);
  out.UpdateSize(in);
  return out.Finish(in, out_size);
}

std::uint8_t* Fsys_AddEntry(const std::uint8_t* data, std::size_t size, std::uint16_t id, std::uint32_t type,
                            const char* name, const std::uint8_t* payload, std::uint32_t payload_size, bool packed,
                            std::size_t* out_size) {
  FsysArchive archive;
  if (name == nullptr || !Fsys_Open(data, size, &archive) || archive.count == 0) return nullptr;
  const BigEndian in({data, size});
  const std::uint64_t old_data = in.U32(fsys::kDataStart);
  // The layout block is rewritten at its usual offset, so it must be there. Data from 0x60 on
  // ensures that the copied head takes in the header and this block.
  if (in.U32(fsys::kLayout) != fsys::kUsualLayout || old_data < fsys::kUsualTable) return nullptr;
  if (!TakesEntry(archive, old_data, id)) return nullptr;
  const std::optional<std::uint64_t> data_end = fsys::DataEnd(archive, old_data);
  // When an entry can't be read, the fallback only keeps this call valid; the next line refuses
  // the archive.
  const std::uint64_t kept = fsys::SizeWithoutFooter(in, data_end.value_or(size));
  if (!data_end || *data_end > kept) return nullptr;
  std::optional<Member> member = fsys::MakeMember(payload, payload_size, packed);
  if (!member) return nullptr;

  const std::size_t name_size = std::strlen(name) + 1;
  const AddedTables at(old_data, archive.count, name_size);
  // The new member is placed behind the old data as it will lie after the move, at `at.data` plus
  // its old length.
  Output out(fsys::Place({&*member, 1}, at.data + kept - old_data), kept != size);
  if (!out.ready()) return nullptr;
  // The old archive is split at its data start, and the gap between the two copies takes the new
  // table, name and record.
  out.Copy(0, in.Slice(0, old_data));
  out.Copy(at.data, in.Slice(old_data, kept - old_data));
  MoveEntries(archive, old_data, at, out);

  out.Put(fsys::kCount, archive.count + 1);
  out.Put(at.table + 4 * std::uint64_t{archive.count}, at.record);
  out.Copy(at.name, {reinterpret_cast<const std::uint8_t*>(name), name_size});
  // The id fills the upper half of the word and the shifted type lies below it: id 0x1234 with
  // type 2 gives 0x12340400.
  out.Put(at.record + fsys::kRecordId, std::uint32_t{id} << 16 | type << 9);
  out.Put(at.record + fsys::kRecordType, type);
  // The full name's offset isn't written; it stays 0 from the zeroed output, which `Fsys_Entry`
  // reads as no full name.
  out.Put(at.record + fsys::kRecordName, at.name);
  // `PutMember` writes the offset and sizes but not the flag, so a packed member needs this step
  // to be unpacked when read.
  if (packed) out.SetPacked(at.record);
  out.PutMember(at.record, *member);
  out.UpdateSize(in);
  return out.Finish(in, out_size);
}
