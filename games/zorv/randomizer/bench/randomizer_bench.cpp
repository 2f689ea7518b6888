// How long a player waits for a run with every switch on.
#include "games/zorv/randomizer/generate.h"
#include "testkit/bench.h"
#include "testkit/game_tables.h"

int main() {
  using namespace zorv::randomizer;
  testkit::GameTables game;
  engine::randomizer::Settings settings = {.seed = 42};
  // Adds one value per switch, in the schema's order. Keys that start with "gen" stay off: no
  // species lists are loaded here, and Generate() refuses "gen4" and "gen57" without them.
  for (const auto& each : GetSchema().switches) settings.values.push_back(!each.key.starts_with("gen"));

  Result result;
  std::string error;
  bool made = false;
  const double seconds =
      testkit::BestSeconds([&] { made = Generate(game.catalog(), game.Reader(), settings, result, error); });
  if (!made) return 1;
  testkit::ExpectAtMost("a run with every pass, ms", seconds * 1000, 100);
}
