/*
 * Collects samples of a model's colours in a `Pool`, weighted by the surface that each material
 * covers. Both measures take the same path: add up areas per material, turn the sums into shares,
 * pass over small shares and unsuitable pictures, then sample the rest. The shares must be
 * complete before the first sample is added, since they serve as its weight. On the way the game's
 * pictures are multiplied by their diffuse colour, and the handheld's get the light tweak.
 */
#include "engine/formats/n3ds/colour/measure.h"

#include "engine/formats/cmr/errors.h"
#include "engine/formats/cmr/model/hsd_read.h"
#include "engine/formats/n3ds/colour/materials.h"
#include "engine/formats/n3ds/colour/pixels.h"
#include "engine/formats/n3ds/colour/tints.h"
#include "engine/formats/n3ds/fail.h"
#include "engine/formats/n3ds/support/contains.h"

#include <optional>
#include <set>

namespace n3ds::kqi {
namespace {

using cmr::list_at;

constexpr double kLeastShare = 0.02;
constexpr std::size_t kMostSamples = 6000;
// At 2% each, at most 50 materials qualify; more only if several share a name.
constexpr int kMostMeasured = 64;

// The surface of each material, in the order in which they are first met.
template <typename Key>
struct Areas {
  void add(const Key& key, double area) {
    // The index is read before `push_back`, so it is the place that a new key's area takes; a
    // known key keeps its own.
    const auto [place, is_new] = places.try_emplace(key, keys.size());
    if (is_new) {
      keys.push_back(key);
      areas.push_back(0);
    }
    areas[place->second] += area;
  }

  void turn_into_shares() {
    const double total = py_sum(areas);
    // Without any surface the divisor is 1, so the shares stay 0 and fall under the limit instead
    // of becoming NaN.
    for (double& area : areas) area /= total == 0 ? 1 : total;
  }

  double of(const Key& key) const { return places.contains(key) ? areas[places.at(key)] : 0; }

  std::map<Key, std::size_t> places;
  std::vector<Key> keys;
  std::vector<double> areas;
};

template <typename PositionOf>
double area_of(const std::vector<Triangle>& triangles, PositionOf position_of) {
  std::vector<double> doubled;
  for (const auto& [a, b, c] : triangles)
    doubled.push_back(length(face_normal(position_of(a), position_of(b), position_of(c))));
  // A normal's length is twice the triangle's area: legs of 3 and 4 give 12, so 6.
  return 0.5 * np_sum(doubled);
}

bool is_mostly_clear(const Rgba& picture) { return alpha_share(picture, 0, 127) > 0.5; }

const cmr::Image* first_image(const cmr::Model& model, int material) {
  const std::vector<cmr::Texture>& layers = list_at(model.materials, material).textures;
  return layers.empty() || !layers.front().image ? nullptr : &list_at(model.images, *layers.front().image);
}

Areas<int> mesh_areas(const cmr::Model& model) {
  Areas<int> areas;
  for (const cmr::Mesh& mesh : model.meshes) {
    // Surface without a picture is left out of the total, so the shares are of the textured
    // surface alone.
    if (!mesh.material || mesh.triangles.empty() || !first_image(model, *mesh.material)) continue;
    areas.add(*mesh.material, area_of(mesh.triangles, [&](int v) { return list_at(mesh.vertices, v).position; }));
  }
  return areas;
}

Areas<int> picture_areas(const cmr::Model& model) {
  Areas<int> areas;
  for (int material = 0; material < std::ssize(model.materials); ++material) {
    // Here pixels stand in for surface: pictures of 128 by 128 and 64 by 64 get shares of 0.8 and
    // 0.2.
    if (const cmr::Image* image = first_image(model, material)) areas.add(material, 1.0 * image->width * image->height);
  }
  return areas;
}

// A palette reads as a picture that is four pixels wide, and the indices as a grey one.
std::optional<Rgba> decode_indexed(const cmr::Image& image, const cmr::Tlut& tlut) {
  constexpr int kPaletteFormats[] = {cmr::kGxIa8, cmr::kGxRgb565, cmr::kGxRgb5a3};
  // Entries take two bytes each. Zeros fill them up to whole tiles of 4 by 4, which lie one below
  // another at this width, so pixel n is entry n.
  const std::size_t entries = base::RoundUp(tlut.data.size() / 2, 16);
  // Also keeps `entries - 1` below from wrapping round, and the format inside its table.
  if (entries == 0 || tlut.format < 0 || tlut.format > 2) return std::nullopt;
  base::Bytes data = tlut.data;
  data.resize(2 * entries);
  const Rgba palette = cmr::gx_decode(kPaletteFormats[tlut.format], 4, static_cast<int>(entries / 4), data);
  const bool is_small = image.format == cmr::kGxC4;
  Rgba picture = cmr::gx_decode(is_small ? cmr::kGxI4 : cmr::kGxI8, image.width, image.height, image.data);
  for (std::size_t at = 0; at < picture.pixels.size(); at += 4) {
    // Four-bit indices decode to multiples of 17, so 51 means entry 3. An index past the end takes
    // the last entry.
    const std::size_t index = std::min<std::size_t>(picture.pixels[at] / (is_small ? 17U : 1U), entries - 1);
    std::copy_n(&palette.pixels[4 * index], 4, &picture.pixels[at]);
  }
  return picture;
}

// Gives nothing for the formats without colour.
std::optional<Rgba> decode_layer(const cmr::Model& model, const cmr::Texture& layer) {
  const cmr::Image& image = list_at(model.images, *layer.image);
  if (image.format == cmr::kGxC4 || image.format == cmr::kGxC8) {
    return layer.tlut ? decode_indexed(image, list_at(model.tluts, *layer.tlut)) : std::nullopt;
  }
  int tile_width = 0, tile_height = 0;
  if (image.format == cmr::kGxI4 || image.format == cmr::kGxI8 ||
      !cmr::gx_tile(image.format, tile_width, tile_height)) {
    return std::nullopt;
  }
  return cmr::gx_decode(image.format, image.width, image.height, image.data);
}

} // namespace

Pool measure_game_model(base::ByteView file) {
  cmr::Model model;
  Areas<int> shares;
  try {
    model = cmr::hsd_read_pkx(file, true).model;
    shares = mesh_areas(model);
  } catch (const std::exception&) {
    // The second reading weighs pictures by size, not by surface. If it throws as well, the
    // exception reaches the caller.
    model = cmr::hsd_read_pkx(file, false).model;
    shares = picture_areas(model);
  }
  shares.turn_into_shares();

  Pool pool;
  for (const int index : shares.keys) {
    // Written this way round so that a NaN share is passed over too; `<` would let it in.
    if (!(shares.of(index) >= kLeastShare)) continue;
    const cmr::Material& material = list_at(model.materials, index);
    const std::optional<Rgba> picture = decode_layer(model, material.textures.front());
    if (!picture || is_mostly_clear(*picture) || pixel_count(*picture) < 64) continue;
    std::vector<Vec3> samples = sample_pixels(*picture, kMostSamples);
    for (Vec3& sample : samples) {
      for (std::size_t c = 0; c < 3; ++c) sample[c] *= list_at(material.diffuse, c) / 255;
    }
    pool.add(samples, shares.of(index));
  }
  return pool;
}

Pool measure_handheld_model(const KqModel& model, const Pictures& pictures, const Opts& opts, int species) {
  std::set<std::string_view> names;
  for (const KqMaterial& material : model.materials) names.insert(material.name);
  Areas<std::string> shares;
  for (const KqMesh& mesh : model.meshes) {
    for (const KqSub& sub : mesh.subs) {
      const std::vector<Triangle> faces = triangles(sub);
      if (faces.empty() || !names.contains(sub.name)) continue;
      const Arr& positions = sub.verts.get("pos");
      // Materials that are passed over later still count in the total, so the shares that reach
      // the pool may add up to less than 1.
      shares.add(sub.name, area_of(faces, [&](int v) { return positions.vec3(v); }));
    }
  }
  shares.turn_into_shares();

  Pool pool;
  int measured = 0;
  for (const KqMaterial& material : model.materials) {
    const KqCoord* coord = colour_coord(material);
    // The share belongs to the name, so materials that have one name each get all of it.
    const double share = shares.of(material.name);
    if (!coord || !pictures.contains(coord->texture) || contains(material.name, "Eye") || !(share >= kLeastShare))
      continue;
    if (++measured > kMostMeasured) throw Fail("too many materials of one name");
    const std::vector<int> fixes =
        opts.recolour_fixes ? recolour_fixes_for(species, material.name) : std::vector<int>{};
    const Rgba& picture = pictures.at(coord->texture);
    if (!match_piece_ok(material, fixes) || is_mostly_clear(picture)) continue;
    // Sampled after the tweak, which makes a grey of 128 into 139 at amount 1, so the pool holds
    // tweaked colours.
    pool.add(sample_pixels(light_tweak(picture, opts.light_tweak), kMostSamples), share);
  }
  return pool;
}

} // namespace n3ds::kqi
