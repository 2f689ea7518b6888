// Makes the pictures and materials of the new model.
#include "engine/formats/n3ds/colour/materials.h"

#include "engine/formats/n3ds/colour/images.h"
#include "engine/formats/n3ds/convert/build.h"

namespace n3ds {
namespace {

constexpr std::uint32_t kUntextured = 0x2005, kBlends = 0x60000000, kTestsAlpha = 0x40000000; // bits of a render mode
constexpr std::uint32_t kLayerGivesAlpha = 0x200000;

enum Wrap : std::uint32_t { kClamp, kRepeat, kMirror };

// The two numberings differ: the handheld's 3 becomes kMirror, which is 2 here, and its 2 becomes
// kRepeat, which is 1. Values above 3 repeat as well.
Wrap wrap_of(std::uint32_t handheld) { return handheld < 2 ? kClamp : handheld == 3 ? kMirror : kRepeat; }

// Gives nothing if matching is switched off, or if the hand table is in use and doesn't enable
// this species. Without the hand table the species isn't looked up.
std::optional<kqi::MatchPlan> match_plan(const Build& build) {
  if (!build.opts.colour_match) return std::nullopt;
  if (build.opts.hand_table && !kqi::hand_match_enabled(build.number)) {
    build.log("INFO: colour match: off for this species (hand table nuvo_hand)");
    return std::nullopt;
  }
  return kqi::colour_match_plan(build.species.model, build.species.textures, build.game_file, build.opts, build.number,
                                build.log);
}

cmr::Material material_for(const KqMaterial& source, int image, const std::string& mode, const Opts& opts) {
  cmr::Material material{.name = source.name, .pass = mode};
  // A negative index means that the material has no picture, so its colour comes from the first
  // three params and it gets no texture layer.
  if (image < 0) {
    material.render_mode = kUntextured;
    material.ambient = material.diffuse = {1.0 * source.params[0], 1.0 * source.params[1], 1.0 * source.params[2], 255};
    return material;
  }
  cmr::Texture& layer = material.textures.emplace_back();
  layer.image = image;
  // Sliding takes the coordinates beyond the picture's edge: at the fallback speed and scale 1, v
  // has moved a whole picture after 20 frames. A clamped picture would show just its border there,
  // so flames repeat whatever the source asks for.
  const bool scrolls = opts.fire_effects && kqi::is_fire_material(source);
  layer.wrap_s = scrolls ? kRepeat : wrap_of(kqi::colour_coord(source)->wrap[0]);
  layer.wrap_t = scrolls ? kRepeat : wrap_of(kqi::colour_coord(source)->wrap[1]);
  // An opaque material keeps its default render mode. A see-through one blends, and any other mode
  // tests alpha; both read the alpha from the layer.
  if (mode != cmr::kOpaque) {
    material.render_mode |= mode == cmr::kSeeThrough ? kBlends : kTestsAlpha;
    layer.flags |= kLayerGivesAlpha;
  }
  return material;
}

} // namespace

void add_materials(Build& build) {
  const KqModel& source = build.species.model;
  const std::optional<kqi::MatchPlan> plan = match_plan(build);
  kqi::MadeImages made =
      kqi::make_images(source, build.species.textures, build.opts, build.number, plan ? &*plan : nullptr);
  build.model.images = std::move(made.images);
  build.model.labels = std::move(made.modes);
  // Adds the materials in the order of the source, because pieces refer to them by the source's
  // index. made.materials has to follow the same order.
  for (std::size_t i = 0; i < source.materials.size(); ++i) {
    const auto& [image, mode] = made.materials[i];
    build.model.materials.push_back(material_for(source.materials[i], image, mode, build.opts));
  }
}

} // namespace n3ds
