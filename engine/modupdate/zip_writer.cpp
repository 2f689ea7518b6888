// Writes the plainest ZIP that there is: one disk, no comments, one date for all.
#include "engine/modcheck/shared.h"
#include "engine/modupdate/pack.h"
#include "engine/zip/directory.h"

#include <zlib.h>

namespace engine::modcheck {
namespace {

constexpr std::uint32_t kLocalMagic = 0x04034B50, kCentralMagic = 0x02014B50, kEndMagic = 0x06054B50;
constexpr std::uint16_t kVersionNeeded = 20;
constexpr std::uint16_t kMadeOnUnix = 0x0314;
constexpr std::uint16_t kNameIsUtf8 = 0x0800;
constexpr std::uint16_t kFirstOfJanuary1980 = 0x0021;
constexpr std::uint32_t kRegularFile = 0x81A40000; // with mode 0644

// The fields that both headers of an entry have.
struct Common {
  std::uint16_t method = zip::Entry::kStored;
  std::uint32_t crc = 0;
  std::uint32_t packed_size = 0;
  std::uint32_t size = 0;
  std::uint16_t name_length = 0;

  void Write(base::LittleEndianWriter& out) const {
    out.U16(kVersionNeeded).U16(kNameIsUtf8).U16(method).U16(0).U16(kFirstOfJanuary1980);
    out.U32(crc).U32(packed_size).U32(size).U16(name_length).U16(0);
  }
};

// Compresses the bytes. Returns nothing when that fails.
base::Bytes Deflate(const base::Bytes& content) {
  z_stream stream{};
  if (deflateInit2(&stream, 9, Z_DEFLATED, -MAX_WBITS, MAX_MEM_LEVEL, Z_DEFAULT_STRATEGY) != Z_OK) return {};
  base::Bytes packed(deflateBound(&stream, static_cast<uLong>(content.size())));
  stream.next_in = const_cast<Bytef*>(content.data());
  stream.avail_in = static_cast<uInt>(content.size());
  stream.next_out = packed.data();
  stream.avail_out = static_cast<uInt>(packed.size());
  const bool whole = deflate(&stream, Z_FINISH) == Z_STREAM_END;
  packed.resize(whole ? stream.total_out : 0);
  deflateEnd(&stream);
  return packed;
}

} // namespace

base::Bytes MakeZip(const std::vector<PackedFile>& entries, std::uint64_t most_ratio) {
  base::LittleEndianWriter zip, directory;
  for (const PackedFile& entry : entries) {
    const base::Bytes packed = Deflate(entry.content);
    const bool deflated =
        !packed.empty() && packed.size() < entry.content.size() && entry.content.size() / packed.size() <= most_ratio;
    const base::Bytes& stored = deflated ? packed : entry.content;
    const Common common{.method = deflated ? zip::Entry::kDeflated : zip::Entry::kStored,
                        .crc = Crc32(entry.content.data(), entry.content.size(), 0),
                        .packed_size = static_cast<std::uint32_t>(stored.size()),
                        .size = static_cast<std::uint32_t>(entry.content.size()),
                        .name_length = static_cast<std::uint16_t>(entry.name.size())};
    const auto offset = static_cast<std::uint32_t>(zip.size());
    zip.U32(kLocalMagic);
    common.Write(zip);
    zip.Text(entry.name).Add(stored);

    directory.U32(kCentralMagic).U16(kMadeOnUnix);
    common.Write(directory);
    directory.U16(0).U16(0).U16(0).U32(kRegularFile).U32(offset).Text(entry.name);
  }
  const auto start = static_cast<std::uint32_t>(zip.size());
  const auto count = static_cast<std::uint16_t>(entries.size());
  zip.Add(directory.bytes());
  zip.U32(kEndMagic).U16(0).U16(0).U16(count).U16(count);
  zip.U32(static_cast<std::uint32_t>(directory.size())).U32(start).U16(0);
  return zip.Take();
}

} // namespace engine::modcheck
