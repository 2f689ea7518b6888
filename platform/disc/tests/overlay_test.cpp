#include "platform/disc/overlay.h"

#include "platform/disc/disc.h"
#include "testkit/disc.h"
#include "testkit/scratch.h"

#include <gtest/gtest.h>

namespace {

class OverlayTest : public testing::Test {
protected:
  void SetUp() override {
    testkit::Disc disc;
    disc.files = {{"Sound/one.bin", {1}}, {"two.bin", {2}}};
    ASSERT_FALSE(testkit::MakeDiscImage(disc).Write(folder_ / "game.iso"));
    ASSERT_TRUE(PortDisc_Open((folder_ / "game.iso").c_str(), nullptr, 0));
  }
  void TearDown() override {
    PortDisc_SetOverlay(nullptr, 0);
    PortDisc_Close();
  }

  static std::string Read(const char* path) {
    std::size_t size = 0;
    const void* content = PortDisc_ReadFile(path, &size);
    if (content == nullptr) return "(none)";
    std::string text(static_cast<const char*>(content), size);
    PortDisc_Free(content);
    return text;
  }

  static bool Install(std::initializer_list<PortDiscOverlayFile> files) {
    return PortDisc_SetOverlay(files.begin(), files.size());
  }

  testkit::ScratchFolder folder_;
};

TEST_F(OverlayTest, StandsInForFilesOfTheDisc) {
  const std::string loose = folder_.Write("loose", std::string_view("from a file"));
  ASSERT_TRUE(Install({{"\\/SOUND\\\\ONE.bin/", nullptr, "bytes", 5},
                       {"new/file.bin", loose.c_str(), nullptr, 0},
                       {"new/empty.bin", nullptr, nullptr, 0}}));
  EXPECT_EQ(PortDisc_OverlayCount(), 3U);
  EXPECT_EQ(port_disc::Overlay().front()->path, "SOUND//ONE.bin/");
  EXPECT_EQ(Read("sound/one.bin"), "bytes");
  EXPECT_EQ(Read("new//FILE.bin"), "from a file");
  EXPECT_EQ(Read("new/empty.bin"), "");
  EXPECT_EQ(Read("two.bin"), "\2") << "the disc's own";
  EXPECT_EQ(Read("three.bin"), "(none)");

  std::filesystem::resize_file(loose, 3);
  EXPECT_EQ(Read("new/file.bin"), "(none)") << "shorter than when it was installed";
  ASSERT_TRUE(PortDisc_SetOverlay(nullptr, 0));
  EXPECT_EQ(Read("sound/one.bin"), "\1");
}

TEST_F(OverlayTest, StaysWhenAnItemOfTheNextIsBad) {
  ASSERT_TRUE(Install({{"two.bin", nullptr, "kept", 4}}));
  const std::string folder = folder_.path();
  const PortDiscOverlayFile good{"one.bin", nullptr, "x", 1};
  EXPECT_FALSE(Install({good, {"ONE.BIN", nullptr, "y", 1}})) << "twice the same path";
  EXPECT_FALSE(Install({good, {nullptr, nullptr, "y", 1}}));
  EXPECT_FALSE(Install({good, {"", nullptr, "y", 1}}));
  EXPECT_FALSE(Install({good, {"a", nullptr, nullptr, 1}}));
  EXPECT_FALSE(Install({good, {"a", nullptr, "y", std::uint64_t{1} << 32}}));
  EXPECT_FALSE(Install({good, {"a", folder.c_str(), nullptr, 0}})) << "a folder";
  EXPECT_FALSE(Install({good, {"a", "/missing", nullptr, 0}}));
  EXPECT_EQ(Read("two.bin"), "kept");
  EXPECT_EQ(PortDisc_OverlayCount(), 1U);
}

TEST_F(OverlayTest, ReaderMovesLikeInAFile) {
  const std::string loose = folder_.Write("loose", std::string_view("01234567"));
  const std::string other = folder_.Write("other", std::string_view("xyz34567"));
  ASSERT_TRUE(Install({{"memory", nullptr, "01234567", 8},
                       {"file", loose.c_str(), nullptr, 0},
                       {"file with another start", other.c_str(), "012", 3}}));
  for (const char* path : {"memory", "file", "file with another start"}) {
    port_disc::OverlayReader reader(*port_disc::FindOverlay(path));
    std::uint8_t out[8] = {};
    EXPECT_EQ(reader.Read(out, 2), 2);
    EXPECT_EQ(reader.Seek(3, 1), 5);
    EXPECT_EQ(reader.Seek(-1, 0), -1);
    EXPECT_EQ(reader.Read(out, 8), 3) << "as much as there is";
    EXPECT_EQ(out[0], '5');
    EXPECT_EQ(reader.Seek(0, 2), 8);
    EXPECT_EQ(reader.Read(out, 1), 0);
    EXPECT_EQ(reader.Seek(100, 0), 100);
    EXPECT_EQ(reader.Read(out, 1), 0);
    EXPECT_EQ(reader.Seek(-8, 2), 0);
    EXPECT_EQ(reader.Read(out, 8), 8);
    EXPECT_EQ(std::string(std::begin(out), std::end(out)), "01234567") << path;
  }
}

} // namespace
