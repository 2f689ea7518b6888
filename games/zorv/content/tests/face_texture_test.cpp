#include "games/zorv/content/faces.h"

#include <gmock/gmock.h>

namespace zorv::faces {
namespace {

using engine::memcard::thumbnail::Picture;

using Rgba = std::array<std::uint8_t, 4>;

template <typename Colour>
Picture Paint(std::uint32_t width, std::uint32_t height, Colour colour) {
  Picture picture = {.width = width, .height = height};
  for (std::uint32_t i = 0; i < width * height; ++i) {
    const Rgba pixel = colour(i % width, i / width);
    picture.pixels.insert(picture.pixels.end(), pixel.begin(), pixel.end());
  }
  return picture;
}

// Returns the picture as the game shows it.
Picture Shown(const Picture& picture) {
  Picture shown;
  EXPECT_TRUE(DecodeTexture(TextureFromPicture(base::Bytes(kTextureSize, 7), picture), shown));
  return shown;
}

Rgba At(const Picture& picture, std::uint32_t x, std::uint32_t y) {
  Rgba pixel;
  std::copy_n(&picture.pixels[(std::size_t{y} * picture.width + x) * 4], 4, pixel.begin());
  return pixel;
}

TEST(FaceTexture, GivesEachFaceItsHalfOfATallPicture) {
  const Rgba red = {255, 0, 0, 255}, blue = {0, 0, 255, 255};
  const auto halves = [&](std::uint32_t height) {
    return Paint(100, height, [&](std::uint32_t, std::uint32_t y) { return y < height / 2 ? red : blue; });
  };
  const Picture tall = Shown(halves(180));
  EXPECT_EQ(At(tall, 0, 41), red);
  EXPECT_EQ(At(tall, 0, 42), blue);
  const Picture broad = Shown(halves(178)); // both faces show the whole
  EXPECT_EQ(At(broad, 41, 20), red);
  EXPECT_EQ(At(broad, 41, 21), blue);
  EXPECT_EQ(At(broad, 41, 42), red);
}

TEST(FaceTexture, KeepsSoftEdgesTransparentWhenColoursMustBeShared) {
  const Picture shown = Shown(Paint(42, 84, [](std::uint32_t x, std::uint32_t y) {
    const auto part = [](std::uint32_t value) { return static_cast<std::uint8_t>(value); };
    return Rgba{part(x * 6), part(y * 3), part((x + y) * 2), part(x < 4 ? 16 + x : 255)};
  }));
  for (std::uint32_t y = 0; y < 84; ++y) {
    EXPECT_EQ(At(shown, 0, y)[3], 0) << y;
    EXPECT_EQ(At(shown, 20, y)[3], 255) << y;
    EXPECT_NEAR(At(shown, 20, y)[0], 120, 30) << y;
  }
}

TEST(FaceTexture, NeedsAWholeModelAndAPicture) {
  const Picture picture = Paint(8, 8, [](std::uint32_t, std::uint32_t) { return Rgba{1, 2, 3, 255}; });
  EXPECT_TRUE(TextureFromPicture(base::Bytes(kTextureSize - 1), picture).empty());
  EXPECT_TRUE(TextureFromPicture(base::Bytes(kTextureSize), {}).empty());
  Picture shown;
  EXPECT_FALSE(DecodeTexture(base::Bytes(kTextureSize - 1), shown));
}

} // namespace
} // namespace zorv::faces
