#include "engine/formats/n3ds/dump/garc.h"

#include "base/text.h"
#include "engine/formats/n3ds/fail.h"

#include <algorithm>
#include <bit>

namespace n3ds {
namespace {

using base::LittleEndian;

constexpr unsigned kSlots = 32;
constexpr std::uint64_t kMostFiles = 65535, kSlotEntry = 12, kTableHeader = 12;

base::Bytes read_header(const ByteFile& file, std::uint64_t offset, std::uint64_t size, std::string_view magic,
                        const char* complaint) {
  base::Bytes bytes = file.read(offset, size);
  if (bytes.size() < size || LittleEndian(bytes).Text(0, 4) != magic) throw Fail(complaint);
  return bytes;
}

} // namespace

Garc::Garc(ByteFile file, std::uint64_t offset) : file_(std::move(file)) {
  const base::Bytes header = read_header(file_, offset, 28, "CRAG", "not GARC");
  const std::uint64_t data = offset + LittleEndian(header).U32(0x10);
  const std::uint64_t offsets_at = offset + LittleEndian(header).U32(4);
  const base::Bytes offsets = read_header(file_, offsets_at, 16, "OTAF", "no OTAF");
  const std::uint64_t table_at = offsets_at + LittleEndian(offsets).U32(4);
  const base::Bytes table_header = read_header(file_, table_at, kTableHeader, "BTAF", "no BTAF");
  const std::uint64_t size = LittleEndian(table_header).U32(4), file_count = LittleEndian(table_header).U32(8);
  if (file_count > kMostFiles) throw Fail("GARC with too many files");

  const base::Bytes table_bytes =
      file_.read(table_at, std::min(size, kTableHeader + file_count * (4 + kSlots * kSlotEntry)));
  const LittleEndian table(table_bytes);
  std::uint64_t at = kTableHeader;
  for (std::uint64_t i = 0; i < file_count; ++i) {
    const std::uint32_t mask = table.U32(at);
    const std::uint64_t length = 4 + static_cast<std::uint64_t>(std::popcount(mask)) * kSlotEntry;
    if (!table.Holds(at, length)) throw Fail("GARC file table cut short");
    files_.push_back({mask, slots_.size()});
    for (std::uint64_t slot = at + 4; slot < at + length; slot += kSlotEntry) {
      slots_.push_back({data + table.U32(slot), table.U32(slot + 8)});
    }
    at += length;
  }
  // Zeros in the table pass for files without parts, whose entries are shorter.
  const bool has_bare_files = std::ranges::count(files_, 0U, &File::slot_mask) > 0;
  if (has_bare_files && size >= at + kSlotEntry) throw Fail("GARC file table damaged");
}

const Garc::File& Garc::at(std::size_t file) const {
  if (file < files_.size()) return files_[file];
  throw std::out_of_range(
      base::Fmt("an archive of the dump has %zu files, and none with the number %zu", files_.size(), file));
}

int Garc::nsub(std::size_t file) const { return std::popcount(at(file).slot_mask); }

base::Bytes Garc::read(std::size_t file, unsigned slot) const {
  const File& entry = at(file);
  if (slot >= kSlots) throw std::out_of_range("a file of the dump has no part " + std::to_string(slot));
  const std::uint32_t bit = 1U << slot;
  if ((entry.slot_mask & bit) == 0) throw Fail("empty GARC slot");
  const Extent& extent =
      slots_[entry.first_slot + static_cast<std::size_t>(std::popcount(entry.slot_mask & (bit - 1)))];
  if (extent.size > kLargestMember) throw Fail("GARC member too large");
  return file_.read(extent.offset, extent.size);
}

Garc garc_at(const RomFs& rom, const std::string& path) { return Garc(rom.file, rom.where(path).offset); }

} // namespace n3ds
