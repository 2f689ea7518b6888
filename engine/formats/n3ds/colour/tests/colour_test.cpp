/*
 * Tests the colour code from single pixels up to the whole match. The early tests call one
 * function on a few pixels and compare exact bytes, so a change to a constant or to the rounding
 * shows up at once. The later ones build models in memory and check passes, clusters, a measured
 * mean and the log lines of the match. Some expected values rest on the rows of the creature
 * rules, so a change to that table can break them too.
 */
#include "engine/formats/cmr/model/hsd_read.h"
#include "engine/formats/n3ds/colour/clusters.h"
#include "engine/formats/n3ds/colour/creature_rules.h"
#include "engine/formats/n3ds/colour/images.h"
#include "engine/formats/n3ds/colour/lab.h"
#include "engine/formats/n3ds/colour/materials.h"
#include "engine/formats/n3ds/colour/measure.h"
#include "engine/formats/n3ds/colour/pixels.h"
#include "engine/formats/n3ds/colour/tints.h"
#include "engine/formats/n3ds/convert/convert.h"
#include "engine/formats/n3ds/fail.h"
#include "testkit/handheld/creature.h"
#include "testkit/models/models.h"

#include <gmock/gmock.h>

namespace n3ds::kqi {
namespace {

using base::Bytes;
using testing::DoubleNear;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::Pair;
using testing::Pointwise;
using testing::StartsWith;

Rgba row(Bytes pixels) { return {static_cast<int>(pixels.size() / 4), 1, pixels}; }
Rgba square(const Vec3& colour, std::uint8_t alpha = 255) { return with_colour({8, 8, Bytes(256, alpha)}, colour); }

TEST(Colours, LabThereAndBack) {
  EXPECT_THAT(rgb_to_lab({255, 0, 0}), Pointwise(DoubleNear(0.01), Vec3{53.24, 80.09, 67.20}));
  for (const Vec3& colour : {Vec3{1, 2, 3}, Vec3{200, 100.5, 50}})
    EXPECT_THAT(lab_to_rgb(rgb_to_lab(colour)), Pointwise(DoubleNear(1e-6), colour));
}

TEST(Colours, Tints) {
  // An alpha of 9 shows whether a tint leaves it alone. `glow` has a mean of 40, above the limit
  // of 0.12 of 255, so its strength of 1 becomes 0.3 and red rises from 128 to 158.
  const Rgba grey = row({128, 128, 128, 9}), pink = row({200, 100, 150, 9}), glow = row({100, 20, 0, 255});
  // For the cheeks, the visible pixel sets the dominant colour (204, 148, 100) and stays; the
  // other is 104 away from it in red, so it gets the full boost. For fix 2, pink has hue 330,
  // inside 285 to 350, and moves to hue 268.
  const std::pair<Rgba, Bytes> cases[] = {
      {light_tweak(grey, 1), {139, 139, 139, 9}},
      {fire_tint(row({0, 0, 0, 0, 150, 0, 0, 0, 30, 0, 0, 0})),
       {235, 55, 15, 255, 255, 235, 120, 255, 243, 93, 19, 255}},
      {fire_alpha(row({1, 100, 2, 0})), {1, 100, 2, 147}},
      {steel_tint(grey, 1), {115, 125, 143, 9}},
      {sat_boost(row({110, 100, 100, 9}), 1), {117, 97, 97, 9}},
      {cheek_boost(row({200, 150, 100, 255, 100, 100, 120, 0}), 1), {200, 150, 100, 255, 93, 93, 133, 0}},
      {bake_emission(grey, glow, 1, nullptr), {158, 134, 128, 9}},
      {bake_emission(grey, glow, 1, &glow), grey.pixels},
      {apply_fix(0, pink), {190, 0, 0, 9}},
      {apply_fix(1, grey), {54, 54, 54, 9}},
      {apply_fix(2, pink), {131, 92, 176, 9}},
      {apply_fix(3, grey), {236, 236, 236, 9}},
      {hand_tune(grey, {0}), {103, 103, 103, 9}},
  };
  for (const auto& [picture, expected] : cases) EXPECT_EQ(picture.pixels, expected);
}

TEST(Colours, RulesAreForTheirSpeciesAlone) {
  EXPECT_THAT(recolour_fixes_for(9030, "CottonA"), ElementsAre(3));
  EXPECT_THAT(recolour_fixes_for(0, "Body"), IsEmpty());
  EXPECT_THAT(hand_rules_for(9001, "BodyA"), ElementsAre(0, 1));
  EXPECT_THAT(hand_rules_for(9001, "Mouth"), IsEmpty());
  // An empty text makes valid rules that match nothing, whereas each malformed row below has to
  // throw.
  EXPECT_FALSE(parse_creature_rules("").ghost.is_in("Any"));
  for (const char* text : {"steel\t0", "marker\tghost\t", "hand\t1", "flat\tx"})
    EXPECT_THROW(parse_creature_rules(text), Fail);
}

TEST(Colours, MaterialsGetTheirPassAndShareImages) {
  const auto material = [](const char* name, const char* shader, const char* texture, std::uint32_t unit = 0) {
    return KqMaterial{.name = name, .shader = shader, .coords = {{texture, unit}}};
  };
  // Layer and Dots both have a texture on unit 1 alone. Only the shader of Dots lets
  // `colour_coord` use it, so Layer gets -1, as does Lost, whose picture does not exist.
  const KqModel model{
      .materials = {material("Body", "", "half"), material("Fire", "", "half"), material("Wing", "Tra", "half"),
                    material("Mouth", "", "clear"), material("Lost", "", "missing"), material("Layer", "", "half", 1),
                    material("Dots", "Dapplet_Spot", "half", 1), material("Veil", "Wispen_Veil", "half"),
                    material("Jelly", "Globbin_Cell", "half"), material("Fire", "", "wide")}};
  const Pictures pictures = {
      {"half", square({99, 99, 99}, 128)}, {"clear", square({}, 0)}, {"wide", {32, 8, Bytes(1024)}}};
  const MadeImages made = make_images(model, pictures, {.texture_edge = 16}, 0, nullptr);
  // Body and the first Fire share image 0, while Wing, in another pass, gets its own image of the
  // same texture.
  EXPECT_THAT(made.materials,
              ElementsAre(Pair(0, "opa"), Pair(0, "opa"), Pair(1, "xlu"), Pair(2, "texedge"), Pair(-1, "opa"),
                          Pair(-1, "opa"), Pair(3, "xlu"), Pair(4, "xlu"), Pair(5, "xlu"), Pair(6, "xlu")));
  // The edge limit of 16 halves the width of 32 and leaves the height of 8.
  EXPECT_THAT((std::array{made.images[6].width, made.images[6].height, made.images[6].format}),
              ElementsAre(16, 8, cmr::kGxRgb5a3));
}

TEST(Colours, EndlessPaintingIsRefused) {
  const KqModel model{.materials = std::vector(1025, KqMaterial{.coords = {{"large", 0}}})};
  EXPECT_THROW(make_images(model, {{"large", {512, 512, Bytes(4 * 512 * 512)}}}, {}, 0, nullptr), Fail);
}

TEST(Colours, ClustersOfFewColoursAreFew) {
  Pool pool;
  pool.add(sample_pixels(row({9, 9, 9, 128, 255, 0, 0, 129, 9, 9, 9, 255, 255, 0, 0, 255}), 2), 3);
  pool.add({{0, 0, 255}}, 1);
  pool.add({{0, 255, 0}}, 0);
  // Weights 3 and 1 become shares of 0.75 and 0.25. Green has weight 0 and gets no cluster,
  // although five are asked for.
  EXPECT_THAT(kmeans(pool, 5), testing::UnorderedElementsAre(testing::Field(&Cluster::share, 0.75),
                                                             testing::Field(&Cluster::share, 0.25)));
}

TEST(Colours, TheGamesPalettePicturesAreMeasuredUnderTheirDiffuseColour) {
  cmr::ReadResult game = cmr::hsd_read_pkx(testkit::GameModel{}.Make(), true);
  // Two indices fit in a byte, so 0x11 points every pixel at entry 1, which is yellow; the diffuse
  // colour takes its green away and leaves red.
  game.model.images = {{.width = 8, .height = 8, .format = cmr::kGxC4, .data = Bytes(32, 0x11)}};
  game.model.tluts = {{.format = 1, .count = 2, .data = {0, 0, 0xFF, 0xE0}}}; // black and yellow
  game.model.materials.at(0).textures.at(0).tlut = 0;
  game.model.materials.at(0).diffuse = {255, 0, 255, 255};
  game.pkx.archive = cmr::hsd_write_archive(game.model, nullptr);
  EXPECT_THAT(measure_game_model(game.pkx.build()).weighted_mean(),
              Pointwise(DoubleNear(1e-6), rgb_to_lab({255, 0, 0})));
}

TEST(Colours, TheMatchMovesTowardsTheGameAndSaysWhatItDid) {
  const testkit::HandheldCreature creature{.segments = 10};
  Species species = parse_species(creature.Model(), creature.Textures(), creature.Motions());
  Rgba& body = species.textures.at("pm0025_00_Body1");
  body = square({200, 60, 40});
  // The game's file is made from the creature itself, so the first match finds nothing to move.
  const Bytes red = convert_one(species, testkit::GameModel{}.Make(), {}, nullptr, nullptr);
  std::optional<MatchPlan> plan;
  const auto said = [&](const Bytes& game) {
    std::vector<std::string> lines;
    plan = colour_match_plan(species.model, species.textures, game, {}, 25,
                             [&](const std::string& line) { lines.push_back(line); });
    return lines;
  };
  EXPECT_THAT(said(red), ElementsAre(testing::EndsWith("close already)")));
  EXPECT_THAT(said({}), ElementsAre(StartsWith("INFO: colour match skipped: ")));
  body = square({170, 80, 70});
  EXPECT_THAT(said(red), ElementsAre(StartsWith("INFO: colour match: texture dE ")));
  ASSERT_TRUE(plan);
  EXPECT_GT(colour_at(plan->apply(body, false), 0)[0], 180);
  EXPECT_EQ(plan->apply(square({90, 90, 90}), true), square({90, 90, 90}));
  // A fully clear body is passed over, which leaves the handheld's pool empty.
  body = square({}, 0);
  EXPECT_THAT(said(red), ElementsAre(testing::EndsWith("(ZORV side True, 3DS side False)")));
  // All the copies have one name and hence its whole share, so each passes the 2% limit and the
  // count runs past 64. The count comes before the test for clear pictures, so the clear body does
  // not hide it.
  species.model.materials.resize(100, KqMaterial(species.model.materials.front()));
  EXPECT_THAT(said(red), ElementsAre("INFO: colour match skipped: too many materials of one name"));
}

} // namespace
} // namespace n3ds::kqi
