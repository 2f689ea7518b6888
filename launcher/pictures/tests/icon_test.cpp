/*
 * Tests the decoding of textures, the cutting and scaling of pictures and the writing of icon
 * files. Textures are made by the test kit from a drawn face or put together byte by byte, then
 * decoded and compared with what was drawn. The last test takes one texture through the whole
 * chain, from decoding and trimming to the frame, the sizes and the file, and reads the bytes
 * back.
 */
#include "launcher/pictures/icon.h"

#include "launcher/pictures/pixels.h"
#include "testkit/picture.h"
#include "testkit/scratch.h"

#include <gmock/gmock.h>

namespace launcher::icon {
namespace {

using testkit::TextureFormat;

constexpr Pixel kRedPixel = {255, 0, 0, 255};
constexpr Pixel kBluePixel = {0, 0, 255, 255};

Image Filled(int width, int height, const Pixel& pixel) {
  Image image = Blank(width, height);
  for (int i = 0; i < width * height; ++i) SetPixel(image, i % width, i / width, pixel);
  return image;
}

// The largest difference of any byte; transparent pixels may have any colour.
int Difference(const Image& image, const testkit::Picture& picture) {
  int most = 0;
  for (int y = 0; y < image.height; ++y) {
    for (int x = 0; x < image.width; ++x) {
      const testkit::Colour c = picture.At(x, y);
      const Pixel wanted = {c.red, c.green, c.blue, c.alpha};
      const Pixel found = PixelAt(image, x, y);
      // For a transparent pixel the loop starts at the last byte, so only the alpha is compared.
      for (std::size_t i = c.alpha == 0 ? kAlpha : kRed; i <= kAlpha; ++i) {
        most = std::max(most, std::abs(found[i] - wanted[i]));
      }
    }
  }
  return most;
}

TEST(TextureTest, DecodesEveryFormatAndPartOfABlock) {
  // Neither side is a multiple of a block's, so the blocks at the right and at the bottom are used
  // in part: 45 leaves 5 of 8 columns, 62 leaves 2 of 4 rows.
  const testkit::Picture picture = testkit::DrawFace(45, 62, {200, 80, 40, 255});
  for (const TextureFormat format : {TextureFormat::kPalette16, TextureFormat::kPalette256, TextureFormat::kRgba8,
                                     TextureFormat::kRgb5a3, TextureFormat::kCompressed}) {
    const Image image = DecodeJnTexture(testkit::MakeTexture(picture, format));
    ASSERT_EQ(image.width, 45);
    ASSERT_EQ(image.height, 62);
    // No difference can be more than 255, so for the compressed format only the size and the clear
    // corner are really tested.
    const int allowed = format == TextureFormat::kCompressed ? 255 : 7; // it has one colour for 16 pixels
    EXPECT_LE(Difference(image, picture), allowed) << static_cast<int>(format);
    EXPECT_EQ(PixelAt(image, 0, 0)[kAlpha], 0) << static_cast<int>(format);
  }
  // These two formats can't hold the face: one has only shades of grey, and neither has an alpha.
  // With 9x5 pixels the picture goes one pixel past a block of 8x4 in both directions.
  testkit::Picture grey(9, 5);
  std::ranges::fill(grey.pixels, testkit::Colour{100, 100, 100, 255});
  for (const TextureFormat format : {TextureFormat::kIntensity, TextureFormat::kRgb565}) {
    EXPECT_LE(Difference(DecodeJnTexture(testkit::MakeTexture(grey, format)), grey), 7) << static_cast<int>(format);
  }
  const testkit::PalettePixels pixels = testkit::MakePalettePixels(picture);
  EXPECT_LE(Difference(DecodeCI8(pixels.indices, pixels.palette, 45, 62), picture), 7);
  EXPECT_LE(Difference(DecodeRGB5A3(testkit::Rgb5a3Pixels(picture), 45, 62), picture), 7);
}

TEST(TextureTest, MixesTheColoursOfACompressedBlock) {
  base::BigEndianWriter file;
  // Builds a header of 128 bytes for 4x1 pixels: the format lands at 8, the offset of the texels
  // at 40, and the zeros fill the rest up to 128.
  file.U16(4).U16(1).Zeros(4).U32(0xB0).Zeros(28).U32(128).Zeros(84);
  const auto decode = [&](std::uint16_t first, std::uint16_t second) {
    base::BigEndianWriter texture = file;
    // The first byte, 0x1B, is 00 01 10 11 in bits, so the four pixels of the row take colours 0,
    // 1, 2 and 3. The 24 zeros are the other three parts, without which the block would be too
    // short.
    texture.U16(first).U16(second).U32(0x1B000000).Zeros(24);
    return DecodeJnTexture(texture.bytes());
  };
  // When the first number is the larger one, the two shades lie at thirds: 255 * 2 / 3 = 170 and
  // 255 / 3 = 85.
  const Image four = decode(0xF800, 0x001F);
  EXPECT_EQ(PixelAt(four, 0, 0), kRedPixel);
  EXPECT_EQ(PixelAt(four, 1, 0), kBluePixel);
  EXPECT_EQ(PixelAt(four, 2, 0), (Pixel{170, 0, 85, 255}));
  EXPECT_EQ(PixelAt(four, 3, 0), (Pixel{85, 0, 170, 255}));
  // With the smaller number first there is one shade halfway, 255 / 2 = 127 without the fraction,
  // and the fourth colour is transparent.
  const Image three = decode(0x001F, 0xF800);
  EXPECT_EQ(PixelAt(three, 2, 0), (Pixel{127, 0, 127, 255}));
  EXPECT_EQ(PixelAt(three, 3, 0), Pixel{});
}

TEST(TextureTest, RefusesWhatItsBytesCannotHold) {
  const base::Bytes good = testkit::MakeTexture(testkit::DrawFace(32, 32, {1, 2, 3, 255}), TextureFormat::kPalette256);
  ASSERT_FALSE(DecodeJnTexture(good).empty());
  struct Change {
    std::size_t offset;
    std::uint32_t value;
  };
  const auto size = static_cast<std::uint32_t>(good.size());
  // A value replaces four bytes, so one at 0 sets both sides: first 1025 by 32, then 32 by 0.
  // After these come an unknown format, texels that start at or run past the end, no palette, and
  // a palette of 512 bytes with only 511 left.
  for (const Change change : {Change{0, 0x04010020}, Change{0, 0x00200000}, Change{8, 0x43}, Change{40, size},
                              Change{40, size - 1}, Change{40, ~0U}, Change{72, 0}, Change{72, size - 511}}) {
    base::Bytes bad = good;
    base::PutNumber<std::endian::big>(std::span(bad), change.offset, change.value);
    EXPECT_TRUE(DecodeJnTexture(bad).empty()) << change.offset << ": " << change.value;
  }
  // One byte less than the header needs.
  EXPECT_TRUE(DecodeJnTexture(base::ByteView(good).first(127)).empty());
  EXPECT_EQ(PixelAt(DecodeCI8({}, good, 8, 4), 7, 3), Pixel{}) << "no indices, no colour";
}

TEST(IconTest, CutsSquaresAroundWhatIsVisible) {
  Image image = Blank(10, 10);
  SetPixel(image, 0, 0, kRedPixel);
  EXPECT_EQ(Trim(image).width, 2);
  // With nothing visible, the width stays as it was.
  EXPECT_EQ(Trim(Blank(3, 2)).width, 3);

  const Image square = Square(Filled(3, 2, kRedPixel));
  EXPECT_EQ(square.height, 3);
  EXPECT_EQ(PixelAt(square, 0, 1), kRedPixel);
  // The square needs one row more than the picture has, and the odd row goes below it.
  EXPECT_EQ(PixelAt(square, 0, 2), Pixel{});

  // Only columns 0 to 9 and rows 8 and 9 of the rectangle are in the picture.
  EXPECT_EQ(Crop(image, -5, 8, 100, 100).width, 10);
  EXPECT_EQ(Crop(image, -5, 8, 100, 100).height, 2);
  EXPECT_TRUE(Crop(image, 20, 0, 5, 5).empty());

  // A standing figure with its head to the right.
  Image figure = Blank(40, 100);
  for (int y = 10; y < 90; ++y) {
    // In rows 10 to 41 only columns 25 to 34 are filled, below them the full width from 5 to 34. A
    // square around the middle of the whole figure, column 20, would have a clear pixel at its
    // centre.
    for (int x = 5; x < 35; ++x) SetPixel(figure, x, y, y < 42 && x < 25 ? Pixel{} : kRedPixel);
  }
  const Image head = FocusTop(figure);
  EXPECT_EQ(head.width, 32);
  EXPECT_EQ(PixelAt(head, 16, 16), kRedPixel);
}

TEST(IconTest, EnlargesAlongEdgesAndShrinksToTheMean) {
  // A diagonal edge gets a step of half a pixel.
  Image corner = Filled(3, 3, kBluePixel);
  for (const auto& [x, y] : {std::pair{0, 0}, {1, 0}, {0, 1}}) SetPixel(corner, x, y, kRedPixel);
  const Image twice = Scale2x(corner);
  // The middle pixel becomes the four from (2, 2) to (3, 3). The one nearest to the red corner
  // turns red, as the pixels above and to the left of the middle are red, and its neighbour stays
  // blue.
  EXPECT_EQ(PixelAt(twice, 2, 2), kRedPixel);
  EXPECT_EQ(PixelAt(twice, 3, 2), kBluePixel);
  const Image thrice = Scale3x(corner);
  EXPECT_EQ(PixelAt(thrice, 3, 3), kRedPixel);
  // In the threefold picture (4, 4) is the centre of the middle pixel, which keeps its colour.
  EXPECT_EQ(PixelAt(thrice, 4, 4), kBluePixel);

  // The sides cover a whole multiple, one that isn't, a wide picture and a single pixel. The wide
  // one gets a height of 256 * 100 / 300 = 85, rounded down.
  for (const auto& [width, height, side] : {std::tuple{32, 32, 256}, {160, 160, 256}, {300, 100, 256}, {1, 1, 16}}) {
    const Image enlarged = UpscaleTo(Filled(width, height, kRedPixel), side);
    EXPECT_EQ(enlarged.width, side);
    EXPECT_EQ(enlarged.height, side * height / width);
    EXPECT_EQ(PixelAt(enlarged, side - 1, enlarged.height - 1), kRedPixel);
  }
  Image half = Filled(2, 1, kRedPixel);
  SetPixel(half, 1, 0, {0, 255, 0, 0}); // what can't be seen has no say in the colour
  // The alpha is the mean of 255 and 0, which is 127.5 and rounds to 128.
  EXPECT_EQ(PixelAt(Shrink(half, 1, 1), 0, 0), (Pixel{255, 0, 0, 128}));
}

TEST(IconTest, WritesATextureOfTheGameAsAnIconOfSevenSizes) {
  const Image picture =
      DecodeJnTexture(testkit::MakeTexture(testkit::DrawFace(48, 64, {230, 170, 90, 255}), TextureFormat::kPalette256));
  const testkit::ScratchFolder scratch;
  const std::filesystem::path file = scratch / "icons/face.ico";
  ASSERT_TRUE(WriteIco(file, IconSizes(Framed(Trim(picture), 236), nullptr)));

  std::error_code error;
  const base::Bytes bytes = base::ReadFile(file, 1 << 20, error).value();
  const base::LittleEndian in(bytes);
  ASSERT_EQ(in.U32(0), 0x10000U);
  ASSERT_EQ(in.U16(4), 7);
  // Follows the place where the next bitmap must start, at first right behind the header and the
  // seven entries. Each entry's offset must match it, so gaps and overlaps show up, and at the end
  // it must equal the file's size.
  std::uint64_t end = 6 + 7 * 16;
  for (std::uint64_t i = 0; i < 7; ++i) {
    const std::uint64_t entry = 6 + i * 16;
    const std::uint32_t side = std::array{16, 24, 32, 48, 64, 128, 256}[i];
    // The remainder turns 256 into 0, as the byte in the entry has it.
    EXPECT_EQ(in.U8(entry), side % 256);
    EXPECT_EQ(in.U32(entry + 12), end);
    EXPECT_EQ(in.U32(end + 4), side);
    EXPECT_EQ(in.U32(end + 8), side * 2);
    end += in.U32(entry + 8);
  }
  EXPECT_EQ(in.size(), end);
  // The last row of the largest comes first: its middle is the rim, blue before red.
  EXPECT_EQ(in.U32(in.U32(6 + 6 * 16 + 12) + 40 + 128 * 4), 0xFF9660EBU);

  EXPECT_TRUE(IconSizes({}, nullptr).empty());
  EXPECT_FALSE(WriteIco(file, {}));
  // The one file is the icon from above: no partial file was left, and the refused write added
  // nothing.
  EXPECT_EQ(scratch.Files().size(), 1U);
}

} // namespace
} // namespace launcher::icon
