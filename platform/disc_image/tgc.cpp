// TGC: a demo disc behind a head of its own, in which every offset is shifted.
#include "platform/disc_image/internal.h"

namespace disc_image {

std::optional<Disc> OpenTgc(std::shared_ptr<const HostFile> file) {
  // The head's size, and so the first place where the disc can start.
  constexpr std::uint64_t kHead = 0x38;
  constexpr std::uint64_t kLongestFileTable = 32 << 20;
  constexpr std::uint64_t kEntry = 12;
  const std::optional<base::Bytes> head = ReadPiece(*file, 0, kHead, kHead);
  if (!head) return std::nullopt;
  const base::BigEndian in(*head);
  const std::uint32_t disc_at = in.U32(0x08);
  const std::uint32_t table_at = in.U32(0x10);
  const std::uint32_t table_size = in.U32(0x14);
  const std::uint32_t program_at = in.U32(0x1C);
  const std::uint32_t files_at = in.U32(0x24);
  const std::uint32_t shift = in.U32(0x34);
  // With these checks the subtractions of disc_at further down cannot wrap, and at least one byte
  // of disc is left.
  if (disc_at < kHead || disc_at >= file->size() || table_at < disc_at || program_at < disc_at) return FailDamaged();

  std::optional<base::Bytes> table = ReadPiece(*file, table_at, table_size, kLongestFileTable);
  if (!table) return std::nullopt;
  const std::span<std::uint8_t> entries = *table;
  const std::uint64_t count = base::BigEndian(entries).U32(8);
  // Starts behind the root entry. The count comes from the file, so the table's real length ends
  // the loop as well.
  for (std::uint64_t at = kEntry; at < kEntry * count && at + kEntry <= entries.size(); at += kEntry) {
    const base::BigEndian in_table(entries);
    const bool folder = in_table.U8(at) != 0;
    // Calculates in 32 bits, where wrapping on the way does no harm. With offset 0x5000, shift
    // 0x4000, files at 0x9000 and the disc at 0x8000, the file is at 0xA000 in the image and at
    // 0x2000 on the disc.
    const std::uint32_t moved = in_table.U32(at + 4) - shift + files_at - disc_at;
    // A folder's second number is not a place in the data, so it stays.
    if (!folder) base::PutNumber<std::endian::big>(entries, at + 4, moved);
  }

  base::BigEndianWriter places;
  places.U32(program_at - disc_at).U32(table_at - disc_at);
  auto content = std::make_shared<PatchedSource>(file, disc_at, file->size() - disc_at);
  // The places of program and table, now counted from the disc's start, cover the old ones.
  content->Patch(0x420, places.Take());
  content->Patch(table_at - disc_at, std::move(*table));
  return Disc{.format = Format::kTgc, .content = std::move(content), .partitions = {}};
}

} // namespace disc_image
