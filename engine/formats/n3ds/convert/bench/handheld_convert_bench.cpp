// Times one creature from its packages to the game's file: 6,144 triangles, three textures of 256 x 256, colours
// matched.
#include "engine/formats/n3ds/convert/convert.h"
#include "testkit/bench.h"
#include "testkit/handheld/creature.h"
#include "testkit/models/models.h"

#include <algorithm>

int main() {
  using namespace n3ds;
  const testkit::HandheldCreature creature{.texture_edge = 256};
  const base::Bytes model = creature.Model(), textures = creature.Textures(), motions = creature.Motions();
  // The template is the same creature in stronger colours, so that the match has something to do.
  const base::Bytes game =
      convert_one(parse_species(model, textures, motions), testkit::GameModel{.large = true}.Make(),
                  {.colour_match = false, .sat_boost = 0.6}, nullptr, nullptr);
  std::vector<std::string> lines;
  const double seconds =
      testkit::BestSeconds([&] { convert_one(parse_species(model, textures, motions), game, {}, nullptr, &lines); }, 3);
  testkit::ExpectAtMost("handheld creature, seconds", seconds, 2);
  const bool matched = std::ranges::any_of(
      lines, [](const std::string& line) { return line.starts_with("INFO: colour match: texture"); });
  return matched ? 0 : 1;
}
