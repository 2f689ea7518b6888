// Opens damaged and malicious images: whatever a file says, it opens or is refused with a reason, in little memory.
#include "testkit/disc_containers.h"

#include "platform/disc_image/data_partition.h"
#include "testkit/disc.h"
#include "testkit/noise.h"

#include <gtest/gtest.h>

#include <random>
#include <sys/mman.h>
#include <sys/resource.h>
#include <unistd.h>

namespace {

using disc_image::Packing;

// The place of the disc record behind the file's head; the fields of the record below are counted
// from here.
constexpr std::uint64_t kWiaRecord = 0x48;

// A stretch of bytes from start up to, but without, end, which WrongNumbers overwrites four bytes
// at a time.
struct Fields {
  std::uint64_t start;
  std::uint64_t end;
};

struct Image {
  const char* name;
  base::Bytes content;
  std::vector<Fields> fields; // each field has 32 bits
  // Set when the content carries sums over its own head and tables. A change then has to be
  // followed by SignWia, or the reader would stop at the sum and the checks behind it would go
  // untested.
  bool is_signed = false;
};

// Picks the numbers a plain disc is read by: the places at 0x420 (program) and 0x424 (file table),
// then the first 0xE4 bytes of the program and the first four entries of the table, 12 bytes each.
// The last two ranges are found through the disc's own numbers, so the disc has to be sound here.
std::vector<Fields> DiscFields(const base::Bytes& disc) {
  const base::BigEndian in(disc);
  return {{0x420, 0x430}, {in.U32(0x420), in.U32(0x420) + 0xE4ULL}, {in.U32(0x424), in.U32(0x424) + 4 * 12ULL}};
}

// Makes a WIA or RVZ image and lists its numbers: version and record size, disc and file size,
// then packing and chunk size in the record, and from 0x90 on the counts, places and sizes of the
// tables with the start of the coder's properties.
Image Wia(const char* name, const base::Bytes& disc, const containers::WiaOptions& options) {
  base::Bytes content = containers::MakeWia(disc, options);
  const base::BigEndian in(content);
  std::vector<Fields> fields = {{0x08, 0x10}, {0x24, 0x34}, {kWiaRecord, kWiaRecord + 0x10}};
  fields.push_back({kWiaRecord + 0x90, kWiaRecord + 0xD8});
  const std::uint64_t tables = in.U64(kWiaRecord + 0x98); // this table is the last that is written
  // These 120 bytes are 30 numbers, which makes 150 more damaged images with the five values of
  // WrongNumbers.
  if (options.packing == Packing::kNone) fields.push_back({tables, tables + 120});
  return {name, std::move(content), std::move(fields), true};
}

// Builds the sound images that the tests then damage, from one small disc and a Wii disc that
// wraps it, so that partitions and plain discs both pass through the readers.
std::vector<Image> Images() {
  testkit::Disc made;
  made.files = {{"folder/noise.bin", testkit::Noise(9000)}, {"text.bin", base::Bytes(20000, 'x')}};
  const base::Bytes disc = testkit::MakeDiscImage(made).ToBytes();
  const base::Bytes wii = containers::MakeWiiDisc(disc, containers::WiiForm::kPlain, {});
  const std::uint64_t partition = containers::kWiiData;
  // Rounds up to units of 0x200: the 287120 bytes in the brackets become 287232, so the record
  // lies at 512 + 287232 + 256 = 288000.
  const std::uint64_t wbfs_record = 0x200 + (0x100 + 2 * 143432 + 0x1FF) / 0x200 * 0x200 + 0x100;
  return {
      {"iso", disc, DiscFields(disc)},
      {"wii", wii, {{0x60, 0x64}, {0x40000, 0x40028}, {0x502B4, 0x502C0}}},
      {"ciso", containers::MakeCiso(disc), {{0, 0x10}}},
      {"wbfs", containers::MakeWbfs(disc), {{0, 0x10}, {wbfs_record, wbfs_record + 8}}},
      {"gcz", containers::MakeGcz(disc), {{0, 0x40}}},
      {"tgc", containers::MakeTgc(disc), {{0, 0x38}}},
      Wia("wia", wii, {.partition_data = partition}),
      Wia("wia purge", wii, {.packing = Packing::kPurge, .partition_data = partition}),
      Wia("wia lzma", wii, {.packing = Packing::kLzma, .partition_data = partition}),
      Wia("rvz", disc, {.rvz = true, .folded = true, .chunk = 0x8000}),
      Wia("rvz bzip2", disc, {.rvz = true, .packing = Packing::kBzip2, .folded = true, .chunk = 0x8000}),
      Wia("rvz lzma2", disc, {.rvz = true, .packing = Packing::kLzma2, .folded = true, .chunk = 0x8000}),
      Wia("rvz zstd", wii, {.rvz = true, .packing = Packing::kZstd, .folded = true, .partition_data = partition}),
  };
}

// Reads the start and the end of everything. Whatever fails has to give a reason.
void ReadAll(const disc_image::Disc& disc) {
  const auto partition = disc_image::DataPartition::Open(disc, "");
  if (!partition) {
    EXPECT_NE(disc_image::LastError(), "");
    return;
  }
  // The results of the reads from here on are dropped on purpose: damaged data may fail to read,
  // and what counts is that the process survives and stays small.
  partition->ReadMainProgram();
  for (const disc_image::DiscFile& file : partition->ReadFileTable().value_or(std::vector<disc_image::DiscFile>())) {
    // The size comes from the image and may claim gigabytes, so the buffer is capped at 40000
    // bytes.
    base::Bytes part(std::min<std::size_t>(file.size, 40000));
    partition->ReadFile(file, 0, part);
    // The buffer is no longer than the file, so the subtraction cannot wrap. A file of 100000
    // bytes is read from 60000 on; one of 9000 bytes is read from 0 a second time.
    partition->ReadFile(file, file.size - static_cast<std::uint32_t>(part.size()), part);
  }
}

class HostileImages : public testing::Test {
protected:
  // Checks the peak of the whole process, not of one image: the number never falls, so it also
  // counts earlier tests and the images the tests build themselves.
  void TearDown() override {
    constexpr long kMegabyte = 1024; // `ru_maxrss` counts kilobytes
    rusage usage{};
    getrusage(RUSAGE_SELF, &usage);
    EXPECT_LT(usage.ru_maxrss, 1000 * kMegabyte);
  }

  // Opens one image the way a user's file is opened, by path, and reads it if it opens. The
  // descriptor has to stay open until then, because the path leads through it.
  void Try(const base::Bytes& content) {
    const int file = memfd_create("image", 0); // use memory, because thousands of images would keep a disk busy
    ASSERT_EQ(write(file, content.data(), content.size()), std::ssize(content));
    const std::optional<disc_image::Disc> disc = disc_image::OpenDisc("/proc/self/fd/" + std::to_string(file));
    if (disc)
      ReadAll(*disc);
    else
      EXPECT_NE(disc_image::LastError(), "");
    close(file);
  }
};

// Puts five values at each listed place, one change per image. Numbers of 64 bits are hit one half
// at a time, so a one in the upper half claims 4 GiB.
TEST_F(HostileImages, WrongNumbers) {
  for (const Image& image : Images()) {
    SCOPED_TRACE(image.name);
    for (const Fields& fields : image.fields) {
      for (std::uint64_t at = fields.start; at < fields.end; at += 4) {
        // Zero tests divisions and empty tables, 0x01000000 sets the folder mark of a file table's
        // entry, and the two large values make sums of 32 bits overflow.
        for (const std::uint32_t value : {0x00000000U, 0x00000001U, 0x01000000U, 0x7FFFFFFFU, 0xFFFFFFFFU}) {
          base::Bytes changed = image.content;
          base::PutNumber<std::endian::big>(std::span(changed), at, value);
          if (image.is_signed) containers::SignWia(changed);
          Try(changed);
        }
      }
    }
  }
}

// Ends images at nothing, within the first number or two, in the middle, and one byte before the
// end, where just the last read can notice.
TEST_F(HostileImages, CutShort) {
  for (const Image& image : Images()) {
    SCOPED_TRACE(image.name);
    const std::size_t size = image.content.size();
    for (const std::size_t length : {std::size_t{0}, std::size_t{7}, size / 4, size / 2, size - 1}) {
      Try(base::Bytes(image.content.begin(), image.content.begin() + static_cast<std::ptrdiff_t>(length)));
    }
  }
}

// Changes up to three bytes at random places. The fixed seed gives the same images on each run, so
// a failure can be repeated.
TEST_F(HostileImages, FlippedBits) {
  std::mt19937 random(1);
  for (const Image& image : Images()) {
    SCOPED_TRACE(image.name);
    for (int i = 0; i < 100; ++i) {
      base::Bytes changed = image.content;
      for (int flip = 0; flip < 3; ++flip) changed[random() % changed.size()] ^= static_cast<std::uint8_t>(random());
      if (image.is_signed) containers::SignWia(changed);
      Try(changed);
    }
  }
}

// Entries of a file table: a mark for folders with the place of the name, an offset, and a size or an end.
struct Entry {
  // The top byte is not zero for a folder; the lower 24 bits are the place within the names.
  std::uint32_t name;
  std::uint32_t offset;
  // For a folder, the index of the first entry behind it; the first entry is the root, so its end
  // is the number of entries.
  std::uint32_t end;
};

// Writes the entries with the names right behind them, as on a disc, and returns the paths found,
// in order.
std::vector<std::string> Parse(const std::vector<Entry>& entries, std::string_view names) {
  base::BigEndianWriter table;
  for (const Entry& entry : entries) table.U32(entry.name).U32(entry.offset).U32(entry.end);
  table.Text(names);
  std::vector<std::string> paths;
  for (const disc_image::DiscFile& file : disc_image::ParseFileTable(table.bytes())) paths.push_back(file.path);
  return paths;
}

TEST(FileTable, EndsWhereItMakesNoSense) {
  constexpr std::uint32_t kFolder = 1 << 24;
  using Paths = std::vector<std::string>;
  // The length is given because the text holds zeros. The names start at 0 ("a"), 2 ("b"), 4
  // ("..") and 7 ("c/d").
  const std::string_view names("a\0b\0..\0c/d\0", 11);
  // Folder "a" ends at entry 3, so entry 2 becomes "a/b" and entry 3 lies in the root again.
  EXPECT_EQ(Parse({{kFolder, 0, 4}, {kFolder, 0, 3}, {2, 0, 1}, {2, 0, 1}}, names), Paths({"a/b", "b"}));
  EXPECT_EQ(Parse({{kFolder, 0, 3}, {kFolder, 0, 1}, {2, 0, 1}}, names), Paths()) << "holds itself";
  EXPECT_EQ(Parse({{kFolder, 0, 4}, {kFolder, 0, 3}, {kFolder, 0, 4}, {2, 0, 1}}, names), Paths())
      << "leaves its parent";
  // What was found before the bad entry is kept.
  EXPECT_EQ(Parse({{kFolder, 0, 3}, {2, 0, 1}, {4, 0, 1}}, names), Paths({"b"})) << "leads out of the disc";
  // The name at 7 has a slash within, so it could pose as a path.
  EXPECT_EQ(Parse({{kFolder, 0, 2}, {7, 0, 1}}, names), Paths());
  EXPECT_EQ(Parse({{kFolder, 0, 2}, {99, 0, 1}}, names), Paths()) << "has no name";
}

TEST(FileTable, HoldsNoGigabytesOfPaths) {
  constexpr std::uint32_t kFolder = 1 << 24;
  constexpr std::uint32_t kCount = 500000;
  const std::string name(250, 'n');
  std::vector<Entry> entries(kCount, Entry{0, 0, 0});
  // The root and 59 folders, one in the other, hold the other 499940 entries. Each path would take
  // about 15 KB, together some 7.5 GB, from a table of 6 MB.
  for (std::uint32_t i = 0; i < 60; ++i) entries[i] = {kFolder, 0, kCount};
  EXPECT_LT(Parse(entries, name).size(), 5000U);
  entries.resize(1000);
  for (std::uint32_t i = 0; i < 1000; ++i) entries[i] = {kFolder, 0, 1000};
  EXPECT_TRUE(Parse(entries, name).empty()) << "too deep";
}

} // namespace
