/*
 * Checks how materials and their pictures are converted, first the retouching helpers alone, then
 * whole conversions. The fixture adds pictures with known colours to the made-up creature, and a
 * test sets layers and record bytes on its first material, converts, and compares flags, render
 * modes and colours with numbers worked out by hand. Changes to the source material stay in force
 * within a test, so later expectations build on earlier ones. The last tests do the same for the
 * scrolling texture of the eyes.
 */
#include "engine/formats/cmr/convert/retouch.h"
#include "engine/formats/cmr/convert/tests/creature.h"

namespace cmr {
namespace {

using namespace testing;

using Colour = std::array<std::uint8_t, 4>;

// Numbers left out of a colour are zero, so `{128}` is a dark red with alpha 0, and a grey needs
// all three.
Rgba filled(int width, int height, Colour colour) {
  Rgba picture{width, height};
  for (int i = 0; i < width * height; ++i) picture.pixels.insert(picture.pixels.end(), colour.begin(), colour.end());
  return picture;
}

// Points at the red byte of a pixel, with green, blue and alpha behind it. The place must lie
// within the picture, and the pointer lasts only until the pixels are reallocated.
std::uint8_t* pixel(Rgba& picture, int x, int y) {
  return &picture.pixels[static_cast<std::size_t>(4 * (y * picture.width + x))];
}

Colour colour_at(Rgba picture, int x, int y) {
  const std::uint8_t* at = pixel(picture, x, y);
  return {at[0], at[1], at[2], at[3]};
}

// Draws red squares of five pixels with light edges, on a clear ground.
Rgba stickers(int count, std::uint8_t edge = 244) {
  Rgba sheet = filled(16, 8, {9, 9, 9, 0});
  // One counter runs through 25 pixels per square. With i = 37, the square is number 1, x and y
  // are both 2, and the pixel lands in column 13. Squares start at columns 0 and 11, so the 16
  // columns hold two at most.
  for (int i = 0; i < 25 * count; ++i) {
    const int x = i % 5, y = i / 5 % 5;
    // Of 0 to 4, only 0 and 4 divide by 4 without remainder, which picks the outer ring of the
    // square.
    const std::uint8_t level = x % 4 == 0 || y % 4 == 0 ? edge : 0;
    std::ranges::copy(Colour{255, level, level, 255}, pixel(sheet, 11 * (i / 25) + x, y));
  }
  return sheet;
}

TEST(Retouch, MeasuresAndDims) {
  EXPECT_DOUBLE_EQ(brightness(filled(4, 4, {255, 0, 0, 255})), 0.3);
  EXPECT_TRUE(mid_sheet(filled(4, 4, {128})));
  EXPECT_FALSE(mid_sheet(filled(4, 4, {170})));
  EXPECT_FALSE(mid_sheet(filled(4, 4, {95})));
  // Halving gives 127.5 and 1.5, which become 128 and 2, and alpha is set to 255 whatever it was.
  EXPECT_EQ(dimmed(filled(1, 1, {255, 3, 0, 0}), 0.5, 0), filled(1, 1, {128, 2, 0, 255}));
  // With 160 as the last argument, a grey that doubles to 140 comes out white, while the red below
  // only stops at 255 and its tens double to 20.
  EXPECT_EQ(dimmed(filled(1, 1, {70, 70, 70}), 2, 160), filled(1, 1, {255, 255, 255, 255}));
  EXPECT_EQ(dimmed(filled(1, 1, {200, 10, 10}), 2, 160), filled(1, 1, {255, 20, 20, 255}));
}

TEST(Retouch, FadesOnlyWhiteFramesOfSeveralRectangles) {
  const Rgba cleaned = without_frames(stickers(2)).value();
  // Column 15 is the right edge of the second square: its colour stays and its alpha falls to a
  // fifth, 255 / 5 = 51. Clear ground turns white but stays clear, as the pixel at (7, 7) shows.
  EXPECT_EQ(colour_at(cleaned, 15, 2), (Colour{255, 244, 244, 51}));
  EXPECT_EQ(colour_at(cleaned, 2, 2), (Colour{255, 0, 0, 255}));
  EXPECT_EQ(colour_at(cleaned, 7, 7), (Colour{255, 255, 255, 0}));

  EXPECT_FALSE(without_frames(stickers(1)));
  EXPECT_FALSE(without_frames(stickers(2, 225)));
  Rgba rounded = stickers(2);
  // One clear corner is enough to make the first square no rectangle.
  pixel(rounded, 0, 0)[3] = 0;
  EXPECT_FALSE(without_frames(rounded));
}

TEST(Retouch, LookingForFramesCounts) {
  const ModelWork work;
  count_work(kMostSteps - 10'000);
  EXPECT_EQ(failure_of([] { without_frames(stickers(2)); }),
            "the file asks for more work than any real model: too much to convert");
}

// The body's material, with layers and record bytes that a test chooses.
class BodyMaterial : public Test {
protected:
  // Indexes into the creature's textures, in order: the constructor appends the pictures from
  // `kWhite` to `kLightGrey`, so its order must match. Converted images keep these numbers, and
  // copies made on the way follow from `kFirstCopy`.
  enum Picture : int { kRedAndBlue, kGlass, kMidGrey, kPalette, kWhite, kDark, kStickers, kLightGrey, kFirstCopy };
  static constexpr std::size_t kMode = 93;

  BodyMaterial() {
    for (const Rgba& picture : {filled(8, 8, {255, 255, 255, 255}), filled(8, 8, {33, 33, 33, 255}), stickers(2)}) {
      creature.sdr.textures.push_back({picture.width, picture.height, 0, kGxRgb5a3, 1, 1, gx_encode_rgb5a3(picture)});
    }
    // This format takes one byte a texel, so 64 bytes fill 8 by 8, each at 204 / 255 = 0.8 of full
    // brightness.
    creature.sdr.textures.push_back({8, 8, 0, kGxI8, 0, 1, base::Bytes(64, 204)});
    creature.sdr.materials.pop_back();
  }

  static sdr::Layer uv(int texture) { return {.texture = texture, .uses_uv = true, .uv_set = 0}; }
  // Without coordinates from the mesh the picture is reflected: the expected flags end in 0x81
  // where those of `uv` end in 0x10.
  static sdr::Layer mirror(int texture) { return {.texture = texture}; }
  void set_bytes(std::size_t at, const base::Bytes& bytes) { std::ranges::copy(bytes, &source.raw[at]); }

  // Converts the whole creature again and keeps the result in `model`, which `red_of_copy` and
  // later checks read.
  Material with(std::vector<sdr::Layer> layers) {
    source.layers = std::move(layers);
    model = creature.model();
    return model.materials.at(0);
  }
  // Gives the picture and flags of each texture.
  std::vector<std::pair<int, int>> textures_with(std::vector<sdr::Layer> layers) {
    std::vector<std::pair<int, int>> found;
    for (const Texture& texture : with(std::move(layers)).textures) found.emplace_back(*texture.image, texture.flags);
    return found;
  }
  int red_of_copy() const {
    const Image& image = model.images.at(kFirstCopy);
    return gx_decode(image.format, image.width, image.height, image.data).pixels[0];
  }

  Creature creature;
  // Refers into `creature`, so it must be declared after it. Removing the last material leaves the
  // reference valid; adding one could move the list and break it.
  sdr::Material& source = creature.sdr.materials[0];
  Model model;
};

TEST_F(BodyMaterial, TheFirstPictureDecidesThePass) {
  // The modes share 0x2015. An opaque picture adds nothing to it, a cut-out one 0x40000000 and a
  // see-through one 0x60000000.
  const std::tuple<int, std::string, unsigned, unsigned> cases[] = {{kRedAndBlue, "opa", 0x2015, 0x30010},
                                                                    {kGlass, "xlu", 0x60002015, 0x230010},
                                                                    {kStickers, "texedge", 0x40002015, 0x230010},
                                                                    {kMidGrey, "xlu", 0x60002015, 0x240010}};
  for (const auto& [picture, pass, mode, flags] : cases) {
    const Material material = with({uv(picture)});
    EXPECT_EQ(std::tie(material.pass, material.render_mode, material.textures.at(0).flags),
              std::tie(pass, mode, flags));
  }
  EXPECT_THAT(with({}).textures, ElementsAre(Field(&Texture::image, source.texture)));
}

TEST_F(BodyMaterial, TakesColoursFromItsRecord) {
  source.extra = {10, 20, 30, 40, 100, 50, 0, 128};
  source.raw[kMode] = 0x01;
  Material material = with({uv(kMidGrey)});
  // The colour 100, 50, 0 is scaled until its largest part is 255: 50 * 2.55 = 127.5 gives 128.
  EXPECT_THAT(material.ambient, ElementsAre(255, 128, 0, 255));
  EXPECT_EQ(material.render_mode, 0x60002011u);
  EXPECT_EQ(material.alpha, 1);

  source.raw[kMode] = 0x60;
  material = with({uv(kMidGrey)});
  EXPECT_EQ(material.textures[0].flags, 0x30010u);
  EXPECT_EQ(material.alpha, 128 / 255.0);
  EXPECT_EQ(material.render_mode, 0x60002015u);

  source.texture = -1;
  material = with({});
  // Without a layer or a texture of its own, the material loses the 0x10 that stands for its first
  // texture.
  EXPECT_EQ(material.render_mode, 0x2005u);
  EXPECT_THAT(material.diffuse, ElementsAre(100, 50, 0, 128));
}

TEST_F(BodyMaterial, Glows) {
  source.extra = {10, 20, 30, 255, 255, 255, 255, 255};
  set_bytes(112, {250, 5, 0});
  source.raw[kMode] = 0x02;
  Material material = with({uv(kWhite), uv(kMidGrey)});
  EXPECT_THAT(material.textures, ElementsAre(Field(&Texture::flags, 0x240010)));
  // The bytes set above are added to the record's first colour: 10 + 250 stops at 255, 20 + 5
  // gives 25 and 30 + 0 stays.
  EXPECT_THAT(material.diffuse, ElementsAre(255, 25, 30, 255));
  EXPECT_EQ(material.render_mode, 0x60002011u);
  EXPECT_THAT(material.pixel_block, Optional(SizeIs(12)));

  source.raw[kMode] = 0x22;
  material = with({uv(kWhite)});
  EXPECT_EQ(material.render_mode, 0x2011u);
  EXPECT_EQ(material.pass, "opa");
}

TEST_F(BodyMaterial, LaterLayersMultiplyAddOrMask) {
  using Textures = std::vector<std::pair<int, int>>;
  // What follows the base picture, and the textures expected after it. The base picture repeated
  // is dropped, reflections move behind ordinary layers, and a white reflection before a light
  // grey layer merges with it into one copy.
  const std::pair<std::vector<sdr::Layer>, Textures> cases[] = {
      {{uv(kRedAndBlue)}, {}},
      {{uv(kMidGrey)}, {{kMidGrey, 0x40010}}},
      {{uv(kPalette)}, {{kPalette, 0x40010}}},
      {{uv(kDark)}, {{kDark, 0x70010}}},
      {{uv(kGlass)}, {{kGlass, 0x10010}}},
      {{uv(kStickers), uv(kStickers)}, {{kFirstCopy, 0x10010}, {kFirstCopy, 0x10010}}},
      {{uv(kDark), uv(kMidGrey)}, {{kFirstCopy, 0x70010}, {kFirstCopy + 1, 0x40010}}},
      {{mirror(kMidGrey), uv(kWhite)}, {{kWhite, 0x40010}, {kMidGrey, 0x10081}}},
      {{mirror(kWhite)}, {{kWhite, 0x30081}}},
      {{mirror(kGlass)}, {{kFirstCopy, 0x70081}}},
      {{mirror(kWhite), uv(kLightGrey)}, {{kFirstCopy, 0x70081}}},
  };
  for (auto [layers, expected] : cases) {
    layers.insert(layers.begin(), uv(kRedAndBlue));
    expected.insert(expected.begin(), {kRedAndBlue, 0x30010});
    EXPECT_EQ(textures_with(layers), expected);
    // One bit per texture, from 0x10 up: three textures give 0x80 - 0x10 = 0x70.
    EXPECT_EQ(model.materials[0].render_mode, 0x2005 | ((0x10u << expected.size()) - 0x10));
    EXPECT_EQ(model.labels.size(), model.images.size());
  }
  // Reads the model of the last case, so that case must stay last: white times light grey is 255 *
  // 0.8 = 204. The tolerance allows for what encoding loses.
  EXPECT_NEAR(red_of_copy(), 204, 5);
}

TEST_F(BodyMaterial, TintsAreBakedIntoCopies) {
  source.raw[kMode] = 0x03;
  set_bytes(110, {2, 0, 153, 153, 153});
  // The layer without a texture yields none, and the white picture is darkened to the tint's 153.
  EXPECT_THAT(textures_with({uv(kRedAndBlue), uv(-1), uv(kWhite)}), ElementsAre(_, Pair(kFirstCopy, 0x70010)));
  EXPECT_NEAR(red_of_copy(), 153, 5);

  set_bytes(116, {2, 0, 1, 0, 255, 128, 0});
  EXPECT_THAT(textures_with({uv(kRedAndBlue), mirror(kWhite), uv(kLightGrey)}),
              ElementsAre(_, Pair(kFirstCopy, 0x70081)));
  // The tint 255, 128, 0 counts by its mean, 383 / 765 or about a half, so the light grey 204
  // drops to 102.
  EXPECT_NEAR(red_of_copy(), 102, 5);

  source.raw[118] = 0;
  EXPECT_DOUBLE_EQ(with({mirror(kWhite)}).textures.at(0).blending, 383 / 765.0);
}

TEST_F(BodyMaterial, PlacesItsPictures) {
  const auto texture_for = [&](std::array<double, 5> values) {
    return with({{.texture = kLightGrey, .uses_uv = true, .uv_set = 3, .values = values}}).textures.at(0);
  };
  // The factor 2.00005 counts as 2 and becomes the repeat; 0.5 is no whole number, so it becomes a
  // scale of 1 / 0.5 = 2.
  Texture texture = texture_for({1.25, -0.25, 0, 2.00005, 0.5});
  EXPECT_EQ(std::tie(texture.coord_source, texture.repeat_s, texture.repeat_t), std::tuple(6u, 2, 1));
  EXPECT_EQ(texture.scale, (Vec3{1, 2, 1}));
  EXPECT_EQ(texture.translation, (Vec3{-0.25, -0.75, 0}));
  // A factor of 0 gives a scale of 1 instead of a division by zero, and -4 gives 1 / -4 = -0.25.
  texture = texture_for({2, 2, 0, 0, -4});
  EXPECT_EQ(texture.scale, (Vec3{1, -0.25, 1}));
  EXPECT_EQ(texture.translation, (Vec3{-2, 0, 0})) << "only u is clamped";
}

TEST_F(BodyMaterial, ReflectsOnAMeshWithoutCoordinates) {
  EXPECT_THAT(textures_with({uv(kGlass)}), ElementsAre(Pair(kGlass, 0x230010))) << "the touch box doesn't count";
  creature.node("body").mesh.uvs.clear();
  // The third material now shares the body's name and is taken as reflecting too, hence the two in
  // the log.
  creature.sdr.materials[2].name = source.name;
  EXPECT_THAT(textures_with({uv(kGlass)}), ElementsAre(Pair(kGlass, 0x30081)));
  EXPECT_EQ(model.materials[2].pass, "opa");
  EXPECT_THAT(creature.lines, HasLine("INFO: 2 reflection-mapped material(s)"));
}

TEST_F(BodyMaterial, RefusesPicturesThatItCannotRead) {
  sdr::Texture& texture = creature.sdr.textures[kMidGrey];
  texture.data.pop_back();
  EXPECT_EQ(creature.error(), "texture data shorter than its size says");
  texture.format = kGxC8;
  EXPECT_EQ(creature.error(), "palette texture: not handled");
  texture = {.code = 0xAB};
  EXPECT_EQ(creature.error(), "texture format code 0xAB not known");
}

TEST(EyeMaterial, ScrollsItsOwnTextureBehindALayerWithoutOne) {
  Creature creature({.bare_layer_first = true});
  creature.sdr.materials[1].layers.back().values = {0.25, 0.25, 0, 1, 1};
  const Model model = creature.model();
  EXPECT_EQ(model.materials[1].textures.at(0).translation, (Vec3{0, -0.25, 0}));

  EXPECT_THAT(model.animations[kWait].materials, IsEmpty());
  const auto& [joint, list] = model.animations[kWink].materials.at(0);
  EXPECT_EQ(model.joints.at(static_cast<std::size_t>(joint)).name, "eyes");
  const TexAnim& scroll = list.value().at(0).value().tex_anims.at(0);
  // Counts converted textures, not source layers: the bare layer in front takes no number.
  EXPECT_EQ(scroll.texmap, 0);
  EXPECT_EQ(scroll.anim.value().end_frame, 10);
  EXPECT_EQ(scroll.anim->tracks.at(0).type, 2);
  // The values fit a move of 1/12 a frame that is held between frames: 1.5 still shows frame 1,
  // rounded to four places, and frame 6 shows 6/12.
  EXPECT_EQ(track_value(scroll.anim->tracks[0], 1.5), -0.0833);
  EXPECT_EQ(track_value(scroll.anim->tracks[0], 6), -0.5);
}

TEST(EyeMaterial, CannotScrollWithoutEnd) {
  Creature creature;
  // The unchanged creature must fit in the steps left, or the failure below would prove nothing
  // about the added curves.
  EXPECT_EQ(creature.error_near_the_limit(), "");
  for (auto& [layer, anims] : creature.sdr.materials[1].anims) {
    for (auto& [action, curves] : anims) curves.resize(1000, curves.at(0));
  }
  EXPECT_THAT(creature.error_near_the_limit(), HasSubstr("too much to convert"));
}

} // namespace
} // namespace cmr
