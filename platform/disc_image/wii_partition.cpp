#include "platform/disc_image/wii_partition.h"

#include "base/files.h"
#include "base/text.h"
#include "platform/disc_image/internal.h"

#include <algorithm>
#include <charconv>

namespace disc_image {
namespace {

constexpr std::uint64_t kHashes = 0x400; // the length of the hashes before each cluster's data
constexpr std::uint64_t kClusterData = kClusterSize - kHashes;
constexpr const char* kOpensWithoutKey = "; an RVZ or WIA copy of the disc opens without a key";

// Reads data that lies in clusters on the disc, encrypted when there is a key.
class ClusterSource final : public BlockSource {
public:
  ClusterSource(std::shared_ptr<const Source> disc, std::uint64_t start, std::uint64_t clusters,
                std::optional<AesBlock> title_key)
      : disc_(std::move(disc)), start_(start), clusters_(clusters), title_key_(title_key) {}

  std::uint64_t size() const override { return clusters_ * kClusterData; }
  std::uint64_t block_size() const override { return kClusterData; }

protected:
  Block BlockAt(std::uint64_t offset) const override { return {offset / kClusterData * kClusterData, kClusterData}; }

  bool Unpack(const Block& block, std::span<std::uint8_t> out) const override {
    constexpr std::ptrdiff_t kStartValue = 0x3D0;
    const std::uint64_t place = start_ + block.start / kClusterData * kClusterSize;
    if (!title_key_) return disc_->Read(place + kHashes, out);
    std::array<std::uint8_t, kClusterSize> cluster;
    if (!disc_->Read(place, cluster)) return false;
    AesBlock start{};
    std::copy_n(cluster.begin() + kStartValue, start.size(), start.begin());
    return AesDecrypt(*title_key_, start, std::span(cluster).subspan(kHashes), out);
  }

private:
  std::shared_ptr<const Source> disc_;
  std::uint64_t start_;
  std::uint64_t clusters_;
  std::optional<AesBlock> title_key_;
};

std::optional<std::uint64_t> FindDataPartition(const Source& disc) {
  constexpr std::uint64_t kTables = 0x40000;
  constexpr std::uint64_t kTableCount = 4;
  constexpr std::uint64_t kMostPartitions = 255;
  constexpr std::uint64_t kEntry = 8;
  constexpr std::uint32_t kGameData = 0;
  const std::optional<base::Bytes> tables = ReadPiece(disc, kTables, kEntry * kTableCount, kEntry * kTableCount);
  if (!tables) return std::nullopt;
  const base::BigEndian in(*tables);
  for (std::uint64_t at = 0; at < in.size(); at += kEntry) {
    const std::uint64_t size = kEntry * in.U32(at);
    if (size == 0) continue;
    const auto table = ReadPiece(disc, std::uint64_t{in.U32(at + 4)} << 2, size, kEntry * kMostPartitions);
    if (!table) return std::nullopt;
    const base::BigEndian entries(*table);
    for (std::uint64_t entry = 0; entry < size; entry += kEntry) {
      if (entries.U32(entry + 4) == kGameData) return std::uint64_t{entries.U32(entry)} << 2;
    }
  }
  return Fail("the disc has no data partition");
}

std::optional<AesBlock> ParseKey(base::ByteView file) {
  AesBlock key{};
  if (file.size() == key.size()) {
    std::ranges::copy(file, key.begin());
    return key;
  }
  std::string_view digits(reinterpret_cast<const char*>(file.data()), file.size());
  digits = digits.substr(0, digits.find_last_not_of(" \t\r\n") + 1);
  if (digits.size() != 2 * key.size()) return std::nullopt;
  for (std::size_t i = 0; i < key.size(); ++i) {
    const char* pair = digits.data() + 2 * i;
    if (std::from_chars(pair, pair + 2, key[i], 16).ptr != pair + 2) return std::nullopt;
  }
  return key;
}

std::optional<AesBlock> ReadCommonKey(const std::filesystem::path& file) {
  constexpr std::uint64_t kLongest = 4096;
  std::error_code error;
  const std::optional<base::Bytes> content = base::ReadFile(file, kLongest, error);
  if (!content) {
    return Fail("the disc is encrypted and the file with the Wii common key is missing" +
                (file.empty() ? "" : ": " + file.string()) + kOpensWithoutKey);
  }
  const std::optional<AesBlock> key = ParseKey(*content);
  if (!key) return Fail("the file with the Wii common key must hold 16 bytes or 32 hexadecimal digits");
  return key;
}

std::optional<AesBlock> TitleKey(base::ByteView partition_header, const AesBlock& common_key) {
  constexpr std::uint64_t kEncryptedKey = 0x1BF;
  constexpr std::uint64_t kTitleId = 0x1DC;
  const base::BigEndian in(partition_header);
  AesBlock start{};
  std::ranges::copy(in.Slice(kTitleId, 8), start.begin());
  AesBlock key{};
  if (!AesDecrypt(common_key, start, in.Slice(kEncryptedKey, key.size()), key)) return std::nullopt;
  return key;
}

// Whether the data isn't encrypted. Some tools decrypt an image without saying so in its header; the first hash of a
// cluster gives them away.
bool IsPlain(const Source& disc, std::uint64_t data_at) {
  std::array<std::uint8_t, 2 * kHashes> start{};
  const std::span bytes(start);
  return disc.Read(data_at, bytes) && HasSha1(bytes.subspan(kHashes), bytes.first(sizeof(Sha1)));
}

} // namespace

std::shared_ptr<const Source> OpenWiiData(const Disc& disc, const std::filesystem::path& key_file) {
  constexpr std::uint64_t kHeader = 0x2C0;
  constexpr std::uint64_t kNotHashed = 0x60;
  constexpr std::uint64_t kNotEncrypted = 0x61;
  const std::optional<std::uint64_t> partition = FindDataPartition(*disc.content);
  if (!partition) return nullptr;
  const std::optional<base::Bytes> header = ReadPiece(*disc.content, *partition, kHeader, kHeader);
  std::array<std::uint8_t, kNotEncrypted + 1> disc_header{};
  if (!header || !disc.content->Read(0, disc_header)) return nullptr;
  const std::uint64_t data_at = *partition + (std::uint64_t{base::BigEndian(*header).U32(0x2B8)} << 2);
  const std::uint64_t data_size = std::uint64_t{base::BigEndian(*header).U32(0x2BC)} << 2;

  if (const auto stored = disc.partitions.find(data_at); stored != disc.partitions.end()) return stored->second;
  if (data_at >= disc.content->size()) return Fail("the image is cut short");
  const std::uint64_t left = disc.content->size() - data_at;
  if (disc_header[kNotHashed] != 0) return std::make_shared<PatchedSource>(disc.content, data_at, left);

  const std::uint64_t clusters = std::min(data_size, left) / kClusterSize;
  const bool plain = disc_header[kNotEncrypted] != 0 || disc.format == Format::kNfs || IsPlain(*disc.content, data_at);
  if (plain) return std::make_shared<ClusterSource>(disc.content, data_at, clusters, std::nullopt);

  const std::optional<AesBlock> common_key = ReadCommonKey(key_file);
  const std::optional<AesBlock> title_key = common_key ? TitleKey(*header, *common_key) : std::nullopt;
  if (!title_key) return nullptr;
  auto data = std::make_shared<ClusterSource>(disc.content, data_at, clusters, title_key);
  std::array<std::uint8_t, 0x20> start{};
  if (!data->Read(0, start)) return nullptr;
  if (!IsWii(start)) return Fail(std::string("the Wii common key doesn't fit this disc") + kOpensWithoutKey);
  return data;
}

} // namespace disc_image
