// Commands for the stages of one creature's conversion.
#include "engine/formats/cmr/errors.h"
#include "engine/formats/cmr/model/hsd_read.h"
#include "engine/formats/cmr/numbers/arithmetic.h"
#include "engine/formats/n3ds/colour/images.h"
#include "engine/formats/n3ds/colour/materials.h"
#include "engine/formats/n3ds/convert/convert.h"
#include "engine/formats/n3ds/convert/template_model.h"
#include "engine/formats/n3ds/faces/head_view.h"
#include "engine/formats/n3ds/pose/decimate.h"
#include "engine/formats/n3ds/pose/measures.h"
#include "testkit/cmr_probe/figure.h"
#include "testkit/nuvo_probe/commands.h"

#include <atomic>
#include <cstdio>
#include <filesystem>
#include <future>

namespace nuvo_probe {
namespace {

using namespace cmr_probe;

// Serves as the log callback of the conversions below. puts ends each line itself, so the text
// must come without a line break.
void Say(const std::string& line) { std::puts(line.c_str()); }

// Relies on DUMP and GROUP being the first two arguments, as they are in the table for each
// command that calls this.
n3ds::Species NamedSpecies(Arguments arguments) {
  return n3ds::load_species(ModelArchive(arguments[0]), NumberAt(arguments, 1));
}

// Builds one shape for each part of each mesh, not one for each mesh. Parts of a mesh share its
// name, so the last field, the figure's size before the shape is added, tells them apart: 0, 1, 2
// and so on.
Figure Posed(const n3ds::Species& species, std::string_view role, double frame) {
  const n3ds::Skeleton skeleton(species.model.bones);
  // The bones' matrices are worked out once for the frame, and each part then picks from them
  // through its own palette.
  const std::vector<n3ds::M4> world = skeleton.world(skeleton.sample_motion(species.motion_for(role), frame));
  Figure figure;
  for (const n3ds::KqMesh& mesh : species.model.meshes) {
    for (const n3ds::KqSub& sub : mesh.subs) {
      figure.push_back({mesh.name, n3ds::skin_points(skeleton, world, sub.palette, sub.verts), n3ds::triangles(sub),
                        static_cast<int>(figure.size())});
    }
  }
  return figure;
}

int TrianglesOf(const Figure& figure) {
  int count = 0;
  for (const Shape& shape : figure) count += static_cast<int>(shape.triangles.size());
  return count;
}

// Reduces the shape to about the given share of its triangles: 500 at a ratio of 0.4 have a target
// of 200. The points and the triangles have to be replaced together, since the new triangles count
// along the kept points and not the old ones.
void Slim(Shape& shape, double ratio) {
  const auto target = cmr::saturated<int>(static_cast<double>(shape.triangles.size()) * ratio);
  const n3ds::DecimateResult result = n3ds::decimate(shape.points, {}, {}, shape.triangles, target, 0, 0);
  // The old points are set aside first, because the kept indices refer to them while the new list
  // is filled in the order of those indices.
  const std::vector<cmr::Vec3> all = std::exchange(shape.points, {});
  for (const int vertex : result.kept) shape.points.push_back(cmr::list_at(all, vertex));
  shape.triangles = result.faces;
}

void Pose(Arguments arguments) {
  Figure figure = Posed(NamedSpecies(arguments), arguments[2], NumberAt(arguments, 3));
  const int before = TrianglesOf(figure);
  // Each shape gets the same ratio, so the budget is shared out by size: 4000 wanted of 10000 is
  // 0.4 for all of them. The factor 1.0 makes this a floating-point division; between whole
  // numbers it would give 0. The targets are set shape by shape, so the total printed below can
  // differ from the number asked for.
  for (Shape& shape : figure) Slim(shape, 1.0 * NumberAt(arguments, 4) / before);
  std::printf("%d -> %d triangles\n", before, TrianglesOf(figure));
  Write(arguments[5], ToObj(figure));
}

void Pictures(Arguments arguments) {
  const n3ds::Species species = NamedSpecies(arguments);
  const n3ds::Opts opts = n3ds::opts_zorv_species();
  const int number = n3ds::kqi::species_of(species.model);
  // The plan is optional. Without one, make_images gets a null pointer and the pictures are still
  // written.
  const auto plan =
      n3ds::kqi::colour_match_plan(species.model, species.textures, Read(arguments[2]), opts, number, Say);
  const n3ds::kqi::MadeImages made =
      n3ds::kqi::make_images(species.model, species.textures, opts, number, plan ? &*plan : nullptr);
  std::filesystem::create_directories(arguments[3]);
  for (std::size_t i = 0; i < made.images.size(); ++i) {
    const cmr::Image& image = made.images[i];
    // The modes run parallel to the images, so one index serves both. It also leads the file name,
    // which keeps two images of the same mode from overwriting each other. The data is in the
    // console's texture format and has to be decoded before it can become a PNG.
    WritePng(arguments[3] + cmr::sf("/%zu_%s.png", i, made.modes[i].c_str()),
             cmr::gx_decode(image.format, image.width, image.height, image.data));
  }
}

void Convert(Arguments arguments) {
  // Four arguments pass, five fail, and six pass only with "--size" in the fifth place. The check
  // comes before any file is read, so a mistyped option costs no conversion.
  if (arguments.size() > 4 && (arguments.size() != 6 || arguments[4] != "--size"))
    cmr::fail("expected --size and a number");
  const n3ds::Opts opts = arguments.size() > 4 ? n3ds::opts_gen4(NumberAt(arguments, 5)) : n3ds::opts_zorv_species();
  Write(arguments[3], n3ds::convert(NamedSpecies(arguments), Read(arguments[2]), opts, Say, nullptr));
}

// Writes two files for each group, named after its number: group 12 gives 12.pkx and
// 12_ladder.pkx. The archive, the list of groups and the template are loaded once, and the workers
// share them for reading.
void ConvertAll(Arguments arguments) {
  const n3ds::Garc models = ModelArchive(arguments[0]);
  const std::vector<int> groups = GroupsOf(models);
  const base::Bytes game_model = Read(arguments[1]);
  std::filesystem::create_directories(arguments[2]);
  std::atomic<std::size_t> next = 0;
  const auto work = [&] {
    // The atomic counter hands each index to just one worker, so no group is converted twice and
    // no two workers write the same file. A worker that finishes early simply takes the next
    // group.
    for (std::size_t i = next++; i < groups.size(); i = next++) {
      const n3ds::Species species = n3ds::load_species(models, groups[i]);
      const std::string stem = arguments[2] + "/" + std::to_string(groups[i]);
      Write(stem + ".pkx", n3ds::convert_one(species, game_model, n3ds::opts_zorv_species(), nullptr, nullptr));
      Write(stem + "_ladder.pkx", n3ds::convert_ladder(species, game_model, 40, 0, nullptr));
    }
  };
  std::vector<std::future<void>> workers;
  for (int i = 0; i < NumberAt(arguments, 3, 1); ++i) workers.push_back(std::async(std::launch::async, work));
  // Waits for the workers, and get throws again what a worker threw. An error ends only the worker
  // that met it; the others still take the groups that are left.
  for (std::future<void>& worker : workers) worker.get();
}

// Draws two rows of figures, the source's motions and the converted file's. The source row follows
// the order of the roles below, while the other follows the file's own order, so figures in one
// column match only where these orders agree.
void Compare(Arguments arguments) {
  const n3ds::Species species = NamedSpecies(arguments);
  const cmr::Model model = cmr::hsd_read_pkx(Read(arguments[2]), true).model;
  std::vector<Figure> source, result;
  for (const char* role : {"idle", "hit", "phys", "special", "faint"}) {
    source.push_back(Posed(species, role, species.motion_for(role).length() * 0.5));
  }
  for (const cmr::Animation& animation : model.animations) {
    // The namespace has to be written out, because the Posed above hides the one that the using
    // directive brings in. Half of the frames is the counterpart of half of the length in the
    // source row.
    result.push_back(cmr_probe::Posed(model, &animation, n3ds::frames_of(animation) * 0.5));
  }
  WritePng(arguments[3], Draw({source, result}));
}

void View(Arguments arguments) {
  const n3ds::KqModel model = n3ds::load_model_only(ModelArchive(arguments[0]), NumberAt(arguments, 1));
  const base::Bytes file = Read(arguments[2]);
  // Only the ending decides: a name that ends in .fsys is unpacked first, and any other file is
  // taken for a .pkx as it is.
  const base::Bytes pkx = arguments[2].ends_with(".fsys") ? n3ds::fsys_pkx(file) : file;
  constexpr bool kMeasureScale = true; // this is right for the models of both packs
  // Prints two lines, first the close view as "head" and then the wide one as "body". A model
  // without a head bone ends the command with an error.
  for (const bool wide : {false, true}) {
    n3ds::FaceView view;
    if (!n3ds::face_view(model, pkx, n3ds::kqi::species_of(model), wide, &view, kMeasureScale))
      cmr::fail("no head bone");
    std::printf("%s: %.3f %.3f %.3f r %.3f (%s)\n", wide ? "body" : "head", view.x, view.y, view.z, view.r,
                view.how.c_str());
  }
}

} // namespace

// The argument texts must keep the order in which the functions index them: OUT.obj is the sixth
// word of "pose", and Pose writes to arguments[5].
std::vector<Command> ModelCommands() {
  return {
      {"pose", "DUMP GROUP ROLE FRAME TRIANGLES OUT.obj", "exports a pose, slimmed to so many triangles", Pose},
      {"pictures", "DUMP GROUP TEMPLATE.pkx FOLDER", "writes the game's textures for it, with their colours matched",
       Pictures},
      {"convert", "DUMP GROUP TEMPLATE.pkx OUT.pkx [--size] [FIGURE]",
       "converts it, to the template's size or that of a figure", Convert},
      {"all", "DUMP TEMPLATE.pkx FOLDER [THREADS]", "converts every group, to the template's size and down the ladder",
       ConvertAll},
      {"compare", "DUMP GROUP CONVERTED.pkx OUT.png",
       "draws its motions half way, and those of the converted file below", Compare},
      {"view", "DUMP GROUP CONVERTED", "says where the camera looks for the face, in a .pkx or .fsys", View},
  };
}

} // namespace nuvo_probe
