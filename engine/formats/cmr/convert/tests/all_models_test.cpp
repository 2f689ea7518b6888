#include "base/hash.h"
#include "engine/formats/cmr/convert/tests/creature.h"

#include <future>

namespace cmr {
namespace {

base::Bytes converted(const testkit::ModelPair& pair, std::int64_t max_bytes) {
  return convert_file(
             pair.battle.Make(), pair.game.Make(), pair.battle.name, [](const std::string&) {}, kFirstWeightStep,
             kUsualNodeRule, max_bytes)
      .bytes;
}

TEST(AllModels, ConvertToFilesThatReadBack) {
  for (const testkit::ModelPair& pair : testkit::ModelPairs()) {
    SCOPED_TRACE(pair.file);
    const Model model = hsd_read_pkx(converted(pair, pair.battle.large ? kModelBudget : 20000), true).model;
    EXPECT_FALSE(model.meshes.empty() || model.animations.empty());
  }
}

TEST(AllModels, EightAtOnceGiveTheBytesOfAlways) {
  const testkit::ModelPair fire = {.battle = {.name = "fire", .flame_joints = true}, .game = {.flames = true}};
  const base::Bytes alone = converted(fire, kModelBudget);
  std::vector<std::future<base::Bytes>> runs;
  for (int i = 0; i < 8; ++i) runs.push_back(std::async(std::launch::async, converted, fire, kModelBudget));
  for (std::future<base::Bytes>& run : runs) EXPECT_EQ(run.get(), alone);

  // Without fused multiply-add, the system's sine and its like differ in a last bit now and then.
  if (!__builtin_cpu_supports("fma")) return;
  EXPECT_EQ(base::Fnv1a(base::kFnvStandardStart, alone), 9987872548160339211U);
  EXPECT_EQ(base::Fnv1a(base::kFnvStandardStart, converted({.battle = {.shear = true}}, kModelBudget)),
            5112861037832786487U);
}

} // namespace
} // namespace cmr
