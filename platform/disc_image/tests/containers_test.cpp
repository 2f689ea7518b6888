#include "testkit/disc_containers.h"

#include "platform/disc_image/data_partition.h"
#include "platform/disc_image/read_ahead.h"
#include "testkit/disc.h"
#include "testkit/noise.h"
#include "testkit/scratch.h"

#include <gmock/gmock.h>

#include <functional>

namespace {

using containers::WiiForm;
using disc_image::Format;
using disc_image::Packing;
using testing::HasSubstr;

constexpr disc_image::AesBlock kCommonKey = {0xC0, 0xFF, 0xEE};

testkit::Disc SampleDisc() {
  testkit::Disc disc;
  disc.files = {{"Sound/SND_SE.samp", testkit::Noise(50000)}, {"text.bin", base::Bytes(100000, 'x')}, {"zz.bin", {7}}};
  return disc;
}

class ContainersTest : public testing::Test {
protected:
  // Expects every file to be there, whole.
  void ExpectFiles(const std::filesystem::path& image, Format format) {
    const std::optional<disc_image::Disc> disc = disc_image::OpenDisc(image);
    ASSERT_TRUE(disc) << disc_image::LastError();
    EXPECT_EQ(disc->format, format);
    const auto partition = disc_image::DataPartition::Open(*disc, folder_ / "wii_common_key.bin");
    ASSERT_TRUE(partition) << disc_image::LastError();
    EXPECT_EQ(partition->ReadMainProgram(), made_.main_dol);
    const std::vector<disc_image::DiscFile> files = partition->ReadFileTable().value();
    ASSERT_EQ(files.size(), made_.files.size());
    for (std::size_t i = 0; i < files.size(); ++i) {
      EXPECT_EQ(files[i].path, made_.files[i].path);
      base::Bytes content(files[i].size);
      EXPECT_TRUE(partition->ReadFile(files[i], 0, content)) << disc_image::LastError();
      EXPECT_EQ(content, made_.files[i].content) << files[i].path;
    }
  }

  testkit::ScratchFolder folder_;
  testkit::Disc made_ = SampleDisc();
  base::Bytes disc_ = testkit::MakeDiscImage(made_).ToBytes();
};

base::Bytes ReadThrough(const disc_image::Disc& disc) {
  disc_image::ReadAhead reader(disc.content, 2);
  base::Bytes content;
  for (;;) {
    const std::optional<base::ByteView> piece = reader.Next();
    if (!piece || piece->empty()) return content;
    content.insert(content.end(), piece->begin(), piece->end());
  }
}

TEST_F(ContainersTest, AllHoldTheSameDisc) {
  struct Container {
    Format format;
    std::function<base::Bytes(base::ByteView)> make;
  };
  const auto wia = [](containers::WiaOptions options) {
    return [options](base::ByteView disc) { return containers::MakeWia(disc, options); };
  };
  const Container all[] = {
      {Format::kIso, [](base::ByteView disc) { return base::Bytes(disc.begin(), disc.end()); }},
      {Format::kCiso, containers::MakeCiso},
      {Format::kWbfs, containers::MakeWbfs},
      {Format::kGcz, containers::MakeGcz},
      {Format::kTgc, containers::MakeTgc},
      {Format::kWia, wia({})},
      {Format::kWia, wia({.packing = Packing::kPurge})},
      {Format::kWia, wia({.packing = Packing::kBzip2})},
      {Format::kWia, wia({.packing = Packing::kLzma})},
      {Format::kRvz, wia({.rvz = true, .chunk = 0x8000})},
      {Format::kRvz, wia({.rvz = true, .packing = Packing::kBzip2, .chunk = 0x10000})},
      {Format::kRvz, wia({.rvz = true, .packing = Packing::kLzma2, .folded = true, .chunk = 0x20000})},
      {Format::kRvz, wia({.rvz = true, .packing = Packing::kZstd, .folded = true, .chunk = 0x8000})},
  };
  for (const Container& container : all) {
    SCOPED_TRACE(static_cast<int>(container.format));
    const auto image = folder_.Write("image", container.make(disc_));
    ExpectFiles(image, container.format);
    const std::optional<disc_image::Disc> disc = disc_image::OpenDisc(image);
    const bool knows_its_size = container.format != Format::kCiso && container.format != Format::kWbfs;
    EXPECT_TRUE(!knows_its_size || ReadThrough(*disc) == disc_);
  }
  ExpectFiles(containers::WriteNfs(folder_.path(), disc_), Format::kNfs);
}

TEST_F(ContainersTest, SplitImagesAreOne) {
  const base::Bytes image = containers::MakeWbfs(disc_);
  const base::ByteView wbfs = image;
  folder_.Write("game.wbf1", wbfs.subspan(0x50001));
  ExpectFiles(folder_.Write("game.wbfs", wbfs.first(0x50001)), Format::kWbfs);
}

TEST_F(ContainersTest, WiiDiscsOpenInEveryForm) {
  for (const WiiForm form : {WiiForm::kPlain, WiiForm::kPlainUnmarked, WiiForm::kWithoutHashes}) {
    SCOPED_TRACE(static_cast<int>(form));
    ExpectFiles(folder_.Write("wii.iso", containers::MakeWiiDisc(disc_, form, {})), Format::kIso);
  }
  const base::Bytes plain = containers::MakeWiiDisc(disc_, WiiForm::kPlain, {});
  for (const Packing packing : {Packing::kNone, Packing::kPurge, Packing::kLzma2}) {
    const containers::WiaOptions options{.packing = packing, .partition_data = containers::kWiiData};
    const auto image = folder_.Write("wii.wia", containers::MakeWia(plain, options));
    ExpectFiles(image, Format::kWia);
    EXPECT_TRUE(ReadThrough(*disc_image::OpenDisc(image)).size() < plain.size()) << "has no encrypted form to read";
  }
}

TEST_F(ContainersTest, EncryptedWiiDiscsNeedThePlayersKey) {
  const auto image = folder_.Write("wii.iso", containers::MakeWiiDisc(disc_, WiiForm::kEncrypted, kCommonKey));
  const auto disc = disc_image::OpenDisc(image);
  ASSERT_TRUE(disc);
  EXPECT_FALSE(disc_image::DataPartition::Open(*disc, ""));
  EXPECT_THAT(disc_image::LastError(), HasSubstr("key is missing"));
  const auto key_file = folder_.Write("wii_common_key.bin", std::string_view("00112233445566778899aabbccddeeff"));
  EXPECT_FALSE(disc_image::DataPartition::Open(*disc, key_file));
  EXPECT_THAT(disc_image::LastError(), HasSubstr("doesn't fit"));
  folder_.Write("wii_common_key.bin", std::string_view("c0ffee"));
  EXPECT_FALSE(disc_image::DataPartition::Open(*disc, key_file));
  EXPECT_THAT(disc_image::LastError(), HasSubstr("16 bytes"));

  folder_.Write("wii_common_key.bin", base::ByteView(kCommonKey));
  ExpectFiles(image, Format::kIso);
  folder_.Write("wii_common_key.bin", std::string_view("C0FFEE00000000000000000000000000\r\n"));
  ExpectFiles(image, Format::kIso);
}

TEST(Noise, IsThatOfRealDiscs) {
  base::Bytes seed(disc_image::kNoiseSeed);
  for (std::size_t i = 0; i < seed.size(); ++i) seed[i] = static_cast<std::uint8_t>(i);
  base::Bytes noise(disc_image::kClusterSize);
  disc_image::MakeNoise(seed, 0, noise);
  const base::BigEndian in(noise);
  EXPECT_EQ(in.U64(0), 0x1D757E0B64346456);
  EXPECT_EQ(in.U64(8), 0xB7F95F37B14DCDEC);
  base::Bytes later(1000);
  disc_image::MakeNoise(seed, disc_image::kClusterSize + 5000, later);
  EXPECT_TRUE(std::ranges::equal(later, in.Slice(5000, later.size())));
}

} // namespace
