/*
 * Checks how the flame meshes of one model are grafted onto another whose joints lie elsewhere and
 * are twice as far apart. The fixture builds both models in memory, each test changes them, and
 * `graft()` then adds to `out`, `image_pass` and `lines` in place. Expected positions, weights,
 * pictures and log lines are worked out by hand from the fixture's joints.
 */
#include "engine/formats/cmr/convert/tests/creature.h"
#include "engine/formats/cmr/support/model_work.h"

namespace cmr {
namespace {

using namespace testing;

// The game's creature has a neck from (0, 1, 0) up to (0, 2, 0). The new one is twice as large, and its neck points
// along x.
class Flames : public Test {
protected:
  Flames() {
    game.joints = {{}, {.parent = 0, .translation = {0, 1, 0}}, {.parent = 1, .translation = {0, 1, 0}}};
    game.joints[1].inverse_bind = mat_srt({1, 1, 1}, {}, {0, -1, 0});
    game.joints[2].inverse_bind = mat_srt({1, 1, 1}, {}, {0, -2, 0});
    game.images.resize(3);
    game.tluts.resize(2);
    game.materials = {{}, {.render_mode = 0x60002015, .textures = {{.image = 2, .tlut = 1}}}};
    game.meshes = {{.joint = 1, .material = 0}, {.joint = 1, .material = 1}, {.joint = 1, .material = 1}};
    const Track ramp{.type = 1, .keys = {{kKeyLinear, 0, 0, 10}, {kKeyLinear, 10}}};
    const MatAnim flicker{.tex_anims = {{.anim = AnimObj{0, 10, {ramp, {}}}, .images = {1, 2}, .tluts = {1}}}};
    game.animations.resize(2);
    game.animations[0].set_material(1, MatList{flicker, flicker, flicker});

    // "head" is placed relative to "neck", so it stands at (2, 2, 0). The stretch is 2 long
    // against 1 in `game`, hence the size of 2.00.
    out.joints = {
        {}, {.parent = 0}, {"neck", 1, {}, {}, {1, 1, 1}, {0, 2, 0}}, {"head", 2, {}, {}, {1, 1, 1}, {2, 0, 0}}};
    out.images.resize(1);
    out.animations.resize(3);
    out.animations[1].set_joint(1, {.end_frame = 25});
  }

  void graft() {
    graft_zorv_pieces(
        out, game, regions, 0, image_pass, [this](const std::string& line) { lines.push_back(line); }, 0.1);
  }

  // `image_pass` runs parallel to `out.images`, so it starts with one entry for the one image.
  Model game, out;
  std::vector<GraftRegion> regions{{{"neck", "head"}, {1, 2}, {1, 2}}};
  std::vector<std::string> image_pass{"opa"}, lines;
};

TEST_F(Flames, FollowTheStretchBetweenTwoJoints) {
  // The first vertex lies 0.3 along the old neck: 0.3 * 2 gives x = 0.6, 0.5 * 2 gives z = 1, and
  // the weights split 0.7 to 0.3. The second has no weights, so its place counts from joint 1: 5
  // along the neck, thus x = 10, beyond the head, which takes all the weight.
  game.meshes[1].vertices = {{.position = {0, 1.3, 0.5}, .normal = Vec3{0, 0, 2}, .weights = Weights{{1, 1}, {2, 3}}},
                             {.position = {0, 5, 0}}};
  graft();
  EXPECT_THAT(lines, ElementsAre("flames: body 2.00 x the ZORV size",
                                 "INFO: ZORV flame pieces copied onto the CMR body: 2 mesh(es), 2 vertices"));
  const Mesh& mesh = out.meshes.at(0);
  EXPECT_EQ(mesh.name, "zorv_flame_1");
  EXPECT_EQ(out.joints.at(static_cast<std::size_t>(mesh.joint)).name, "zorv_flames");
  EXPECT_THAT(mesh.vertices.at(0).position, IsAt({0.6, 2, 1}));
  EXPECT_THAT(mesh.vertices[0].normal.value(), IsAt({0, 0, 1}));
  EXPECT_EQ(mesh.vertices[0].weights, (Weights{{2, 0.7}, {3, 0.3}}));
  EXPECT_THAT(mesh.vertices.at(1).position, IsAt({10, 2, 0}));
  EXPECT_EQ(mesh.vertices[1].weights, (Weights{{3, 1}}));
}

// "First" means the vertex's own order of weights: bone 2 is named first, so the head wins
// although its region is listed second.
TEST_F(Flames, OfTwoRegionsThatPullAlikeTheFirstWins) {
  regions = {{{"neck"}, {1}, {1}}, {{"head"}, {2}, {2}}};
  game.meshes[1].vertices = {{.weights = Weights{{2, 0.5}, {1, 0.5}}}};
  graft();
  EXPECT_EQ(lines.at(0), "flames: body 1.50 x the ZORV size");
  EXPECT_EQ(out.meshes.at(0).vertices.at(0).weights, (Weights{{3, 1}}));
}

TEST_F(Flames, BringTheirPicturesOnceAndBurnInEveryAnimation) {
  graft();
  EXPECT_THAT(out.materials, ElementsAre(Field(&Material::pass, "xlu")));
  EXPECT_THAT(image_pass, ElementsAre("opa", "xlu", "xlu"));
  EXPECT_THAT(out.tluts, SizeIs(1));
  for (const Animation& animation : out.animations)
    ASSERT_THAT(animation.materials, ElementsAre(Pair(4, Optional(SizeIs(2)))));

  // Image 2 comes over first, for the material, and becomes 1; image 1 becomes 2. So {1, 2} turns
  // into {2, 1}.
  const TexAnim& flicker = out.animations[1].materials[0].second->back().value().tex_anims.at(0);
  EXPECT_THAT(flicker.images, ElementsAre(2, 1));
  ASSERT_THAT(flicker.anim.value().tracks, SizeIs(1));
  // The ramp of 10 frames is repeated to fill the 25 of this animation: frame 10 starts again at 0
  // and frame 25 gives 5.
  for (const int frame : {9, 10, 25}) EXPECT_DOUBLE_EQ(track_value(flicker.anim->tracks[0], frame), frame % 10);
}

TEST_F(Flames, AreRefusedWhenTheirPicturesChangeWithoutEnd) {
  // Entry 1 belongs to the first mesh that is copied; entry 0 goes with the plain material.
  MatAnim& flicker = *game.animations[0].materials[0].second->at(1);
  flicker.tex_anims.resize(300, flicker.tex_anims[0]);
  const ModelWork work;
  count_work(kMostSteps - 100'000);
  EXPECT_THAT([&] { graft(); }, ThrowsMessage<std::runtime_error>(HasSubstr("too much to convert")));
}

TEST_F(Flames, NeedPiecesRegionsAndJoints) {
  game.meshes[1].vertices = {{.weights = Weights{{2, 1}}}};
  regions[0].pieces = {1};
  EXPECT_THAT([&] { graft(); },
              ThrowsMessage<std::runtime_error>(StrEq("ZORV flame bone 2 has no region in GRAFT_ZORV")));
  // Bone 2 still has no region, yet the other exception comes: joint names are looked up before
  // weights.
  regions[0].joints[1] = "tail";
  EXPECT_THROW(graft(), std::out_of_range);

  game.animations.clear();
  const Model before = out;
  graft();
  EXPECT_EQ(lines.back(), "NOTE: no ZORV flame pieces found to copy");
  EXPECT_EQ(out, before);
}

} // namespace
} // namespace cmr
