#include "engine/memcard/thumbnail.h"

#include <gmock/gmock.h>

#include <zlib.h>

namespace engine::memcard::thumbnail {
namespace {

base::Bytes Gradient(std::uint32_t width, std::uint32_t height) {
  base::Bytes pixels;
  for (std::uint32_t i = 0; i < width * height; ++i) {
    for (const std::uint32_t c : {i, i * 3, i / width, i * 7}) pixels.push_back(static_cast<std::uint8_t>(c));
  }
  return pixels;
}

void AddChunk(base::BigEndianWriter& out, std::string_view type, base::ByteView data) {
  out.U32(static_cast<std::uint32_t>(data.size())).Text(type).Add(data).U32(0xBAD);
}

// A PNG as other programs write them: the given rows, each with its filter byte, over two data chunks.
base::Bytes Png(std::uint32_t width, std::uint32_t height, std::uint8_t depth, std::uint8_t type,
                const base::Bytes& rows) {
  base::Bytes packed(compressBound(rows.size()));
  uLongf length = packed.size();
  compress(packed.data(), &length, rows.data(), rows.size());
  packed.resize(length);
  base::BigEndianWriter header, out;
  header.U32(width).U32(height).U8(depth).U8(type).U8(0).U8(0).U8(0);
  out.Add(base::Bytes{0x89, 'P', 'N', 'G', '\r', '\n', 0x1A, '\n'});
  AddChunk(out, "IHDR", header.bytes());
  AddChunk(out, "tEXt", base::Bytes(5));
  AddChunk(out, "IDAT", base::ByteView(packed).first(4));
  AddChunk(out, "IDAT", base::ByteView(packed).subspan(4));
  AddChunk(out, "IEND", {});
  out.Text("garbage");
  return out.Take();
}

TEST(Shrink, TakesTheMeanOfEachBox) {
  const base::Bytes wide = Gradient(512, 384);
  const Picture small = Shrink(wide.data(), 512, 384);
  EXPECT_EQ(small.width, 256U);
  EXPECT_EQ(small.height, 192U);
  const auto mean = [&](std::size_t c) { return (wide[c] + wide[4 + c] + wide[2048 + c] + wide[2052 + c]) / 4; };
  EXPECT_EQ(small.pixels[0], mean(0));
  EXPECT_EQ(small.pixels[2], mean(2));
  EXPECT_EQ(small.pixels[7], 255);

  EXPECT_EQ(Shrink(Gradient(1000, 1).data(), 1000, 1).height, 1U);
  EXPECT_EQ(Shrink(Gradient(256, 2).data(), 256, 2).pixels, Gradient(256, 2));
  EXPECT_EQ(Shrink(nullptr, 5, 5).width, 0U);
}

TEST(Png, KeepsThePictureWithoutItsAlpha) {
  const std::filesystem::path file = testing::TempDir() + "thumbnail/a/picture.png";
  Picture picture{17, 5, Gradient(17, 5)}, back;
  std::string error;
  ASSERT_TRUE(WriteFile(file, picture, error)) << error;
  ASSERT_TRUE(ReadFile(file, back, error, true)) << error;
  for (std::size_t i = 3; i < picture.pixels.size(); i += 4) picture.pixels[i] = 255;
  EXPECT_EQ(back.pixels, picture.pixels);

  picture.pixels.pop_back();
  EXPECT_FALSE(WriteFile(file, picture, error));
  EXPECT_EQ(error, "no picture to keep");
  EXPECT_TRUE(ReadFile(file, back, error, true));

  std::filesystem::remove_all(file.parent_path());
  std::filesystem::create_directories(file / "in the way");
  EXPECT_FALSE(WriteFile(file, back, error));
  EXPECT_THAT(error, testing::StartsWith("could not move the picture file into place: "));
  std::filesystem::remove_all(file.parent_path());
}

TEST(Png, UndoesEveryFilter) {
  // Each row reads 10 20 30 / 11 22 33 once its filter is undone.
  const base::Bytes rows = {0, 10, 20, 30, 11, 22, 33, 1, 10, 20, 30, 1, 2, 3, 2, 0,  0,  0,  0,  0,  0,
                            3, 5,  10, 15, 1,  1,  2,  4, 0,  0,  0,  0, 0, 0, 9, 10, 20, 30, 11, 22, 33};
  Picture picture;
  std::string error;
  ASSERT_TRUE(DecodePng(Png(2, 6, 8, 2, rows), picture, error, false)) << error;
  for (std::size_t y = 0; y < 6; ++y) {
    EXPECT_EQ(base::Bytes(&picture.pixels[y * 8], &picture.pixels[y * 8] + 8),
              (base::Bytes{10, 20, 30, 255, 11, 22, 33, 255}))
        << y;
  }
}

TEST(Png, TakesOnlySimpleForms) {
  Picture picture;
  std::string error;
  const base::Bytes rgba = {0, 1, 2, 3, 4};
  ASSERT_TRUE(DecodePng(Png(1, 1, 8, 6, rgba), picture, error, true));
  EXPECT_EQ(picture.pixels[3], 4);
  ASSERT_TRUE(DecodePng(Png(1, 1, 8, 6, rgba), picture, error, false));
  EXPECT_EQ(picture.pixels[3], 255);

  for (const base::Bytes& other :
       {Png(1, 1, 16, 2, rgba), Png(1, 1, 8, 3, rgba), Png(8193, 1, 8, 2, rgba), Png(0, 1, 8, 2, rgba)}) {
    EXPECT_FALSE(DecodePng(other, picture, error, false));
    EXPECT_EQ(error, "a PNG this reader doesn't take (8-bit RGB / RGBA, not interlaced)");
  }
  EXPECT_FALSE(DecodePng(Png(2, 1, 8, 6, rgba), picture, error, false));
  EXPECT_EQ(error, "the picture's data is damaged");
  EXPECT_FALSE(DecodePng(base::Bytes(100), picture, error, false));
  EXPECT_EQ(error, "not a PNG picture");
}

} // namespace
} // namespace engine::memcard::thumbnail
