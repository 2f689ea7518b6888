/*
 * Runs the whole conversion and checks its result and its retries: the written joints move like
 * the source nodes, the memory and size limits hold, and the log tells only of the pass whose
 * result is used. Some tests start from files in memory, others from a Creature whose options
 * decide whether a pass is repeated. The pass test also calls convert_pass and redo_pass itself,
 * in that order, since a redo works on what the first pass left behind.
 */
#include "engine/formats/cmr/convert/for_game.h"
#include "engine/formats/cmr/convert/pass.h"
#include "engine/formats/cmr/convert/tests/creature.h"
#include "engine/formats/cmr/errors.h"

namespace cmr {
namespace {

using namespace testing;

// Compares what the game will show with what the battle game showed, through the written file.
TEST(Convert, TheJointsOfTheWrittenFileMoveAsTheNodesDid) {
  for (const bool shear : {false, true}) {
    const base::Bytes battle = testkit::BattleModel{.shear = shear}.Make();
    const FileOut file =
        convert_file(battle, testkit::GameModel{.size = 1.05}.Make(), "demo", [](const std::string&) {});
    const Model model = hsd_read_pkx(file.bytes, true).model;
    // With shear, node 2 is split into two joints, which moves the tip from 5 to 6. The hips come
    // before it and stay at 3.
    const std::size_t hips = 3, tip = shear ? 6 : 5;

    const sdr::Sdr sdr(battle);
    const Eval eval(sdr, kUsualNodeRule);
    for (const int action : {kWait, kDamage, kTackle, kDown}) {
      const Pose pose = eval.sample(action);
      const std::vector<Mat4> source = eval.world(pose);
      for (std::size_t frame = 0; frame < pose.frames; ++frame) {
        const std::vector<Mat34> world = pose_at(model, &model.animations.at(std::size_t(action)), double(frame));
        // The source lists all nodes of frame 0, then those of frame 1 and so on, so node 3 of
        // frame 2 is at 2 * pose.nodes + 3.
        const Mat4* nodes = &source[frame * pose.nodes];
        EXPECT_THAT(linear_part(world[tip]), Pointwise(DoubleNear(0.005), linear_part(nodes[3])));
        // Places are compared relative to the hips, because travel along the ground may have been
        // taken out of the whole model. The height of the hips is then checked by itself.
        EXPECT_THAT(minus(translation_of(world[tip]), translation_of(world[hips])),
                    IsAt(minus(translation_of(nodes[3]), translation_of(nodes[1])), 0.005));
        EXPECT_NEAR(world[hips][7], nodes[1][7], 0.005);
      }
    }
  }
}

TEST(Convert, AFileThatTheGameCannotLoadIsRefused) {
  const auto convert_within = [](std::int64_t memory) {
    std::vector<std::string> lines;
    return convert_for_game(testkit::BattleModel{}.Make(), testkit::GameModel{}.Make(), "demo", log_into(lines),
                            nullptr, memory);
  };
  const base::Bytes whole = convert_within(kModelBudget);
  // A file exactly as large as the memory still passes, and the limit doesn't change its bytes.
  EXPECT_EQ(convert_within(std::ssize(whole)), whole);
  EXPECT_THROW(convert_within(1000), KeepZORV);
}

// The first pass is 3.46 % off, over the 3 % allowed, so a second one splits the sheared bone. The
// line about the pose remains, but "skin: " must appear only once.
TEST(Convert, ShowsOnlyTheLogOfThePassThatCounts) {
  Creature creature({.shear = true});
  EXPECT_THAT(creature.log_lines(), Contains(StartsWith("skin: ")).Times(1));
  EXPECT_THAT(creature.lines.front(), StartsWith("INFO: pose 3.46 % of the height"));

  // Giving a split set, even an empty one, settles the matter: the pass is not repeated and the
  // error is only logged.
  creature.options.split.emplace();
  EXPECT_THAT(creature.log_lines(), HasLine("WRONG: pose differs from the source by more than 3 % of the height"));

  // With info set, convert returns no model and reports the sheared node instead.
  ConvertInfo info;
  creature.options.info = &info;
  EXPECT_FALSE(convert(creature.sdr, creature.game.pkx, creature.game.model, creature.log(), creature.options));
  EXPECT_THAT(info.sheared, ElementsAre(2));

  creature.options = {};
  creature.node("glass").mesh.parts[0].material = -1;
  creature.sdr.nodes[1].anims.erase(kTackle);
  EXPECT_EQ(creature.error(), kNoSuchItem);
  EXPECT_THAT(creature.lines, IsEmpty());
}

// The same pass is redone twice, so anything left over from an earlier round would make it differ
// from a fresh conversion with equal settings. The small weight and the small scale change are
// there to give the two settings something to act on.
TEST(Convert, ARedonePassGivesWhatANewOneWould) {
  Creature creature({.name = "fire", .flame_joints = true}, {.flames = true});
  creature.options = {.graft_model = &creature.game.model, .graft_regions = &graft_table().at("fire")};
  creature.node("body").mesh.weights[1] = {{1, 0.9}, {0, 0.1}};
  creature.node("head").anims[kKime] = {{.target = sdr::kScale, .component = 1, .values = {1, 1.005}}};
  Pass pass(creature.sdr, creature.game.pkx, creature.game.model, creature.log(), creature.options);
  Model before = convert_pass(pass).value().model;
  for (const auto& [step, factor] : {std::pair(0.35, 1.0), {0.35, 10.0}}) {
    const ConvertOut redone = redo_pass(pass, step, factor);
    creature.options.weight_step = step;
    creature.options.key_factor = factor;
    const ConvertOut anew = creature.converted();
    EXPECT_TRUE(redone.model == anew.model && redone.pkx == anew.pkx) << factor;
    // The exchange compares each result with the one before and stores the new one for the next
    // round. Equal models would mean that the changed setting had no effect and the check above
    // proved little.
    EXPECT_FALSE(std::exchange(before, redone.model) == redone.model);
  }
}

TEST(ConvertFile, RetriesOnlyWhileItIsOverTheBudget) {
  base::Bytes battle = testkit::BattleModel{}.Make();
  // This byte makes the file claim two skeletons, which the first line of the log must mention.
  battle[25] = 2;
  const base::Bytes game = testkit::GameModel{}.Make();
  std::vector<std::string> lines;
  const auto size_within = [&](std::int64_t max_bytes) {
    lines.clear();
    const Log log = [&](const std::string& line) { lines.push_back(line); };
    return std::ssize(convert_file(battle, game, "demo", log, kFirstWeightStep, kUsualNodeRule, max_bytes).bytes);
  };
  // A limit of 0 sets off no retry: the log is the same as for a limit that the file just meets.
  const std::int64_t size = size_within(0);
  const std::vector<std::string> plain = lines;
  EXPECT_EQ(plain.front(), "NOTE: 2 skeletons in the file: only the first is read");
  EXPECT_THAT(plain.back(), StartsWith(sf("written demo: %d bytes (ZORV original %zu, CMR file %zu); {'pobj': 3, ",
                                          static_cast<int>(size), game.size(), battle.size())));
  EXPECT_EQ(size_within(size), size);
  EXPECT_EQ(lines, plain);

  // 100 bytes are out of reach, so both wider tolerances are tried, and the last result is
  // returned with a line saying that it is still too large.
  size_within(100);
  EXPECT_THAT(lines, IsSupersetOf<Matcher<std::string>>(
                         {EndsWith("(tolerance x3)"), EndsWith("(tolerance x10)"), EndsWith("still over 100")}));
  EXPECT_THAT(lines, Contains(StartsWith("slots: ")).Times(1));
}

} // namespace
} // namespace cmr
