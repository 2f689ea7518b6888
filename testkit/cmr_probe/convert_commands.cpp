// Commands for the battle game's models and their conversion.
#include "engine/formats/cmr/convert/pass.h"
#include "engine/formats/cmr/convert/retouch.h"
#include "engine/formats/cmr/errors.h"
#include "engine/formats/cmr/model/hsd_read.h"
#include "testkit/cmr_probe/figure.h"
#include "testkit/cmr_probe/probe.h"

#include <algorithm>
#include <cstdio>
#include <iterator>

namespace cmr_probe {
namespace {

// The converters get this as their log, and call it with one line at a time.
void Print(const std::string& line) { std::puts(line.c_str()); }

// The meshes that show at one frame of a pose.
Figure PosedSource(const cmr::sdr::Sdr& sdr, const cmr::Eval& eval, const cmr::Pose& pose, std::size_t frame) {
  Figure figure;
  // The points of all frames come one frame after the other. With 100 points to a frame, frame 2
  // is the stretch from 200 to 299, which is cut out below.
  for (const cmr::PointSet& set : eval.points(eval.world(pose), pose.frames)) {
    // The flags are stored frame by frame, one for each node: with 10 nodes, node 3 at frame 2 has
    // flag 23.
    if (!pose.visible[frame * pose.nodes + set.node]) continue;
    const auto points = std::span(set.points).subspan(frame * set.count, set.count);
    for (const cmr::sdr::Part& part : sdr.nodes[set.node].mesh.parts) {
      // Each part becomes a shape of its own, because a shape has a single colour and parts differ
      // in material.
      Shape shape = {.name = sdr.nodes[set.node].name, .colour = part.material};
      for (const cmr::sdr::Tri& tri : part.tris) {
        // Corners aren't shared between triangles, so the indices simply count up: the second
        // triangle is 3, 4, 5.
        const int first = static_cast<int>(shape.points.size());
        for (const cmr::sdr::Corner& corner : tri.corners)
          shape.points.push_back(cmr::list_at(points, corner.position));
        shape.triangles.push_back({first, first + 1, first + 2});
      }
      figure.push_back(std::move(shape));
    }
  }
  return figure;
}

// Lists the nodes first, then the height of each action at its start, and last what the reader
// noted about the file.
void ListSource(Arguments arguments) {
  const cmr::sdr::Sdr sdr(Read(arguments[0]));
  std::printf("%s: %zu nodes, %zu textures, %zu materials\n", sdr.name.c_str(), sdr.nodes.size(), sdr.textures.size(),
              sdr.materials.size());
  for (std::size_t i = 0; const cmr::sdr::Node& node : sdr.nodes) {
    std::printf("  %zu: %s, kind %u, parent %d, %zu vertices\n", i++, node.name.c_str(), node.kind, node.parent,
                node.mesh.verts.size());
  }
  const cmr::Eval eval(sdr, cmr::kUsualNodeRule);
  // The index moves on inside the printf, so the pose has to be sampled before it.
  for (int i = 0; const cmr::sdr::Action& action : sdr.actions) {
    const cmr::Pose pose = eval.sample(i, 0);
    // Elements 1 and 4 are the least and the greatest height of the box, so their difference is
    // how tall the model stands.
    const cmr::Box box = cmr::boxes(eval.points(eval.world(pose), pose.frames, pose.visible), pose.frames).front();
    std::printf("\"%s\" has %d frames and starts %.3f high\n", action.name.c_str(), eval.frames_of(i++),
                box[4] - box[1]);
  }
  for (const std::string& note : sdr.notes) Print("NOTE: " + note);
}

// Runs the body stage alone. The pass keeps its result in its model, which is then exported
// without an animation.
void ExportBody(Arguments arguments) {
  const cmr::sdr::Sdr sdr(Read(arguments[0]));
  const cmr::ReadResult game = cmr::hsd_read_pkx(Read(arguments[1]), false);
  cmr::Pass pass(sdr, game.pkx, game.model, Print, {});
  cmr::build_body(pass);
  Write(arguments[2], ToObj(Posed(pass.model, nullptr, 0)));
}

// Throws the converted model away: the log is all that this command is for.
void RunPass(Arguments arguments) {
  const cmr::ReadResult game = cmr::hsd_read_pkx(Read(arguments[1]), false);
  cmr::convert(cmr::sdr::Sdr(Read(arguments[0])), game.pkx, game.model, Print);
}

// The file is written once the conversion has returned, so one that throws leaves no output
// behind. Without a fifth argument the budget is kModelBudget.
void ConvertFile(Arguments arguments) {
  const cmr::FileOut out =
      cmr::convert_file(Read(arguments[0]), Read(arguments[1]), arguments[2], Print, cmr::kFirstWeightStep,
                        cmr::kUsualNodeRule, NumberAt(arguments, 4, cmr::kModelBudget));
  Write(arguments[3], out.bytes);
}

// Adds a row of thumbnails below, as many as fit.
void AddPictureRow(cmr::Rgba& sheet, const std::vector<cmr::Rgba>& pictures) {
  constexpr std::size_t kSide = 128, kLine = 4 * kSide;
  // A sheet 640 pixels wide has a stride of 2560 bytes, and a thumbnail takes 512 of them, so five
  // fit and further pictures are left out.
  const std::size_t stride = 4 * static_cast<std::size_t>(sheet.width);
  const std::size_t top = sheet.pixels.size();
  // The height and the pixels must grow together, by 128 rows here. The old rows stay where they
  // are, since the new ones go to the end.
  sheet.height += int{kSide};
  sheet.pixels.resize(top + kSide * stride);
  for (std::size_t i = 0; i < std::min(pictures.size(), stride / kLine); ++i) {
    const cmr::Rgba small = cmr::gx_resize(pictures[i], kSide, kSide);
    for (std::size_t y = 0; y < kSide; ++y) {
      std::copy_n(&small.pixels[y * kLine], kLine, &sheet.pixels[top + y * stride + i * kLine]);
    }
  }
}

// Collects the model's pictures, but for those with a palette of their own.
std::vector<cmr::Rgba> PicturesOf(const cmr::Model& model) {
  std::vector<cmr::Rgba> pictures;
  for (const cmr::Image& image : model.images) {
    // The answer alone counts here; the width and height of the tile aren't used.
    if (int width, height; !cmr::gx_tile(image.format, width, height)) continue;
    pictures.push_back(cmr::gx_decode(image.format, image.width, image.height, image.data));
  }
  return pictures;
}

// Draws the middle of each action above that of each animation, then the pictures of both, each in its file's order.
void Compare(Arguments arguments) {
  const cmr::sdr::Sdr sdr(Read(arguments[0]));
  const cmr::Eval eval(sdr, cmr::kUsualNodeRule);
  const cmr::Model model = cmr::hsd_read_pkx(Read(arguments[1]), true).model;
  std::vector<Figure> source, result;
  for (int action = 0; action < std::ssize(sdr.actions); ++action) {
    const cmr::Pose pose = eval.sample(action);
    // The middle rounds down: of 31 frames it is frame 15, of 30 it is frame 14.
    source.push_back(PosedSource(sdr, eval, pose, (pose.frames - 1) / 2));
  }
  for (const cmr::Animation& animation : model.animations) {
    // The boxes stand for the frames here, so 31 of them give frame 15. An animation without boxes
    // is drawn at frame 0.
    const std::size_t middle = animation.boxes && !animation.boxes->empty() ? (animation.boxes->size() - 1) / 2 : 0;
    result.push_back(Posed(model, &animation, static_cast<double>(middle)));
  }
  cmr::Rgba sheet = Draw({source, result});
  std::vector<cmr::Rgba> textures;
  std::ranges::transform(sdr.textures, std::back_inserter(textures), cmr::decoded);
  // The thumbnails go below the figures, so the sheet must have been drawn and have its final
  // width by now.
  AddPictureRow(sheet, textures);
  AddPictureRow(sheet, PicturesOf(model));
  WritePng(arguments[2], sheet);
}

} // namespace

// Takes in main.cpp counts the arguments from these strings, by their spaces and opening brackets.
// The handlers index the required arguments without a check of their own, so a string and its
// handler have to change together.
std::vector<Command> ConvertCommands() {
  return {
      {"sdr", "MODEL.sdr", "lists a model of the battle game", ListSource},
      {"body", "MODEL.sdr GAME.pkx OUT.obj", "exports the converted body at rest", ExportBody},
      {"pass", "MODEL.sdr GAME.pkx", "converts in memory, and shows the log", RunPass},
      {"convert", "MODEL.sdr GAME.pkx NAME OUT.pkx [MOST_BYTES]", "converts within a budget", ConvertFile},
      {"compare", "MODEL.sdr CONVERTED.pkx OUT.png", "draws the poses and pictures of both", Compare},
  };
}

} // namespace cmr_probe
