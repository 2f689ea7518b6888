#include "base/text.h"
#include "platform/disc_image/internal.h"

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <fcntl.h>
#include <sys/stat.h>
#include <system_error>
#include <unistd.h>

namespace disc_image {
namespace {

Failure FailBySystem() {
  std::string reason = std::generic_category().message(errno);
  reason[0] = base::AsciiLower(reason[0]);
  return Fail(std::move(reason));
}

} // namespace

std::optional<base::Bytes> ReadPiece(const Source& source, std::uint64_t offset, std::uint64_t length,
                                     std::uint64_t limit) {
  if (length > limit) return FailDamaged();
  if (!Fits(offset, length, source.size())) return Fail("the image is cut short");
  base::Bytes bytes(static_cast<std::size_t>(length));
  if (!source.Read(offset, bytes)) return std::nullopt;
  return bytes;
}

std::shared_ptr<HostFile> HostFile::Open(const std::filesystem::path& path) {
  auto file = std::make_shared<HostFile>();
  if (!file->Append(path)) return nullptr;
  return file;
}

bool HostFile::Append(const std::filesystem::path& path) {
  // Without O_NONBLOCK a pipe in the file's place would hold the program up.
  const int descriptor = open(path.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK);
  if (descriptor < 0) return FailBySystem();
  struct stat status {};
  if (fstat(descriptor, &status) != 0 || !S_ISREG(status.st_mode)) {
    close(descriptor);
    return Fail("not a file");
  }
  size_ += static_cast<std::uint64_t>(status.st_size);
  parts_.push_back({descriptor, size_});
  return true;
}

HostFile::~HostFile() {
  for (const Part& part : parts_) close(part.descriptor);
}

bool HostFile::Read(std::uint64_t offset, std::span<std::uint8_t> out) const {
  if (!Fits(offset, out.size(), size_)) return Fail("the image is cut short");
  std::uint64_t start = 0;
  for (const Part& part : parts_) {
    while (!out.empty() && offset < part.end) {
      const std::size_t wanted = std::min<std::uint64_t>(out.size(), part.end - offset);
      const ssize_t count = pread(part.descriptor, out.data(), wanted, static_cast<off_t>(offset - start));
      if (count < 0 && errno == EINTR) continue;
      if (count < 0) return FailBySystem();
      if (count == 0) return Fail("the image became shorter");
      out = out.subspan(static_cast<std::size_t>(count));
      offset += static_cast<std::uint64_t>(count);
    }
    start = part.end;
  }
  return true;
}

bool PatchedSource::Read(std::uint64_t offset, std::span<std::uint8_t> out) const {
  if (!Fits(offset, out.size(), size_)) return Fail("the disc ends too early");
  if (!source_->Read(start_ + offset, out)) return false;
  for (const auto& [at, bytes] : patches_) {
    const std::uint64_t first = std::max(at, offset);
    const std::uint64_t end = std::min(at + bytes.size(), offset + out.size());
    if (first < end) std::memcpy(out.data() + (first - offset), bytes.data() + (first - at), end - first);
  }
  return true;
}

bool BlockSource::Read(std::uint64_t offset, std::span<std::uint8_t> out) const {
  if (!Fits(offset, out.size(), size())) return Fail("the disc ends too early");
  while (!out.empty()) {
    const Block block = BlockAt(offset);
    const std::uint64_t skip = offset - block.start;
    const std::size_t count = std::min<std::uint64_t>(out.size(), block.size - skip);
    if (count == block.size) {
      if (!Unpack(block, out.first(count))) return false;
    } else {
      const Unpacked bytes = UnpackAndKeep(block);
      if (!bytes) return false;
      std::memcpy(out.data(), bytes->data() + skip, count);
    }
    offset += count;
    out = out.subspan(count);
  }
  return true;
}

BlockSource::Unpacked BlockSource::Kept(std::uint64_t start) const {
  const std::scoped_lock lock(lock_);
  const auto found =
      std::find_if(kept_.rbegin(), kept_.rend(), [&](const auto& entry) { return entry.first == start; });
  return found == kept_.rend() ? nullptr : found->second;
}

void BlockSource::MakeRoom(std::uint64_t size) const {
  constexpr std::uint64_t kMostBytes = 64 << 20;
  constexpr std::size_t kMostBlocks = 2048;
  while (!kept_.empty() && (kept_bytes_ + size > kMostBytes || kept_.size() >= kMostBlocks)) {
    kept_bytes_ -= kept_.front().second->size();
    kept_.pop_front();
  }
}

BlockSource::Unpacked BlockSource::UnpackAndKeep(const Block& block) const {
  if (Unpacked kept = Kept(block.start)) return kept;
  {
    // Make room before unpacking: a single block may be as large as all that is kept.
    const std::scoped_lock lock(lock_);
    MakeRoom(block.size);
  }
  auto bytes = std::make_shared<base::Bytes>(static_cast<std::size_t>(block.size));
  if (!Unpack(block, *bytes)) return nullptr;
  const std::scoped_lock lock(lock_);
  MakeRoom(block.size);
  kept_.emplace_back(block.start, bytes);
  kept_bytes_ += block.size;
  return bytes;
}

} // namespace disc_image
