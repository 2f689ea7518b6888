#include "engine/modcheck/zip_directory.h"

#include "base/fail.h"

namespace engine::modcheck {

using base::Fail;

bool ReadDirectory(base::ByteView zip, std::vector<ZipEntry>& entries, std::string& error) {
  if (zip.size() < zip::kEndRecordSize) return Fail(error, "the file is too short to be a zip archive");
  const std::optional<zip::EndRecord> end = zip::FindEndRecord(zip);
  if (!end) return Fail(error, "no zip directory found: this is not a zip archive (or it is cut off)");
  if (end->IsZip64()) return Fail(error, "zip64 archives (over 4 GB or 65535 files) are not accepted");
  if (end->is_split) return Fail(error, "archives split over several disks are not accepted");
  const base::LittleEndian in(zip);
  if (!in.Holds(end->directory_offset, end->directory_size)) {
    return Fail(error, "the zip directory runs past the end of the file");
  }
  return zip::ReadEntries(in.Slice(end->directory_offset), end->entries, entries) ||
         Fail(error, "the zip directory is damaged");
}

std::optional<ZipEntryData> FindEntryData(base::ByteView zip, const ZipEntry& entry) {
  const base::LittleEndian in(base::LittleEndian(zip).Slice(entry.local_offset));
  const std::optional<zip::LocalHeader> header = zip::ReadLocalHeader(in.bytes());
  if (!header || !in.Holds(header->size, entry.packed_size)) return std::nullopt;
  const base::ByteView bytes = in.Slice(zip::kLocalHeaderSize, header->name_length);
  const std::string_view name(reinterpret_cast<const char*>(bytes.data()), bytes.size());
  const std::uint64_t extra = zip::kLocalHeaderSize + name.size();
  return ZipEntryData{.name = name,
                      .other_name = zip::OtherName(in.Slice(extra, header->size - extra), name),
                      .packed = in.Slice(header->size, entry.packed_size),
                      .end = entry.local_offset + header->size + entry.packed_size};
}

} // namespace engine::modcheck
