/*
 * Splits a table of contents into copies of its header, names, entries and tail, and finds an
 * archive's name by its id.
 */
#include "games/zorv/data/archive_list.h"

namespace zorv::toc {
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
  const std::uint64_t table_size = std::uint64_t{toc.count} * kEntrySize;
  // An entry table inside the header would make the length of the names wrap below zero. With 3
  // entries at 96, the names take 64 bytes, the entries 48, and the tail starts at 144.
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
    // Counted from the start of the file, while toc.names begins behind the header: 40 is position
    // 8.
    const std::uint32_t name = entries.U32(at + 4);
    return name < kHeaderSize ? "" : std::string(base::BigEndian(toc.names).Text(name - kHeaderSize));
  }
  return {};
}

} // namespace zorv::toc
