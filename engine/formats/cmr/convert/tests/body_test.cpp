/*
 * Checks the joints and meshes of a converted model: the joint tree, the transform and size taken
 * over from the game, which meshes are left out, and how corners and skin weights become vertices.
 * Each test changes a Creature, converts it and looks at the model, the log or the error text.
 * Where no bone is split, node n becomes joint n + 2, because two joints stand above the nodes.
 */
#include "engine/formats/cmr/convert/tests/creature.h"
#include "engine/formats/cmr/errors.h"

namespace cmr {
namespace {

using namespace testing;

std::vector<std::pair<std::string, int>> tree_of(const Model& model) {
  std::vector<std::pair<std::string, int>> tree;
  for (const Joint& joint : model.joints) tree.emplace_back(joint.name, joint.parent);
  return tree;
}

// Eight nodes, two joints on top, one for the split and one for the skinned body make twelve. Node
// 2 is split, so each node after it has a joint number one higher than usual.
TEST(Skeleton, HasAJointForEachNodeAndTwoForASplitOne) {
  Creature creature;
  creature.game.model.joints[0].translation = {0, 0.01, 0};
  creature.options.split = {2};
  const Model model = creature.model();
  EXPECT_THAT(tree_of(model), ElementsAre(Pair("", -1), Pair("", 0), Pair("root", 1), Pair("hips", 2), Pair("", 3),
                                          Pair("head", 4), Pair("ef_head", 5), Pair("eyes", 5), Pair("body", 2),
                                          Pair("glass", 2), Pair("col_box", 2), Pair("body", 1)));
  EXPECT_EQ(model.joints[0].translation[1], 0.01);
  // The unnamed joint takes the offset and the node's own joint stands at zero below it. Only the
  // latter is bound to the skin.
  EXPECT_EQ(model.joints[4].translation, (Vec3{0, 1, 0}));
  EXPECT_EQ(model.joints[5].translation, Vec3{});
  EXPECT_TRUE(model.joints[5].inverse_bind && !model.joints[4].inverse_bind);
  EXPECT_EQ(model.meshes.at(1).joint, 11);
}

TEST(Skeleton, KeepsNodesOfUnknownKinds) {
  Creature creature;
  for (const std::uint32_t kind : {7, 1, 6, 4, 1}) creature.sdr.nodes.push_back({.kind = kind});
  EXPECT_THAT(creature.log_lines(),
              Contains("NOTE: node kind [1, 4, 7] (not known what it is): kept as a plain joint"));
}

// The game's joint 1 stands 2 to the side. That is kept only when the game's idle boxes lie there
// too, here with x from 1.5 to 2.5.
TEST(Skeleton, TakesTheGamesTransformOnlyWhereItHelps) {
  Creature creature;
  creature.game.model.joints[1].translation = {2, 0, 0};
  EXPECT_EQ(creature.model().joints[1].translation, Vec3{});
  EXPECT_THAT(creature.lines, HasLine("INFO: the ZORV transform above the skeleton left out: idle box "));

  for (Box& box : *creature.game.model.animations[kWait].boxes) box = {1.5, 0, -0.5, 2.5, 2.2, 0.5};
  EXPECT_EQ(creature.model().joints[1].translation, (Vec3{2, 0, 0}));

  // At 2.2 the node is 0.2 from the wanted place, within the tolerance of 2 * 0.1 + 0.01 = 0.21.
  creature.node("root").translate = {2.2, 0, 0};
  EXPECT_EQ(creature.model().joints[1].translation, Vec3{});
  EXPECT_THAT(creature.lines, HasLine("INFO: CMR node root already holds the ZORV transform above the skeleton"));
  // 0.4 radians are about 23 degrees, over the limit of 20, so the node no longer counts as
  // holding the transform.
  creature.node("root").rotate = {0, 0.4, 0};
  EXPECT_THAT(creature.log_lines(), Not(HasLine("INFO: CMR node")));
}

// A difference of 8 % leaves the size alone, while a model three times as large is scaled by about
// 2.86.
TEST(Size, FollowsTheGamesBoxesWhenItIsFarOff) {
  Creature near({}, {.size = 1.08}), far({}, {.size = 3});
  EXPECT_EQ(near.model().joints[1].scale, (Vec3{1, 1, 1}));
  EXPECT_THAT(far.model().joints[1].scale, Each(DoubleNear(2.862, 0.002)));
  EXPECT_THAT(far.lines, HasLine("NOTE: size factor far from 1"));
}

// One creature has flat boxes on the game's side, the other is invisible in its idle action.
// Neither gives a ratio to work with, so the game's scale of 2 stays.
TEST(Size, StaysWhenEitherModelHasNoExtent) {
  Creature flat({}, {.flat_boxes = true}), hidden;
  hidden.node("root").anims[kWait] = {{.target = sdr::kVisibility, .values = {0}}};
  for (Creature* creature : {&flat, &hidden}) {
    creature->game.model.joints[1].scale = {2, 2, 2};
    EXPECT_EQ(creature->model().joints[1].scale, (Vec3{2, 2, 2}));
  }
  EXPECT_THAT(flat.lines, Not(HasLine("CHECK: idle box")));
}

// The names alone take nothing away: all four meshes stay until material 2 loses its texture, and
// then one goes.
TEST(Meshes, TouchBoxesAndPlainShadowsAreLeftOut) {
  Creature creature;
  creature.node("col_box").name = "Col_box";
  sdr::Node& shadow = creature.node("glass");
  shadow.name = "Body_Shadow";
  EXPECT_THAT(creature.model().meshes, SizeIs(4));
  EXPECT_THAT(creature.lines, Not(Contains(HasSubstr("touch box"))));

  creature.sdr.materials[2].texture = -1;
  EXPECT_THAT(creature.model().meshes, SizeIs(3));
  EXPECT_THAT(creature.lines, HasLine("INFO: 1 touch box(es)"));
  shadow.mesh.parts[0].material = -1;
  EXPECT_EQ(creature.error(), "TypeError: list indices must be integers or slices, not NoneType");
}

// Corners 0 and 3 are equal, so the second triangle has only two distinct corners and is dropped.
// NaN never equals itself, so both uses of corner 4 become vertices of their own. The last corner
// uses position 0 with other indices and is a new vertex too, which gives 3, 4, 5.
TEST(Meshes, EqualCornersBecomeOneVertex) {
  Creature creature;
  sdr::Mesh& glass = creature.node("glass").mesh;
  glass.verts[3] = glass.verts[0];
  glass.verts[4].normal[0] = NAN;
  glass.uvs.push_back({{0.5, 0.25}});
  glass.parts[0].tris = {{{{{0}, {1}, {2}}}}, {{{{0}, {3}, {1}}}}, {{{{4}, {4}, {0, -1, 0, 0, 0}}}}};
  Mesh mesh = creature.model().meshes.at(2);
  EXPECT_THAT(mesh.triangles, ElementsAre(Triangle{0, 1, 2}, Triangle{3, 4, 5}));
  EXPECT_FALSE(mesh.vertices[0].has_extra_uvs);
  EXPECT_THAT(mesh.vertices[5].extra_uvs, ElementsAre(Vec2{0.5, 0.25}, std::nullopt));

  // A negative scale on one axis mirrors the mesh, so the order of the corners is turned round to
  // keep the faces pointing outward.
  creature.node("glass").scale = {1, 1, -1};
  EXPECT_EQ(creature.model().meshes.at(2).triangles.at(0), (Triangle{0, 2, 1}));

  glass.parts[0].tris = {{{{{0}, {1}, {8}}}}};
  EXPECT_EQ(creature.error(), kNoSuchItem);
}

// Either creature converts without error by itself, so size alone is not refused; the same work
// fails only in the run that starts near the limit.
TEST(Meshes, CannotAskForEndlessWork) {
  Creature of_many_triangles, of_many_weights;
  std::vector<sdr::Tri>& triangles = of_many_triangles.node("glass").mesh.parts[0].tris;
  triangles.resize(10'000, triangles.at(0));
  of_many_weights.node("body").mesh.weights.at(0).resize(200'000);
  for (Creature* creature : {&of_many_triangles, &of_many_weights}) {
    EXPECT_EQ(creature->error(), "");
    EXPECT_THAT(creature->error_near_the_limit(), HasSubstr("too much to convert"));
  }
}

// Vertices without weights go fully to the joint of their own node, which is 5 + 2 = 7. Its
// inverse bind undoes the offset of 3 along z. Two vertices are affected, but the note comes once.
TEST(Meshes, ANodeThatCarriesSkinIsBoundWhereItStands) {
  Creature creature;
  sdr::Node& body = creature.node("body");
  body.translate = {0, 0, 3};
  body.mesh.weights[0] = body.mesh.weights[1] = {};
  const Model model = creature.model();
  EXPECT_THAT(model.meshes.at(1).vertices[0].weights, Optional(ElementsAre(Pair(7, 1.0))));
  EXPECT_EQ(model.joints[7].inverse_bind.value()[11], -3);
  EXPECT_THAT(creature.lines, Contains(StartsWith("NOTE: skin weight on a node that is not a joint")).Times(1));
}

} // namespace
} // namespace cmr
