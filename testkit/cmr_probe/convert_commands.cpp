// Commands for the battle game's models and their conversion.
#include "engine/formats/cmr/convert/pass.h"
#include "engine/formats/cmr/errors.h"
#include "engine/formats/cmr/model/hsd_read.h"
#include "testkit/cmr_probe/figure.h"
#include "testkit/cmr_probe/probe.h"

#include <cstdio>

namespace cmr_probe {
namespace {

void Print(const std::string& line) { std::puts(line.c_str()); }

// The meshes that show at one frame of a pose.
Figure PosedSource(const cmr::sdr::Sdr& sdr, const cmr::Eval& eval, const cmr::Pose& pose, std::size_t frame) {
  Figure figure;
  for (const cmr::PointSet& set : eval.points(eval.world(pose), pose.frames)) {
    if (!pose.visible[frame * pose.nodes + set.node]) continue;
    const auto points = std::span(set.points).subspan(frame * set.count, set.count);
    for (const cmr::sdr::Part& part : sdr.nodes[set.node].mesh.parts) {
      Shape shape = {.name = sdr.nodes[set.node].name, .colour = part.material};
      for (const cmr::sdr::Tri& tri : part.tris) {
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

void ListSource(Arguments arguments) {
  const cmr::sdr::Sdr sdr(Read(arguments[0]));
  std::printf("%s: %zu nodes, %zu textures, %zu materials\n", sdr.name.c_str(), sdr.nodes.size(), sdr.textures.size(),
              sdr.materials.size());
  for (std::size_t i = 0; const cmr::sdr::Node& node : sdr.nodes) {
    std::printf("  %zu: %s, kind %u, parent %d, %zu vertices\n", i++, node.name.c_str(), node.kind, node.parent,
                node.mesh.verts.size());
  }
  const cmr::Eval eval(sdr, cmr::kUsualNodeRule);
  for (int i = 0; const cmr::sdr::Action& action : sdr.actions) {
    const cmr::Pose pose = eval.sample(i, 0);
    const cmr::Box box = cmr::boxes(eval.points(eval.world(pose), pose.frames, pose.visible), pose.frames).front();
    std::printf("\"%s\" has %d frames and starts %.3f high\n", action.name.c_str(), eval.frames_of(i++),
                box[4] - box[1]);
  }
  for (const std::string& note : sdr.notes) Print("NOTE: " + note);
}

void ExportBody(Arguments arguments) {
  const cmr::sdr::Sdr sdr(Read(arguments[0]));
  const cmr::ReadResult game = cmr::hsd_read_pkx(Read(arguments[1]), false);
  cmr::Pass pass(sdr, game.pkx, game.model, Print, {});
  cmr::build_body(pass);
  Write(arguments[2], ToObj(Posed(pass.model, nullptr, 0)));
}

void RunPass(Arguments arguments) {
  const cmr::ReadResult game = cmr::hsd_read_pkx(Read(arguments[1]), false);
  cmr::convert(cmr::sdr::Sdr(Read(arguments[0])), game.pkx, game.model, Print);
}

void ConvertFile(Arguments arguments) {
  const cmr::FileOut out =
      cmr::convert_file(Read(arguments[0]), Read(arguments[1]), arguments[2], Print, cmr::kFirstWeightStep,
                        cmr::kUsualNodeRule, NumberAt(arguments, 4, cmr::kModelBudget));
  Write(arguments[3], out.bytes);
}

// The middle of each action above that of each animation.
void Compare(Arguments arguments) {
  const cmr::sdr::Sdr sdr(Read(arguments[0]));
  const cmr::Eval eval(sdr, cmr::kUsualNodeRule);
  const cmr::Model model = cmr::hsd_read_pkx(Read(arguments[1]), true).model;
  std::vector<Figure> source, result;
  for (int action = 0; action < std::ssize(sdr.actions); ++action) {
    const cmr::Pose pose = eval.sample(action);
    source.push_back(PosedSource(sdr, eval, pose, (pose.frames - 1) / 2));
  }
  for (const cmr::Animation& animation : model.animations) {
    const std::size_t middle = animation.boxes && !animation.boxes->empty() ? (animation.boxes->size() - 1) / 2 : 0;
    result.push_back(Posed(model, &animation, static_cast<double>(middle)));
  }
  WritePng(arguments[2], Draw({source, result}));
}

} // namespace

std::vector<Command> ConvertCommands() {
  return {
      {"sdr", "MODEL.sdr", "lists a model of the battle game", ListSource},
      {"body", "MODEL.sdr GAME.pkx OUT.obj", "exports the converted body at rest", ExportBody},
      {"pass", "MODEL.sdr GAME.pkx", "converts in memory, and shows the log", RunPass},
      {"convert", "MODEL.sdr GAME.pkx NAME OUT.pkx [MOST_BYTES]", "converts within a budget", ConvertFile},
      {"compare", "MODEL.sdr CONVERTED.pkx OUT.png", "draws each action above each animation", Compare},
  };
}

} // namespace cmr_probe
