#include "engine/update/zip.h"
#include "base/fail.h"

#include "base/bytes.h"
#include "base/text.h"
#include "engine/i18n/i18n.h"
#include "engine/update/download.h"
#include "engine/update/internal.h"

#include <algorithm>
#include <cerrno>
#include <fcntl.h>
#include <optional>
#include <sys/stat.h>
#include <unistd.h>
#include <zlib.h>

namespace engine::update {
namespace {

namespace fs = std::filesystem;
using base::Fail;
using base::LittleEndian;
using i18n::Tr;

constexpr std::uint32_t kEndSignature = 0x06054B50, kEntrySignature = 0x02014B50, kLocalSignature = 0x04034B50;
constexpr std::uint64_t kEndSize = 22, kEntrySize = 46, kLocalSize = 30;
constexpr std::uint64_t kLongestComment = 65535;
constexpr std::uint16_t kEncrypted = 1; // a flag
constexpr std::uint16_t kStored = 0, kDeflated = 8;
constexpr std::uint8_t kUnix = 3; // systems on which packages are made
constexpr std::uint16_t kCountIsElsewhere = 0xFFFF;
constexpr std::uint32_t kSizeIsElsewhere = 0xFFFFFFFF;
constexpr std::uint64_t kMostUnpacked = std::uint64_t{1} << 32;
constexpr std::uint32_t kLongestList = 1U << 26; // a thousand bytes for each file
constexpr std::size_t kBlock = 65536;
constexpr std::size_t kLongestLink = 1024;

struct Entry {
  std::string name;
  bool is_folder = false;
  std::uint16_t method = kStored;
  std::uint32_t crc = 0;
  std::uint32_t packed_size = 0;
  std::uint32_t size = 0;
  std::uint32_t offset = 0; // of the local header
  std::uint32_t mode = 0;   // as on Unix; 0 when it isn't known

  bool IsLink() const { return S_ISLNK(mode); }
};

class File {
public:
  explicit File(int descriptor) : descriptor_(descriptor) {}
  ~File() { Close(); }
  File(const File&) = delete;
  File& operator=(const File&) = delete;

  bool is_open() const { return descriptor_ >= 0; }
  std::uint64_t Size() const {
    struct stat status {};
    return fstat(descriptor_, &status) == 0 ? static_cast<std::uint64_t>(status.st_size) : 0;
  }
  // All of `out`, or false.
  bool Read(std::uint64_t offset, std::span<std::uint8_t> out) const {
    while (!out.empty()) {
      const ssize_t count = pread(descriptor_, out.data(), out.size(), static_cast<off_t>(offset));
      if (count < 0 && errno == EINTR) continue;
      if (count <= 0) return false;
      offset += static_cast<std::uint64_t>(count);
      out = out.subspan(static_cast<std::size_t>(count));
    }
    return true;
  }
  bool Write(base::ByteView bytes) const {
    while (!bytes.empty()) {
      const ssize_t count = write(descriptor_, bytes.data(), bytes.size());
      if (count < 0 && errno == EINTR) continue;
      if (count < 0) return false;
      bytes = bytes.subspan(static_cast<std::size_t>(count));
    }
    return true;
  }
  // The owner may always read and write.
  bool SetMode(std::uint32_t mode) const { return mode == 0 || fchmod(descriptor_, (mode & 0777) | 0600) == 0; }
  bool Close() {
    const int descriptor = std::exchange(descriptor_, -1);
    return descriptor < 0 || close(descriptor) == 0;
  }

private:
  int descriptor_;
};

// ---- The list of files

// Where the list is, from the record at the package's end.
struct Directory {
  std::uint16_t count = 0;
  base::Bytes bytes;
};

std::optional<Directory> ReadDirectory(const File& package, std::string& error) {
  const auto refuse = [&](const char* sentence) {
    error = sentence;
    return std::nullopt;
  };
  const std::uint64_t size = package.Size();
  base::Bytes tail(static_cast<std::size_t>(std::min(size, kEndSize + kLongestComment)));
  if (size < kEndSize || !package.Read(size - tail.size(), tail)) return refuse(Tr("the package can't be read"));

  const LittleEndian in{tail};
  std::uint64_t end = tail.size() - kEndSize;
  while (end > 0 && in.U32(end) != kEndSignature) --end;
  if (in.U32(end) != kEndSignature) return refuse(Tr("the package isn't a zip file"));

  const std::uint16_t this_disk = in.U16(end + 4), first_disk = in.U16(end + 6), count = in.U16(end + 10);
  const std::uint32_t length = in.U32(end + 12), offset = in.U32(end + 16);
  if (count == kCountIsElsewhere || offset == kSizeIsElsewhere || this_disk != 0 || first_disk != 0) {
    return refuse(Tr("the package is a kind of zip this version can't unpack (ZIP64 or split)"));
  }
  if (std::uint64_t{offset} + length > size) {
    return refuse(Tr("the package is damaged (its file list is outside it)"));
  }
  if (length > kLongestList) return refuse(Tr("the package is damaged (its file list)"));
  Directory directory{.count = count, .bytes = base::Bytes(length)};
  if (!package.Read(offset, directory.bytes)) return refuse(Tr("the package can't be read"));
  return directory;
}

bool IsControl(char c) { return static_cast<unsigned char>(c) < 0x20; }

// Names that could lead out of the folder, or that some system can't have, are refused.
bool IsSafePart(std::string_view part) {
  return !part.empty() && !part.ends_with('.') && !part.ends_with(' ') && std::ranges::none_of(part, [](char c) {
    return IsControl(c) || std::string_view("\"*<>?|:").find(c) != std::string_view::npos;
  });
}

bool SafeName(std::string name, std::string& out) {
  std::ranges::replace(name, '\\', '/');
  if (name.ends_with('/')) name.pop_back();
  out = name;
  for (std::string_view rest = name;;) {
    const std::string_view part = rest.substr(0, rest.find('/'));
    if (!IsSafePart(part)) return false;
    if (part.size() == rest.size()) return true;
    rest.remove_prefix(part.size() + 1);
  }
}

// What one system leaves in the packages that are made on it.
bool IsLitter(std::string_view name) {
  return name == "__MACOSX" || name.starts_with("__MACOSX/") || name == ".DS_Store" || name.ends_with("/.DS_Store");
}

std::optional<std::vector<Entry>> ReadEntries(const Directory& directory, std::string& error) {
  const auto refuse = [&](std::string sentence) {
    error = std::move(sentence);
    return std::nullopt;
  };
  const LittleEndian in{directory.bytes};
  std::vector<Entry> entries;
  std::uint64_t at = 0, unpacked = 0;
  for (int i = 0; i < directory.count; ++i) {
    const std::uint16_t name_length = in.U16(at + 28);
    const std::uint64_t length = kEntrySize + name_length + in.U16(at + 30) + in.U16(at + 32);
    if (in.U32(at) != kEntrySignature || !in.Holds(at, length)) {
      return refuse(Tr("the package is damaged (its file list)"));
    }
    const base::ByteView name_bytes = in.Slice(at + kEntrySize, name_length);
    std::string name(name_bytes.begin(), name_bytes.end());
    Entry entry{.is_folder = name.ends_with('/') || name.ends_with('\\'),
                .method = in.U16(at + 10),
                .crc = in.U32(at + 16),
                .packed_size = in.U32(at + 20),
                .size = in.U32(at + 24),
                .offset = in.U32(at + 42),
                .mode = in.U8(at + 5) == kUnix ? in.U32(at + 38) >> 16 : 0};
    if (entry.is_folder) name.pop_back();
    if (!SafeName(name, entry.name)) {
      std::ranges::replace_if(name, IsControl, '?');
      return refuse(base::Fmt(Tr("the package holds a file name that isn't allowed: %s"), name.c_str()));
    }
    const std::uint16_t flags = in.U16(at + 8);
    at += length;
    if (IsLitter(entry.name)) continue;
    if ((flags & kEncrypted) != 0 || (entry.method != kStored && entry.method != kDeflated) ||
        entry.size == kSizeIsElsewhere || entry.packed_size == kSizeIsElsewhere) {
      return refuse(base::Fmt(Tr("the package holds a file this version can't unpack: %s"), entry.name.c_str()));
    }
    unpacked += entry.size;
    if (unpacked > kMostUnpacked) return refuse(Tr("the package is far too large when unpacked"));
    entries.push_back(std::move(entry));
  }
  return entries;
}

// ---- The files

// Takes the next unpacked bytes. False ends the unpacking.
using Sink = std::function<bool(base::ByteView)>;

// Unpacks one entry after the other, with the same buffers for all.
class Unpacker {
public:
  Unpacker(const File& package, const fs::path& folder) : package_(package), folder_(folder) {}

  bool Unpack(const Entry& entry, std::string& error);

private:
  bool IsBelowLink(const Entry& entry) const;
  bool UnpackLink(const Entry& entry, std::uint64_t start, const fs::path& target, std::string& error);
  bool UnpackFile(const Entry& entry, std::uint64_t start, const fs::path& target, std::string& error);
  // True when exactly the bytes that the entry promises went into `sink`.
  bool Content(const Entry& entry, std::uint64_t start, const Sink& sink);
  bool Store(const Entry& entry, std::uint64_t start, const Sink& sink);
  bool Inflate(const Entry& entry, std::uint64_t start, const Sink& sink);

  const File& package_;
  const fs::path& folder_;
  base::Bytes packed_ = base::Bytes(kBlock);
  base::Bytes unpacked_ = base::Bytes(kBlock);
};

bool Unpacker::Unpack(const Entry& entry, std::string& error) {
  const auto damaged = [&] { return Fail(error, base::Fmt(Tr("the package is damaged (%s)"), entry.name.c_str())); };
  if (IsBelowLink(entry)) {
    return Fail(error, base::Fmt(Tr("the package writes through a link: %s"), entry.name.c_str()));
  }
  const fs::path target = folder_ / entry.name;
  std::error_code problem;
  fs::create_directories(entry.is_folder ? target : target.parent_path(), problem);
  if (problem) return Fail(error, base::Fmt(Tr("a file couldn't be written: %s"), target.c_str()));
  if (entry.is_folder) return true;

  std::array<std::uint8_t, kLocalSize> header{};
  const LittleEndian in{header};
  if (!package_.Read(entry.offset, header) || in.U32(0) != kLocalSignature) return damaged();
  const std::uint64_t start = entry.offset + kLocalSize + in.U16(26) + in.U16(28);
  if (start + entry.packed_size > package_.Size()) return damaged();

  // An earlier entry of the same name goes. It may be a link: nothing may be written to where that leads.
  unlink(target.c_str());
  return entry.IsLink() ? UnpackLink(entry, start, target, error) : UnpackFile(entry, start, target, error);
}

bool Unpacker::IsBelowLink(const Entry& entry) const {
  const std::string name = entry.is_folder ? entry.name + "/" : entry.name;
  std::error_code error;
  for (std::size_t slash = name.find('/'); slash != name.npos; slash = name.find('/', slash + 1)) {
    if (fs::is_symlink(fs::symlink_status(folder_ / name.substr(0, slash), error))) return true;
  }
  return false;
}

bool Unpacker::UnpackLink(const Entry& entry, std::uint64_t start, const fs::path& target, std::string& error) {
  std::string leads_to;
  const bool complete = entry.size <= kLongestLink && Content(entry, start, [&](base::ByteView bytes) {
                          leads_to.append(bytes.begin(), bytes.end());
                          return true;
                        });
  if (entry.size > kLongestLink || leads_to.starts_with('/') || leads_to.find('\0') != leads_to.npos) {
    return Fail(error, base::Fmt(Tr("the package holds a link that isn't allowed: %s"), entry.name.c_str()));
  }
  if (!complete) {
    return Fail(error, base::Fmt(Tr("the package is damaged: %s doesn't unpack correctly"), entry.name.c_str()));
  }
  if (leads_to.empty()) {
    return Fail(error, base::Fmt(Tr("the package holds an empty link: %s"), entry.name.c_str()));
  }
  std::error_code problem;
  fs::create_symlink(leads_to, target, problem);
  if (!problem) return true;
  return Fail(error, base::Fmt(Tr("a link couldn't be made: %s (%s)"), entry.name.c_str(), problem.message().c_str()));
}

bool Unpacker::UnpackFile(const Entry& entry, std::uint64_t start, const fs::path& target, std::string& error) {
  File file(open(target.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_NOFOLLOW | O_CLOEXEC, 0666));
  bool written = file.is_open();
  const bool complete = written && Content(entry, start, [&](base::ByteView bytes) {
                          written = file.Write(bytes);
                          return written;
                        });
  const bool has_mode = complete && file.SetMode(entry.mode);
  if (!file.Close() || !written) {
    return Fail(error, base::Fmt(Tr("a file couldn't be written: %s"), target.c_str()));
  }
  if (!complete) {
    return Fail(error, base::Fmt(Tr("the package is damaged: %s doesn't unpack correctly"), entry.name.c_str()));
  }
  return has_mode || Fail(error, base::Fmt(Tr("a file's permissions couldn't be set: %s"), entry.name.c_str()));
}

bool Unpacker::Content(const Entry& entry, std::uint64_t start, const Sink& sink) {
  std::uint64_t done = 0;
  uLong crc = crc32(0, nullptr, 0);
  const Sink counted = [&](base::ByteView bytes) {
    done += bytes.size();
    crc = crc32(crc, bytes.data(), static_cast<uInt>(bytes.size()));
    return done <= entry.size && sink(bytes);
  };
  const bool read = entry.method == kStored ? Store(entry, start, counted) : Inflate(entry, start, counted);
  return read && done == entry.size && crc == entry.crc;
}

bool Unpacker::Store(const Entry& entry, std::uint64_t start, const Sink& sink) {
  for (std::uint64_t left = entry.packed_size; left > 0;) {
    const std::span piece = std::span(packed_).first(static_cast<std::size_t>(std::min<std::uint64_t>(left, kBlock)));
    if (!package_.Read(start, piece) || !sink(piece)) return false;
    start += piece.size();
    left -= piece.size();
  }
  return true;
}

bool Unpacker::Inflate(const Entry& entry, std::uint64_t start, const Sink& sink) {
  z_stream stream{};
  if (inflateInit2(&stream, -MAX_WBITS) != Z_OK) return false;
  const std::unique_ptr<z_stream, int (*)(z_stream*)> end(&stream, inflateEnd);
  std::uint64_t left = entry.packed_size;
  for (int result = Z_OK; result != Z_STREAM_END;) {
    if (stream.avail_in == 0) {
      const std::span piece = std::span(packed_).first(static_cast<std::size_t>(std::min<std::uint64_t>(left, kBlock)));
      if (piece.empty() || !package_.Read(start, piece)) return false;
      start += piece.size();
      left -= piece.size();
      stream.next_in = piece.data();
      stream.avail_in = static_cast<uInt>(piece.size());
    }
    stream.next_out = unpacked_.data();
    stream.avail_out = static_cast<uInt>(unpacked_.size());
    result = inflate(&stream, Z_NO_FLUSH);
    if (result != Z_OK && result != Z_STREAM_END && result != Z_BUF_ERROR) return false;
    if (!sink(base::ByteView(unpacked_).first(unpacked_.size() - stream.avail_out))) return false;
  }
  return true;
}

} // namespace

bool ExtractZip(const fs::path& package_path, const fs::path& folder, std::string& error,
                const std::function<bool()>& stop) {
  const File package(open(package_path.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK));
  if (!package.is_open()) return Fail(error, Tr("the package can't be read"));
  const std::optional<Directory> directory = ReadDirectory(package, error);
  if (!directory) return false;
  const std::optional<std::vector<Entry>> entries = ReadEntries(*directory, error);
  if (!entries) return false;

  std::error_code problem;
  fs::create_directories(folder, problem);
  Unpacker unpacker(package, folder);
  for (const Entry& entry : *entries) {
    if (stop && stop()) return Fail(error, std::string(kStopped));
    if (!unpacker.Unpack(entry, error)) return false;
  }
  // Only now is it certain where they lead: a later link can bend an earlier one.
  return detail::LinksStayInside(folder, error);
}

} // namespace engine::update
