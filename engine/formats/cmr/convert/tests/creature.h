// The made-up creature's two models in memory, for tests to change before they convert them.
#pragma once

#include "engine/formats/cmr/convert/convert.h"
#include "engine/formats/cmr/model/hsd_read.h"
#include "engine/formats/cmr/support/model_work.h"
#include "engine/formats/cmr/tests/failure.h"
#include "testkit/models/models.h"

#include <gmock/gmock.h>

namespace cmr {

struct Creature {
  explicit Creature(const testkit::BattleModel& battle = {}, const testkit::GameModel& own = {})
      : sdr(battle.Make()), game(hsd_read_pkx(own.Make(), own.flames)) {}

  Log log() {
    lines.clear();
    return [this](const std::string& line) { lines.push_back(line); };
  }
  ConvertOut converted() { return convert(sdr, game.pkx, game.model, log(), options).value(); }
  Model model() { return converted().model; }
  const std::vector<std::string>& log_lines() {
    converted();
    return lines;
  }
  std::string error() {
    return failure_of([this] { converted(); });
  }
  // Gives the error when little more work is allowed than the made-up creature takes.
  std::string error_near_the_limit() {
    const ModelWork work;
    count_work(kMostSteps - 1'000'000);
    return error();
  }

  sdr::Node& node(std::string_view name) { return *std::ranges::find(sdr.nodes, name, &sdr::Node::name); }

  sdr::Sdr sdr;
  ReadResult game;
  ConvertOptions options;
  std::vector<std::string> lines;
};

// Its actions, and the slots in which they play.
enum DemoSlot : int { kWait, kDamage, kTackle, kKime, kDown, kWink };

inline auto HasLine(const std::string& start) { return testing::Contains(testing::StartsWith(start)); }

inline auto IsAt(const Vec3& place, double tolerance = 1e-6) {
  return testing::Pointwise(testing::DoubleNear(tolerance), place);
}

} // namespace cmr
