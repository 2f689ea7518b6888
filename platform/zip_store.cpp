/*
 * Builds a ZIP archive in one pass from files held in memory. PortZip_StoreFolder lists, sorts and
 * reads a folder's files and hands them to Store. Store writes a header and the data for each
 * file, packed by Deflate if that makes it smaller, and notes an Entry. From these entries
 * Directory writes the closing list, which repeats each description and tells where its header
 * begins. The archive takes its place only with the final Commit; each earlier return leaves
 * without it.
 */
#include "platform/zip_store.h"

#include "base/bytes.h"
#include "base/files.h"
#include "base/text.h"
#include "platform/wide_path.h"

#include <zlib.h>

#include <algorithm>
#include <array>
#include <chrono>
#include <ctime>
#include <optional>

namespace port_zip {
namespace {

namespace fs = std::filesystem;

constexpr std::uint64_t kMost32 = 0xFFFFFFFE; // all ones would announce 64-bit records
// The format keeps the number of files and the length of a name in 16 bits each.
constexpr std::size_t kMost16 = 0xFFFF;
constexpr std::size_t kShortestToDeflate = 64;
constexpr std::uint16_t kVersionNeeded = 20;
constexpr std::uint16_t kNamesAreUtf8 = 0x0800;
constexpr std::uint16_t kStored = 0;
constexpr std::uint16_t kDeflated = 8;

constexpr std::array<std::string_view, 11> kPackedExtensions = {"gz",  "7z",  "xz",  "png",  "jpg", "zip",
                                                                "zst", "mp4", "ogg", "jpeg", "webp"};

// What the directory must repeat about a file already written. `file` points into the caller's
// vector, so an entry is valid only while that vector stays unchanged. The checksum is that of the
// unpacked data, while `stored_size` counts the bytes after packing.
struct Entry {
  const File* file = nullptr;
  std::uint32_t crc = 0;
  std::uint32_t stored_size = 0;
  std::uint32_t offset = 0;
  std::uint16_t method = kStored;
};

// Computes the checksum piece by piece, because zlib takes at most 4 GiB at once.
std::uint32_t Crc(std::string_view data) {
  constexpr std::size_t kPiece = 1 << 30;
  uLong crc = 0;
  for (; !data.empty(); data.remove_prefix(std::min(data.size(), kPiece))) {
    crc = crc32(crc, reinterpret_cast<const Bytef*>(data.data()), static_cast<uInt>(std::min(data.size(), kPiece)));
  }
  return static_cast<std::uint32_t>(crc);
}

// Goes by the last extension alone: "a.tar.gz" counts as packed, a name without a dot doesn't.
// Packing such data again would cost time and gain next to nothing.
bool IsPacked(std::string_view name) {
  const std::size_t dot = name.rfind('.');
  return dot != std::string_view::npos &&
         std::any_of(kPackedExtensions.begin(), kPackedExtensions.end(), [&](std::string_view extension) {
           return base::SameIgnoringCase(name.substr(dot + 1), extension);
         });
}

// Packs a file. Returns nothing when the file is better stored as it is.
std::optional<std::string> Deflate(const File& file) {
  if (IsPacked(file.name) || file.data.size() < kShortestToDeflate) return std::nullopt;
  z_stream stream{};
  // The negative window size gives a bare deflate stream; ZIP has no place for zlib's own header
  // and checksum.
  if (deflateInit2(&stream, 9, Z_DEFLATED, -MAX_WBITS, 9, Z_DEFAULT_STRATEGY) != Z_OK) return std::nullopt;

  // Offer one byte less than the file has: a longer result would be of no use.
  std::string packed(file.data.size() - 1, '\0');
  stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(file.data.data()));
  // The cast loses nothing, because Store has turned away larger files before it calls this.
  stream.avail_in = static_cast<uInt>(file.data.size());
  stream.next_out = reinterpret_cast<Bytef*>(packed.data());
  stream.avail_out = static_cast<uInt>(packed.size());
  // One call must finish the whole stream. A file of 1,000 bytes gets room for 999; if the result
  // needs more, deflate doesn't report the end and the file is stored unpacked.
  const bool complete = deflate(&stream, Z_FINISH) == Z_STREAM_END;
  packed.resize(stream.total_out);
  deflateEnd(&stream);
  if (!complete) return std::nullopt;
  return packed;
}

// Adds the fields that the header before the data and the record in the directory have in common.
void AddDescription(base::LittleEndianWriter& out, const Entry& entry) {
  out.U16(kVersionNeeded).U16(kNamesAreUtf8).U16(entry.method);
  out.U16(entry.file->dos_time).U16(entry.file->dos_date);
  // The packed size comes before the unpacked one. For a stored file both are the same.
  out.U32(entry.crc).U32(entry.stored_size).U32(static_cast<std::uint32_t>(entry.file->data.size()));
  // Only the length goes here. The name itself follows later, since the directory has further
  // fields in between.
  out.U16(static_cast<std::uint16_t>(entry.file->name.size()));
  out.U16(0); // no extra field
}

base::Bytes LocalHeader(const Entry& entry) {
  base::LittleEndianWriter out;
  out.U32(0x04034B50);
  AddDescription(out, entry);
  return out.Text(entry.file->name).Take();
}

base::Bytes Directory(const std::vector<Entry>& entries, std::uint32_t offset) {
  base::LittleEndianWriter out;
  for (const Entry& entry : entries) {
    out.U32(0x02014B50).U16(kVersionNeeded);
    AddDescription(out, entry);
    out.Zeros(10); // comment, disk number, attributes
    out.U32(entry.offset).Text(entry.file->name);
  }
  // Measured before the end record joins the same buffer, because the size must cover the file
  // records alone.
  const auto size = static_cast<std::uint32_t>(out.size());
  const auto count = static_cast<std::uint16_t>(entries.size());
  // The count appears twice, once for this disk and once for the whole archive, which has just one
  // disk.
  out.U32(0x06054B50).U16(0).U16(0).U16(count).U16(count).U32(size).U32(offset).U16(0);
  return out.Take();
}

} // namespace

bool Store(const fs::path& zip, const std::vector<File>& files) {
  if (files.size() > kMost16) return false;
  base::FileReplacement out(zip);
  std::vector<Entry> entries;
  std::uint64_t offset = 0;
  for (const File& file : files) {
    // Checked before the casts below, which would silently cut larger values to 32 or 16 bits.
    if (file.data.size() > kMost32 || file.name.size() > kMost16 || offset > kMost32) return false;
    const std::optional<std::string> packed = Deflate(file);
    const std::string& stored = packed ? *packed : file.data;
    const Entry entry{.file = &file,
                      .crc = Crc(file.data),
                      .stored_size = static_cast<std::uint32_t>(stored.size()),
                      .offset = static_cast<std::uint32_t>(offset),
                      .method = packed ? kDeflated : kStored};
    const base::Bytes header = LocalHeader(entry);
    out.Write(header);
    out.Write(stored);
    // The next header begins right behind this data. With a name of 5 bytes the header takes 30 +
    // 5, so after 100 stored bytes the offset grows by 135.
    offset += header.size() + stored.size();
    entries.push_back(entry);
  }
  // The loop checks the offset only before each file, so the last one may still have pushed the
  // directory's start too far.
  if (offset > kMost32) return false;
  out.Write(Directory(entries, static_cast<std::uint32_t>(offset)));
  return !out.Commit();
}

// Packs the time into bit fields: hours from bit 11, minutes from bit 5, then seconds halved to
// fit five bits. 13:45:30 becomes 26624 + 1440 + 15 = 28079. Years count from 1980, and earlier
// ones are raised to it.
void Time(const fs::path& file, std::uint16_t* time, std::uint16_t* date) {
  using std::chrono::system_clock;
  std::error_code error;
  const fs::file_time_type changed = fs::last_write_time(file, error);
  const auto moment = error ? system_clock::now() : std::chrono::file_clock::to_sys(changed);
  const std::time_t seconds = system_clock::to_time_t(std::chrono::time_point_cast<system_clock::duration>(moment));
  std::tm local{};
  localtime_r(&seconds, &local);
  *time = static_cast<std::uint16_t>(local.tm_hour << 11 | local.tm_min << 5 | local.tm_sec / 2);
  *date = static_cast<std::uint16_t>(std::max(local.tm_year - 80, 0) << 9 | (local.tm_mon + 1) << 5 | local.tm_mday);
}

bool AsJpeg(const std::string&, int, std::string& out) {
  out.clear();
  return false;
}

} // namespace port_zip

bool PortZip_StoreFolder(const wchar_t* folder, const wchar_t* zip) {
  namespace fs = std::filesystem;
  std::vector<fs::path> paths;
  std::error_code error;
  // A null or unconvertible folder arrives here as an empty path, which sets `error` and ends in
  // false below.
  fs::directory_iterator entry(PathFromWide(folder), error);
  for (; !error && entry != fs::directory_iterator(); entry.increment(error)) {
    // Has its own error code, so that an entry whose type can't be told is skipped and doesn't end
    // the listing.
    std::error_code ignored;
    if (entry->is_regular_file(ignored)) paths.push_back(entry->path());
  }
  const fs::path target = PathFromWide(zip);
  // An error halfway through the listing also ends here, so an incomplete list never becomes an
  // archive.
  if (error || target.empty()) return false;
  // The system lists files in no particular order; sorting gives the archive a stable one.
  std::sort(paths.begin(), paths.end());

  std::vector<port_zip::File> files;
  for (const fs::path& path : paths) {
    // A single unreadable file fails the whole call, before anything is written.
    std::optional<std::string> data = base::ReadTextFile(path, port_zip::kMost32, error);
    if (!data) return false;
    port_zip::File file{.name = path.filename(), .data = std::move(*data)};
    port_zip::Time(path, &file.dos_time, &file.dos_date);
    files.push_back(std::move(file));
  }
  return port_zip::Store(target, files);
}
