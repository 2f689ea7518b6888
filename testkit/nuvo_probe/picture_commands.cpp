// Commands for the pictures that the game draws for the converter.
#include "engine/formats/n3ds/picture/shaping.h"
#include "testkit/nuvo_probe/commands.h"

namespace nuvo_probe {
namespace {

void Face(Arguments arguments) {
  constexpr int kSide = 84;
  const n3ds::Image8 drawn = n3ds::png_decode(cmr_probe::Read(arguments[0]));
  cmr_probe::Write(arguments[1], n3ds::png_encode(n3ds::round_face(drawn, kSide)));
}

} // namespace

std::vector<Command> PictureCommands() { return {{"face", "DRAWN.png OUT.png", "cuts a round face", Face}}; }

} // namespace nuvo_probe
