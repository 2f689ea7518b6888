// Commands for the console's pictures.
#include "engine/formats/cmr/errors.h"
#include "engine/formats/cmr/media/faces.h"
#include "engine/formats/cmr/media/palette_picture.h"
#include "engine/formats/cmr/model/hsd_read.h"
#include "platform/disc/disc_lease.h"
#include "testkit/cmr_probe/probe.h"

#include <algorithm>
#include <cstdio>

namespace cmr_probe {
namespace {

// Scales the picture, encodes it as CMPR and decodes the result again, so the PNG shows the loss
// of both steps at the wanted size.
void Compress(Arguments arguments) {
  constexpr int kLongestSide = 4096;
  const int width = NumberAt(arguments, 1), height = NumberAt(arguments, 2);
  // Checks the sides before the PNG is read, so a bad size costs no work and leaves the output
  // alone.
  if (width < 1 || height < 1 || width > kLongestSide || height > kLongestSide) cmr::fail("sides go from 1 to 4096");
  const base::Bytes texture = cmr::gx_encode_cmpr(cmr::gx_resize(ReadPng(arguments[0]), width, height));
  WritePng(arguments[3], cmr::gx_decode(cmr::kGxCmpr, width, height, texture));
  std::printf("%zu bytes as CMPR\n", texture.size());
}

void Decode(Arguments arguments) {
  const cmr::Model model = cmr::hsd_read_pkx(Read(arguments[0]), false).model;
  const int number = NumberAt(arguments, 1);
  // Pictures count from 0: a model with three takes 0 to 2, and a model with none refuses any
  // number.
  if (number < 0 || number >= std::ssize(model.images)) cmr::fail("the model has no picture " + arguments[1]);
  const cmr::Image& image = cmr::list_at(model.images, number);
  WritePng(arguments[2], cmr::gx_decode(image.format, image.width, image.height, image.data));
}

void Face(Arguments arguments) {
  // Taken before either disc is opened. Locals go in reverse order, so the lease outlives the
  // battle disc's source.
  const port_disc::DiscLease lease = port_disc::DiscLease::Take();
  const std::unique_ptr<cmr::DiscSource> battle = cmr::open_disc_image(arguments[0]);
  const std::vector<cmr::FaceOut> faces = cmr::gen4_faces(*battle, *cmr::open_disc_image(arguments[1]));
  // Compares the number with the species of the faces and takes the first that matches.
  const auto face = std::ranges::find(faces, NumberAt(arguments, 2), &cmr::FaceOut::species);
  if (face == faces.end()) cmr::fail("the Gen 4 pack has no face for " + arguments[2]);
  WritePng(arguments[3], cmr::decode_c8(face->bytes));
}

} // namespace

// The functions index their arguments without a check. They rely on RunCommand, which counts the
// words of the second text here, so a new argument needs a word there too.
std::vector<Command> PictureCommands() {
  return {
      {"picture", "IN.png WIDTH HEIGHT OUT.png", "shows what scaling and CMPR leave of a picture", Compress},
      {"decode", "MODEL.pkx PICTURE OUT.png", "decodes one of a model's pictures", Decode},
      {"face", "BATTLE.iso GAME.iso SPECIES OUT.png", "shows a face as the Gen 4 pack has it", Face},
  };
}

} // namespace cmr_probe
