/*
 * Unpacks a zip package into a folder in three steps. ReadDirectory finds the list of files
 * through the record at the package's end, ReadEntries turns the whole list into entries with
 * checked names and sizes, and after that Unpacker writes them one by one. A forbidden name or
 * size in the list therefore stops the work before the first file is written. Failures travel up
 * as false or an empty optional, with a sentence in `error`. The links are checked last.
 */
#include "engine/update/zip.h"

#include "base/bytes.h"
#include "base/fail.h"
#include "base/printable.h"
#include "base/text.h"
#include "engine/i18n/i18n.h"
#include "engine/update/download.h"
#include "engine/update/internal.h"
#include "engine/zip/directory.h"
#include "engine/zip/inflater.h"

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
using i18n::Tr;
using zip::Entry;

// Bounds the sum of the sizes that the list declares. Content holds each entry to its declared
// size, so the bound covers the bytes really written too.
constexpr std::uint64_t kMostUnpacked = std::uint64_t{1} << 32;
constexpr std::uint32_t kLongestList = 1U << 26; // a thousand bytes for each file
constexpr std::size_t kBlock = 65536;
constexpr std::size_t kLongestLink = 1024;

class File {
public:
  explicit File(int descriptor) : descriptor_(descriptor) {}
  ~File() { Close(); }
  File(const File&) = delete;
  File& operator=(const File&) = delete;

  bool is_open() const { return descriptor_ >= 0; }
  // Gives 0 when the size can't be learned, which ReadDirectory refuses as too small for an end
  // record.
  std::uint64_t Size() const {
    struct stat status {};
    return fstat(descriptor_, &status) == 0 ? static_cast<std::uint64_t>(status.st_size) : 0;
  }
  // Fills all of `out`, or returns false.
  bool Read(std::uint64_t offset, std::span<std::uint8_t> out) const {
    while (!out.empty()) {
      // May give fewer bytes than asked, so the loop goes on behind them. A 0 is the file's end
      // and means that `out` can't be filled.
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
  // Sets the mode from the package, but lets the owner always read and write.
  bool SetMode(std::uint32_t mode) const { return mode == 0 || fchmod(descriptor_, (mode & 0777) | 0600) == 0; }
  bool Close() {
    // Gives the descriptor up before closing it, so that the destructor does nothing after an
    // explicit Close and can't close a number that has been handed out again.
    const int descriptor = std::exchange(descriptor_, -1);
    return descriptor < 0 || close(descriptor) == 0;
  }

private:
  int descriptor_;
};

// ---- The list of files

// Says where the list is, as the record at the package's end has it.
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
  base::Bytes tail(static_cast<std::size_t>(std::min(size, zip::kLongestTail)));
  if (size < zip::kEndRecordSize || !package.Read(size - tail.size(), tail)) {
    return refuse(Tr("the package can't be read"));
  }
  const std::optional<zip::EndRecord> end = zip::FindEndRecord(tail);
  if (!end) return refuse(Tr("the package isn't a zip file"));
  if (end->IsZip64() || end->is_split) {
    return refuse(Tr("the package is a kind of zip this version can't unpack (ZIP64 or split)"));
  }
  // Added in 64 bits: in 32, an offset of 0xFFFFFFF0 and a size of 0x20 would wrap to 0x10 and
  // pass.
  if (std::uint64_t{end->directory_offset} + end->directory_size > size) {
    return refuse(Tr("the package is damaged (its file list is outside it)"));
  }
  // Must come before the next line, which allocates as much as the package asks for.
  if (end->directory_size > kLongestList) return refuse(Tr("the package is damaged (its file list)"));
  Directory directory{.count = end->entries, .bytes = base::Bytes(end->directory_size)};
  if (!package.Read(end->directory_offset, directory.bytes)) return refuse(Tr("the package can't be read"));
  return directory;
}

// Without the cast, the bytes of letters beyond ASCII would be negative where char is signed, and
// count as control characters.
bool IsControl(char c) { return static_cast<unsigned char>(c) < 0x20; }

// Refuses names that could lead out of the folder, or that some system can't have.
bool IsSafePart(std::string_view part) {
  // The dot at the end also covers "." and "..", the empty part covers a leading or doubled slash,
  // and the colon covers a drive such as "C:".
  return !part.empty() && !part.ends_with('.') && !part.ends_with(' ') && std::ranges::none_of(part, [](char c) {
    return IsControl(c) || std::string_view("\"*<>?|:").find(c) != std::string_view::npos;
  });
}

// Turns backslashes into slashes before it splits, so that "a\..\b" is refused at its ".." just
// like "a/../b". One slash at the end is dropped; a second one leaves an empty part and is
// refused. `out` is set even when the result is false.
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

// Recognises the files that one system adds to packages made on it.
bool IsLitter(std::string_view name) {
  return name == "__MACOSX" || name.starts_with("__MACOSX/") || name == ".DS_Store" || name.ends_with("/.DS_Store");
}

// Reads the entries that are to be unpacked, under safe names.
std::optional<std::vector<Entry>> ReadEntries(const Directory& directory, std::string& error) {
  const auto refuse = [&](std::string sentence) {
    error = std::move(sentence);
    return std::nullopt;
  };
  std::vector<Entry> listed, entries;
  const bool is_sound = zip::ReadEntries(directory.bytes, directory.count, listed);
  std::uint64_t unpacked = 0;
  for (Entry& entry : listed) {
    // Must be settled before BareName, which cuts the last character off a folder's name.
    entry.is_folder = entry.is_folder || entry.name.ends_with('\\');
    // Kept apart because SafeName overwrites entry.name, while the message shows the name as the
    // package has it.
    const std::string name(entry.BareName());
    if (!SafeName(name, entry.name)) {
      return refuse(
          base::Fmt(Tr("the package holds a file name that isn't allowed: %s"), base::Printable(name).c_str()));
    }
    // Skipped ahead of the checks below, so such a file neither adds to the size nor gets the
    // package refused for its method.
    if (IsLitter(entry.name)) continue;
    if (entry.is_encrypted || !entry.HasKnownMethod() || entry.size == zip::kSizeIsElsewhere ||
        entry.packed_size == zip::kSizeIsElsewhere) {
      return refuse(base::Fmt(Tr("the package holds a file this version can't unpack: %s"), entry.name.c_str()));
    }
    // Can't overflow: the count has 16 bits and each size is below 4 GiB.
    unpacked += entry.size;
    if (unpacked > kMostUnpacked) return refuse(Tr("the package is far too large when unpacked"));
    entries.push_back(std::move(entry));
  }
  // Looked at after the loop, since `listed` holds the entries before the damage and a forbidden
  // name among them deserves its own message.
  if (!is_sound) return refuse(Tr("the package is damaged (its file list)"));
  return entries;
}

// ---- The files

// Takes the next unpacked bytes. False ends the unpacking.
using Sink = std::function<bool(base::ByteView)>;

// Unpacks one entry after the other, with the same buffer for all.
class Unpacker {
public:
  Unpacker(const File& package, const fs::path& folder) : package_(package), folder_(folder) {}

  bool Unpack(const Entry& entry, std::string& error);

private:
  bool IsBelowLink(const Entry& entry) const;
  bool UnpackLink(const Entry& entry, std::uint64_t start, const fs::path& target, std::string& error);
  bool UnpackFile(const Entry& entry, std::uint64_t start, const fs::path& target, std::string& error);
  // Returns true when exactly the bytes that the entry promises went into `sink`.
  bool Content(const Entry& entry, std::uint64_t start, const Sink& sink);
  bool ReadPacked(const Entry& entry, std::uint64_t start, const Sink& sink);
  bool Inflate(const Entry& entry, std::uint64_t start, const Sink& sink);

  // The package and the folder are only referred to and must outlive the Unpacker.
  const File& package_;
  const fs::path& folder_;
  // Overwritten by each piece that ReadPacked loads, so a sink must be done with its bytes when it
  // returns.
  base::Bytes packed_ = base::Bytes(kBlock);
};

bool Unpacker::Unpack(const Entry& entry, std::string& error) {
  const auto damaged = [&] { return Fail(error, base::Fmt(Tr("the package is damaged (%s)"), entry.name.c_str())); };
  // Must come before create_directories, which would follow a link from an earlier entry and make
  // folders where it leads.
  if (IsBelowLink(entry)) {
    return Fail(error, base::Fmt(Tr("the package writes through a link: %s"), entry.name.c_str()));
  }
  const fs::path target = folder_ / entry.name;
  std::error_code problem;
  fs::create_directories(entry.is_folder ? target : target.parent_path(), problem);
  if (problem) return detail::CantWrite(target, problem, error);
  if (entry.is_folder) return true;

  std::array<std::uint8_t, zip::kLocalHeaderSize> bytes{};
  const auto header = package_.Read(entry.local_offset, bytes) ? zip::ReadLocalHeader(bytes) : std::nullopt;
  if (!header) return damaged();
  // The data's place comes from the local header's own lengths, as its extra field may be longer
  // or shorter than the one in the list. The sizes come from the list, so it doesn't matter when
  // the header leaves them out.
  const std::uint64_t start = entry.local_offset + header->size;
  if (start + entry.packed_size > package_.Size()) return damaged();

  // An earlier entry of the same name goes first. It may be a link, and nothing may be written to where that leads.
  unlink(target.c_str());
  // An entry whose mode isn't known has mode 0 and becomes a plain file.
  return S_ISLNK(entry.UnixMode()) ? UnpackLink(entry, start, target, error) : UnpackFile(entry, start, target, error);
}

// Looks at each folder on the way to the entry: "a" and "a/b" for the file "a/b/c". The slash
// added to a folder's name brings in its own last part as well. A file's last part needs no look,
// because Unpack unlinks it.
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
  // The size is judged first, so that Content never gathers more than 1024 bytes here.
  const bool complete = entry.size <= kLongestLink && Content(entry, start, [&](base::ByteView bytes) {
                          leads_to.append(bytes.begin(), bytes.end());
                          return true;
                        });
  // The system reads a link's text up to the first NUL, so a longer text would make another link
  // than the one looked at here.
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
  // O_EXCL makes this fail when something still has the name after the unlink in Unpack, such as a
  // folder.
  File file(open(target.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_NOFOLLOW | O_CLOEXEC, 0666));
  int problem = file.is_open() ? 0 : errno;
  const bool complete = problem == 0 && Content(entry, start, [&](base::ByteView bytes) {
                          // Takes errno before another call can change it. It also tells a failed
                          // write from a damaged package, as Content gives false for both.
                          if (!file.Write(bytes)) problem = errno;
                          return problem == 0;
                        });
  // A mode of 0100555 becomes 0755; a mode of 0 leaves what `open` gave.
  const bool has_mode = complete && file.SetMode(entry.UnixMode());
  // Some file systems report a failed write only on closing, so the file is closed before success
  // is claimed. An earlier problem is kept.
  if (!file.Close() && problem == 0) problem = errno;
  if (problem != 0) return detail::CantWrite(target, {problem, std::generic_category()}, error);
  if (!complete) {
    return Fail(error, base::Fmt(Tr("the package is damaged: %s doesn't unpack correctly"), entry.name.c_str()));
  }
  return has_mode || Fail(error, base::Fmt(Tr("a file's permissions couldn't be set: %s"), entry.name.c_str()));
}

bool Unpacker::Content(const Entry& entry, std::uint64_t start, const Sink& sink) {
  std::uint64_t done = 0;
  uLong crc = crc32(0, nullptr, 0);
  const Sink counted = [&](base::ByteView bytes) {
    // Counted before the piece is passed on. With a size of 100000 and two pieces of 65536, the
    // second brings `done` to 131072 and is refused unwritten.
    done += bytes.size();
    crc = crc32(crc, bytes.data(), static_cast<uInt>(bytes.size()));
    return done <= entry.size && sink(bytes);
  };
  const bool read = entry.method == Entry::kStored ? ReadPacked(entry, start, counted) : Inflate(entry, start, counted);
  // A stored entry whose two sizes differ fails here too. An empty one sends no piece and needs a
  // checksum of 0.
  return read && done == entry.size && crc == entry.crc;
}

// Hands 70000 packed bytes to `sink` as pieces of 65536 and 4464. The sink is Content's own for a
// stored entry, and the inflater for a deflated one.
bool Unpacker::ReadPacked(const Entry& entry, std::uint64_t start, const Sink& sink) {
  for (std::uint64_t left = entry.packed_size; left > 0;) {
    const std::span piece = std::span(packed_).first(static_cast<std::size_t>(std::min<std::uint64_t>(left, kBlock)));
    if (!package_.Read(start, piece) || !sink(piece)) return false;
    start += piece.size();
    left -= piece.size();
  }
  return true;
}

bool Unpacker::Inflate(const Entry& entry, std::uint64_t start, const Sink& sink) {
  zip::Inflater inflater(zip::Wrapping::kNone);
  const auto unpack = [&](base::ByteView packed) { return inflater.Unpack(packed, sink); };
  // The inflater also returns true when it merely runs out of bytes, so only finished() reveals a
  // stream that was cut short.
  return inflater.started() && ReadPacked(entry, start, unpack) && inflater.finished();
}

} // namespace

bool ExtractZip(const fs::path& package_path, const fs::path& folder, std::string& error,
                const std::function<bool()>& stop) {
  // O_NONBLOCK keeps the call from waiting forever for a writer when the path is a named pipe.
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
    // Asked between entries, so an entry that has been started is finished first.
    if (stop && stop()) return Fail(error, std::string(kStopped));
    if (!unpacker.Unpack(entry, error)) return false;
  }
  // Look at the links once all are there: a later one can change where an earlier one leads.
  return detail::LinksStayInside(folder, error);
}

} // namespace engine::update
