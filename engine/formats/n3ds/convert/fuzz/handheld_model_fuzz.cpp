// The model package of a creature, all the way to a model file of the game.
#include "engine/formats/n3ds/convert/convert.h"
#include "testkit/handheld/creature.h"
#include "testkit/models/models.h"

#include <stdexcept>

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  using namespace n3ds;
  try {
    static const testkit::HandheldCreature creature{.texture_edge = 8};
    static const base::Bytes textures = creature.Textures(), motions = creature.Motions(),
                             game = testkit::GameModel{}.Make();
    model_first_texture({data, size});
    convert_one(parse_species({data, size}, textures, motions), game, {.triangle_budget = 60}, nullptr, nullptr);
  } catch (const std::runtime_error&) {
  } catch (const std::out_of_range&) {
  }
  return 0;
}
