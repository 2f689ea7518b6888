/*
 * Converts generated and stored model pairs from end to end and checks what holds for all of them:
 * the written file reads back, damaged input ends in a readable message, runs side by side don't
 * disturb each other, and the output stays the same byte for byte. Most tests go through
 * converted(), which drops the log and returns only the bytes.
 */
#include "base/files.h"
#include "base/hash.h"
#include "engine/formats/cmr/convert/tests/creature.h"

#include <future>
#include <random>

namespace cmr {
namespace {

void log_nothing(const std::string&) {}

base::Bytes converted(const testkit::ModelPair& pair, std::int64_t max_bytes) {
  return convert_file(pair.battle.Make(), pair.game.Make(), pair.battle.name, log_nothing, kFirstWeightStep,
                      kUsualNodeRule, max_bytes)
      .bytes;
}

std::uint64_t hash_of(const base::Bytes& file) { return base::Fnv1a(base::kFnvStandardStart, file); }

TEST(AllModels, ConvertToFilesThatReadBack) {
  for (const testkit::ModelPair& pair : testkit::ModelPairs()) {
    SCOPED_TRACE(pair.file);
    // The small models get a much tighter size limit than the large ones.
    const Model model = hsd_read_pkx(converted(pair, pair.battle.large ? kModelBudget : 20000), true).model;
    EXPECT_FALSE(model.meshes.empty() || model.animations.empty());
  }
}

// A limit of 1 byte can't be met, so the converter goes through all its attempts. The coarser
// weights appear three times, once for each, while the "skin: " line of a pass that was replaced
// must not show up.
TEST(AllModels, TooManyPiecesGetCoarserWeightsInEveryAttempt) {
  std::vector<std::string> lines;
  const FileOut file = convert_file(
      testkit::BattleModel{.large = true}.Make(), testkit::GameModel{}.Make(), "large",
      [&](const std::string& line) { lines.push_back(line); }, kFirstWeightStep, kUsualNodeRule, 1);
  EXPECT_LE(file.report.pobj, 80);
  EXPECT_THAT(lines, testing::Contains(testing::EndsWith("skin weights redone in steps of 0.15")).Times(3));
  EXPECT_THAT(lines, testing::Contains(testing::StartsWith("skin: ")).Times(1));
}

// Even rounds damage the battle file and odd rounds the game file, always starting from fresh
// copies. The fixed seed makes each run flip the same bits. An empty text means that the
// conversion worked.
TEST(AllModels, FlippedBitsEndAsAModelOrAsASentence) {
  const base::Bytes sound[] = {testkit::BattleModel{.shear = true}.Make(), testkit::GameModel{}.Make()};
  std::mt19937 random(1);
  int refused = 0;
  for (int round = 0; round < 300; ++round) {
    base::Bytes files[] = {sound[0], sound[1]};
    base::Bytes& file = files[round % 2];
    for (int flips = 0; flips < 4; ++flips) {
      const std::size_t bit = random() % (8 * file.size());
      file[bit / 8] ^= static_cast<std::uint8_t>(1 << bit % 8);
    }
    const std::string text = failure_of([&] { convert_file(files[0], files[1], "demo", [](const std::string&) {}); });
    // Names from the standard library in the message would mean that a raw exception got out.
    EXPECT_THAT(text, testing::Not(testing::ContainsRegex("std::|::_M_|optional"))) << round;
    refused += !text.empty();
  }
  // Bounds on both sides keep the test meaningful: if nearly all rounds failed, or nearly none,
  // the flips would exercise only one of the two outcomes.
  EXPECT_THAT(refused, testing::AllOf(testing::Gt(20), testing::Lt(280)));
}

TEST(AllModels, EightAtOnceGiveTheBytesOfAlways) {
  const testkit::ModelPair fire = {.battle = {.name = "fire", .flame_joints = true}, .game = {.flames = true}};
  const base::Bytes alone = converted(fire, kModelBudget);
  std::vector<std::future<base::Bytes>> runs;
  // The launch policy forces real threads; the default could run the calls one after another in
  // get(). State shared between conversions would show as differing bytes.
  for (int i = 0; i < 8; ++i) runs.push_back(std::async(std::launch::async, converted, fire, kModelBudget));
  for (std::future<base::Bytes>& run : runs) EXPECT_EQ(run.get(), alone);
}

// Players' models may not change by a bit. If you change these on purpose, give the converter a new version.
TEST(AllModels, BecomeTheSameBytesForever) {
  // Without fused multiply-add, the system's sine and its like differ in a last bit now and then.
  if (!__builtin_cpu_supports("fma")) GTEST_SKIP() << "needs a processor with fused multiply-add";
  const testkit::ModelPair fire = {.battle = {.name = "fire", .flame_joints = true}, .game = {.flames = true}};
  EXPECT_EQ(hash_of(converted(fire, kModelBudget)), 9987872548160339211U);
  EXPECT_EQ(hash_of(converted({.battle = {.shear = true}}, kModelBudget)), 5112861037832786487U);

  // The name is an input too, so each hash holds only for the file together with the name beside
  // it.
  const std::tuple<std::string, const char*, std::uint64_t> frozen[] = {{"a", "x", 14823967169755185013U},
                                                                        {"b", "x", 16011694484972596030U},
                                                                        {"c", "x", 6266219809626767001U},
                                                                        {"ashfoal", "ashfoal", 9852805349417143769U}};
  for (const auto& [file, name, hash] : frozen) {
    std::error_code error;
    const auto read = [&](const char* ending) {
      return base::ReadFile(FROZEN_MODELS "/" + file + ending, 1 << 20, error).value();
    };
    EXPECT_EQ(hash_of(convert_file(read(".sdr"), read(".pkx"), name, log_nothing).bytes), hash) << file;
  }
}

} // namespace
} // namespace cmr
