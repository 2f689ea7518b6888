#include "engine/modcheck/zip_directory.h"

#include "base/fail.h"

#include <set>

namespace engine::modcheck {
namespace {

using base::Fail;

std::string_view TextOf(base::ByteView bytes) { return {reinterpret_cast<const char*>(bytes.data()), bytes.size()}; }

std::string_view NameIn(const base::LittleEndian& entry, const zip::LocalHeader& header) {
  return TextOf(entry.Slice(zip::kLocalHeaderSize, header.name_length));
}

} // namespace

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

std::optional<std::string> FindHiddenEntry(base::ByteView zip, const std::vector<ZipEntry>& directory) {
  constexpr std::string_view kStart = "PK", kHeaderStart = "PK\3\4";
  constexpr std::uint16_t kMethodsEnd = 100; // packed data can look like a header, but hardly like one with a method
  std::set<std::uint64_t> listed;
  for (const ZipEntry& entry : directory) listed.insert(entry.local_offset);

  const std::string_view text = TextOf(zip);
  // Before the entries of a self-extracting archive is its program, which may hold anything.
  const std::uint64_t start = text.starts_with(kStart) || listed.empty() ? 0 : *listed.begin();
  for (std::size_t at = text.find(kHeaderStart, start); at != text.npos; at = text.find(kHeaderStart, at + 1)) {
    const base::LittleEndian entry(zip.subspan(at));
    const std::optional<zip::LocalHeader> header = zip::ReadLocalHeader(entry.bytes());
    if (!header || header->method >= kMethodsEnd || listed.contains(at)) continue;
    return std::string(NameIn(entry, *header));
  }
  return std::nullopt;
}

std::optional<ZipEntryData> FindEntryData(base::ByteView zip, const ZipEntry& entry) {
  const base::LittleEndian in(base::LittleEndian(zip).Slice(entry.local_offset));
  const std::optional<zip::LocalHeader> header = zip::ReadLocalHeader(in.bytes());
  if (!header || !in.Holds(header->size, entry.packed_size)) return std::nullopt;
  const std::string_view name = NameIn(in, *header);
  const std::uint64_t extra = zip::kLocalHeaderSize + name.size();
  return ZipEntryData{.name = name,
                      .other_name = zip::OtherName(in.Slice(extra, header->size - extra), name),
                      .packed = in.Slice(header->size, entry.packed_size),
                      .end = entry.local_offset + header->size + entry.packed_size};
}

} // namespace engine::modcheck
