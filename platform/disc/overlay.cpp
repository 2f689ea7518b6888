#include "platform/disc/overlay.h"

#include "base/bytes.h"
#include "base/text.h"
#include "platform/disc/disc.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <exception>
#include <filesystem>
#include <unordered_map>

namespace port_disc {
namespace {

struct Installed {
  std::vector<std::unique_ptr<OverlayEntry>> entries;
  std::unordered_map<std::string, const OverlayEntry*> by_key;
};

Installed sOverlay;

std::string PlainSlashes(std::string_view path) {
  path.remove_prefix(std::min(path.find_first_not_of("/\\"), path.size()));
  std::string plain(path);
  std::ranges::replace(plain, '\\', '/');
  return plain;
}

// Returns null when the item can't stand for a file.
std::unique_ptr<OverlayEntry> MakeEntry(const PortDiscOverlayFile& item) {
  constexpr std::uint64_t kTooLong = std::uint64_t{1} << 32;
  if (item.path == nullptr || item.path[0] == '\0') return nullptr;
  auto entry = std::make_unique<OverlayEntry>();
  entry->path = PlainSlashes(item.path);
  if (item.data != nullptr) {
    if (item.size >= kTooLong) return nullptr;
    const auto* bytes = static_cast<const std::uint8_t*>(item.data);
    entry->bytes.assign(bytes, bytes + item.size);
  }
  if (item.file != nullptr) {
    std::error_code error;
    entry->file = item.file;
    if (!std::filesystem::is_regular_file(entry->file, error)) return nullptr;
    entry->size = std::filesystem::file_size(entry->file, error);
    if (error || entry->size >= kTooLong) return nullptr;
    return entry;
  }
  if (item.data == nullptr && item.size != 0) return nullptr;
  entry->in_memory = true;
  entry->size = item.size;
  return entry;
}

bool Install(const PortDiscOverlayFile* files, std::size_t count) {
  Installed overlay;
  for (std::size_t i = 0; i < count; ++i) {
    std::unique_ptr<OverlayEntry> entry = MakeEntry(files[i]);
    if (!entry || !overlay.by_key.emplace(PathKey(entry->path), entry.get()).second) return false;
    overlay.entries.push_back(std::move(entry));
  }
  sOverlay = std::move(overlay);
  return true;
}

} // namespace

std::string PathKey(std::string_view path) {
  std::string key;
  for (const char c : path) {
    const char unified = c == '\\' ? '/' : base::AsciiLower(c);
    if (unified != '/' || (!key.empty() && key.back() != '/')) key += unified;
  }
  if (!key.empty() && key.back() == '/') key.pop_back();
  return key;
}

const std::vector<std::unique_ptr<OverlayEntry>>& Overlay() { return sOverlay.entries; }

const OverlayEntry* FindOverlay(std::string_view path) {
  if (sOverlay.entries.empty()) return nullptr;
  const auto found = sOverlay.by_key.find(PathKey(path));
  return found == sOverlay.by_key.end() ? nullptr : found->second;
}

OverlayReader::OverlayReader(const OverlayEntry& entry) : entry_(entry) {
  if (entry.in_memory) return;
  file_.reset(std::fopen(entry.file.c_str(), "rbe"));
  ok_ = file_ != nullptr;
}

long OverlayReader::Read(std::uint8_t* out, std::size_t n) {
  if (!ok_) return -1;
  if (position_ >= entry_.size) return 0;
  const std::size_t count = std::min<std::uint64_t>(n, entry_.size - position_);
  if (file_) {
    if (fseeko(file_.get(), static_cast<off_t>(position_), SEEK_SET) != 0) return -1;
    if (std::fread(out, 1, count, file_.get()) != count) return -1;
  }
  std::ranges::copy(base::BigEndian(entry_.bytes).Slice(position_, count), out);
  position_ += count;
  return static_cast<long>(count);
}

long long OverlayReader::Seek(long long offset, int whence) {
  const std::uint64_t from = whence == 0 ? 0 : whence == 1 ? position_ : entry_.size;
  long long target = 0;
  if (__builtin_add_overflow(static_cast<long long>(from), offset, &target) || target < 0) return -1;
  position_ = static_cast<std::uint64_t>(target);
  return target;
}

} // namespace port_disc

bool PortDisc_SetOverlay(const PortDiscOverlayFile* files, size_t count) {
  try {
    return port_disc::Install(files, count);
  } catch (const std::exception&) { // memory has run out
    return false;
  }
}

size_t PortDisc_OverlayCount() { return port_disc::Overlay().size(); }

const void* PortDisc_ReadFile(const char* path, size_t* size) {
  const port_disc::OverlayEntry* entry = path == nullptr ? nullptr : port_disc::FindOverlay(path);
  if (entry == nullptr) return PortDisc_ReadOriginalFile(path, size);
  const auto length = static_cast<std::size_t>(entry->size);
  auto* content = static_cast<std::uint8_t*>(std::malloc(std::max<std::size_t>(length, 1)));
  if (content == nullptr) return nullptr;
  if (port_disc::OverlayReader(*entry).Read(content, length) != static_cast<long>(length)) {
    std::free(content);
    return nullptr;
  }
  if (size != nullptr) *size = length;
  return content;
}
