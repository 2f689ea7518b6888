#include "platform/disc/disc.h"

#include "platform/disc/disc_file.h"
#include "platform/disc/sha1.h"
#include "testkit/disc.h"
#include "testkit/scratch.h"

#include <gmock/gmock.h>

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::Pair;

class DiscTest : public testing::Test {
protected:
  void SetUp() override {
    disc_.title = "Made-up Test Disc   ";
    disc_.disc_number = 1;
    disc_.version = 2;
    disc_.files = {{"common.fsys", {1, 2, 3}}, {"Sound/SND_SE.samp", {4, 5}}, {"zz/empty.bin", {}}};
    disc_.empty_folders = {"nothing"};
  }
  void TearDown() override { PortDisc_Close(); }

  std::string Write(const testkit::DiscImage& image) {
    const std::filesystem::path path = folder_ / "game.iso";
    EXPECT_FALSE(image.Write(path));
    return path;
  }

  std::string Open(const std::string& path) {
    char error[512] = "";
    const bool opened = PortDisc_Open(path.c_str(), error, sizeof(error));
    EXPECT_EQ(opened, error[0] == '\0');
    return error;
  }

  testkit::ScratchFolder folder_;
  testkit::Disc disc_;
};

std::optional<std::vector<int>> ReadOriginal(const char* path) {
  std::size_t size = 99;
  auto* content = static_cast<std::uint8_t*>(PortDisc_ReadOriginalFile(path, &size));
  if (content == nullptr) return std::nullopt;
  std::vector<int> bytes(content, content + size);
  PortDisc_Free(content);
  return bytes;
}

std::vector<std::pair<std::string, std::uint32_t>> List() {
  std::vector<std::pair<std::string, std::uint32_t>> files;
  const auto add = [](const char* path, std::uint32_t size, void* user) {
    static_cast<decltype(files)*>(user)->emplace_back(path, size);
  };
  PortDisc_ListFiles(add, &files);
  return files;
}

TEST_F(DiscTest, GivesWhatTheGameKeepsOnIt) {
  const testkit::DiscImage image = testkit::MakeDiscImage(disc_);
  ASSERT_EQ(Open(Write(image)), "");
  EXPECT_STREQ(PortDisc_GameId(), "GQVE01");
  std::size_t size = 0;
  const std::uint8_t* program = PortDisc_Dol(&size);
  EXPECT_EQ(base::Bytes(program, program + size), disc_.main_dol);
  EXPECT_THAT(List(), ElementsAre(Pair("common.fsys", 3), Pair("Sound/SND_SE.samp", 2), Pair("zz/empty.bin", 0)));

  EXPECT_EQ(ReadOriginal("Sound/SND_SE.samp"), std::vector({4, 5}));
  EXPECT_EQ(ReadOriginal("/sound/snd_se.samp"), std::vector({4, 5}));
  EXPECT_EQ(ReadOriginal("zz/empty.bin"), std::vector<int>());
  for (const char* path : {"sound", "nothing", "missing.bin", ""}) EXPECT_FALSE(ReadOriginal(path)) << path;

  std::uint32_t offset = 0;
  EXPECT_TRUE(PortDisc_FileDiscOffset("\\/SOUND/snd_SE.samp", &offset));
  EXPECT_EQ(offset, image.offsets.at("Sound/SND_SE.samp"));
  EXPECT_FALSE(PortDisc_FileDiscOffset("missing.bin", &offset));
  EXPECT_FALSE(PortDisc_FileDiscOffset(nullptr, &offset));

  PortDisc_Close();
  EXPECT_STREQ(PortDisc_GameId(), "");
  EXPECT_EQ(PortDisc_Dol(&size), nullptr);
  EXPECT_FALSE(ReadOriginal("common.fsys"));
  EXPECT_FALSE(port_disc::ReadOriginalFile("common.fsys")) << "no drive has failed";
  EXPECT_TRUE(PortDisc_FileDiscOffset("common.fsys", nullptr)) << "still known after closing";
}

TEST_F(DiscTest, SaysWhyItDoesNotOpen) {
  ASSERT_EQ(Open(Write(testkit::MakeDiscImage(disc_))), "");
  const std::string text = folder_.Write("text.iso", std::string_view("This is no disc."));
  EXPECT_EQ(Open(text), "Could not open the disc image: not a GameCube or Wii disc image");
  EXPECT_STREQ(PortDisc_GameId(), "") << "the disc before is closed";
  EXPECT_FALSE(PortDisc_Open(text.c_str(), nullptr, 0));
  char short_error[6] = "";
  EXPECT_FALSE(PortDisc_Open(text.c_str(), short_error, sizeof(short_error)));
  EXPECT_STREQ(short_error, "Could");

  testkit::DiscImage cut = testkit::MakeDiscImage(disc_);
  cut.size = 0x1000;
  cut.content.resize(0x1000);
  EXPECT_THAT(Open(Write(cut)), HasSubstr("The disc has no main program (main.dol): "));
}

TEST_F(DiscTest, OpensWithoutItsFileTable) {
  testkit::DiscImage image = testkit::MakeDiscImage(disc_);
  const std::uint32_t table = base::BigEndian(image.content).U32(0x424);
  for (const std::uint32_t entries : {0U, 0x00FFFFFFU, ~0U}) {
    base::PutNumber<std::endian::big>(std::span(image.content), table + 8, entries);
    EXPECT_EQ(Open(Write(image)), "");
    EXPECT_TRUE(List().empty());
    EXPECT_FALSE(PortDisc_FileDiscOffset("common.fsys", nullptr));
  }
}

TEST_F(DiscTest, ProbeTellsDiscsApart) {
  testkit::DiscImage image = testkit::MakeDiscImage(disc_);
  const std::span<std::uint8_t> content = image.content;
  PortDiscProbeInfo info;
  char error[64] = "before";
  EXPECT_EQ(PortDisc_Probe(Write(image).c_str(), &info, error, sizeof(error)), kPortDiscGameCube);
  EXPECT_STREQ(error, "");
  EXPECT_STREQ(info.game_id, "GQVE01");
  EXPECT_STREQ(info.title, "Made-up Test Disc");
  EXPECT_EQ(info.disc_number, 1);
  EXPECT_EQ(info.version, 2);
  EXPECT_STREQ(info.format, "ISO");
  EXPECT_EQ(info.size, image.size);
  EXPECT_EQ(info.lossless, 1);

  std::ranges::copy(std::string_view("NKIT v01"), content.begin() + 0x200);
  PortDisc_Probe(Write(image).c_str(), &info, nullptr, 0);
  EXPECT_STREQ(info.format, "NKit");
  EXPECT_EQ(info.lossless, 0);

  base::PutNumber<std::endian::big>(content, 0x18, std::uint32_t{0x5D1C9EA3});
  base::PutNumber<std::endian::big>(content, 0x1C, std::uint32_t{0});
  EXPECT_EQ(PortDisc_Probe(Write(image).c_str(), nullptr, nullptr, 0), kPortDiscWii);

  const std::string text = folder_.Write("text.iso", std::string_view("This is no disc."));
  EXPECT_EQ(PortDisc_Probe(text.c_str(), &info, error, sizeof(error)), kPortDiscUnreadable);
  EXPECT_STREQ(error, "not a GameCube or Wii disc image");
  EXPECT_STREQ(info.format, "unknown");
}

TEST_F(DiscTest, HashesTheWholeDiscUnlessStopped) {
  disc_.size = 40 << 20;
  const testkit::DiscImage image = testkit::MakeDiscImage(disc_);
  const std::string path = Write(image);
  char expected[41];
  PortSha1Hex(image.ToBytes().data(), image.size, expected);

  std::vector<std::uint64_t> reports;
  const auto report = [](std::uint64_t done, std::uint64_t total, void* user) {
    EXPECT_EQ(total, 40U << 20);
    static_cast<std::vector<std::uint64_t>*>(user)->push_back(done >> 20);
    return true;
  };
  char hex[41];
  EXPECT_EQ(PortDisc_HashSha1(path.c_str(), report, &reports, hex), kPortDiscHashDone);
  EXPECT_STREQ(hex, expected);
  EXPECT_THAT(reports, ElementsAre(0, 16, 32, 40));

  const auto refuse = [](std::uint64_t, std::uint64_t, void*) { return false; };
  EXPECT_EQ(PortDisc_HashSha1(path.c_str(), refuse, nullptr, hex), kPortDiscHashCancelled);
  EXPECT_STREQ(hex, "");
  EXPECT_EQ(PortDisc_HashSha1("/missing.iso", nullptr, nullptr, hex), kPortDiscHashFailed);
}

} // namespace
