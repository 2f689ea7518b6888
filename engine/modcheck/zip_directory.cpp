#include "engine/modcheck/zip_directory.h"

#include "base/fail.h"
#include "engine/zip/inflater.h"

#include <map>

namespace engine::modcheck {
namespace {

using base::Fail;

std::string_view TextOf(base::ByteView bytes) { return {reinterpret_cast<const char*>(bytes.data()), bytes.size()}; }

std::string_view NameIn(const base::LittleEndian& entry, const zip::LocalHeader& header) {
  return TextOf(entry.Slice(zip::kLocalHeaderSize, header.name_length));
}

bool EndsWithItsStream(const ZipEntry& entry, base::ByteView packed) {
  zip::Inflater inflater(zip::Wrapping::kNone);
  std::uint64_t size = 0;
  const auto is_within_size = [&](base::ByteView piece) { return (size += piece.size()) <= entry.size; };
  return inflater.started() && inflater.Unpack(packed, is_within_size) && inflater.finished() &&
         inflater.taken() == packed.size();
}

// Tells whether the entry's data ends where the directory says for all programs: for those that go by the entry's own
// header, by the end of the packed stream, and by the record with the sizes that may follow it.
bool EndsAsListed(const ZipEntry& entry, const ZipEntryData& data) {
  constexpr std::string_view kSizesStart = "PK\7\10";
  const zip::LocalHeader& own = data.header;
  const bool tells_no_size = own.sizes_follow && own.packed_size == 0;
  if (own.method != entry.method || (own.packed_size != entry.packed_size && !tells_no_size)) return false;
  if (entry.method == ZipEntry::kStored) return !own.sizes_follow && own.unpacked_size == entry.packed_size;
  if (own.sizes_follow && TextOf(data.packed).find(kSizesStart) != std::string_view::npos) return false;
  return EndsWithItsStream(entry, data.packed);
}

using ByOffset = std::map<std::uint64_t, const ZipEntry*>;

// Gives nothing when the byte is in no entry's data, or when programs may differ about where that ends.
std::optional<std::uint64_t> EndOfDataAround(std::uint64_t at, base::ByteView zip, const ByOffset& listed) {
  const auto behind = listed.upper_bound(at);
  if (behind == listed.begin()) return std::nullopt;
  const ZipEntry& entry = *std::prev(behind)->second;
  const std::optional<ZipEntryData> data = FindEntryData(zip, entry);
  const bool is_in_data = data && at >= data->end - entry.packed_size && at < data->end;
  return is_in_data && EndsAsListed(entry, *data) ? std::optional(data->end) : std::nullopt;
}

// Tells whether all programs find this directory. Some look for it right before the end record, wherever that says it
// is, some follow a pointer to ZIP64 records there, and some pass over an end record that doesn't reach the archive's
// end.
bool IsFoundByAll(const zip::EndRecord& end, const base::LittleEndian& zip) {
  constexpr std::uint32_t kZip64Pointer = 0x07064B50;
  constexpr std::uint64_t kZip64PointerSize = 20;
  const std::uint64_t directory_end = std::uint64_t{end.directory_offset} + end.directory_size;
  return end.size == end.from_end && directory_end + end.size == zip.size() &&
         (directory_end < kZip64PointerSize || zip.U32(directory_end - kZip64PointerSize) != kZip64Pointer);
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
  const base::ByteView directory = in.Slice(end->directory_offset, end->directory_size);
  return (IsFoundByAll(*end, in) && zip::ReadEntries(directory, end->entries, entries)) ||
         Fail(error, "the zip directory is damaged");
}

std::optional<std::string> FindHiddenEntry(base::ByteView zip, const std::vector<ZipEntry>& directory) {
  constexpr std::string_view kStart = "PK", kHeaderStart = "PK\3\4";
  constexpr std::uint16_t kMethodsEnd = 100; // packed data can look like a header, but hardly like one with a method
  ByOffset listed;
  for (const ZipEntry& entry : directory) listed.emplace(entry.local_offset, &entry);

  const std::string_view text = TextOf(zip);
  // A self-extracting archive begins with its program, which may hold anything.
  const std::uint64_t start = text.starts_with(kStart) || listed.empty() ? 0 : listed.begin()->first;
  std::size_t next = 0;
  for (std::size_t at = text.find(kHeaderStart, start); at != text.npos; at = text.find(kHeaderStart, next)) {
    next = at + 1;
    const base::LittleEndian entry(zip.subspan(at));
    const std::optional<zip::LocalHeader> header = zip::ReadLocalHeader(entry.bytes());
    if (!header || header->method >= kMethodsEnd || listed.contains(at)) continue;
    const std::optional<std::uint64_t> end = EndOfDataAround(at, zip, listed);
    if (!end) return std::string(NameIn(entry, *header));
    next = *end;
  }
  return std::nullopt;
}

std::optional<ZipEntryData> FindEntryData(base::ByteView zip, const ZipEntry& entry) {
  const base::LittleEndian in(base::LittleEndian(zip).Slice(entry.local_offset));
  const std::optional<zip::LocalHeader> header = zip::ReadLocalHeader(in.bytes());
  if (!header || !in.Holds(header->size, entry.packed_size)) return std::nullopt;
  const std::string_view name = NameIn(in, *header);
  const std::uint64_t extra = zip::kLocalHeaderSize + name.size();
  return ZipEntryData{.header = *header,
                      .name = name,
                      .other_name = zip::OtherName(in.Slice(extra, header->size - extra), name),
                      .packed = in.Slice(header->size, entry.packed_size),
                      .end = entry.local_offset + header->size + entry.packed_size};
}

} // namespace engine::modcheck
