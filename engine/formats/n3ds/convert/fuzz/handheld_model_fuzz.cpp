// The input is the model package of a creature, which goes all the way to a model file of the game and the cameras for
// its face.
#include "engine/formats/n3ds/convert/convert.h"
#include "engine/formats/n3ds/faces/head_view.h"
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
    const Species species = parse_species({data, size}, textures, motions);
    const base::Bytes pkx = convert_one(species, game, {.triangle_budget = 60}, nullptr, nullptr);
    FaceView view;
    for (const bool wide : {false, true}) face_view(species.model, pkx, 494, wide, &view, true);
  } catch (const std::runtime_error&) {
  } catch (const std::out_of_range&) {
  }
  return 0;
}
