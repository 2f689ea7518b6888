/*
 * Checks which action plays in each of the game's slots and what the resulting animations, face
 * records and joint roles look like. The first tests call the picking functions directly on a
 * hand-made container, and one checks the time map alone. The others convert a whole Creature and
 * look at the model, the container or the log. Many change the same creature step by step and
 * convert it again, so earlier changes stay in force and the order of the statements matters.
 */
#include "engine/formats/cmr/convert/picks.h"
#include "engine/formats/cmr/convert/tests/creature.h"

namespace cmr {
namespace {

using namespace testing;

// A container and a list of actions with only what picking looks at.
class Picks : public Test {
protected:
  // Sections 0 to 21 exist, each long enough for the entries that use() writes from 0x8C on.
  Picks() { pkx.sections.assign(22, base::Bytes(0xD0)); }

  void use(std::uint32_t slot, std::size_t section, std::size_t entry = 0) {
    // One big-endian number of eight bytes fills both halves of an entry: 1 in the upper four
    // marks it as used, and the lower four hold the slot.
    base::PutNumber<std::endian::big>(pkx.sections[section], 0x8C + 8 * entry, std::uint64_t{1} << 32 | slot);
  }
  void set_actions(const std::vector<std::pair<std::string, int>>& actions) {
    // Lengths are in seconds at 30 frames each, so 40 frames become 1.33.
    for (const auto& [name, frames] : actions) sdr.actions.push_back({.name = name, .length = frames / 30.0});
  }
  std::vector<std::string> names_of(const PickResult& picks) const {
    std::vector<std::string> names;
    for (const auto& action : picks.action) names.push_back(action ? sdr.actions[std::size_t(*action)].name : "-");
    return names;
  }

  Pkx pkx;
  sdr::Sdr sdr;
  std::vector<std::string> lines;
  Log log = [this](const std::string& line) { lines.push_back(line); };
};

// All three actions last 40 frames, so length alone leaves slots 0 to 2 open. Slot 3 has 41
// frames, fits none, and is used by no section, so it stays empty without a line in the log. The
// entries for slots 0xFFFFFFFF and 4 lie beyond the four slots and must change nothing.
TEST_F(Picks, LengthComesFirstThenRoleThenFreshness) {
  set_actions({{"tx_wink", 40}, {"kime", 40}, {"wait", 40}});
  use(0, 1);
  use(0, 16, 3);
  use(0xFFFFFFFF, 0);
  use(4, 0, 1);
  EXPECT_THAT(names_of(pick_actions(sdr, pkx, {40, 40, 40, 41}, log)), ElementsAre("wait", "kime", "kime", "-"));
  EXPECT_THAT(lines, IsEmpty());
}

// No action lasts the 31 frames that each slot asks for, so the section that uses a slot decides.
// Section 21 finds nothing that suits it.
TEST_F(Picks, OtherSlotsGetAnActionForTheirRole) {
  set_actions({{"damage_a", 30}, {"damege", 50}, {"damege", 33}, {"punch", 5}, {"tackle", 5}, {"down", 5}});
  for (std::uint32_t slot = 0; const std::size_t section : {8, 2, 3, 7, 21}) use(slot++, section);
  use(5, 9, 2);
  const PickResult picks = pick_actions(sdr, pkx, std::vector(6, 31), log);
  EXPECT_THAT(names_of(picks), ElementsAre("damege", "tackle", "punch", "tackle", "-", "down"));
  // Two actions share this name, so only the index tells them apart: the one of 33 frames is 2
  // off, the one of 50 is 19 off. "damage_a" is nearer still at 30 and yet isn't taken.
  EXPECT_EQ(picks.action[0], 2);
  EXPECT_EQ(lines.at(0),
            "NOTE: an ZORV animation (section 8) has no CMR action of its length: CMR's \"damege\" plays there");
  EXPECT_EQ(lines.at(4),
            "WRONG: an ZORV animation used by section 21 has no CMR action to stand in: nothing plays there");
}

// Slot 0 gets its named action though no section uses it. Slot 1 asks for a missing name and falls
// back on its section. Slots 2 and 3 have no name, which the log shows as "None", and only slot 2
// finds something by its section. Slot 4 names an action that exists but gets nothing, with no
// line about it. Slot 9 is past the five slots.
TEST_F(Picks, OnAStandInNamesComeFirst) {
  set_actions({{"wait", 1}, {"punch", 1}, {"tx_wink", 1}});
  use(1, 6), use(2, 6, 1), use(3, 8);
  const PickResult picks =
      pick_actions_named(sdr, pkx, 5, {{0, "punch"}, {1, "kick"}, {4, "tx_wink"}, {9, "wait"}}, log);
  EXPECT_THAT(names_of(picks), ElementsAre("punch", "punch", "wait", "-", "-"));
  EXPECT_THAT(
      lines,
      ElementsAre("NOTE: no CMR action called \"kick\" (what the stand-in plays in slot 1): \"punch\" plays there",
                  HasSubstr("called \"None\""),
                  "WRONG: slot 3 (section 8) has no CMR action to stand in (\"None\" missing): nothing plays there"));
}

TEST(Stretch, MeetsTheHitAndTheEnd) {
  // The source hits at 0.2 of 0.6 seconds, the game at 0.5 of 1, which makes 30 frames. Each side
  // of the hit is stretched by itself: 0.25 is halfway to the hit and gives 0.1, while 0.75 is
  // halfway from the hit to the end and gives 0.4.
  const TMap map = stretch({0.2, 0.6}, {0.5, 1});
  EXPECT_EQ(map.frames, 30);
  EXPECT_DOUBLE_EQ(map.time(0.25), 0.1);
  EXPECT_DOUBLE_EQ(map.time(0.75), 0.4);
  // A hit this close to the start or the end is not used as a fixed point. The whole length is
  // scaled evenly instead: 0.25 of 0.6 is 0.15.
  EXPECT_DOUBLE_EQ(stretch({0.2, 0.6}, {0.04, 1}).time(0.25), 0.15);
  EXPECT_DOUBLE_EQ(stretch({0.58, 0.6}, {0.5, 1}).time(0.25), 0.15);
  // A target without length leaves the time as it is.
  EXPECT_EQ(stretch({0.2, 0.6}, {0, 0}).time(0.25), 0.25);
}

std::vector<int> track_types(const Animation& animation, int joint) {
  std::vector<int> types;
  if (const AnimObj* object = entry_of(animation.joints, joint)) {
    for (const Track& track : object->tracks) types.push_back(track.type);
  }
  return types;
}

// Body is switched in the down action and glass in the damage action, yet kime has entries for
// both. Without a bone split, node n has joint n + 2, so glass is 8; joint 10 is the extra one for
// the skinned body.
TEST(Animations, WhatMovesAnywhereHasATrackEverywhere) {
  Creature creature;
  creature.node("body").anims[kDown] = creature.node("glass").anims[kDamage];
  const Model model = creature.model();
  const Animation& kime = model.animations.at(kKime);
  EXPECT_THAT(kime.joints, ElementsAre(Pair(3, _), Pair(4, _), Pair(8, _), Pair(10, _), Pair(1, _)));
  EXPECT_THAT(track_types(kime, 3), ElementsAre(3, 5, 6));
  EXPECT_THAT(track_types(kime, 10), ElementsAre(11));
  EXPECT_THAT(creature.lines, HasLine("INFO: 2 mesh node(s) switched on and off"));

  const Track& glass = entry_of(model.animations[kDamage].joints, 8)->tracks.at(0);
  EXPECT_THAT((std::array{track_value(glass, 0), track_value(glass, 7), track_value(glass, 15)}), ElementsAre(1, 0, 1));
}

// Slot 6 copies the game's down animation and so gets the same action. Slot 7 is empty and finds
// none, but still needs a name and boxes; it repeats the first idle box, as does the face's slot.
TEST(Animations, EverySlotGetsOneWithBoxes) {
  Creature creature;
  std::vector<Animation>& own = creature.game.model.animations;
  own.push_back(own[kDown]);
  own.emplace_back();
  const Model model = creature.model();
  EXPECT_EQ(creature.lines.back(), "slots: 0=wait 1=damage 2=tackle 3=kime 4=down 5=tx_wink 6=down 7=-");
  EXPECT_EQ(model.animations.at(6), model.animations[kDown]);
  EXPECT_EQ(model.animations.at(7).name, "none");
  const Box idle = model.animations[kWait].boxes.value().at(0);
  EXPECT_EQ(model.animations[7].boxes, std::vector(2, idle));
  EXPECT_EQ(model.animations[kWink].boxes, std::vector(11, idle));
  EXPECT_THAT(entry_of(model.animations[kWink].joints, 1)->tracks.at(0).keys,
              ElementsAre(Key{1, model.joints[1].scale[0], 0, 10}, Key{1, model.joints[1].scale[0], 0, 0}));

  // A game model without animations has no slots, and that must not fail.
  own.clear();
  EXPECT_EQ(creature.log_lines().back(), "slots: ");
}

// The six slots that are there stay, so 194 are added. At 65534 frames each they come to about
// 12.7 million, since a slot without an action counts with the game's own length.
TEST(Animations, SlotsCannotAddUpToAnyLength) {
  Creature creature;
  Animation longest;
  longest.set_joint(0, {.end_frame = 65534});
  creature.game.model.animations.resize(200, longest);
  EXPECT_THAT(creature.error(), HasSubstr("too much to convert"));
}

// The root is turned by 1 radian, so the travel has to be cancelled in the right direction. Only x
// and z of the hips are held near zero; the height is left out of the comparison.
TEST(Travel, IsTakenOutUnlessTheGameTravelsToo) {
  Creature creature;
  creature.node("glass").name = "col_glass";
  creature.game.model.joints[0].rotation = {0, 1, 0};
  Model model = creature.model();
  const Animation& tackle = model.animations[kTackle];
  const Mat34 hips = pose_at(model, &tackle, 30).at(3);
  EXPECT_THAT((Vec3{hips[3], 0, hips[11]}), IsAt({}, 0.01));
  EXPECT_THAT(tackle.boxes.value().back(), Pointwise(DoubleNear(0.01), model.animations[kKime].boxes.value().back()));
  EXPECT_THAT(track_types(model.animations[kWait], 1), ElementsAre(5, 7));

  creature.sdr.nodes[1].anims.erase(kDown);
  // The game's last tackle box now spans x from 1.5 to 2.5, so the game's own animation travels
  // too, and the joint above the skeleton gets no tracks.
  creature.game.model.animations[kTackle].boxes->back() = {1.5, 0, -0.5, 2.5, 2.2, 0.5};
  EXPECT_THAT(track_types(creature.model().animations[kTackle], 1), IsEmpty());
}

// The third record starts at 0x42 and has its slot at 0x54. It comes back as whole model, with its
// joint bytes at 0xFF and slot 5 unchanged. The first and the fourth are marked as used here and
// must still end as unused; no face action exists for the fourth.
TEST(FaceRecords, StayOnlyWithTheirActionAndAnimatedEyes) {
  Creature creature;
  base::Bytes& header = creature.game.pkx.header;
  header[0x1C] = header[0x55] = 1;
  const base::Bytes kept = creature.converted().pkx.header;
  EXPECT_THAT((std::array{kept[0x1C], kept[0x55]}), Each(0));
  EXPECT_THAT((std::array{kept[0x42], kept[0x43], kept[0x44], kept[0x53], kept[0x54]}), ElementsAre(1, 0, 255, 255, 5));

  // The creature has slots 0 to 5, so 6 is out of range and the record is dropped.
  header[0x54] = 6;
  EXPECT_THAT(creature.log_lines(), Contains("INFO: eyes: 1 material(s) animated; face records kept: none"));
  header[0x54] = 5;
  creature.sdr.materials[1].anims.clear();
  EXPECT_EQ(creature.converted().pkx.header[0x42], 0);
  EXPECT_THAT(creature.lines, Not(HasLine("INFO: eyes")));
}

// Joint 4 of the game is moved first, and its role then goes to joint 5. Negative entries, -1 as
// well as the -7 that fills the list, pass through unchanged.
TEST(JointRoles, GoToTheNearestJoint) {
  Creature creature;
  creature.game.model.joints[4].translation = {-0.2, 0.45, 0};
  std::vector<int> joints{0, 1, 2, 3, 4, 5, -1};
  joints.resize(16, -7);
  creature.game.pkx.set_section_joints(3, joints);
  const ConvertOut out = creature.converted();
  joints = out.pkx.section_joints(3);
  EXPECT_THAT(std::span(joints).first(8), ElementsAre(0, 1, 3, 4, 5, 0, -1, -7));
  EXPECT_EQ(out.pkx.head_joint(), 4);
  EXPECT_EQ(out.model.joints[6].extra_flags, 0x200u);
}

// The first creature stops with an exception once its stats are filled, and the second converts
// with them. Its own down action lasts 4 seconds, but 41 boxes show that the slot's borrowed
// timing of 40 frames wins. The game's root transform is ignored here, and the size stays as it
// was.
TEST(StandIn, LendsItsSlotsTimingAndJoints) {
  Creature standin;
  StandinStats stats{.stop = true};
  standin.options.stats = &stats;
  EXPECT_THROW(standin.converted(), StopConversion);
  EXPECT_THAT(stats.slot_actions, SizeIs(5)) << "the face's slot isn't picked";
  EXPECT_THAT(stats.slot_timing.at(kDamage), Pair(DoubleNear(0.1, 1e-6), 0.5));
  EXPECT_THAT(stats.joint_places.at(3), Pair("ef_head", IsAt({-0.5, 1, -0.5})));

  Creature other({.size = 3});
  other.sdr.actions[kDown] = {"down", {0, 0.9}, 4};
  other.game.model.joints[0].translation = {1, 1, 1};
  Gen4Info gen4{false, stats.slot_actions, stats.slot_timing, stats.joint_places};
  // A known name decides where the attachment goes. The unknown one is no use, so joint 4 ends at
  // joint 5 just as joint 3 does.
  gen4.joint_places[2].first = "hips";
  gen4.joint_places[4].first = "ef_unknown";
  other.options.gen4 = &gen4;
  const Model model = other.model();
  EXPECT_THAT(model.animations[kDown].boxes, Optional(SizeIs(41)));
  EXPECT_EQ(model.joints[0], Joint{});
  EXPECT_EQ(model.joints[1].scale, (Vec3{1, 1, 1}));
  EXPECT_THAT(other.lines,
              Contains("attachment joints, ZORV -> ours: -1 -> -1 , 2 -> 3 hips, 3 -> 5 ef_head, 4 -> 5 ef_head"));
  EXPECT_THAT(other.lines,
              AllOf(HasLine("INFO: size: CMR's own"), Not(HasLine("INFO: camera")), Not(HasLine("CHECK: idle"))));

  // A joint that a role needs but that has no place in the table stops the conversion.
  gen4.joint_places.erase(4);
  EXPECT_EQ(other.error(), "KeyError");
}

} // namespace
} // namespace cmr
