/*
 * Wraps a plain disc image in the container formats that disc readers have to open, and turns a
 * GameCube image into a Wii one. The simpler makers walk the disc in fixed blocks, leave out or
 * pack some, and note in a table where the rest went. WiaWriter reserves room for its heads,
 * appends packed groups, and fills in the heads when places and sizes are known. SignWia then adds
 * the checksums, innermost first, and can be called again on a changed image.
 */
#include "testkit/disc_containers.h"

#include "base/files.h"

#include <bzlib.h>
#include <lzma.h>
#include <openssl/evp.h>
#include <zlib.h>
#include <zstd.h>

#include <algorithm>

namespace containers {
namespace {

using base::Bytes;
using base::ByteView;
using disc_image::AesBlock;
using disc_image::kClusterSize;
using disc_image::Packing;

bool IsEmpty(ByteView bytes) {
  return std::ranges::all_of(bytes, [](std::uint8_t byte) { return byte == 0; });
}

// Encrypts in place with AES-128 in CBC mode. There is no final call, so no padding is added and
// the length has to be a multiple of 16, as it is for keys, hash blocks and clusters.
void Encrypt(const AesBlock& key, const AesBlock& start, std::span<std::uint8_t> bytes) {
  EVP_CIPHER_CTX* context = EVP_CIPHER_CTX_new();
  int count = 0;
  EVP_EncryptInit_ex(context, EVP_aes_128_cbc(), nullptr, key.data(), start.data());
  EVP_EncryptUpdate(context, bytes.data(), &count, bytes.data(), static_cast<int>(bytes.size()));
  EVP_CIPHER_CTX_free(context);
}

// Writes a raw stream without a head of its own. A reader therefore needs the bytes from
// LzmaProperties, and both functions must use the same preset and filter.
Bytes PackLzma(Packing packing, ByteView bytes) {
  lzma_options_lzma options;
  lzma_lzma_preset(&options, 1);
  const lzma_vli id = packing == Packing::kLzma ? LZMA_FILTER_LZMA1 : LZMA_FILTER_LZMA2;
  const lzma_filter filters[] = {{id, &options}, {LZMA_VLI_UNKNOWN, nullptr}};
  Bytes packed(bytes.size() * 2 + 1000);
  std::size_t length = 0;
  lzma_raw_buffer_encode(filters, nullptr, bytes.data(), bytes.size(), packed.data(), &length, packed.size());
  packed.resize(length);
  return packed;
}

Bytes LzmaProperties(Packing packing) {
  lzma_options_lzma options;
  lzma_lzma_preset(&options, 1);
  const lzma_filter filter{packing == Packing::kLzma ? LZMA_FILTER_LZMA1 : LZMA_FILTER_LZMA2, &options};
  std::uint32_t size = 0;
  lzma_properties_size(&size, &filter);
  Bytes properties(size);
  lzma_properties_encode(&filter, properties.data());
  return properties;
}

// Stores the data as two runs, each behind its offset and length; 5 bytes become runs of 2 and 3.
// The SHA-1 at the end covers the lists and both runs, so it has to be added last.
Bytes Purge(ByteView lists, ByteView data) {
  base::BigEndianWriter out;
  out.Add(lists);
  const std::size_t half = data.size() / 2;
  out.U32(0).U32(static_cast<std::uint32_t>(half)).Add(data.first(half));
  out.U32(static_cast<std::uint32_t>(half)).U32(static_cast<std::uint32_t>(data.size() - half)).Add(data.subspan(half));
  out.Add(disc_image::Sha1Of(out.bytes()));
  return out.Take();
}

// Packs a group's data. `lists` are the exceptions that stand in front of a partition's data.
Bytes Pack(Packing packing, Bytes lists, ByteView data) {
  // Only the unpacked forms pad the lists to a multiple of 4: two bytes become four. In the other
  // forms the lists are compressed together with the data and keep their length.
  if (packing == Packing::kNone || packing == Packing::kPurge) lists.resize((lists.size() + 3) / 4 * 4);
  if (packing == Packing::kPurge) return Purge(lists, data);
  Bytes all = std::move(lists);
  all.insert(all.end(), data.begin(), data.end());
  if (packing == Packing::kNone) return all;
  if (packing == Packing::kLzma || packing == Packing::kLzma2) return PackLzma(packing, all);

  // Twice the input and 1000 bytes more leave room for data that grows when packed, even when it
  // is very short.
  Bytes packed(all.size() * 2 + 1000);
  if (packing == Packing::kZstd) {
    packed.resize(ZSTD_compress(packed.data(), packed.size(), all.data(), all.size(), 1));
  } else {
    auto length = static_cast<unsigned>(packed.size());
    BZ2_bzBuffToBuffCompress(reinterpret_cast<char*>(packed.data()), &length, reinterpret_cast<char*>(all.data()),
                             static_cast<unsigned>(all.size()), 1, 0, 0);
    packed.resize(length);
  }
  return packed;
}

// Drops the 0x400 bytes of hashes in front of each cluster's data. The input has to consist of
// whole clusters.
Bytes WithoutHashes(ByteView clusters) {
  Bytes data;
  for (std::size_t at = 0; at < clusters.size(); at += kClusterSize) {
    const ByteView cluster = clusters.subspan(at, kClusterSize);
    data.insert(data.end(), cluster.begin() + 0x400, cluster.end());
  }
  return data;
}

class WiaWriter {
public:
  WiaWriter(ByteView disc, const WiaOptions& options) : disc_(disc), options_(options) {}

  Bytes Write() {
    // Holds the place of both heads, 0x124 bytes, so that the groups begin behind them.
    out_.Zeros(kRecord + kRecordSize);
    const std::uint64_t rest = options_.partition_data != 0 ? options_.partition_data : disc_.size();
    base::BigEndianWriter raw;
    // The entry begins at 0x80, because the first 0x80 bytes are kept in the record itself. The
    // groups still start at 0, which keeps their borders at multiples of the chunk size.
    raw.U64(0x80).U64(rest - 0x80).U32(0).U32(AddGroups(0, rest, false));
    base::BigEndianWriter partition;
    if (rest != disc_.size()) {
      // Has to be read before AddGroups raises the counter, since the partition's groups follow
      // the raw ones.
      const std::uint32_t first_group = groups_;
      const std::uint32_t count = AddGroups(rest, disc_.size(), true);
      const auto clusters = static_cast<std::uint32_t>((disc_.size() - rest) / kClusterSize);
      partition.Zeros(16)
          .U32(static_cast<std::uint32_t>(rest / kClusterSize))
          .U32(clusters)
          .U32(first_group)
          .U32(count);
      // An empty second range fills the entry up to 0x30 bytes, the entry size that FillHeads
      // states.
      partition.Zeros(16);
    }
    FillHeads(partition.bytes(), raw.bytes());
    Bytes image = out_.Take();
    SignWia(image);
    return image;
  }

private:
  static constexpr std::size_t kRecord = 0x48;
  static constexpr std::size_t kRecordSize = 0xDC;

  std::uint32_t AddGroups(std::uint64_t start, std::uint64_t end, bool partition) {
    const std::uint32_t before = groups_;
    for (std::uint64_t at = start; at < end; at += options_.chunk) {
      // The last chunk may be shorter. Within a partition, the start, the end and the chunk size
      // have to fall on cluster borders, as WithoutHashes takes whole clusters.
      const ByteView chunk = disc_.subspan(at, std::min<std::uint64_t>(options_.chunk, end - at));
      if (partition)
        AddGroup(Bytes(2), WithoutHashes(chunk));
      else
        AddGroup({}, chunk);
    }
    return groups_ - before;
  }

  void AddGroup(Bytes lists, ByteView data) {
    base::BigEndianWriter folded;
    // Puts the length in front, which makes the data a single run: 0x7C00 bytes become 0x7C04.
    if (options_.folded) folded.U32(static_cast<std::uint32_t>(data.size())).Add(data);
    const Bytes packed = Pack(options_.packing, std::move(lists), options_.folded ? folded.bytes() : data);
    // In RVZ the top bit of the size tells whether a group is compressed, so an unpacked group
    // must not have it.
    const std::uint32_t packed_mark = options_.rvz && options_.packing != Packing::kNone ? 0x80000000 : 0;
    // The place is stored in words, which is exact only because Append starts at a multiple of 4.
    table_.U32(Append(packed) / 4).U32(static_cast<std::uint32_t>(packed.size()) | packed_mark);
    // RVZ entries have this third number, 12 bytes instead of 8. It is 0 when the data wasn't
    // folded.
    if (options_.rvz) table_.U32(static_cast<std::uint32_t>(folded.size()));
    ++groups_;
  }

  std::uint32_t Append(ByteView bytes) {
    out_.PadTo(4);
    const auto place = static_cast<std::uint32_t>(out_.size());
    out_.Add(bytes);
    return place;
  }

  void PutTable(std::size_t at, std::uint32_t count, ByteView table) {
    // Tables are packed in the same way as the groups, but have no lists.
    const Bytes packed = Pack(options_.packing, {}, table);
    out_.Put(kRecord + at, count);
    out_.Put(kRecord + at + 4, std::uint64_t{Append(packed)});
    out_.Put(kRecord + at + 12, static_cast<std::uint32_t>(packed.size()));
  }

  void FillHeads(ByteView partitions, ByteView raw) {
    out_.Put(0, options_.rvz ? 0x52565A01U : 0x57494101U);
    out_.Put(4, options_.rvz ? 0x01000000U : 0x01000000U);
    out_.Put(8, options_.rvz ? 0x00030000U : 0x01000000U);
    out_.Put(0x0C, static_cast<std::uint32_t>(kRecordSize));
    out_.Put(0x24, std::uint64_t{disc_.size()});

    out_.Put(kRecord, partitions.empty() ? 1U : 2U);
    out_.Put(kRecord + 4, static_cast<std::uint32_t>(options_.packing));
    out_.Put(kRecord + 0x0C, options_.chunk);
    // These are the bytes that the raw entry leaves out, so the disc has to be at least 0x80 bytes
    // long.
    for (std::size_t i = 0; i < 0x80; ++i) out_.Put(kRecord + 0x10 + i, disc_[i]);
    out_.Put(kRecord + 0x90, partitions.empty() ? 0U : 1U);
    out_.Put(kRecord + 0x94, 0x30U);
    // The partition entries go in unpacked, unlike the two tables below. SignWia counts on that
    // when it hashes number times entry size bytes.
    out_.Put(kRecord + 0x98, std::uint64_t{Append(partitions)});
    PutTable(0xB4, 1, raw);
    PutTable(0xC4, groups_, table_.bytes());
    if (options_.packing == Packing::kLzma || options_.packing == Packing::kLzma2) {
      const Bytes properties = LzmaProperties(options_.packing);
      out_.Put(kRecord + 0xD4, static_cast<std::uint8_t>(properties.size()));
      for (std::size_t i = 0; i < properties.size(); ++i) out_.Put(kRecord + 0xD5 + i, properties[i]);
    }
    // The size of the whole file is right only after the last Append.
    out_.Put(0x2C, std::uint64_t{out_.size()});
  }

  ByteView disc_;
  WiaOptions options_;
  base::BigEndianWriter out_;
  base::BigEndianWriter table_;
  std::uint32_t groups_ = 0;
};

// Leaves the old sum alone when the range or the sum's own place lies outside the image, so images
// with damaged sizes can be signed too.
void PutSum(Bytes& image, std::uint64_t at, std::uint64_t start, std::uint64_t length) {
  const base::BigEndian in(image);
  if (!in.Holds(at, 20) || !in.Holds(start, length)) return;
  std::ranges::copy(disc_image::Sha1Of(in.Slice(start, length)), image.begin() + static_cast<std::ptrdiff_t>(at));
}

// Divides a number by four, because Wii discs count in words.
void HalveTwice(Bytes& disc, std::uint64_t at) {
  // Rounds up, so a table of 101 bytes counts as 26 words. Offsets must be multiples of 4 to keep
  // their place.
  base::PutNumber<std::endian::big>(std::span(disc), at, (base::BigEndian(disc).U32(at) + 3) / 4);
}

} // namespace

Bytes MakeCiso(ByteView disc) {
  constexpr std::uint32_t kBlock = 0x8000;
  base::LittleEndianWriter out;
  // The head is a map with one byte per block from offset 8 on, which gives room for 32760 blocks.
  out.Text("CISO").U32(kBlock).Zeros(0x8000 - 8);
  for (std::size_t at = 0; at < disc.size(); at += kBlock) {
    const ByteView block = disc.subspan(at, std::min<std::size_t>(kBlock, disc.size() - at));
    // An empty block keeps its 0 in the map and takes no room, so a reader finds a block by
    // counting the ones before it.
    if (IsEmpty(block)) continue;
    out.Put(8 + at / kBlock, std::uint8_t{1});
    out.Add(block);
  }
  return out.Take();
}

Bytes MakeWbfs(ByteView disc) {
  constexpr std::size_t kSector = 0x200;
  constexpr unsigned kBlockPower = 16;
  constexpr std::size_t kBlock = 1 << kBlockPower;
  base::BigEndianWriter out;
  // The disc is in the second slot.
  out.Text("WBFS").U32(0).U8(9).U8(kBlockPower).U16(0).U8(0).U8(1).Zeros(kSector - 14);
  // Rounds a disc's record up to whole sectors: 287120 bytes become 287232. The block numbers of
  // the second record then begin at 288000.
  const std::size_t record_size = (0x100 + 2 * (286864 >> (kBlockPower - 15)) + kSector - 1) / kSector * kSector;
  const std::size_t numbers = kSector + record_size + 0x100;
  // Room for both records, filled up to a whole block. The data starts at block 9, so 0 in the
  // list can stand for an empty block.
  out.Zeros(2 * record_size).PadTo(kBlock);
  for (std::size_t at = 0; at < disc.size(); at += kBlock) {
    const ByteView block = disc.subspan(at, std::min(kBlock, disc.size() - at));
    if (IsEmpty(block)) continue;
    out.Put(numbers + 2 * (at / kBlock), static_cast<std::uint16_t>(out.size() / kBlock));
    out.Add(block);
  }
  return out.Take();
}

Bytes MakeGcz(ByteView disc) {
  constexpr std::size_t kBlock = 0x4000;
  constexpr std::uint64_t kPlain = std::uint64_t{1} << 63;
  base::LittleEndianWriter places;
  base::LittleEndianWriter sums;
  Bytes content;
  std::uint32_t blocks = 0;
  for (std::size_t at = 0; at < disc.size(); at += kBlock, ++blocks) {
    // A short last block is filled with zeros, so each block unpacks to the full 0x4000 bytes.
    Bytes block(kBlock);
    std::ranges::copy(disc.subspan(at, std::min(kBlock, disc.size() - at)), block.begin());
    Bytes packed(compressBound(kBlock));
    uLongf length = packed.size();
    compress(packed.data(), &length, block.data(), block.size());
    packed.resize(length);
    const bool plain = blocks % 3 == 0; // makes some blocks of either kind
    const Bytes& stored = plain ? block : packed;
    // Places count from the start of the content, behind both tables, and the top bit marks a
    // block stored as it is. Block 0 is plain, so block 1 lies at 0x4000.
    places.U64(content.size() | (plain ? kPlain : 0));
    // The sum covers the bytes as stored, packed or not.
    sums.U32(static_cast<std::uint32_t>(adler32(1, stored.data(), static_cast<uInt>(stored.size()))));
    content.insert(content.end(), stored.begin(), stored.end());
  }
  base::LittleEndianWriter out;
  out.U32(0xB10BC001).U32(0).U64(content.size()).U64(disc.size()).U32(kBlock).U32(blocks);
  return out.Add(places.bytes()).Add(sums.bytes()).Add(content).Take();
}

Bytes MakeTgc(ByteView disc) {
  constexpr std::uint32_t kHead = 0x8000;
  constexpr std::uint32_t kShift = 0x100000; // the disc's own tables are wrong by this
  Bytes moved(disc.begin(), disc.end());
  const std::span<std::uint8_t> bytes = moved;
  const base::BigEndian in(disc);
  const std::uint32_t program = in.U32(0x420);
  const std::uint32_t table = in.U32(0x424);
  // Starts behind the root, whose last number is the count of entries. Only files are shifted; in
  // a folder's entry the same place holds the index of its parent.
  for (std::uint64_t at = table + 12; at < table + 12 * std::uint64_t{in.U32(table + 8)}; at += 12) {
    if (in.U8(at) == 0) base::PutNumber<std::endian::big>(bytes, at + 4, in.U32(at + 4) + kShift);
  }
  base::PutNumber<std::endian::big>(bytes, 0x420, program + kShift);
  base::PutNumber<std::endian::big>(bytes, 0x424, table + kShift);

  base::BigEndianWriter out;
  // The head gives the true places of table and program, and both bases for the files. A file at
  // 0x20000 stands in the table as 0x120000; less 0x100000 and plus 0x8000, that is 0x28000 in the
  // container.
  out.U32(0xAE0F38A2).U32(0).U32(kHead).U32(0x100000).U32(kHead + table).U32(in.U32(0x428)).U32(in.U32(0x428));
  out.U32(kHead + program).U32(0).U32(kHead).U32(0).U32(0).U32(0).U32(kShift).PadTo(kHead);
  return out.Add(moved).Take();
}

std::filesystem::path WriteNfs(const std::filesystem::path& folder, ByteView disc) {
  constexpr AesBlock kKey = {1, 2, 3};
  constexpr std::uint32_t kGap = 1; // the second cluster is left out, so it has to be empty
  const auto clusters = static_cast<std::uint32_t>((disc.size() + kClusterSize - 1) / kClusterSize);
  base::BigEndianWriter out;
  // Lists two ranges of stored clusters, each as start and count: cluster 0 alone, and all from 2
  // on. The disc has to have at least two clusters, or the last count would wrap around.
  out.Text("EGGS").U32(0x00011011).U32(0).U32(0).U32(2).U32(0).U32(kGap).U32(kGap + 1).U32(clusters - kGap - 1);
  out.Zeros(0x1FC - out.size()).Text("SGGE");
  for (std::uint32_t i = 0; i < clusters; ++i) {
    if (i == kGap) continue;
    const std::size_t at = i * kClusterSize;
    Bytes cluster(kClusterSize);
    std::ranges::copy(disc.subspan(at, std::min<std::size_t>(kClusterSize, disc.size() - at)), cluster.begin());
    AesBlock start{};
    // The start block holds the cluster's number on the disc, not its position in the file.
    // Cluster 2 is stored second, at 0x8200, but is encrypted with 2.
    base::PutNumber<std::endian::big>(std::span(start), 12, i);
    Encrypt(kKey, start, cluster);
    out.Add(cluster);
  }
  std::filesystem::create_directories(folder / "content");
  std::filesystem::create_directories(folder / "code");
  base::ReplaceFile(folder / "code" / "htk.bin", ByteView(kKey));
  // Write two parts, whose border lies within a cluster.
  const ByteView image = out.bytes();
  base::ReplaceFile(folder / "content" / "hif_000001.nfs", image.subspan(0x9000));
  base::ReplaceFile(folder / "content" / "hif_000000.nfs", image.first(0x9000));
  return folder / "content" / "hif_000000.nfs";
}

Bytes MakeWia(ByteView disc, const WiaOptions& options) { return WiaWriter(disc, options).Write(); }

// Each sum lies inside the range of the next: the partitions' sum in the record, the record's in
// the first head, and the first head's right behind it. In another order, a later write would
// spoil a sum already made.
void SignWia(Bytes& image) {
  constexpr std::uint64_t kRecord = 0x48;
  const base::BigEndian in(image);
  const std::uint64_t partitions = std::uint64_t{in.U32(kRecord + 0x90)} * in.U32(kRecord + 0x94);
  PutSum(image, kRecord + 0xA0, in.U64(kRecord + 0x98), partitions);
  PutSum(image, 0x10, kRecord, in.U32(0x0C));
  PutSum(image, 0x34, 0, 0x34);
}

Bytes MakeWiiDisc(Bytes gamecube, WiiForm form, const AesBlock& common_key) {
  constexpr std::uint64_t kPartition = 0x50000;
  constexpr AesBlock kTitleKey = {7, 7, 7};
  constexpr std::size_t kHashes = 0x400;
  constexpr std::size_t kData = kClusterSize - kHashes;
  constexpr std::uint32_t kWiiMark = 0x5D1C9EA3;

  // The table's place and length are read in bytes here, before the header fields are turned into
  // words below.
  const std::uint64_t table = base::BigEndian(gamecube).U32(0x424);
  const std::uint64_t table_end = table + 12 * std::uint64_t{base::BigEndian(gamecube).U32(table + 8)};
  for (std::uint64_t at = table + 12; at < table_end; at += 12) {
    // Only the offsets of files change; their sizes stay in bytes.
    if (gamecube[at] == 0) HalveTwice(gamecube, at + 4);
  }
  for (const std::uint64_t field : {0x420, 0x424, 0x428, 0x42C}) HalveTwice(gamecube, field);
  base::PutNumber<std::endian::big>(std::span(gamecube), 0x18, kWiiMark);
  base::PutNumber<std::endian::big>(std::span(gamecube), 0x1C, 0U);
  // Fills the data up to whole clusters of 0x7C00 bytes: 0x10000 bytes become three clusters,
  // 0x17400 bytes.
  gamecube.resize((gamecube.size() + kData - 1) / kData * kData);

  base::BigEndianWriter out;
  // Two flags follow the copied header: the first is 1 without hashes, the second 1 without
  // encryption.
  out.Add(ByteView(gamecube).first(0x60)).U8(form == WiiForm::kWithoutHashes);
  out.U8(form == WiiForm::kPlain || form == WiiForm::kWithoutHashes).PadTo(0x40000);
  // The game's partition is second and has kind 0, so a reader has to choose by kind and not by
  // position. Places are in words here too.
  out.U32(2).U32(0x40020 / 4).PadTo(0x20).U32(0x1000).U32(1).U32(kPartition / 4).U32(0); // an update comes first
  out.Zeros(kPartition - out.size()).Zeros(0x2C0);
  AesBlock sealed = kTitleKey;
  // The title key is stored encrypted with the common key, while the clusters below use it as it
  // is.
  Encrypt(common_key, {}, sealed);
  for (std::size_t i = 0; i < sealed.size(); ++i) out.Put(kPartition + 0x1BF + i, sealed[i]);
  const std::size_t clusters = gamecube.size() / kData;
  out.Put(kPartition + 0x2B8, static_cast<std::uint32_t>((kWiiData - kPartition) / 4));
  // The size counts full clusters of 0x8000 bytes in all forms, even without hashes, where only
  // 0x7C00 bytes of each are stored.
  out.Put(kPartition + 0x2BC, static_cast<std::uint32_t>(clusters * kClusterSize / 4));
  out.Zeros(kWiiData - out.size());
  if (form == WiiForm::kWithoutHashes) return out.Add(gamecube).Take();

  for (std::size_t i = 0; i < clusters; ++i) {
    const ByteView data = ByteView(gamecube).subspan(i * kData, kData);
    Bytes cluster(kHashes);
    // Only the first 0x400 bytes of the data get a hash; the rest of the hash block stays zero.
    std::ranges::copy(disc_image::Sha1Of(data.first(kHashes)), cluster.begin());
    cluster.insert(cluster.end(), data.begin(), data.end());
    if (form == WiiForm::kEncrypted) {
      // The hashes have to be encrypted first, because the data's start block is taken from their
      // encrypted bytes at 0x3D0.
      Encrypt(kTitleKey, {}, std::span(cluster).first(kHashes));
      AesBlock start{};
      std::copy_n(cluster.begin() + 0x3D0, start.size(), start.begin());
      Encrypt(kTitleKey, start, std::span(cluster).subspan(kHashes));
    }
    out.Add(cluster);
  }
  return out.Take();
}

} // namespace containers
