/*
 * Splits a big-endian list of archives into header, names, entries and tail, looks archives up in
 * it, and joins the parts again with more archives. Read must have succeeded first, as the
 * searches step through the entries in whole blocks of 16 bytes. Add puts new names behind the old
 * ones, so old name offsets still hold although the table moves.
 */
#include "engine/formats/archive_list.h"

#include <algorithm>

namespace engine::formats::toc {
namespace {

constexpr std::size_t kHeaderSize = 32;
constexpr std::size_t kEntrySize = 16;

base::Bytes Copy(base::ByteView bytes) { return {bytes.begin(), bytes.end()}; }

} // namespace

bool Read(base::ByteView bytes, Toc& toc) {
  const base::BigEndian in(bytes);
  if (!in.Holds(0, kHeaderSize)) return false;
  toc.count = in.U32(8);
  const std::uint64_t table = in.U32(16);
  // Counted in 64 bits, as 0x10000000 entries would wrap to 0 bytes in 32.
  const std::uint64_t table_size = std::uint64_t{toc.count} * kEntrySize;
  // A table inside the header would make the length of the names below wrap around.
  if (table < kHeaderSize || !in.Holds(table, table_size)) return false;
  toc.header = Copy(in.Slice(0, kHeaderSize));
  toc.names = Copy(in.Slice(kHeaderSize, table - kHeaderSize));
  toc.entries = Copy(in.Slice(table, table_size));
  toc.tail = Copy(in.Slice(table + table_size));
  return true;
}

std::string ArchiveName(const Toc& toc, std::uint32_t id) {
  const base::BigEndian entries(toc.entries);
  for (std::size_t at = 0; at < toc.entries.size(); at += kEntrySize) {
    if (entries.U32(at) != id) continue;
    const std::uint32_t name = entries.U32(at + 4);
    // Offsets count from the start of the file but the names begin behind the header, so 40 is
    // place 8 here.
    return name < kHeaderSize ? "" : std::string(base::BigEndian(toc.names).Text(name - kHeaderSize));
  }
  return {};
}

std::uint32_t HighestId(const Toc& toc) {
  const base::BigEndian entries(toc.entries);
  std::uint32_t highest = 0;
  for (std::size_t at = 0; at < toc.entries.size(); at += kEntrySize) highest = std::max(highest, entries.U32(at));
  return highest;
}

base::Bytes Add(const Toc& toc, const std::vector<std::pair<std::uint32_t, std::string>>& archives) {
  base::BigEndianWriter names;
  base::BigEndianWriter entries;
  names.Add(toc.names);
  for (const auto& [id, name] : archives) {
    // The size is taken before the name is added and so points at its first byte.
    entries.U32(id).U32(static_cast<std::uint32_t>(kHeaderSize + names.size())).Zeros(8);
    names.Text(name).U8(0);
  }
  names.PadTo(16);

  base::BigEndianWriter list;
  list.Add(toc.header).Add(names.bytes()).Add(toc.entries).Add(entries.bytes()).Add(toc.tail);
  // The copied header still has the old count and table offset; the offset must include the
  // padding.
  list.Put(8, static_cast<std::uint32_t>(toc.count + archives.size()));
  list.Put(16, static_cast<std::uint32_t>(kHeaderSize + names.size()));
  return list.Take();
}

} // namespace engine::formats::toc
