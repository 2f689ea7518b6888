// The parts that the readers of the containers share.
#pragma once

#include "platform/disc_image/disc_image.h"

#include <algorithm>
#include <array>
#include <concepts>
#include <deque>
#include <mutex>
#include <utility>
#include <vector>

namespace disc_image {

// The result of a function that failed. It turns into false, nothing or null.
struct Failure {
  // Takes part only where a bool is wanted, so that a failure can't pass for the number 0.
  template <std::same_as<bool> T>
  operator T() const {
    return false;
  }
  template <typename T>
  operator std::optional<T>() const {
    return std::nullopt;
  }
  template <typename T>
  operator std::shared_ptr<T>() const {
    return nullptr;
  }
};

// Keeps the reason for `LastError`, and returns a failure.
Failure Fail(std::string reason);
Failure FailDamaged();

constexpr std::uint64_t kClusterSize = 0x8000;
constexpr std::uint64_t kLargestDisc = std::uint64_t{16} << 30;

constexpr bool Fits(std::uint64_t offset, std::uint64_t length, std::uint64_t limit) {
  return length <= limit && offset <= limit - length;
}
constexpr std::uint64_t DivideUp(std::uint64_t a, std::uint64_t b) { return a / b + (a % b != 0); }

// Stands in for reading what an image leaves out. Always succeeds.
inline bool FillWithZeros(std::span<std::uint8_t> out) {
  std::ranges::fill(out, std::uint8_t{0});
  return true;
}

// Reads a piece that a table promises. `limit` is the greatest length that makes sense.
std::optional<base::Bytes> ReadPiece(const Source& source, std::uint64_t offset, std::uint64_t length,
                                     std::uint64_t limit);

// An image file, which may go on in further files.
class HostFile final : public Source {
public:
  static std::shared_ptr<HostFile> Open(const std::filesystem::path& path);
  HostFile() = default;
  ~HostFile() override;
  HostFile(const HostFile&) = delete;
  HostFile& operator=(const HostFile&) = delete;

  // Appends a further file. False when there is no such file.
  bool Append(const std::filesystem::path& path);

  std::uint64_t size() const override { return size_; }
  bool Read(std::uint64_t offset, std::span<std::uint8_t> out) const override;

private:
  struct Part {
    int descriptor;
    std::uint64_t end; // the offset at which the next part begins
  };

  std::vector<Part> parts_;
  std::uint64_t size_ = 0;
};

// A stretch of another source, with some of its bytes replaced.
class PatchedSource final : public Source {
public:
  PatchedSource(std::shared_ptr<const Source> source, std::uint64_t start, std::uint64_t size)
      : source_(std::move(source)), start_(start), size_(size) {}

  void Patch(std::uint64_t offset, base::Bytes bytes) { patches_.emplace_back(offset, std::move(bytes)); }

  std::uint64_t size() const override { return size_; }
  std::uint64_t block_size() const override { return source_->block_size(); }
  bool Read(std::uint64_t offset, std::span<std::uint8_t> out) const override;

private:
  std::shared_ptr<const Source> source_;
  std::uint64_t start_;
  std::uint64_t size_;
  std::vector<std::pair<std::uint64_t, base::Bytes>> patches_;
};

// Bytes that are stored in blocks, each of which can only be unpacked as a whole.
class BlockSource : public Source {
public:
  bool Read(std::uint64_t offset, std::span<std::uint8_t> out) const final;

protected:
  struct Block {
    std::uint64_t start = 0;
    std::uint64_t size = 0;
  };

  // The block that holds the byte at `offset`, which is less than `size()`.
  virtual Block BlockAt(std::uint64_t offset) const = 0;
  virtual bool Unpack(const Block& block, std::span<std::uint8_t> out) const = 0;

private:
  using Unpacked = std::shared_ptr<const base::Bytes>;

  Unpacked Kept(std::uint64_t start) const;
  void MakeRoom(std::uint64_t size) const;
  Unpacked UnpackAndKeep(const Block& block) const;

  // The blocks that were unpacked last, oldest first.
  mutable std::mutex lock_;
  mutable std::deque<std::pair<std::uint64_t, Unpacked>> kept_;
  mutable std::uint64_t kept_bytes_ = 0;
};

using Sha1 = std::array<std::uint8_t, 20>;
Sha1 Sha1Of(base::ByteView bytes);
bool HasSha1(base::ByteView bytes, base::ByteView expected);

using AesBlock = std::array<std::uint8_t, 16>;
bool AesDecrypt(const AesBlock& key, const AesBlock& start, base::ByteView in, std::span<std::uint8_t> out);

// Each of these opens one kind of container. `file` begins with the container's mark.
std::optional<Disc> OpenCiso(std::shared_ptr<const HostFile> file);
std::optional<Disc> OpenWbfs(std::shared_ptr<const HostFile> file);
std::optional<Disc> OpenGcz(std::shared_ptr<const HostFile> file);
std::optional<Disc> OpenWia(std::shared_ptr<const HostFile> file);
std::optional<Disc> OpenTgc(std::shared_ptr<const HostFile> file);
std::optional<Disc> OpenNfs(std::shared_ptr<const HostFile> file, const std::filesystem::path& key_file);

} // namespace disc_image
