#include "platform/disc/disc.h"

#include "base/text.h"
#include "platform/disc/disc_file.h"
#include "platform/disc/sha1.h"
#include "platform/disc_image/data_partition.h"
#include "platform/disc_image/read_ahead.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <exception>
#include <unordered_map>

namespace {

constexpr std::size_t kIdLength = 6;

// The open disc's content.
std::optional<disc_image::DataPartition> sPartition;
std::vector<disc_image::DiscFile> sFiles;
base::Bytes sDol;
char sGameId[kIdLength + 1];

// The offsets by lower-case path. They stay when the disc is closed.
std::unordered_map<std::string, std::uint32_t> sFileOffsets;

std::filesystem::path sWiiKeyFile;

std::string lower_path(std::string_view path) {
  path.remove_prefix(std::min(path.find_first_not_of("/\\"), path.size()));
  return base::AsciiLower(path);
}

// Turns an exception into a failure, because C callers can't take one.
template <typename Result, typename Work>
Result Guarded(Result failure, const Work& work) {
  try {
    return work();
  } catch (const std::exception&) {
    return failure;
  }
}

void WriteText(char* out, std::size_t size, const char* text) {
  if (out != nullptr && size != 0) std::snprintf(out, size, "%s", text);
}

bool FailToOpen(const char* what, char* error, std::size_t error_size) {
  const std::string& reason = disc_image::LastError();
  WriteText(error, error_size, base::Fmt("%s%s%s", what, reason.empty() ? "" : ": ", reason.c_str()).c_str());
  PortDisc_Close();
  return false;
}

bool Open(const char* path, char* error, std::size_t error_size) {
  const std::optional<disc_image::Disc> disc = disc_image::OpenDisc(path);
  if (!disc) return FailToOpen("Could not open the disc image", error, error_size);
  sPartition = disc_image::DataPartition::Open(*disc, sWiiKeyFile);
  if (!sPartition) return FailToOpen("Could not read the disc's game data", error, error_size);
  const std::optional<base::Bytes> header = sPartition->ReadHeader();
  std::optional<base::Bytes> program = header ? sPartition->ReadMainProgram() : std::nullopt;
  if (!program) return FailToOpen("The disc has no main program (main.dol)", error, error_size);
  std::optional<std::vector<disc_image::DiscFile>> files = sPartition->ReadFileTable();
  if (!files) return FailToOpen("Could not read the disc's list of files", error, error_size);

  std::memcpy(sGameId, header->data(), kIdLength);
  sDol = std::move(*program);
  sFiles = std::move(*files);
  sFileOffsets.clear();
  for (const disc_image::DiscFile& file : sFiles) sFileOffsets[lower_path(file.path)] = file.offset;
  return true;
}

// Copies a text of the disc's header without the blanks or NULs that fill it up.
template <std::size_t kSize>
void CopyField(char (&out)[kSize], const base::BigEndian& header, std::uint64_t offset) {
  std::string_view text = header.Text(offset, kSize - 1);
  text = text.substr(0, text.find_last_not_of(' ') + 1);
  out[text.copy(out, text.size())] = '\0';
}

const char* FormatName(disc_image::Format format) {
  switch (format) {
  case disc_image::Format::kIso:
    return "ISO";
  case disc_image::Format::kCiso:
    return "CISO";
  case disc_image::Format::kGcz:
    return "GCZ";
  case disc_image::Format::kNfs:
    return "NFS";
  case disc_image::Format::kRvz:
    return "RVZ";
  case disc_image::Format::kWbfs:
    return "WBFS";
  case disc_image::Format::kWia:
    return "WIA";
  case disc_image::Format::kTgc:
    return "TGC";
  }
  return "unknown";
}

// Whether images of this format hold the complete disc. Others leave out what no file uses.
bool HoldsWholeDisc(disc_image::Format format) {
  using enum disc_image::Format;
  return format == kIso || format == kGcz || format == kRvz || format == kWia;
}

int KindOf(base::ByteView header) {
  if (disc_image::IsGameCube(header)) return kPortDiscGameCube;
  return disc_image::IsWii(header) ? kPortDiscWii : kPortDiscOther;
}

bool Probe(const char* path, PortDiscProbeInfo& info) {
  constexpr std::size_t kHeader = 1024;
  constexpr std::uint64_t kShrunkenMark = 512;
  const std::optional<disc_image::Disc> disc = disc_image::OpenDisc(path);
  base::Bytes bytes(kHeader);
  if (!disc || !disc->content->Read(0, bytes)) return false;
  const base::BigEndian header(bytes);
  info.kind = KindOf(bytes);
  CopyField(info.game_id, header, 0);
  CopyField(info.title, header, 0x20);
  info.disc_number = header.U8(6);
  info.version = header.U8(7);
  info.size = disc->content->size();
  const bool shrunken = header.Text(kShrunkenMark, 4) == "NKIT";
  info.format = shrunken ? "NKit" : FormatName(disc->format);
  info.lossless = !shrunken && HoldsWholeDisc(disc->format);
  return true;
}

int HashSha1(const char* path, bool (*progress)(uint64_t, uint64_t, void*), void* user, char* hex) {
  constexpr unsigned kReadAheadThreads = 2;
  constexpr std::uint64_t kReportEvery = 16 << 20;
  const std::optional<disc_image::Disc> disc = disc_image::OpenDisc(path);
  if (!disc) return kPortDiscHashFailed;
  const std::uint64_t total = disc->content->size();
  disc_image::ReadAhead reader(disc->content, kReadAheadThreads);
  PortSha1Ctx sha1;
  PortSha1_Begin(&sha1);
  std::uint64_t done = 0;
  for (std::uint64_t next_report = 0;;) {
    if (progress != nullptr && done >= next_report) {
      if (!progress(done, total, user)) return kPortDiscHashCancelled;
      next_report = done + kReportEvery;
    }
    const std::optional<base::ByteView> bytes = reader.Next();
    if (!bytes) return kPortDiscHashFailed;
    if (bytes->empty()) break;
    PortSha1_Add(&sha1, bytes->data(), bytes->size());
    done += bytes->size();
  }
  if (progress != nullptr) progress(done, total, user);
  PortSha1_FinishHex(&sha1, hex);
  return kPortDiscHashDone;
}

// Finds a file of the open disc. Null when the disc has none of that name, or the image ends before the file does.
const disc_image::DiscFile* FindWholeFile(const std::string& path) {
  const disc_image::DiscFile* file = sPartition ? disc_image::FindFile(sFiles, path) : nullptr;
  return file != nullptr && sPartition->Holds(*file) ? file : nullptr;
}

bool Read(const disc_image::DiscFile& file, std::span<std::uint8_t> content) {
  return Guarded(false, [&] { return sPartition->ReadFile(file, 0, content); });
}

} // namespace

namespace port_disc {

ReadFailed::ReadFailed(const std::string& file_name, const std::string& why)
    : std::runtime_error(file_name + " can't be read from the disc image (" + why + ")"), file(file_name), reason(why) {
}

std::optional<base::Bytes> ReadOriginalFile(const std::string& path) {
  if (const disc_image::DiscFile* file = FindWholeFile(path)) {
    base::Bytes content(file->size);
    if (Read(*file, content)) return content;
  }
  const bool is_open = sGameId[0] != '\0'; // check this too, for the offsets outlast the disc
  if (is_open && PortDisc_FileDiscOffset(path.c_str(), nullptr)) throw ReadFailed(path, disc_image::LastError());
  return std::nullopt;
}

} // namespace port_disc

bool PortDisc_Open(const char* path, char* error, size_t error_size) {
  PortDisc_Close();
  try {
    return Open(path, error, error_size);
  } catch (const std::exception&) {
    PortDisc_Close();
    WriteText(error, error_size, "Could not open the disc image: not enough memory");
    return false;
  }
}

void PortDisc_Close() {
  sPartition.reset();
  sFiles = {};
  sDol = {};
  sGameId[0] = '\0';
}

const char* PortDisc_GameId() { return sGameId; }

const uint8_t* PortDisc_Dol(size_t* size) {
  if (size != nullptr) *size = sDol.size();
  return sDol.empty() ? nullptr : sDol.data();
}

void PortDisc_ListFiles(void (*callback)(const char* path, uint32_t size, void* user), void* user) {
  for (const disc_image::DiscFile& file : sFiles) callback(file.path.c_str(), file.size, user);
}

bool PortDisc_FileDiscOffset(const char* path, uint32_t* offset) {
  if (path == nullptr) return false;
  const auto found = sFileOffsets.find(lower_path(path));
  if (found == sFileOffsets.end()) return false;
  if (offset != nullptr) *offset = found->second;
  return true;
}

void* PortDisc_ReadOriginalFile(const char* path, size_t* size) {
  const disc_image::DiscFile* file = path == nullptr ? nullptr : FindWholeFile(path);
  if (file == nullptr) return nullptr;
  auto* content = static_cast<std::uint8_t*>(std::malloc(std::max<std::size_t>(file->size, 1)));
  if (content == nullptr) return nullptr;
  if (!Read(*file, {content, file->size})) {
    std::free(content);
    return nullptr;
  }
  if (size != nullptr) *size = file->size;
  return content;
}

void PortDisc_Free(const void* buffer) { std::free(const_cast<void*>(buffer)); }

int PortDisc_Probe(const char* path, PortDiscProbeInfo* info, char* error, size_t error_size) {
  PortDiscProbeInfo found{};
  found.format = "unknown";
  WriteText(error, error_size, "");
  if (!Guarded(false, [&] { return Probe(path, found); })) {
    const std::string& reason = disc_image::LastError();
    WriteText(error, error_size, reason.empty() ? "unknown reason" : reason.c_str());
  }
  if (info != nullptr) *info = found;
  return found.kind;
}

int PortDisc_HashSha1(const char* path, bool (*progress)(uint64_t done, uint64_t total, void* user), void* user,
                      char* hex) {
  hex[0] = '\0';
  return Guarded(int{kPortDiscHashFailed}, [&] { return HashSha1(path, progress, user, hex); });
}

void PortDisc_SetWiiKeyFile(const char* path) { sWiiKeyFile = path != nullptr ? path : ""; }
