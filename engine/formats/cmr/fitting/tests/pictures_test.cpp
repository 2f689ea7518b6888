/*
 * Checks which drawing pass a picture's alpha leads to, how pictures change size and format to
 * meet a budget, and which images count as used. The fitting tests build blank pictures, hang them
 * on materials and collect the log lines. They compare sizes, formats and messages but no pixels,
 * and since the byte count follows from sides and format, a budget can be set to the exact byte.
 */
#include "engine/formats/cmr/fitting/pictures.h"

#include "engine/formats/cmr/model/hsd_read.h"
#include "engine/formats/cmr/picture/gx_tex.h"

#include <gmock/gmock.h>

namespace cmr {
namespace {

using testing::ElementsAre;

Image blank(int width, int height, int format, int more_levels = 0) {
  return {.width = width,
          .height = height,
          .format = format,
          .mipmap = more_levels > 0,
          .min_lod = more_levels / 2.0,
          .max_lod = static_cast<double>(more_levels),
          .data = base::Bytes(hsd_image_bytes(width, height, format, 1, more_levels))};
}

// Each image gets a material of its own, because images that nothing names are left out of the
// fitting.
Model showing(const std::vector<Image>& images) {
  Model model{.images = images};
  for (int i = 0; i < std::ssize(images); ++i) model.materials.push_back({.textures = {{.image = i}}});
  return model;
}

std::vector<std::string> fit(Model& model, const std::vector<std::string>& classes, long long budget) {
  std::vector<std::string> lines;
  fit_textures(
      model, classes, [&](const std::string& line) { lines.push_back(line); }, budget);
  return lines;
}

TEST(TextureAlpha, OverlooksAFewTexels) {
  const auto ia8 = [](std::size_t partial, std::size_t clear) {
    base::Bytes data(2 * 1000, 255);
    for (std::size_t i = 0; i < partial + clear; ++i) data[2 * i] = i < partial ? 128 : 0;
    return texture_alpha(kGxIa8, 100, 10, data);
  };
  // Of 1000 texels, 20 partly clear and 2 clear ones are overlooked, while 21 partly clear ones
  // make the picture see-through.
  EXPECT_EQ(ia8(20, 2), kOpaque);
  EXPECT_EQ(ia8(10, 10), kCutOut);
  EXPECT_EQ(ia8(21, 10), kSeeThrough);

  base::Bytes compressed(2048);
  // Both colours of the first block are 0, so its index 3 means clear: two bytes of 0xFF make 8
  // clear texels of 4096, just under 2 in 1000.
  compressed[4] = compressed[5] = 0xFF;
  compressed[8] = 1, compressed[12] = 0xFF; // a block of four colours
  EXPECT_EQ(texture_alpha(kGxCmpr, 64, 64, compressed), kOpaque);
  // 0x36 holds the indices 0, 3, 1 and 2. That is one more clear texel, and 9 of 4096 are too many
  // to overlook.
  compressed[6] = 0x36;
  EXPECT_EQ(texture_alpha(kGxCmpr, 64, 64, compressed), kCutOut);
}

TEST(TextureAlpha, FindsEachFormatsAlpha) {
  base::Bytes rgba8(64);
  // The first 32 bytes of a tile alternate alpha and red, so this sets alpha alone.
  for (std::size_t at = 0; at < 32; at += 2) rgba8[at] = 255;
  EXPECT_EQ(texture_alpha(kGxRgba8, 4, 4, rgba8), kOpaque);
  // In IA4 the high half is alpha: 0xE0 has 14 of 15 and passes as opaque, 0x1F has 1 and passes
  // as clear. In RGB5A3, 0x80 sets the bit for a colour without alpha, and 0x60 gives an alpha of
  // 6 of 7.
  const std::tuple<int, std::uint8_t, const char*> cases[] = {
      {kGxI4, 0xFF, kSeeThrough}, {kGxIa4, 0xE0, kOpaque},    {kGxIa4, 0x1F, kCutOut},
      {kGxRgb565, 0, kOpaque},    {kGxRgb5a3, 0x80, kOpaque}, {kGxRgb5a3, 0x60, kSeeThrough},
      {kGxRgb5a3, 0x0F, kCutOut}, {kGxRgba8, 99, kSeeThrough}};
  for (const auto& [format, byte, pass] : cases)
    EXPECT_EQ(texture_alpha(format, 4, 4, base::Bytes(64, byte)), pass) << format;
}

TEST(FitTextures, GivesEachPictureASizeAndFormatThatSuit) {
  // A budget of -1 shows only the mending of unsuitable sides. A budget of 0 can't be reached, so
  // the fitting goes on until nothing more can be done.
  const struct {
    Image before;
    const char* pass;
    long long budget;
    Image after;
  } cases[] = {
      {blank(512, 136, kGxCmpr), kOpaque, -1, blank(256, 136, kGxCmpr)},
      {blank(2048, 8, kGxI8), kSeeThrough, -1, blank(256, 8, kGxIa8)},
      {blank(100, 60, kGxCmpr), kSeeThrough, -1, blank(128, 64, kGxRgb5a3)},
      {blank(100, 60, kGxRgba8), kCutOut, 0, blank(100, 60, kGxRgba8)},
      {blank(12, 12, kGxRgb565), kOpaque, 0, blank(12, 12, kGxRgb565)},
      {blank(1024, 4, kGxIa8), kSeeThrough, 0, blank(128, 1, kGxIa8)},
      // What has no decoder stays, and what is encoded anew has one level.
      {blank(512, 258, kGxC8, 2), kSeeThrough, 0, blank(512, 258, kGxC8, 2)},
      {blank(256, 16, kGxRgb5a3, 2), kSeeThrough, 0, blank(128, 8, kGxRgb5a3)},
      {blank(16, 16, kGxRgb565, 2), kOpaque, 0, blank(16, 16, kGxCmpr)},
  };
  const auto facts = [](const Image& i) {
    return std::tuple(i.width, i.height, i.format, i.mipmap, i.min_lod, i.max_lod, i.data.size());
  };
  for (const auto& [before, pass, budget, after] : cases) {
    Model model = showing({before});
    fit(model, {pass}, budget);
    EXPECT_EQ(facts(model.images[0]), facts(after));
  }
}

TEST(FitTextures, ShrinksTheLargestUsedPictureUntilAllFit) {
  Model model = showing({blank(256, 8, kGxCmpr), blank(256, 16, kGxCmpr)});
  // No material names this picture, so its 8192 bytes don't count against the budget.
  model.images.push_back(blank(2048, 8, kGxCmpr));
  const std::vector<std::string> classes(3, kOpaque);
  EXPECT_THAT(fit(model, classes, 3072), ElementsAre());
  EXPECT_THROW(fit(model, {}, 3071), std::out_of_range);
  // Halving both sides of the larger used picture takes it from 2048 to 512 bytes, and 1024 + 512
  // = 1536.
  EXPECT_THAT(fit(model, classes, 3071), ElementsAre("INFO: pictures 3072 -> 1536 bytes (largest side 2048)"));
  EXPECT_EQ(model.images[0].width, 256);
}

TEST(UsedImages, IncludeThoseOfAnimations) {
  Model model{.materials = {{.textures = {{.image = 10}, {}, {.image = 2}}}}, .animations = {{}}};
  model.animations[0].set_material(0, std::nullopt);
  model.animations[0].set_material(1, MatList{std::nullopt, MatAnim{.tex_anims = {{.images = {18, 2, 3}}}}});
  // Image 2 is named twice but listed once, and the empty texture adds nothing.
  EXPECT_THAT(used_images(model), ElementsAre(18, 3, 10, 2));
}

} // namespace
} // namespace cmr
