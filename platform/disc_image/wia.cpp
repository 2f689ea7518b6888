// WIA and RVZ: the disc in groups, with partitions decrypted and without their hashes.
#include "platform/disc_image/wia_groups.h"

#include <algorithm>
#include <bit>

namespace disc_image {
namespace {

constexpr std::uint64_t kDiscRecordAt = 0x48;
// Bounds the memory that one block can ask for, because a group is unpacked as a whole.
constexpr std::uint64_t kLargestChunk = 256 << 20;
constexpr std::uint64_t kListStretch = 2 << 20; // the length of disc for which one list of exceptions stands
// What is left of a cluster's data without its hashes.
constexpr std::uint64_t kPartitionCluster = 0x7C00;

// Everything that the groups of an image have in common.
struct GroupStore {
  std::shared_ptr<const HostFile> file;
  Codec codec;
  std::vector<Group> groups;
};

// Stands in place of a first group when the image has the data only as a partition's.
constexpr std::uint64_t kNotStored = ~std::uint64_t{0};

// The data of consecutive groups.
struct Run {
  // Counted on the disc for the outer content, but within the decrypted data for a partition.
  std::uint64_t start = 0;
  std::uint64_t size = 0;
  std::uint64_t chunk = 0; // the length of one group's data
  std::uint64_t first_group = 0;
  // Zero outside of partitions, at least one within.
  std::uint64_t exception_lists = 0; // the number of lists before each group's data

  // Subtracts instead of adding, so that a large start and size cannot overflow. A run of size
  // zero holds nothing.
  bool Holds(std::uint64_t offset) const { return offset >= start && offset - start < size; }
};

// Presents runs of groups as one source of blocks, with zeros in the gaps. Serves both the disc
// and the decrypted data of a partition. Where runs overlap, the one that starts last before an
// offset decides.
class GroupSource final : public BlockSource {
public:
  GroupSource(std::shared_ptr<const GroupStore> store, std::uint64_t size, std::vector<Run> runs)
      : store_(std::move(store)), size_(size), runs_(std::move(runs)) {
    // RunAt and BlockAt search by halves and need this order; the caller may mix ranges of
    // partitions and of the rest.
    std::ranges::sort(runs_, {}, &Run::start);
  }

  std::uint64_t size() const override { return size_; }
  // The runs of one source share their chunk size, so the first one speaks for the others.
  std::uint64_t block_size() const override { return runs_.empty() ? 1 : runs_.front().chunk; }

protected:
  // Rounds down to a group's start, counted from the run's start and not from the disc's. With
  // chunks of 0x200000, the offset 0x250000 into a run gives the block at 0x200000; the last block
  // of a run may be shorter.
  Block BlockAt(std::uint64_t offset) const override {
    if (const Run* run = RunAt(offset)) {
      const std::uint64_t within = (offset - run->start) / run->chunk * run->chunk;
      return {run->start + within, std::min(run->chunk, run->size - within)};
    }
    // This place lies in no run, so it belongs to a block of zeros.
    constexpr std::uint64_t kGap = 1 << 20;
    const auto next = std::ranges::upper_bound(runs_, offset, {}, &Run::start);
    // A gap's block starts at the offset itself and ends at the next run, so it cannot hide stored
    // data. The offset must not lie beyond size_, or the subtraction would wrap.
    return {offset, std::min(kGap, (next == runs_.end() ? size_ : next->start) - offset)};
  }

  // Expects a block from BlockAt and an output of its length.
  bool Unpack(const Block& block, std::span<std::uint8_t> out) const override {
    const Run* run = RunAt(block.start);
    if (run == nullptr) return FillWithZeros(out);
    if (run->first_group == kNotStored) return Fail("the image has this part of the disc decrypted only");
    // HasGroups has checked that the run's groups exist, so the index stays within the table. With
    // first group 10, a block 0x400000 into the run and chunks of 0x200000, this is group 12.
    const std::uint64_t index = run->first_group + (block.start - run->start) / run->chunk;
    const Group& group = store_->groups[static_cast<std::size_t>(index)];
    // A group without stored bytes stands for zeros.
    if (group.stored == 0) return FillWithZeros(out);

    // This size comes from the file and decides how much UnpackGroup allocates, so it is bounded
    // by the output's length first.
    if (group.unfolded > 2 * out.size() + kNoiseSeed + 4) return FailDamaged();
    const std::uint64_t lists = run->exception_lists * kLongestExceptionList;
    // Folded data can be longer than the output, so the larger of the two sets the limit for
    // reading, with room for the exception lists.
    const std::uint64_t most = MostStored(std::max<std::uint64_t>(out.size(), group.unfolded) + lists);
    const std::optional<base::Bytes> stored = ReadPiece(*store_->file, group.place, group.stored, most);
    return stored && UnpackGroup(store_->codec, group, *stored, run->exception_lists, block.start, out);
  }

private:
  // Finds the last run that starts at or before the offset, then checks that it reaches that far.
  // The pointer stays good because the runs do not change after construction.
  const Run* RunAt(std::uint64_t offset) const {
    const auto after = std::ranges::upper_bound(runs_, offset, {}, &Run::start);
    if (after == runs_.begin() || !std::prev(after)->Holds(offset)) return nullptr;
    return &*std::prev(after);
  }

  std::shared_ptr<const GroupStore> store_;
  std::uint64_t size_;
  std::vector<Run> runs_;
};

// A range of a partition's clusters, or of the rest of the disc, as listed in the image's tables.
struct Stretch {
  std::uint64_t start = 0; // the place on the disc
  std::uint64_t size = 0;
  std::uint64_t first_group = 0;
  // What the image claims to have for this range; HasGroups compares it with what is needed.
  std::uint64_t groups = 0;
};

// Reads the head and tables step by step into its fields, then builds the disc from them. Open
// moves fields out, so a reader serves for one call.
class WiaReader {
public:
  explicit WiaReader(std::shared_ptr<const HostFile> file) { store_->file = std::move(file); }

  std::optional<Disc> Open() {
    // The order matters: the record comes from the head, the packed tables need the codec from the
    // record, and the limit for the groups needs the number of stretches.
    if (!ReadHead() || !ReadDiscRecord() || !ReadPartitions() || !ReadRest() || !ReadGroups()) return std::nullopt;

    Disc disc{.format = rvz_ ? Format::kRvz : Format::kWia, .content = nullptr, .partitions = {}};
    std::vector<Run> runs;
    for (const Stretch& stretch : rest_) {
      const Run run{stretch.start, stretch.size, chunk_, stretch.first_group, 0};
      if (!HasGroups(run, stretch)) return FailDamaged();
      runs.push_back(run);
    }
    for (const std::vector<Stretch>& partition : partitions_) {
      // The encrypted form of these ranges is not in the image. As runs without groups they make a
      // read fail with a reason; left out, they would read as zeros.
      for (const Stretch& stretch : partition) runs.push_back({stretch.start, stretch.size, chunk_, kNotStored, 0});
      std::shared_ptr<const Source> data = PartitionData(partition);
      if (!data) return std::nullopt;
      // Partitions are found by where their data starts on the disc. ReadPartitions drops empty
      // ones, so there is a first stretch.
      disc.partitions.emplace(partition.front().start, std::move(data));
    }
    auto content =
        std::make_shared<PatchedSource>(std::make_shared<GroupSource>(store_, size_, std::move(runs)), 0, size_);
    // The first bytes come from the record and lie over what the groups give.
    content->Patch(0, std::move(disc_start_));
    disc.content = std::move(content);
    return disc;
  }

private:
  // Checks the head and loads the record. The head's sum comes before its numbers are used, and
  // the record's sum before anything is read from it.
  bool ReadHead() {
    constexpr std::uint32_t kWiaVersion = 0x01000000;
    constexpr std::uint32_t kRvzVersion = 0x00030000;
    constexpr std::uint64_t kSmallestRecord = 0xD5;
    constexpr std::uint64_t kLargestRecord = 0x400;
    const std::optional<base::Bytes> head = ReadPiece(*store_->file, 0, kDiscRecordAt, kDiscRecordAt);
    if (!head) return false;
    const base::BigEndian in(*head);
    rvz_ = in.U8(0) == 'R';
    // The sum covers the first 0x34 bytes and fills the last 20, up to 0x48. FailDamaged serves as
    // false here and as an empty result in functions that return one.
    if (!HasSha1(in.Slice(0, 0x34), in.Slice(0x34, 20))) return FailDamaged();
    if (in.U32(0x08) > (rvz_ ? kRvzVersion : kWiaVersion)) return Fail("the image was made for a newer version");
    // A file longer than the head says is accepted.
    if (in.U64(0x2C) > store_->file->size()) return Fail("the image is cut short");
    size_ = in.U64(0x24);
    const std::uint64_t record_size = in.U32(0x0C);
    // The smallest record reaches just past the byte at 0xD4, which counts the coder's properties.
    if (size_ == 0 || size_ > kLargestDisc || record_size < kSmallestRecord) return FailDamaged();
    std::optional<base::Bytes> record = ReadPiece(*store_->file, kDiscRecordAt, record_size, kLargestRecord);
    if (!record) return false;
    record_ = std::move(*record);
    return HasSha1(record_, in.Slice(0x10, 20)) || FailDamaged();
  }

  bool ReadDiscRecord() {
    constexpr std::uint64_t kSmallestRvzChunk = 0x8000;
    const base::BigEndian in(record_);
    const std::uint32_t packing = in.U32(0x04);
    // Compares by number, so the order of the values in Packing matters: WIA ends at LZMA2, RVZ at
    // zstd.
    const auto newest = static_cast<std::uint32_t>(rvz_ ? Packing::kZstd : Packing::kLzma2);
    if (packing > newest || (rvz_ && packing == static_cast<std::uint32_t>(Packing::kPurge))) {
      return Fail("the image is packed in an unknown way");
    }
    store_->codec.packing = static_cast<Packing>(packing);
    // The count is a byte from the file, so it is cut to seven.
    const base::ByteView properties = in.Slice(0xD5, std::min<std::uint64_t>(in.U8(0xD4), 7));
    store_->codec.properties.assign(properties.begin(), properties.end());

    chunk_ = in.U32(0x0C);
    // Chunks are multiples of 2 MiB up to 256 MiB; RVZ also takes smaller powers of two from
    // 0x8000 on, so 0x20000 passes and 0x30000 does not. Zero has to fail, because later steps
    // divide by the chunk size.
    const bool large = chunk_ != 0 && chunk_ % kListStretch == 0 && chunk_ <= kLargestChunk;
    const bool small = rvz_ && chunk_ >= kSmallestRvzChunk && chunk_ < kListStretch && std::has_single_bit(chunk_);
    if (!large && !small) return FailDamaged();
    const base::ByteView start = in.Slice(0x10, std::min<std::uint64_t>(0x80, size_));
    disc_start_.assign(start.begin(), start.end());
    return true;
  }

  bool ReadPartitions() {
    constexpr std::uint64_t kMostPartitions = 255;
    constexpr std::uint64_t kLargestEntry = 0x400;
    constexpr std::uint64_t kTitleKey = 16;
    constexpr std::uint64_t kRange = 16;
    const base::BigEndian record(record_);
    const std::uint64_t count = record.U32(0x90);
    const std::uint64_t entry_size = record.U32(0x94);
    // Bounds the table to 255 * 0x400 = 261120 bytes before it is read.
    if (count > kMostPartitions || entry_size > kLargestEntry) return FailDamaged();
    // Unlike the tables from ReadTable, this one is not packed but has a sum in the record.
    const auto table = ReadPiece(*store_->file, record.U64(0x98), count * entry_size, kMostPartitions * kLargestEntry);
    if (!table) return false;
    if (!HasSha1(*table, record.Slice(0xA0, 20))) return FailDamaged();

    for (std::uint64_t i = 0; i < count; ++i) {
      const base::BigEndian entry(base::BigEndian(*table).Slice(i * entry_size, entry_size));
      std::vector<Stretch> partition;
      // Two ranges follow the key, at 16 and 32, with their places and sizes in clusters.
      for (const std::uint64_t at : {kTitleKey, kTitleKey + kRange}) {
        const Stretch stretch{entry.U32(at) * kClusterSize, entry.U32(at + 4) * kClusterSize, entry.U32(at + 8),
                              entry.U32(at + 12)};
        if (stretch.size == 0) continue;
        // The disc may end within a cluster, so the limit is its size rounded up to whole
        // clusters.
        if (!Fits(stretch.start, stretch.size, DivideUp(size_, kClusterSize) * kClusterSize)) return FailDamaged();
        partition.push_back(stretch);
      }
      if (!partition.empty()) partitions_.push_back(std::move(partition));
    }
    return true;
  }

  // Reads where the data outside of partitions lies. On a disc without partitions, that is all of it.
  bool ReadRest() {
    constexpr std::uint64_t kMostEntries = 1024;
    constexpr std::uint64_t kEntry = 24;
    const base::BigEndian record(record_);
    const std::uint64_t count = record.U32(0xB4);
    if (count > kMostEntries) return FailDamaged();
    const std::optional<base::Bytes> table = ReadTable(record.U64(0xB8), record.U32(0xC0), count * kEntry);
    if (!table) return false;
    const base::BigEndian in(*table);
    for (std::uint64_t at = 0; at < table->size(); at += kEntry) {
      const std::uint64_t offset = in.U64(at);
      const std::uint64_t size = in.U64(at + 8);
      if (!Fits(offset, size, size_)) return FailDamaged();
      // The first entry leaves out the disc's first bytes, though its groups hold them.
      const std::uint64_t before = offset % kClusterSize;
      if (size != 0) rest_.push_back({offset - before, size + before, in.U32(at + 16), in.U32(at + 20)});
    }
    return true;
  }

  bool ReadGroups() {
    constexpr std::uint32_t kPacked = 0x80000000;
    const base::BigEndian record(record_);
    const std::uint64_t count = record.U32(0xC4);
    const std::uint64_t entry_size = rvz_ ? 12 : 8;
    // A stretch can add a partly filled chunk at either end, and a partition has up to two
    // stretches. A disc of 0x57058000 bytes with chunks of 0x200000 and one stretch may have 696 +
    // 2 = 698 groups.
    if (count > size_ / chunk_ + 2 * (rest_.size() + 2 * partitions_.size())) return FailDamaged();
    const std::optional<base::Bytes> table = ReadTable(record.U64(0xC8), record.U32(0xD0), count * entry_size);
    if (!table) return false;
    const base::BigEndian in(*table);
    for (std::uint64_t at = 0; at < table->size(); at += entry_size) {
      // Places count in units of four bytes, which lets 32 bits reach 16 GiB.
      Group group{.place = std::uint64_t{in.U32(at)} * 4, .stored = in.U32(at + 4)};
      if (rvz_) {
        // In RVZ the top bit tells whether the group is packed. It has to be cleared before the
        // rest can serve as a size.
        group.plain = (group.stored & kPacked) == 0;
        group.stored &= ~kPacked;
        group.unfolded = in.U32(at + 8);
      }
      store_->groups.push_back(group);
    }
    return true;
  }

  // Reads and unpacks a table whose full size is known from its count. Callers limit the count
  // first, because the size is allocated here. An empty table skips the unpacking.
  std::optional<base::Bytes> ReadTable(std::uint64_t place, std::uint64_t stored_size, std::uint64_t size) const {
    const std::optional<base::Bytes> stored = ReadPiece(*store_->file, place, stored_size, MostStored(size));
    base::Bytes table(static_cast<std::size_t>(size));
    if (!stored || (size != 0 && !UnpackTable(store_->codec, *stored, table))) return std::nullopt;
    return table;
  }

  // Checks both the stretch's own count and the table of groups, so it has to run after
  // ReadGroups. A last, partly filled chunk needs a group too.
  bool HasGroups(const Run& run, const Stretch& stretch) const {
    const std::uint64_t needed = DivideUp(run.size, run.chunk);
    return needed <= stretch.groups && Fits(run.first_group, needed, store_->groups.size());
  }

  std::shared_ptr<const Source> PartitionData(const std::vector<Stretch>& partition) const {
    std::vector<Run> runs;
    std::uint64_t size = 0;
    for (const Stretch& stretch : partition) {
      // Scales from the disc to data without hashes: with clusters of 0x8000 bytes, a chunk of
      // 0x200000 holds 64 * 0x7C00 = 0x1F0000 bytes of data. There is one exception list for each
      // 2 MiB of disc, and one for smaller chunks.
      const Run run{size, stretch.size / kClusterSize * kPartitionCluster, chunk_ / kClusterSize * kPartitionCluster,
                    stretch.first_group, std::max<std::uint64_t>(1, chunk_ / kListStretch)};
      if (!HasGroups(run, stretch)) return FailDamaged();
      runs.push_back(run);
      // The next range's data follows directly, whatever gap lies between the two on the disc.
      size += run.size;
    }
    return std::make_shared<GroupSource>(store_, size, std::move(runs));
  }

  // Shared with the sources, which read from it long after the reader is gone.
  std::shared_ptr<GroupStore> store_ = std::make_shared<GroupStore>();
  bool rvz_ = false;
  std::uint64_t size_ = 0;
  std::uint64_t chunk_ = 0;
  base::Bytes record_;
  base::Bytes disc_start_;
  std::vector<std::vector<Stretch>> partitions_;
  std::vector<Stretch> rest_;
};

} // namespace

std::optional<Disc> OpenWia(std::shared_ptr<const HostFile> file) { return WiaReader(std::move(file)).Open(); }

} // namespace disc_image
