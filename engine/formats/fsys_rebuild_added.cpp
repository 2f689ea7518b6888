// Adds several members to an FSYS archive whose tables lie one behind another.
#include "engine/formats/fsys_output.h"

#include <set>
#include <string>

namespace {

using base::BigEndian;
using base::RoundUp;
using fsys::kRecordSize;
using fsys::Member;
using fsys::Output;

// Describes both the old archive and the grown one, so that moving a part means copying from a
// field of one to the same field of the other. The parts follow each other in the order of the
// fields, from the layout block to the data.
struct Layout {
  std::uint64_t count = 0;
  std::uint64_t block = 0; // the layout block
  std::uint64_t table = 0;
  std::uint64_t names = 0;
  std::uint64_t records = 0;
  std::uint64_t data = 0;
  std::uint64_t data_end = 0;

  // Holds for the old archive only because `ReadLayout` has compared every table slot with this
  // formula.
  std::uint64_t Record(std::uint64_t index) const { return records + kRecordSize * index; }
};

bool RecordsLieInOrder(const FsysArchive& archive, const Layout& at) {
  for (std::uint32_t i = 0; i < archive.count; ++i) {
    if (fsys::RecordOf(archive, i) != at.Record(i)) return false;
  }
  return true;
}

// Gives nothing when anything lies elsewhere than in the archives that this system and the game's makers built.
std::optional<Layout> ReadLayout(const BigEndian& in, const FsysArchive& archive, std::uint64_t size_without_footer) {
  Layout at;
  at.count = archive.count;
  at.block = in.U32(fsys::kLayout);
  at.table = archive.table;
  // `PutHeader` copies everything before the table and then corrects the layout block there, so
  // the block must lie wholly between the header's size field and the table.
  if (at.block <= fsys::kArchiveSize || at.block + fsys::kLayoutSize > at.table) return std::nullopt;
  at.names = in.U32(at.block + fsys::kLayoutNames);
  // Entry 0 must exist; `Fsys_RebuildAdded` refuses an empty archive before it comes here.
  at.records = fsys::RecordOf(archive, 0);
  at.data = in.U32(at.block + fsys::kLayoutDataStart);
  // `PutHeader` writes one value to both fields, so they must agree beforehand.
  if (at.data != in.U32(fsys::kDataStart)) return std::nullopt;
  if (at.table + 4 * at.count > at.names || at.names > at.records) return std::nullopt;
  const std::uint64_t records_end = at.Record(at.count);
  // Only padding may lie between the records and the data, as nothing there is carried over.
  // Records that end at 0x150 go with data at 0x160, but not at 0x170. The first test also keeps
  // the subtraction from wrapping around.
  if (records_end > at.data || at.data - records_end >= fsys::kMemberAlignment) return std::nullopt;
  if (!RecordsLieInOrder(archive, at)) return std::nullopt;

  const std::optional<std::uint64_t> data_end = fsys::DataEnd(archive, at.data);
  if (!data_end || *data_end > size_without_footer) return std::nullopt;
  at.data_end = *data_end;
  return at;
}

// The table keeps its place and everything behind it moves. With a table at 0x60, 3 entries and
// 0x30 bytes of names, adding 2 entries with 10 bytes of names puts the names at 0x80 (20 rounded
// up to 32), the records at 0xC0 (58 rounded up to 64) and the data at 0x300 (0x2F0 rounded up).
Layout Grown(const Layout& old, std::uint64_t more_entries, std::uint64_t more_names) {
  Layout grown = old;
  grown.count = old.count + more_entries;
  grown.names = old.table + RoundUp(4 * grown.count, 16);
  grown.records = grown.names + RoundUp(old.records - old.names + more_names, 16);
  grown.data = RoundUp(grown.Record(grown.count), fsys::kMemberAlignment);
  // The old data keeps its length, gaps between members included.
  grown.data_end = old.data_end - old.data + grown.data;
  return grown;
}

// Packs the new members; gives nothing when one of them isn't sound.
std::optional<std::vector<Member>> MakeMembers(const FsysArchive& archive, std::span<const FsysAddition> additions) {
  std::set<std::uint16_t> ids;
  FsysEntryInfo entry;
  // An unreadable entry ends the loop early. That does no harm, as `ReadLayout` gives nothing for
  // such an archive and the caller then returns null.
  for (std::uint32_t i = 0; i < archive.count && Fsys_Entry(&archive, i, &entry); ++i) ids.insert(entry.id);

  std::vector<Member> members;
  for (const FsysAddition& addition : additions) {
    if (addition.template_index >= archive.count || addition.name == nullptr) return std::nullopt;
    // The set begins with the old ids and takes in the new ones, so this catches a clash with an
    // old entry as well as one between two additions.
    if (!ids.insert(addition.id).second) return std::nullopt;
    std::optional<Member> member = fsys::MakeMember(addition.data, addition.size, true);
    if (!member) return std::nullopt;
    members.push_back(std::move(*member));
  }
  return members;
}

// The copy comes first and the changed fields are written over it. The layout block's table offset
// needs no change, since the table doesn't move.
void PutHeader(const BigEndian& in, const Layout& at, Output& out) {
  out.Copy(0, in.Slice(0, at.table));
  out.Put(fsys::kCount, at.count);
  out.Put(fsys::kDataStart, at.data);
  out.Put(fsys::kArchiveSize, out.size());
  out.Put(at.block + fsys::kLayoutNames, at.names);
  out.Put(at.block + fsys::kLayoutDataStart, at.data);
  for (std::uint64_t i = 0; i < at.count; ++i) out.Put(at.table + 4 * i, at.Record(i));
}

// Each old record refers to where its member and its names have moved.
void CopyRecords(const BigEndian& in, const Layout& old, const Layout& grown, Output& out) {
  out.Copy(grown.records, in.Slice(old.records, kRecordSize * old.count));
  for (std::uint64_t i = 0; i < old.count; ++i) {
    // Fields are read at the old record in the input and written at the new record in the output,
    // so the order of the writes doesn't matter.
    const auto field = [&](std::uint64_t at) { return in.U32(old.Record(i) + at); };
    const auto put = [&](std::uint64_t at, std::uint64_t value) { out.Put(grown.Record(i) + at, value); };
    const std::uint32_t offset = field(fsys::kRecordOffset);
    const std::uint32_t full_name = field(fsys::kRecordFullName);
    // An offset before the data area, such as 0, is left alone, because this shift applies only to
    // the data area.
    if (offset >= old.data) put(fsys::kRecordOffset, offset - old.data + grown.data);
    // Zero means that there is no full name, and shifting it would make it point to something.
    if (full_name != 0) put(fsys::kRecordFullName, full_name - old.names + grown.names);
    put(fsys::kRecordName, field(fsys::kRecordName) - old.names + grown.names);
  }
}

} // namespace

std::uint8_t* Fsys_RebuildAdded(const std::uint8_t* data, std::size_t size, const FsysAddition* additions,
                                std::size_t count, std::size_t* out_size) {
  FsysArchive archive;
  if (!Fsys_Open(data, size, &archive) || archive.count == 0 || count == 0) return nullptr;
  const BigEndian in({data, size});
  // The mark alone isn't enough here: the header must also state the archive's true size.
  // Otherwise the last 32 bytes count as part of the archive's body.
  const bool footer = fsys::EndsWithMark(in) && in.U32(fsys::kArchiveSize) == size;
  const std::optional<Layout> old = ReadLayout(in, archive, footer ? size - fsys::kFooterSize : size);
  std::optional<std::vector<Member>> members = MakeMembers(archive, {additions, count});
  if (!old || !members) return nullptr;

  std::string names;
  // Each name is stored with its zero byte, so `names.size()` is the exact room that `Grown` has
  // to add.
  for (const FsysAddition& addition : std::span(additions, count)) names.append(addition.name).push_back('\0');
  const Layout grown = Grown(*old, count, names.size());
  // `Place` starts where the moved old data ends, so the new members follow it.
  Output out(fsys::Place(*members, grown.data_end), footer);
  if (!out.ready()) return nullptr;
  PutHeader(in, grown, out);
  CopyRecords(in, *old, grown, out);
  out.Copy(grown.data, in.Slice(old->data, old->data_end - old->data));
  out.Copy(grown.names, in.Slice(old->names, old->records - old->names));

  // The old name block was copied up to the old records, padding included, and the new names begin
  // right behind it. For names moved to 0x80 with 0x30 old bytes, that is 0xB0.
  std::uint64_t name = grown.names + old->records - old->names;
  out.Copy(name, {reinterpret_cast<const std::uint8_t*>(names.data()), names.size()});
  for (std::size_t i = 0; i < count; ++i) {
    const std::uint64_t model = old->Record(additions[i].template_index);
    const std::uint64_t record = grown.Record(old->count + i);
    // The whole record is copied so that fields not set below keep the template's values. It must
    // therefore come before the writes that follow.
    out.Copy(record, in.Slice(model, kRecordSize));
    // Only the upper half of the word is the id; the lower half stays the template's. Id 0x0123
    // over a template word of 0x00450400 gives 0x01230400.
    out.Put(record + fsys::kRecordId, std::uint32_t{additions[i].id} << 16 | in.U16(model + fsys::kRecordId + 2));
    // The template's full name belongs to another entry, so the new one gets none.
    out.Put(record + fsys::kRecordFullName, 0);
    out.Put(record + fsys::kRecordName, name);
    // The template may be a plain member, but additions are packed without exception.
    out.SetPacked(record);
    out.PutMember(record, (*members)[i]);
    // Steps over the name and its zero byte, in the same order in which the names were joined
    // above.
    name += std::strlen(additions[i].name) + 1;
  }
  return out.Finish(in, out_size);
}
