/*
 * Writes ZIP archives in memory. Each file adds a local record with its data to `zip` and an entry
 * to `directory`, which is appended after the last file and followed by the end record. Sizes,
 * checksum, method and offset are true unless the `ZipFile` replaces them, and the two records can
 * bear different names.
 */
#include "testkit/zip.h"

#include <zlib.h>

namespace testkit {
namespace {

constexpr std::uint16_t kDeflated = 8;

std::string Deflate(const std::string& content) {
  z_stream stream{};
  // Negative window bits give a raw deflate stream without zlib's header, as ZIP needs it.
  deflateInit2(&stream, Z_BEST_COMPRESSION, Z_DEFLATED, -15, 8, Z_DEFAULT_STRATEGY);
  // With room for the worst case, a single call with Z_FINISH completes the stream.
  std::string packed(deflateBound(&stream, content.size()), '\0');
  stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(content.data()));
  stream.avail_in = static_cast<uInt>(content.size());
  stream.next_out = reinterpret_cast<Bytef*>(packed.data());
  stream.avail_out = static_cast<uInt>(packed.size());
  deflate(&stream, Z_FINISH);
  packed.resize(stream.total_out);
  deflateEnd(&stream);
  return packed;
}

std::uint32_t Crc(const std::string& content) {
  return static_cast<std::uint32_t>(crc32_z(0, reinterpret_cast<const Bytef*>(content.data()), content.size()));
}

// Builds a Unicode path field. Its size counts a version byte, four bytes of checksum and the
// name, so "ab" gives 7. The checksum is that of the ordinary name, by which readers tell whether
// the field still belongs to it.
std::string ExtraField(const std::string& name, const std::string& other_name) {
  if (other_name.empty()) return "";
  base::LittleEndianWriter field;
  field.Text("up").U16(static_cast<std::uint16_t>(5 + other_name.size())).U8(1).U32(Crc(name)).Text(other_name);
  return {field.bytes().begin(), field.bytes().end()};
}

} // namespace

ZipFile Link(std::string name, std::string target) {
  // A link is stored as an entry whose content is its target; the mode marks it as a link.
  return {.name = std::move(name), .content = std::move(target), .mode = 0120777};
}

base::Bytes MakeZip(const std::vector<ZipFile>& files, std::string_view comment) {
  base::LittleEndianWriter zip;
  base::LittleEndianWriter directory;
  for (const ZipFile& file : files) {
    const std::string packed = file.deflated ? Deflate(file.content) : file.content;
    const std::uint16_t method = file.method.value_or(file.deflated ? kDeflated : 0);
    // Taken before the local record is written, since the directory must point to its start.
    const auto offset = static_cast<std::uint32_t>(zip.size());
    // Both records have these fields in this order.
    const auto common = [&](base::LittleEndianWriter& out, const std::string& name, const std::string& extra) {
      out.U16(20).U16(file.flags).U16(method).U32(0); // the version that is needed, and no time
      // The checksum and the size below describe the unpacked content, while the packed size
      // counts the bytes stored.
      out.U32(file.crc.value_or(Crc(file.content)));
      out.U32(file.packed_size.value_or(static_cast<std::uint32_t>(packed.size())));
      out.U32(file.size.value_or(static_cast<std::uint32_t>(file.content.size())));
      out.U16(static_cast<std::uint16_t>(name.size())).U16(static_cast<std::uint16_t>(extra.size()));
    };
    const std::string& name_before_data = file.name_before_data ? *file.name_before_data : file.name;
    const std::string extra_before_data = ExtraField(name_before_data, file.other_name_before_data);
    zip.Text("PK\3\4");
    common(zip, name_before_data, extra_before_data);
    zip.Text(name_before_data).Text(extra_before_data).Text(packed);

    directory.Text("PK\1\2").U16(static_cast<std::uint16_t>(file.made_by | 20));
    const std::string extra = ExtraField(file.name, file.other_name);
    common(directory, file.name, extra);
    // The zeros are the comment's length, the disk and the internal attributes. The Unix mode
    // belongs in the upper half of the external ones.
    directory.U16(0).U16(0).U16(0).U32(file.mode << 16).U32(file.offset.value_or(offset)).Text(file.name).Text(extra);
  }

  // The directory starts where the last file's data ends, so this must be read before it is added.
  const auto directory_offset = static_cast<std::uint32_t>(zip.size());
  const auto count = static_cast<std::uint16_t>(files.size());
  zip.Add(directory.bytes()).Text("PK\5\6").U16(0).U16(0).U16(count).U16(count);
  zip.U32(static_cast<std::uint32_t>(directory.size())).U32(directory_offset);
  return zip.U16(static_cast<std::uint16_t>(comment.size())).Text(comment).Take();
}

} // namespace testkit
