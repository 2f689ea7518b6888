/*
 * Converts a made-up creature onto a made-up template and checks what comes out. A test alters
 * species_ or game_, calls converted() and then looks at the model read back from the file, at the
 * measures in info_ and at the reported lines. Changes pile up within a test, since both inputs
 * stay as they were left, while the lines start anew with each conversion. The last tests also
 * call the ladder and the weight rounding directly.
 */
#include "engine/formats/n3ds/convert/convert.h"

#include "engine/formats/cmr/tests/failure.h"
#include "engine/formats/n3ds/convert/build.h"
#include "testkit/handheld/creature.h"
#include "testkit/models/models.h"
#include "testkit/noise.h"

#include <gmock/gmock.h>

namespace n3ds {
namespace {

using base::Bytes;
using cmr::failure_of;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testkit::CreatureDamage;

Species species_of(const testkit::HandheldCreature& creature) {
  return parse_species(creature.Model(), creature.Textures(), creature.Motions());
}

class HandheldConversion : public testing::Test {
protected:
  // The result is parsed again, so the checks see what the file holds and not the converter's own
  // data. Clearing the lines first keeps a message of an earlier conversion from satisfying a
  // later check.
  cmr::ReadResult converted(const Opts& opts = {.colour_match = false}) {
    lines_.clear();
    return cmr::hsd_read_pkx(convert_one(species_, game_, opts, &info_, &lines_), true);
  }

  // The package is read, changed and built again, and the result replaces game_, so a second
  // change starts from the first.
  void change_template(const std::function<void(cmr::Model&)>& change) {
    cmr::ReadResult game = cmr::hsd_read_pkx(game_, true);
    change(game.model);
    game.pkx.archive = cmr::hsd_write_archive(game.model, nullptr);
    game_ = game.pkx.build();
  }

  // Relies on the idle motion being the first of the list.
  KqMotion& idle() { return species_.motions.front().second; }

  Species species_ = species_of({.segments = 10});
  Bytes game_ = testkit::GameModel{}.Make();
  ConvertInfo info_;
  std::vector<std::string> lines_;
};

TEST_F(HandheldConversion, DamagedGroupsAreRefused) {
  const std::pair<CreatureDamage, const char*> cases[] = {
      {CreatureDamage::kCornerBeyondVertices, "triangle corner beyond the vertices"},
      {CreatureDamage::kTexturesCutShort, "model package cut short"},
      {CreatureDamage::kRecordsOverlap, "model records overlap"},
      {CreatureDamage::kTooManyBones, "model with too many bones"},
      {CreatureDamage::kTooManyAttributes, "model with too many vertex attributes"},
      {CreatureDamage::kEndlessMotion, "motion with too many frames"}};
  for (const auto& damaged : cases)
    EXPECT_EQ(failure_of([&] { species_of({.segments = 10, .damage = damaged.first}); }), damaged.second);
  const testkit::HandheldCreature sound{.segments = 10};
  const Bytes empty = testkit::MakePcPackage({});
  EXPECT_EQ(failure_of([&] { parse_species(empty, empty, sound.Motions()); }), "model package cut short");
  // The empty textures raise no complaint here; the missing idle motion is what stops it.
  EXPECT_EQ(failure_of([&] { parse_species(sound.Model(), empty, empty); }), "no idle motion");
  EXPECT_EQ(species_.mot("special")->frames, species_.mot("phys")->frames);
}

TEST_F(HandheldConversion, StandsOnTheFloorAsHighAsItsTemplate) {
  for (const bool bake_scale : {true, false}) {
    const cmr::Model model =
        converted({.hover_from_zorv = false, .bake_scale = bake_scale, .colour_match = false}).model;
    // The scale is the template's height over the creature's: 2.2 / 45.7 is about 0.048.
    EXPECT_NEAR(info_.scale, 2.2 / 45.7, 1e-3);
    ASSERT_EQ(model.joints.size(), 10U);
    EXPECT_EQ(*model.joints[kBodyJoint].flags & cmr::kJointSkeletonRoot, cmr::kJointSkeletonRoot);
    // Joint 4 is 55 units up in the dump, so it must end at about 2.65, whether the scale is baked
    // or not.
    EXPECT_NEAR(positions_of(cmr::pose_at(model, &model.animations.at(0), 0))[4][1], 55 * info_.scale, 1e-3);
  }
}

TEST_F(HandheldConversion, HoversWhenTheTemplateOrTheIdleMotionDoes) {
  converted(); // its one triangle is at its head
  EXPECT_THAT(lines_, Contains(HasSubstr("hovers at 2.")));
  // Raising the floor of the idle boxes to 0.6 is enough to make the creature hover by that much.
  change_template([](cmr::Model& model) {
    for (cmr::Box& box : *model.animations[0].boxes) box[1] = 0.6;
  });
  converted({.hover_from_zorv = false});
  EXPECT_THAT(lines_, Contains(HasSubstr("hovers at 0.6 ")));
  // With these options the template's raised boxes no longer count; the creature hovers again once
  // its own idle motion is lifted by 50 below.
  converted(opts_gen4(40));
  EXPECT_THAT(lines_, Contains(HasSubstr("feet on the floor")));
  idle().bones[0].channels[7] = {{0, 50, 0}};
  converted(opts_gen4(40));
  EXPECT_THAT(lines_, Contains(HasSubstr("hovers at 1.9 ")));
}

// Flat boxes and missing ones must both lead to the fixed scale of 0.1, as a measured height of 0
// or -1 would give a useless one. A creature without materials has no height of its own, and that
// is refused.
TEST_F(HandheldConversion, NothingIsScaledByAHeightOfZero) {
  game_ = testkit::GameModel{.flat_boxes = true}.Make();
  converted();
  EXPECT_EQ(info_.scale, 0.1);
  change_template([](cmr::Model& model) { model.box_words.reset(); });
  converted();
  EXPECT_EQ(info_.scale, 0.1);
  species_.model.materials.clear();
  EXPECT_EQ(failure_of([&] { converted(); }), "model without height");
}

TEST_F(HandheldConversion, EyesBlinkAndTheHeaderNamesTheNewJoints) {
  const EyePlan plan = plan_eyes(species_, [](const std::string&) {});
  // A face over 3 frames has 4 values, because frame 0 counts too; the one over 4 frames below has
  // 5.
  EXPECT_THAT(plan.face_values(Face::kWink, 3).at(0).offsets[1], ElementsAre(0.25, 0.25, 0.5, 0));
  EXPECT_THAT(plan.face_values(Face::kWake, 4).at(0).offsets[1], ElementsAre(0.5, 0.5, 0.25, 0, 0));
  // Here the values are taken at the listed frames of the blink motion: 0 at frame 1, 0.25 at 4
  // and 0.5 at 10.
  EXPECT_THAT(plan.role_values(*species_.mot("_blink"), {1, 4, 10}).at(0).offsets[1], ElementsAre(0, 0.25, 0.5));

  // The place of the third part record in the header. Its first byte is 1 with the eye plan and 0
  // without it.
  constexpr std::size_t kWink = cmr::Pkx::kPartRecordsAt + 2 * cmr::Pkx::kPartRecordSize;
  const cmr::ReadResult result = converted();
  EXPECT_EQ(result.pkx.header[kWink], 1);
  EXPECT_EQ(result.model.animations.size(), cmr::hsd_read_pkx(game_, false).model.animations.size());
  EXPECT_THAT(result.pkx.section_joints(0), testing::Each(testing::AnyOf(-1, 2, 3, 4, 5)));
  EXPECT_EQ(converted({.eye_plan = false}).pkx.header[kWink], 0);
}

TEST_F(HandheldConversion, TheTemplatesParticlesReplaceTheFlame) {
  EXPECT_EQ(converted().model.meshes.size(), 4U);
  EXPECT_THAT(lines_, Contains(HasSubstr("1 flame piece(s) slide their picture (the dump's flame motion)")));
  // A particle track in the idle animation takes the place of the flame's mesh, so 4 meshes become
  // 3.
  change_template([](cmr::Model& model) {
    model.animations[0].joints[0].second.tracks.push_back({.type = cmr::kTrackParticle, .keys = {{cmr::kKeyHold, 7}}});
  });
  EXPECT_EQ(converted().model.meshes.size(), 3U);
  EXPECT_THAT(lines_, Contains(HasSubstr("1 particle-spawn tracks copied")));
  // Bone 1 finds its parent by name, so both strings must change together. With this name the
  // flame's mesh stays in spite of the particle track.
  species_.model.bones[0].name = species_.model.bones[1].parent = "pm0146_00";
  EXPECT_EQ(converted().model.meshes.size(), 4U);
}

TEST_F(HandheldConversion, TheFlameOfSomeSpeciesGoesToTheTail) {
  constexpr int kTail = 5;
  game_ = testkit::GameModel{.flames = true}.Make();
  change_template([](cmr::Model& model) {
    // The track sits on joint 48 of the template but must arrive on joint 5 of the result, as its
    // last track.
    model.animations[0].set_joint(48, {.tracks = {{.type = cmr::kTrackParticle, .keys = {{cmr::kKeyHold, 7}}}}});
  });
  species_.model.bones[0].name = species_.model.bones[1].parent = "pm0004_00";
  species_.model.bones[3].translation = {900, 0, 0};
  const cmr::Model model = converted().model;
  EXPECT_EQ(cmr::entry_of(model.animations.at(0).joints, kTail)->tracks.back().type, cmr::kTrackParticle);
}

TEST_F(HandheldConversion, TheMostImportantSectionGivesAnAnimationItsRole) {
  cmr::ReadResult game = cmr::hsd_read_pkx(game_, false);
  game.pkx.sections.assign(17, Bytes(0xD0));
  // Each entry is a section, a place in its list and an animation. Animation 0 is in sections 8
  // (priority 2) and 16 (priority 1), so it is "idle"; 4 is in 2 (6) and 1 (4), so it is
  // "special". Animation 2 is the second motion of section 9 and thus "faint". Nothing plays 5,
  // and 99 lies beyond the model and is passed over.
  const std::array<std::uint32_t, 3> uses[] = {{8, 0, 0},  {16, 7, 0}, {9, 0, 1}, {2, 0, 1}, {9, 1, 2},
                                               {11, 0, 3}, {2, 1, 4},  {1, 0, 4}, {0, 0, 99}};
  for (const auto& [section, pair, animation] : uses) {
    // One big-endian number of 64 bits fills both words of a pair: the upper is the used flag 1,
    // the lower the animation.
    base::PutNumber<std::endian::big>(game.pkx.sections[section], 0x8C + 8 * pair, std::uint64_t{1} << 32 | animation);
  }
  EXPECT_THAT(animation_roles(game), ElementsAre("idle", "", "faint", "", "special", ""));
}

TEST_F(HandheldConversion, HiddenMeshesAndEffectLayersAreLeftOut) {
  // The eye mesh is off in its first frame and goes; an empty list hides nothing. Less the effect
  // layer too, 2 of the usual 4 meshes remain.
  idle().frame_bits = {{"Eye_Mesh", {false, true}}, {"Body_Mesh", {}}};
  species_.model.materials[2].shader = "A_Thunder";
  EXPECT_EQ(converted().model.meshes.size(), 2U);
}

TEST_F(HandheldConversion, AbsurdInputsAreRefused) {
  EXPECT_THROW(converted({.scale = 0.5}), Unsupported);
  // The sound template is kept aside, because the palette check below must not fail on the
  // template first.
  const Bytes sound = std::exchange(game_, testkit::GameModel{.damage = testkit::ModelDamage::kEndlessAction}.Make());
  EXPECT_EQ(failure_of([&] { converted(); }), "template animation with too many frames");
  game_ = sound;
  species_.model.meshes[0].subs[0].palette = {200};
  EXPECT_EQ(failure_of([&] { converted(); }), "skin bone index out of range");
}

TEST_F(HandheldConversion, OnlyNumbersGetIntoTheFile) {
  const Species sound = species_;
  for (const char* attribute : {"pos", "nrm", "uv0"}) {
    // One attribute is spoilt at a time and the creature restored after it, so each failure
    // belongs to the attribute named.
    species_.model.meshes[0].subs[0].verts.attrs[attribute].data[30] = NAN;
    EXPECT_THAT(failure_of([&] { converted(); }), HasSubstr("is not a number")) << attribute;
    species_ = sound;
  }
  idle().materials = {{.name = "EyeL", .channels = {{{}, {}, {}, {{0, 0, 0}, {5, INFINITY, 0}}}}}};
  EXPECT_EQ(failure_of([&] { converted(); }), "motion with a value that is not a number");
}

TEST_F(HandheldConversion, TheLadderStopsAtTheFirstFileThatFits) {
  for (int i = 0; i < 5; ++i) {
    // Mesh, material and picture belong together by name, so each round adds all three. Every
    // picture is 256 * 256 * 4 = 262144 bytes of noise, and five of them push the ladder to step
    // 2.
    const std::string name = std::to_string(i);
    species_.textures[name] = {256, 256, testkit::Noise(256 * 256 * 4)};
    KqMesh mesh = species_.model.meshes[1];
    mesh.subs[0].name = name;
    species_.model.meshes.push_back(mesh);
    species_.model.materials.push_back({.name = name, .shader = "Xlu", .coords = {{name}}});
  }
  EXPECT_LE(convert_ladder(species_, game_, 40, 1, &info_).size(), kLargestModelFile);
  EXPECT_EQ(info_.step, 2);
  convert_ladder(species_of({.segments = 10}), game_, 40, 14, &info_);
  EXPECT_EQ(info_.step, 10);
}

TEST_F(HandheldConversion, TooManyPiecesGetCoarserWeightsFiveTimes) {
  species_.model.meshes.resize(81, species_.model.meshes[1]);
  converted();
  EXPECT_THAT(lines_, Contains(HasSubstr("skin weights redone coarser")).Times(5));
  // The four heaviest weights stay, heaviest first, and go to multiples of 0.1: 0.25 becomes 0.3
  // and 0.15 becomes 0.2. Their sum is 1 again without the dropped 0.1.
  EXPECT_EQ(quantise_weights({{5, 0.1}, {4, 0.15}, {3, 0.2}, {2, 0.25}, {1, 0.3}}, 0.1),
            (cmr::Weights{{1, 0.3}, {2, 0.3}, {3, 0.2}, {4, 0.2}}));
}

} // namespace
} // namespace n3ds
