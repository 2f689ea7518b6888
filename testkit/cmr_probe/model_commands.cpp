// Commands for the game's own model files.
#include "engine/formats/cmr/errors.h"
#include "engine/formats/cmr/model/hsd_read.h"
#include "engine/formats/cmr/model/hsd_write.h"
#include "testkit/cmr_probe/figure.h"
#include "testkit/cmr_probe/probe.h"

#include <algorithm>
#include <cstdio>

namespace cmr_probe {
namespace {

void ListJoints(const cmr::Model& model) {
  std::printf("%zu joints, skeleton root %d\n", model.joints.size(), model.skeleton_root);
  for (std::size_t i = 0; i < model.joints.size(); ++i) {
    const cmr::Joint& joint = model.joints[i];
    const auto [x, y, z] = joint.translation;
    // A joint without flags prints 0x0, just like one whose flags are zero.
    std::printf("  %zu: parent %d, flags 0x%X, at %g %g %g\n", i, joint.parent, joint.flags.value_or(0), x, y, z);
  }
}

void ListMeshes(const cmr::Model& model) {
  std::printf("%zu meshes, %zu materials\n", model.meshes.size(), model.materials.size());
  for (std::size_t i = 0; i < model.meshes.size(); ++i) {
    const cmr::Mesh& mesh = model.meshes[i];
    std::printf("  %zu: %s on joint %d, material %d, %zu vertices, %zu triangles\n", i,
                mesh.rigid ? "rigid" : "skinned", mesh.joint, mesh.material.value_or(-1), mesh.vertices.size(),
                mesh.triangles.size());
  }
}

void ListPictures(const cmr::Model& model) {
  std::printf("%zu pictures, %zu palettes\n", model.images.size(), model.tluts.size());
  for (std::size_t i = 0; i < model.images.size(); ++i) {
    const cmr::Image& image = model.images[i];
    // The size is that of the encoded data, before any decoding to pixels.
    std::printf("  %zu: %d x %d, format %d, %zu bytes%s\n", i, image.width, image.height, image.format,
                image.data.size(), image.mipmap != 0 ? " with mip levels" : "");
  }
}

void ListAnimations(const cmr::Model& model) {
  std::printf("%zu animations\n", model.animations.size());
  for (std::size_t i = 0; i < model.animations.size(); ++i) {
    const cmr::Animation& animation = model.animations[i];
    // An animation counts as long as its longest motion: with joints that end at 20 and 35, it has
    // 35 frames. The keys are added up over all tracks of all joints.
    double frames = 0;
    std::size_t keys = 0;
    for (const auto& [joint, motion] : animation.joints) {
      frames = std::max(frames, motion.end_frame);
      for (const cmr::Track& track : motion.tracks) keys += track.keys.size();
    }
    // Missing boxes and an empty list both print 0.
    std::printf("  %zu: %g frames, %zu keys on %zu joints, %zu boxes\n", i, frames, keys, animation.joints.size(),
                animation.boxes ? animation.boxes->size() : 0);
  }
}

// The copy goes through the reader and the writer in turn, so comparing it with the input shows
// what either of them changes. With one argument the command just lists.
void ListAndCopy(Arguments arguments) {
  auto [pkx, model, notes] = cmr::hsd_read_pkx(Read(arguments[0]), true);
  std::printf("%zu sections, head joint %d\n", pkx.sections.size(), pkx.head_joint());
  ListJoints(model);
  ListMeshes(model);
  ListPictures(model);
  ListAnimations(model);
  for (const std::string& note : notes) std::printf("NOTE: %s\n", note.c_str());
  if (arguments.size() < 2) return;
  // The archive alone is made anew, from the parsed model. The rest of the container goes into
  // build as it was read.
  pkx.archive = cmr::hsd_write_archive(model, nullptr);
  Write(arguments[1], pkx.build());
}

// Serves both "pose" and "draw", so those two must keep the animation at index 2 and the frame at
// index 3. Index 1 is the output file, which the callers write.
Figure NamedPose(Arguments arguments) {
  const cmr::Model model = cmr::hsd_read_pkx(Read(arguments[0]), true).model;
  if (arguments.size() < 3) return Posed(model, nullptr, 0);
  const int number = NumberAt(arguments, 2);
  // The number is checked at both ends, as it comes straight from the command line. Animations
  // count from 0, as in the listing.
  if (number < 0 || number >= std::ssize(model.animations)) cmr::fail("the model has no animation " + arguments[2]);
  // The figure has points and names of its own, so it can be returned although the model ends
  // here.
  return Posed(model, &cmr::list_at(model.animations, number), NumberAt(arguments, 3));
}

} // namespace

std::vector<Command> ModelCommands() {
  // An argument in brackets may be left out, and the handlers test for it by the number of
  // arguments. "draw" passes one row with one figure, which makes a picture of a single square.
  return {
      {"pkx", "MODEL.pkx [COPY.pkx]", "lists a model of the game, and writes it anew", ListAndCopy},
      {"pose", "MODEL.pkx OUT.obj [ANIMATION] [FRAME]", "exports a pose; without an animation, the one at rest",
       [](Arguments arguments) { Write(arguments[1], ToObj(NamedPose(arguments))); }},
      {"draw", "MODEL.pkx OUT.png [ANIMATION] [FRAME]", "draws it",
       [](Arguments arguments) { WritePng(arguments[1], Draw({{NamedPose(arguments)}})); }},
  };
}

} // namespace cmr_probe
