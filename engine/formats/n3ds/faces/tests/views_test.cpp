/*
 * Checks how the view of a head is found and stored: the bone is chosen, the points on it are
 * gathered and measured, and the result is written so that its numbers read back exactly. Small
 * skeletons, meshes and pictures made by hand give results that can be worked out on paper. The
 * HeadView tests convert a whole creature instead, since a view needs both the handheld model and
 * the converted one.
 */
#include "engine/formats/cmr/model/hsd_read.h"
#include "engine/formats/cmr/tests/failure.h"
#include "engine/formats/fsys_write.h"
#include "engine/formats/n3ds/convert/convert.h"
#include "engine/formats/n3ds/faces/head_points.h"
#include "engine/formats/n3ds/faces/run_files.h"
#include "engine/formats/n3ds/faces/silhouette.h"
#include "engine/formats/n3ds/support/files.h"
#include "testkit/handheld/creature.h"
#include "testkit/models/models.h"
#include "testkit/scratch.h"

#include <gmock/gmock.h>

namespace n3ds {
namespace {

using cmr::failure_of;
using testing::ElementsAre;
using testing::StartsWith;

TEST(HeadBone, IsChosenByItsName) {
  // A plain Head wins in capitals too, and the first of equals is taken. Head with a number still
  // beats jaw_head, and that beats a neck, while HeadBand_L, head_tail and LongNeck count for
  // nothing.
  const std::pair<std::vector<std::string>, std::optional<std::size_t>> cases[] = {
      {{"head_top", "HEAD", "Head"}, 1},
      {{"Neck1", "jaw_head", "Head2"}, 2},
      {{"HeadBand_L", "head_tail", "Neck1", "jaw_head"}, 3},
      {{"neck_tail", "Neck1", "Neck2"}, 1},
      {{"Waist", "LongNeck"}, std::nullopt}};
  for (const auto& [names, expected] : cases) {
    std::vector<KqBone> bones;
    for (const std::string& name : names) bones.push_back({name});
    EXPECT_EQ(head_bone(Skeleton(bones)), expected) << names[0];
  }
}

TEST(HeadBone, ThinPartsAndWhatHangsOnThemAreLeftOut) {
  const Skeleton skeleton({{"Waist"},
                           {"HeadHair", "Waist"},
                           {"LEar", "HeadHair"},
                           {"Tip", "LEar"},
                           {"finger_Fin", "HeadHair"},
                           {"fin.l", "HeadHair"},
                           {"Finger", "HeadHair"},
                           {"fin2", "HeadHair"},
                           {"fin_r", "fin2"},
                           {"Leg", "Waist"}});
  // Tip goes only because it hangs on LEar. Finger, fin2 and fin_r stay although they contain
  // "fin", while finger_Fin and fin.l go.
  EXPECT_THAT(subtree(skeleton, 1, true), ElementsAre(1, 6, 7, 8));
  EXPECT_THAT(subtree(skeleton, 1, false), ElementsAre(1, 2, 3, 4, 5, 6, 7, 8));
}

TEST(HeadPoints, NeedHalfTheirWeightOnTheBones) {
  KqModel model{.meshes = {{.subs = {{.palette = {3, 5}}}}}};
  auto& attrs = model.meshes[0].subs[0].verts.attrs;
  attrs["pos"] = {4, 3, {1, 0, 0, 2, 0, 0, 3, 0, 0, 4, 0, 0}};
  // Without bone numbers the whole mesh hangs on the first entry of its palette, here bone 3.
  EXPECT_EQ(head_points(model, {3}).size(), 4U);
  EXPECT_EQ(head_points(model, {5}).size(), 0U);
  // These numbers pick palette entries, and those outside the palette, such as -1 and 900, stand
  // for bone 0. As long as there are no weights, no vertex counts.
  attrs["bidx"] = {4, 2, {0, 1, 0, 1, -1, 900, 1, 1}};
  EXPECT_EQ(head_points(model, {3, 5}).size(), 0U);
  attrs["bw"] = {4, 2, {0.25, 0.25, 0.6, 0.4, 0.5, 0.5, 0, 0}};
  // A share is taken of the vertex's own total: the first has 0.25 of 0.5 on bone 5, just half,
  // and counts, while the second has 0.4 of 1. The last weighs nothing and belongs nowhere.
  EXPECT_THAT(head_points(model, {5}), ElementsAre(Vec3{1, 0, 0}));
  EXPECT_THAT(head_points(model, {0}), ElementsAre(Vec3{3, 0, 0}));
}

double scale_of(const base::Bytes& pkx) { return cmr::hsd_read_pkx(pkx, false).model.world_static()[1][5]; }

class HeadView : public testing::Test {
protected:
  base::Bytes converted(bool bake_scale) const {
    return convert_one(species_, testkit::GameModel{}.Make(), {.bake_scale = bake_scale, .colour_match = false},
                       nullptr, nullptr);
  }

  FaceView view(const base::Bytes& pkx, bool wide = false, bool gen4 = false, int species = 494) const {
    FaceView found;
    EXPECT_TRUE(face_view(species_.model, pkx, species, wide, &found, gen4));
    return found;
  }

  testkit::HandheldCreature creature_{.segments = 12};
  Species species_ = parse_species(creature_.Model(), creature_.Textures(), creature_.Motions());
};

TEST_F(HeadView, FollowsTheHeadIntoTheFirstPoseWhereverTheScaleIs) {
  const FaceView at_rest = view(converted(false));
  EXPECT_THAT(at_rest.how, StartsWith("bone Head, "));

  species_.motions[0].second.bones[1].channels[8] = {{0, 40}, {60, 40}}; // the idle head is 40 forward
  const base::Bytes pkx = converted(false);
  const FaceView head = view(pkx);
  EXPECT_NEAR(head.z - at_rest.z, 40 * scale_of(pkx), 0.01);

  // Whether the conversion bakes the scale in or not, the frame must come out alike.
  const FaceView baked = view(converted(true), false, true);
  EXPECT_NEAR(baked.y, head.y, 1e-3);
  EXPECT_NEAR(baked.r, head.r, 1e-3);
}

TEST_F(HeadView, MeasuresBetweenThePercentiles) {
  const base::Bytes pkx = converted(false);
  const double scale = scale_of(pkx);
  species_.model.meshes = {{.subs = {{.palette = {2}}}}};
  Arr& points = species_.model.meshes[0].subs[0].verts.attrs["pos"] = {20, 3};
  for (int i = 0; i < points.rows; ++i) points.data.insert(points.data.end(), {0, 0.5 * i, 1.0 * i});
  // Between 20 points there are 19 steps, so the percentiles lie at 0.05 * 19 = 0.95 and at 18.05.
  // z spreads twice as far as y and decides, even though only 0.8 of it counts: 13.68 against
  // 8.55.
  const double half = 0.5 * 0.8 * (18.05 - 0.95);
  EXPECT_NEAR(view(pkx).r, half * scale * 1.45, 1e-6);
  EXPECT_EQ(view(pkx).how, "bone Head, 20 vertices");
  EXPECT_NEAR(view(pkx, true).r, half * scale * 1.45 * 2.2, 1e-6);
  EXPECT_EQ(view(pkx, true).how, "top part, 20 vertices");

  // One vertex fewer is too few, and then the caller's view must stay as it was.
  points.rows = 19;
  FaceView untouched;
  EXPECT_FALSE(face_view(species_.model, pkx, 494, false, &untouched, false));
  EXPECT_EQ(untouched, FaceView());
}

TEST_F(HeadView, TakesTheTopPartOrAHandCameraAndRefusesAnotherModel) {
  const base::Bytes pkx = converted(false);
  // The hand camera needs no model, so an empty file will do. It holds only with the gen4 flag and
  // for the near view: the next two lines take the usual way for the same number.
  EXPECT_EQ(view({}, false, true, 452), (FaceView{-1, 7.8, 0, 9, 0, 0, "hand camera: its head and claws"}));
  EXPECT_EQ(view(pkx, false, false, 452), view(pkx));
  EXPECT_EQ(view(pkx, true, true, 452), view(pkx, true, true));

  species_.model.bones[2].name = "Top";
  EXPECT_THAT(view(pkx).how, StartsWith("top part, "));
  EXPECT_GT(view(pkx).y, view(pkx, true).y);

  species_.model.bones = {{"A"}, {"B"}, {"C"}, {"Waist"}}; // the template has joints for three
  EXPECT_EQ(failure_of([&] { view(testkit::GameModel{}.Make()); }), "joint number out of range");
}

TEST(ModelArchive, GivesItsFirstModelOrSaysWhatIsWrong) {
  const engine::formats::FsysMember members[] = {{.type = 4, .name = "other", .stored = {9}},
                                                 {.type = 15, .name = "model", .stored = base::Bytes(100, 7)}};
  base::Bytes archive = engine::formats::MakeFsys(1, members);
  EXPECT_EQ(fsys_pkx(archive), members[1].stored);
  EXPECT_EQ(failure_of([&] { fsys_pkx(engine::formats::MakeFsys(1, {members, 1})); }), "no model in the fsys");
  EXPECT_EQ(failure_of([&] { fsys_pkx(std::span(archive).first(archive.size() - 64)); }), "fsys entry cut");
  EXPECT_EQ(failure_of([&] { fsys_pkx(std::span(archive).first(0x70)); }), "fsys cut");
  EXPECT_EQ(failure_of([&] { fsys_pkx(std::span(archive).subspan(1)); }), "not an fsys");
}

// Stored lists hold these keys and are matched by comparing the text. If the calculation changed,
// no stored view would fit any more and all would be worked out anew.
TEST(StoredViews, KeysStayAsTheyAre) {
  EXPECT_EQ(view_key(494, "ab", false), "05a0bc095c8c2b034774");
  EXPECT_EQ(view_key(517, "ab", true), "a6fde059f07affb04fcf");
  EXPECT_EQ(view_key(483, "ab", false), "03f107cefc27590896da");
}

TEST(StoredViews, HaveAFixedLayoutAndReadBackExactly) {
  const testkit::ScratchFolder folder;
  // Numbers are written as short as they can be and still read back the same: -0.0 keeps its sign,
  // 0.1 + 0.2 needs 17 digits, and 18 becomes 18.0. The tab in the text turns into a space.
  const Views views = {{7, {0.1, -0.0, 1e-05, 1e21, 18, 0.0001, "bone \"A\"\t"}}, {494, {.x = 0.1 + 0.2}}};
  const Reasons why = {{8, "no head bone"}};
  write_views(folder / "views.json", views, &why, false);
  EXPECT_EQ(text_or_empty(folder / "views.json"), R"({
 "views": {
  "7": {"x": 0.1, "y": -0.0, "z": 1e-05, "r": 1e+21, "yaw": 18.0, "pitch": 0.0001, "how": "bone \"A\" "},
  "494": {"x": 0.30000000000000004, "y": 0.0, "z": 0.0, "r": 0.0, "yaw": 18.0, "pitch": 6.0, "how": ""}
 },
 "why": {
  "8": "no head bone"
 }
}
)");
  EXPECT_EQ(views_of(json_read_file(folder / "views.json").at("views")).at(494), views.at(494));
  write_views(folder / "wide.json", {}, nullptr, true);
  EXPECT_EQ(text_or_empty(folder / "wide.json"), "{\r\n\r\n}\r\n");
}

TEST(Silhouette, FramesItsTopPart) {
  Image8 picture{100, 100, 4, base::Bytes(100 * 100 * 4, 128)};
  const auto cover = [&](std::size_t left, std::size_t top, std::size_t width, std::size_t height) {
    for (std::size_t i = 0; i < width * height; ++i) {
      picture.pixels[((top + i / width) * 100 + left + i % width) * 4 + 3] = 129;
    }
  };
  // The picture's edges are 50 away, so a pixel is 1 long; from the side, right is towards -z.
  const FaceView wide{.x = 1, .y = 2, .z = 3, .r = 50 * std::cos(0.2617993877991494), .yaw = 90, .pitch = 0};
  // These are 49 pixels, one short of the 50 needed. The rest of the picture has alpha 128, which
  // just doesn't count as covered.
  cover(70, 10, 7, 7);
  EXPECT_EQ(view_from_silhouette(picture, wide, 1), std::nullopt);

  cover(70, 10, 11, 21); // the head, 231 pixels
  cover(30, 31, 33, 21); // the body, three times as many
  // A quarter of the 924 pixels is exactly the head's 231, so no row of the body joins in. Rows 10
  // to 30 centre on 20, which is 30 above the middle, and columns 70 to 80 on 75, which is 25 to
  // the right.
  const FaceView head = view_from_silhouette(picture, wide, 0.25).value();
  EXPECT_NEAR(head.x, 1, 1e-9);
  EXPECT_NEAR(head.y, 2 + 30, 1e-9);
  EXPECT_NEAR(head.z, 3 - 25, 1e-9);
  EXPECT_NEAR(head.r, 10 * 1.2, 1e-9);
  EXPECT_EQ(head.yaw, 90);
  // One pixel is enough for this share, but rows 10 to 17 are kept, and their middle is 13.5.
  EXPECT_NEAR(view_from_silhouette(picture, wide, 0.001)->y, 2 + 36.5, 1e-9); // eight rows
  EXPECT_NEAR(view_from_silhouette(picture, wide, 1)->y, 2 + 19.5, 1e-9);
}

} // namespace
} // namespace n3ds
