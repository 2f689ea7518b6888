// Times the conversion of a creature of 3,000 triangles and 17 animations.
#include "engine/formats/cmr/convert/convert.h"
#include "testkit/bench.h"
#include "testkit/models/models.h"

int main() {
  const base::Bytes battle = testkit::BattleModel{.large = true}.Make();
  const base::Bytes game = testkit::GameModel{.large = true}.Make();
  const auto seconds_within = [&](std::int64_t max_bytes) {
    const cmr::Log quiet = [](const std::string&) {};
    return testkit::BestSeconds(
        [&] { cmr::convert_file(battle, game, "large", quiet, cmr::kFirstWeightStep, cmr::kUsualNodeRule, max_bytes); },
        5);
  };
  testkit::ExpectAtMost("model conversion, s", seconds_within(cmr::kModelBudget), 1);
  // A limit of one byte is never met, so this run goes through both larger key tolerances and
  // refits the pictures for each. A limit of 0 would not do, as it means no limit.
  testkit::ExpectAtMost("model conversion, every retry, s", seconds_within(1), 1);
}
