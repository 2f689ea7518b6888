/*
 * Paints and encodes one image for each different treatment of a texture among a model's
 * materials. make_images first limits the total work, then asks Painter for a material's Recipe
 * and looks it up in a map. A new recipe is painted in two stages: layer settles the alpha and the
 * drawing mode, and recoloured changes the colours. encode then shrinks the picture and picks the
 * format by the mode. Materials with a known recipe get the index of the image that is already
 * there.
 */
#include "engine/formats/n3ds/colour/images.h"

#include "engine/formats/cmr/errors.h"
#include "engine/formats/n3ds/colour/creature_rules.h"
#include "engine/formats/n3ds/colour/materials.h"
#include "engine/formats/n3ds/colour/pixels.h"
#include "engine/formats/n3ds/colour/tints.h"
#include "engine/formats/n3ds/fail.h"
#include "engine/formats/n3ds/support/contains.h"

#include <compare>

namespace n3ds::kqi {
namespace {

// What is done to a material's texture. Materials with equal recipes share the image of the first.
struct Recipe {
  std::string texture;
  bool uses_alpha = false;
  bool ghost = false; // a veil over the body
  bool cell = false;  // a jelly around it
  bool spot = false;  // a pattern on it
  std::vector<int> fixes;
  std::vector<int> rules;
  FlatColour flat;
  std::string emission;
  bool match = false;
  bool follow = false; // matched with the body, though it is none

  // This order makes Recipe a map key. All members take part, so a new one splits materials into
  // more images and must be comparable itself.
  auto operator<=>(const Recipe&) const = default;
};

// A picture before encoding, with its drawing pass. Built from a picture alone, it is opaque.
struct Look {
  Rgba picture;
  std::string mode = cmr::kOpaque;
};

// Some shaders and names need alpha whatever the texture holds. For mouths and eyes the texture
// decides: the share of its lowest alphas must be above 0.25 or 0.6.
bool keeps_alpha(const KqMaterial& material, const Rgba& texture) {
  const std::string& name = material.name;
  if (contains_any(material.shader, {"Tra", "Alp", "Xlu", "Iris"}) || contains(name, "Iris") ||
      name.starts_with("Line"))
    return true;
  if (name.starts_with("Mouth")) return alpha_share(texture, 0, 7) > 0.25;
  return name.starts_with("Eye") && alpha_share(texture, 0, 7) > 0.6;
}

const char* mode_by_alpha(const Rgba& picture) {
  if (alpha_share(picture, 0, 249) == 0) return cmr::kOpaque;
  // Middle alphas need blending. Up to 2 % of them, as along soft edges, still pass as a cut-out.
  return alpha_share(picture, 9, 246) > 0.02 ? cmr::kSeeThrough : cmr::kCutOut;
}

Vec3 mean_colour(const Rgba& picture) {
  Vec3 sum = {};
  for (std::size_t i = 0; i < pixel_count(picture); ++i) sum = plus(sum, colour_at(picture, i));
  return over(sum, static_cast<double>(pixel_count(picture)));
}

// Paints one colour, which shows where the texture is light.
Rgba spot_layer(Rgba picture, const Vec3& colour) {
  for (std::size_t i = 0; i < pixel_count(picture); ++i) {
    // Alpha must be worked out before with_colour replaces the colours it is read from. A solid
    // pixel with a brightness of 51 gets alpha 51, and a black one vanishes.
    set_alpha(picture, i, alpha_at(picture, i) / 255.0 * (dot(colour_at(picture, i), {1, 1, 1}) / 3));
  }
  return with_colour(picture, colour);
}

Rgba cell_layer(const KqMaterial& material) {
  // The parameter bytes are read as a row of 12 RGBA pixels, so colour 0 is at bytes 0 to 2 and
  // colour 3 at bytes 12 to 14. The material's texture plays no part.
  const Rgba colours{12, 1, {material.params.begin(), material.params.end()}};
  const Vec3 own = colour_at(colours, 0);
  // A colour that is nearly white in all channels gives way to a fixed green, (61, 165, 101),
  // written here already multiplied by 0.6 like the other case.
  const Vec3 base = std::ranges::min(own) > 200 ? Vec3{36.6, 99.0, 60.599999999999994} : times(own, 0.6);
  return with_colour({16, 16, base::Bytes(16 * 16 * 4, 150)}, plus(base, times(colour_at(colours, 3), 0.4)));
}

Rgba ghost_layer(const Rgba& picture, double opacity) {
  return map_colours(with_alpha(picture, opacity * 255), [](const Vec3& colour) {
    // Mixes in a quarter of the violet (80, 30, 115). White becomes (211.25, 198.75, 220).
    return plus(times(colour, 0.75), {20, 7.5, 28.75});
  });
}

bool is_grey(const Rgba& picture) {
  for (std::size_t at = 0; at < picture.pixels.size(); at += 4) {
    if (picture.pixels[at] != picture.pixels[at + 1]) return false;
  }
  return true;
}

cmr::Image encode(Look look, int edge) {
  Rgba& picture = look.picture;
  if (picture.width > edge || picture.height > edge) {
    // Each side is limited on its own, so 512 by 64 with an edge of 256 becomes 256 by 64. A
    // smaller side is never enlarged.
    picture = cmr::gx_resize(picture, std::min(picture.width, edge), std::min(picture.height, edge));
  }
  // CMPR can store alpha just as on or off, so blended pictures take RGB5A3, which has steps in
  // between.
  const bool blends = look.mode == cmr::kSeeThrough;
  return {.width = picture.width,
          .height = picture.height,
          .format = blends ? cmr::kGxRgb5a3 : cmr::kGxCmpr,
          .data = blends ? cmr::gx_encode_rgb5a3(picture) : cmr::gx_encode_cmpr(picture)};
}

// A small file can ask for gigabytes of painting.
void check_work(const KqModel& model, const Pictures& textures) {
  // This is 268,435,456 pixels, or 1 GiB at four bytes each. A texture counts again for each
  // coordinate set that names it, because each may lead to another painting.
  constexpr std::uint64_t kMostPixels = 1 << 28;
  std::uint64_t pixels = 0;
  for (const KqMaterial& material : model.materials) {
    for (const KqCoord& coord : material.coords) {
      if (textures.contains(coord.texture)) pixels += pixel_count(textures.at(coord.texture));
    }
  }
  if (pixels > kMostPixels) throw Fail("model with too many large pictures");
}

// Holds what is the same for all materials of one call. Its members refer to the arguments of
// make_images, so it must not outlive them.
struct Painter {
  // The texture of `coord` must be among `textures`, which make_images checks beforehand;
  // otherwise `at` throws.
  Recipe recipe_for(const KqMaterial& material, const KqCoord& coord) const {
    const CreatureRules& marked = creature_rules();
    const std::string& name = material.name;
    Recipe recipe{.texture = coord.texture,
                  .ghost =
                      opts.body_add > 0 && marked.ghost.is_in(material.shader) && !contains_any(name, {"Eye", "Iris"}),
                  .cell = marked.cell.is_in(material.shader),
                  .spot = marked.spot.is_in(material.shader) && coord.unit == 1};
    // The three flags must be set before this, as each of them calls for alpha by itself.
    recipe.uses_alpha = recipe.ghost || recipe.cell || recipe.spot || keeps_alpha(material, textures.at(coord.texture));
    if (opts.recolour_fixes) recipe.fixes = recolour_fixes_for(species, name);
    if (opts.hand_table) {
      recipe.rules = hand_rules_for(species, name);
      recipe.flat = flat_for(species, name);
      recipe.follow = hand_plates_follow(species, name);
    }
    if (const std::string* emission = emission_map(material, textures); emission && opts.fire_effects)
      recipe.emission = *emission;
    // A match needs a plan, so recoloured may use the pointer without a test. Parts that merely
    // follow the body are matched when no recolour fix applies to them.
    recipe.match =
        plan && !recipe.ghost && (match_piece_ok(material, recipe.fixes) || (recipe.follow && recipe.fixes.empty()));
    return recipe;
  }

  Vec3 spot_colour(const KqMaterial& material) const {
    // The spots take the mean colour of the body texture in unit 0, or a fixed red when that is
    // missing.
    const KqCoord* body = material.coord_of(0);
    return body && textures.contains(body->texture) ? mean_colour(textures.at(body->texture)) : Vec3{214, 110, 108};
  }

  Look layer(const KqMaterial& material, const Recipe& recipe) const {
    Look look{textures.at(recipe.texture)};
    // Stray alpha in a texture that doesn't use it is set to full, which fits the opaque mode.
    if (!recipe.uses_alpha) return {with_alpha(std::move(look.picture), 255)};
    if (recipe.spot) look.picture = spot_layer(std::move(look.picture), spot_colour(material));
    // The order matters: a cell replaces what a spot painted, while a ghost veils the result of
    // both.
    if (recipe.cell) look.picture = cell_layer(material);
    if (recipe.ghost) look.picture = ghost_layer(look.picture, opts.body_add);
    // Cells and ghosts have one even alpha, so their mode needs no measuring.
    look.mode = recipe.cell || recipe.ghost ? cmr::kSeeThrough : mode_by_alpha(look.picture);
    return look;
  }

  bool is_steel(const KqMaterial& material) const {
    // This shader makes any part steel. The species list spares eyes and mouths.
    return contains(material.shader, "PTS_Body_Add") ||
           (creature_rules().steel.contains(species) && !contains_any(material.name, {"Eye", "Iris", "Mouth"}));
  }

  // The steps build on each other: fixes come before the match, and the hand-made changes work on
  // matched colours. Emission is baked in last, so that the tints don't alter the glow. It is
  // given the untouched texture as well.
  Rgba recoloured(Rgba picture, const KqMaterial& material, const Recipe& recipe) const {
    for (const int fix : recipe.fixes) picture = apply_fix(fix, picture);
    picture = light_tweak(picture, opts.light_tweak);
    if (recipe.match) picture = plan->apply(picture, contains(material.name, "Eye") || recipe.follow);
    if (opts.sat_boost != 0 && !contains_any(material.name, {"Eye", "Iris"}))
      picture = sat_boost(picture, opts.sat_boost);
    picture = hand_tune(picture, recipe.rules);
    if (recipe.flat) picture = with_colour(picture, *recipe.flat);
    if (opts.steel_tint != 0 && is_steel(material)) picture = steel_tint(picture, opts.steel_tint);
    if (opts.cheek_boost != 0 && contains(material.shader, "Neon")) picture = cheek_boost(picture, opts.cheek_boost);
    if (recipe.emission.empty()) return picture;
    return bake_emission(picture, cmr::map_at(textures, recipe.emission), hand_glow_strength(species),
                         &textures.at(recipe.texture));
  }

  Look paint(const KqMaterial& material, const Recipe& recipe) const {
    Look look = layer(material, recipe);
    // Lures and flames return early and so skip recoloured, with its match and fixes.
    if (opts.lure_glow && is_lure_glow(material)) return {lure_fill(look.picture)};
    if (opts.fire_tint && is_fire_material(material) && is_grey(look.picture)) {
      const Rgba flame = fire_tint(look.picture);
      return opts.fire_effects ? Look{fire_alpha(flame), cmr::kSeeThrough} : Look{flame};
    }
    // An eye's texture shows the skin around it too, which must change with the body.
    const bool shows_skin = opts.eye_pictures && !contains(material.name, "Iris") && contains(recipe.texture, "Eye");
    // At a light tweak of 0 the whole recolouring is left out, including fixes, match and
    // emission.
    if (opts.light_tweak > 0 && (!contains(material.name, "Eye") || shows_skin)) {
      look.picture = recoloured(std::move(look.picture), material, recipe);
    }
    return look;
  }

  const Pictures& textures;
  const Opts& opts;
  int species;
  const MatchPlan* plan;
};

} // namespace

MadeImages make_images(const KqModel& model, const Pictures& textures, const Opts& opts, int species,
                       const MatchPlan* plan) {
  check_work(model, textures);
  const Painter painter{textures, opts, species, plan};
  MadeImages made;
  std::map<Recipe, std::size_t> known;
  for (const KqMaterial& material : model.materials) {
    const KqCoord* coord = colour_coord(material);
    if (!coord || !textures.contains(coord->texture)) {
      // The entry is needed even without an image, because `materials` runs parallel to the
      // model's list.
      made.materials.emplace_back(-1, cmr::kOpaque);
      continue;
    }
    // The number of images so far is the index of the next one, and is stored just for a new
    // recipe. Recipes A, B, A give 0, 1, 0.
    const auto [entry, is_new] = known.try_emplace(painter.recipe_for(material, *coord), made.images.size());
    if (is_new) {
      Look look = painter.paint(material, entry->first);
      // `modes` and `images` grow together, so one index serves both. The mode is copied before
      // the look is moved away.
      made.modes.push_back(look.mode);
      made.images.push_back(encode(std::move(look), opts.texture_edge));
    }
    made.materials.emplace_back(static_cast<int>(entry->second), made.modes[entry->second]);
  }
  return made;
}

} // namespace n3ds::kqi
