/*
 * Checks names as plain strings, the search and the count on small files in a scratch folder, and
 * the PNG writer by reading its files back with libpng. The test framework makes a new fixture for
 * each test, so files of one test don't show up in another. Expected file sizes are given as sums,
 * so a change in how the blocks are split is noticed.
 */
#include "engine/hdtex/pack.h"
#include "engine/hdtex/png.h"

#include "testkit/scratch.h"

#include <gmock/gmock.h>
#include <png.h>

#include <numeric>

namespace engine::hdtex {
namespace {

namespace fs = std::filesystem;

class HdTextures : public testing::Test {
protected:
  // Five bytes that are no picture will do, as the search and the count go by names and sizes.
  void Write(const std::string& name) { root_.Write(name, "12345"); }

  testkit::ScratchFolder root_;
};

TEST(HdTextureNames, AreReadInEveryForm) {
  const auto plain = ParseName("tex1_128x64_m_00a1b2c3d4e5f607_14");
  ASSERT_TRUE(plain);
  EXPECT_TRUE(plain->width == 128 && plain->height == 64 && plain->mipmapped && !plain->has_tlut);
  EXPECT_EQ(plain->hash, 0x00A1B2C3D4E5F607u);
  EXPECT_EQ(plain->format, 14u);
  EXPECT_EQ(FormatName(*plain), "tex1_128x64_m_00a1b2c3d4e5f607_14");

  const auto any = ParseName("tex1_32x32_$_DEADbeef_9_arb_mip2");
  ASSERT_TRUE(any);
  EXPECT_TRUE(any->hash_any && any->has_tlut && !any->tlut_any && any->arb);
  EXPECT_EQ(any->tlut, 0xDEADBEEFu);
  EXPECT_EQ(any->mip_level, 2u);
  // The text differs from the one that was read: the palette's hash comes back in lower case and
  // padded to 16 digits.
  EXPECT_EQ(FormatName(*any), "tex1_32x32_$_00000000deadbeef_9");
}

TEST(HdTextureNames, AreRefusedWhenAPieceIsWrong) {
  // Among these, one width has ten digits where nine are allowed, one hash has 17 where 16 are,
  // and "tex1_8x8_m_1" has a single piece left after the "m" where hash and format are needed.
  for (const char* stem :
       {"", "tex1_", "tex2_8x8_1_2", "tex1_8x8_1", "tex1_0x8_1_2", "tex1_8_1_2", "tex1_1234567890x8_1_2",
        "tex1_8x8_12345678901234567_2", "tex1_8x8_1_2_3_4", "tex1_8x8_m_1", "tex1_8x8_1_a", "tex1_8x8_-1_2",
        "tex1_8x8__2", "tex1_8x8_1_2_mip0", "tex1_8x8_1_2_mip1x", "tex1_arb"}) {
    EXPECT_FALSE(ParseName(stem)) << stem;
  }
}

TEST_F(HdTextures, PackFoldersAreTheGamesOwnAndTheMarkedOnes) {
  Write("GQV/tex1_8x8_1_2.png");
  Write("Beta/all.txt");
  Write("Alpha/deep/GQVE01.TXT");
  Write("Other/GM4E01.txt");
  Write("all.txt");
  // "GQV" matches the first three characters and leads. The marked folders follow in sorted order,
  // though "Beta" was written first. "Other" names another game, and the text file in the root
  // marks no folder.
  EXPECT_THAT(FindPackFolders(root_.path(), "GQVE01"),
              testing::ElementsAre(root_ / "GQV", root_ / "Alpha", root_ / "Beta"));
  // The folder with the full identifier now takes the place of "GQV".
  fs::create_directory(root_ / "GQVE01");
  EXPECT_EQ(FindPackFolders(root_.path(), "GQVE01").front(), root_ / "GQVE01");
  EXPECT_THAT(FindPackFolders(root_ / "missing", "GQVE01"), testing::IsEmpty());
}

TEST_F(HdTextures, APacksPicturesAreCounted) {
  Write("tex1_8x8_$_2_arb.png");
  Write("sub/tex1_8x8_1_2_mip1.DDS");
  Write("readme.txt");
  Write("picture.png");
  const PackInfo info = ScanPack(root_.path());
  EXPECT_EQ(info.textures, 1u);
  EXPECT_EQ(info.mip_files, 1u);
  EXPECT_EQ(info.any_hash, 1u);
  EXPECT_EQ(info.arb_files, 1u);
  EXPECT_EQ(info.skipped, 2u);
  // Both pictures count with five bytes each, the mipmap's file included; the two skipped files
  // don't.
  EXPECT_EQ(info.bytes, 10u);
  EXPECT_EQ(info.example, "tex1_8x8_$_2_arb.png");
}

// The sizes lie around the longest stored block: 65535 bytes are 15 rows of 4369.
TEST_F(HdTextures, WrittenPicturesOpenElsewhere) {
  // The 63 bytes are the signature (8), the header chunk (25), the frames of the data and end
  // chunks (12 each) and the zlib header and checksum (6). Each block adds 5. The last case has
  // 200 rows of 1201 bytes, 240200 in all, which takes four blocks and so 20 bytes.
  const struct {
    std::uint32_t width, height;
    std::size_t file_size;
  } kCases[] = {
      {1, 1, 63 + 5 + 5}, {1092, 15, 63 + 65535 + 5}, {16383, 1, 63 + 65533 + 5}, {300, 200, 63 + 240200 + 20}};
  for (const auto& [width, height, file_size] : kCases) {
    base::Bytes rgba(std::size_t{width} * height * 4);
    // The values wrap from 255 to 0, so neighbouring bytes differ and swapped channels would show.
    std::iota(rgba.begin(), rgba.end(), std::uint8_t{1});
    const fs::path file = root_ / "new" / "picture.png";
    // The first round has to make the folder, the later ones replace the file.
    ASSERT_TRUE(WritePngRgba(file, width, height, rgba.data()));
    EXPECT_EQ(fs::file_size(file), file_size);

    png_image image = {};
    image.version = PNG_IMAGE_VERSION;
    ASSERT_TRUE(png_image_begin_read_from_file(&image, file.c_str())) << image.message;
    image.format = PNG_FORMAT_RGBA;
    ASSERT_TRUE(image.width == width && image.height == height);
    base::Bytes read(rgba.size());
    ASSERT_TRUE(png_image_finish_read(&image, nullptr, read.data(), 0, nullptr)) << image.message;
    EXPECT_EQ(read, rgba);
  }
  EXPECT_FALSE(WritePngRgba(root_ / "empty.png", 0, 1, base::Bytes(4).data()));
  EXPECT_FALSE(fs::exists(root_ / "empty.png"));
}

} // namespace
} // namespace engine::hdtex
