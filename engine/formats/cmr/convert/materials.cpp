// Makes the pictures and materials of the new model, under the battle game's indices.
#include "engine/formats/cmr/battle/frames.h"
#include "engine/formats/cmr/convert/pass.h"
#include "engine/formats/cmr/convert/retouch.h"
#include "engine/formats/cmr/errors.h"
#include "engine/formats/cmr/fitting/pictures.h"
#include "engine/formats/cmr/model/hsd_read.h"
#include "engine/formats/cmr/support/model_work.h"

#include <algorithm>
#include <cmath>

namespace cmr {
namespace {

// Bytes of a battle-game material's record. A tint is a layer's place in `layers`, and a colour.
constexpr std::size_t kMode = 93;
// A tint's colour is three bytes in a row: 112 to 114 for the first tint, 120 to 122 for the
// second.
constexpr std::size_t kFirstTintLayer = 110, kFirstTint = 112;
constexpr std::size_t kSecondTintMask = 116, kSecondTintLayer = 118, kSecondTint = 120;
// These are bits of a material's mode.
constexpr int kTinted = 0x02, kKindBits = 0x03, kGlowing = 0x02, kPlainColour = 0x01, kSolidBits = 0x60;
// These are bytes of a material's `extra`.
constexpr std::size_t kAmbient = 0, kDiffuse = 4, kDiffuseAlpha = 7;

// The game's render modes.
constexpr std::uint32_t kRenderLit = 0x4, kRenderFirstTexture = 0x10;
// The cut-out, see-through and glowing modes already hold the bit of the first texture, and the
// last two hold all the blending bits. The glowing mode is the only one without kRenderLit.
constexpr std::uint32_t kRenderUntextured = 0x2005, kRenderCutOut = 0x40002015, kRenderSeeThrough = 0x60002015,
                        kRenderGlow = 0x60002011, kRenderBlendingBits = 0x60002000;
// The game's texture flags say where the coordinates come from, and what the colour and the alpha do to those before.
constexpr std::uint32_t kByUv = 0x10, kReflected = 0x81;
// These are values of one field, not separate bits: 0x70000 contains 0x30000, so a texture's flags
// may take just one of them. kTakeAlpha lies outside that field and can join any of them.
constexpr std::uint32_t kMaskColour = 0x10000, kBlendColour = 0x30000, kMultiplyColour = 0x40000, kAddColour = 0x70000;
constexpr std::uint32_t kTakeAlpha = 0x200000;

// Dimming by less isn't worth a picture.
constexpr double kBrightEnough = 0.98;

// Keeps the bytes as they are unless the format is C14x2, whose picture is decoded and encoded
// again as RGB5A3, because no palette goes along. Unknown formats and the two smaller palette
// formats end the conversion.
Image picture_of(const sdr::Texture& texture) {
  if (texture.format < 0) fail(sf("texture format code 0x%X not known", texture.code));
  if (texture.format == kGxC4 || texture.format == kGxC8) fail("palette texture: not handled");

  Image image{.width = texture.width, .height = texture.height, .format = texture.format, .data = texture.data};
  if (texture.format == kGxC14x2) {
    image.format = kGxRgb5a3;
    image.data = gx_encode_rgb5a3(decoded(texture));
  }
  // The size must come from the final format, so this follows the change to RGB5A3. Too few bytes
  // are an error; surplus bytes are cut off, so that is_same_picture compares nothing but the
  // picture.
  const std::uint64_t need = hsd_image_bytes(image.width, image.height, image.format, 0, 0);
  if (image.data.size() < need) fail("texture data shorter than its size says");
  image.data.resize(need);
  return image;
}

// Finds the materials that only meshes without texture coordinates use, and the textured ones of the same names.
std::set<int> find_reflection_materials(const sdr::Sdr& sdr) {
  // A mesh counts as having coordinates when its first list of them isn't empty. A material used
  // by both kinds of mesh gets into both sets.
  std::set<int> mapped, found;
  for (const sdr::Node& node : sdr.nodes) {
    if (!node.has_drawn_mesh()) continue;
    const bool has_uvs = !node.mesh.uvs.empty() && !node.mesh.uvs.front().empty();
    for (const sdr::Part& part : node.mesh.parts) (has_uvs ? mapped : found).insert(part.material);
  }
  // One mesh with coordinates is enough to keep a material out, since its texture can then be
  // placed normally.
  std::erase_if(found, [&](int material) { return mapped.contains(material); });

  std::set<std::string> names;
  for (const int material : found) {
    if (material >= 0) names.insert(list_at(sdr.materials, material).name);
  }
  // This runs after the removal above, so a textured material that shares a name joins even if a
  // mesh with coordinates uses it. The names are complete by now, so an addition brings in no
  // further names.
  for (int index = 0; const sdr::Material& material : sdr.materials) {
    if (material.texture >= 0 && names.contains(material.name)) found.insert(index);
    ++index;
  }
  return found;
}

bool is_same_picture(base::ByteView a, base::ByteView b) {
  constexpr std::uint64_t kBytesInAStep = 64;
  // The work is counted before the comparison, by the shorter picture: 6400 bytes against 9000
  // count as 100 steps.
  count_work(std::min(a.size(), b.size()) / kBytesInAStep);
  return std::ranges::equal(a, b);
}

// A layer that has a texture.
struct TexturedLayer : sdr::Layer {
  int place = 0;            // among all layers
  std::size_t position = 0; // among those with a texture
  int format = 0;

  // Grey formats that carry alpha, IA4 and IA8, don't count as grey here; later_reflection tests
  // for them itself.
  bool is_grey() const { return format == kGxI4 || format == kGxI8; }
  bool is_grey_by_uv() const { return uses_uv && is_grey(); }
};

// Layers without a texture are skipped but still counted in `place`, because the tint bytes and
// the animations name layers that way. Textures -1, 5 and 7 give places 1 and 2 but positions 0
// and 1. If no layer has a texture, the material's own stands in as layer 0; if that is missing
// too, the list is empty and the material becomes untextured.
std::vector<TexturedLayer> textured_layers(const sdr::Sdr& sdr, const sdr::Material& material) {
  std::vector<TexturedLayer> layers;
  const auto add = [&](const sdr::Layer& layer, int place) {
    if (layer.texture >= 0)
      layers.push_back({layer, place, layers.size(), list_at(sdr.textures, layer.texture).format});
  };
  for (int place = 0; const sdr::Layer& layer : material.layers) add(layer, place++);
  if (layers.empty()) add({.texture = material.texture, .uses_uv = true, .uv_set = 0}, 0);
  return layers;
}

// The game repeats a picture a whole number of times; any other count is a scale.
void set_repeats(double count, int& repeat, double& scale) {
  // A count of 4.00001 becomes 4 repeats. 2.5 becomes a scale of 0.4, and 300, above the limit of
  // 255, a scale of 1/300. A count near 0 changes neither value, which also avoids the division.
  const int whole = nearest_int(count);
  if (whole >= 1 && whole <= 255 && std::abs(count - whole) < 1e-4) {
    repeat = whole;
  } else if (std::abs(count) > 1e-6) {
    scale = 1 / count;
  }
}

double fixed_offset(double offset, std::uint32_t wrap) {
  const double whole = std::nearbyint(offset);
  // The sign turns round and whole pictures drop out: 1.25 gives -0.25, and -0.25 gives -0.75. A
  // whole offset such as 2 stays, as -2, only when `wrap` is 0.
  if (std::abs(offset - whole) > 1e-4) return -(offset - std::floor(offset));
  return whole == 0 || wrap != 0 ? 0 : -whole;
}

// Converts one material.
class MaterialMaker {
public:
  MaterialMaker(Pass& pass, Retoucher& pictures, int index)
      : pass_(pass), pictures_(pictures), index_(index), source_(list_at(pass.sdr.materials, index)),
        mode_(source_.raw[kMode]), layers_(textured_layers(pass.sdr, source_)), material_{.name = source_.name} {}

  // Call this once for each maker, as the steps add to the same material. first_texture sets the
  // render mode outright, so it must run before add_texture adds the bits of the slots, and
  // take_alpha comes last to add to the finished mode.
  Material make() {
    if (layers_.empty()) {
      material_.render_mode = kRenderUntextured;
      take_own_colours();
      return material_;
    }
    choose_layers();
    add_texture(*order_.front(), first_texture(*order_.front()));
    // The glow rewrites the first texture's flags and may replace the whole render mode, so it
    // must come after the first texture and before the later ones add their bits.
    if (glows() && tint_level(kFirstTint) > 0) make_glow();
    for (std::size_t k = 1; k < order_.size(); ++k) add_texture(*order_[k], later_texture(*order_[k]));
    take_alpha();
    return material_;
  }

private:
  using LayerPointer = const TexturedLayer*;

  // The tint bit must stand alone: a mode ending in the bits 0x03 is tinted but doesn't glow.
  bool glows() const { return (mode_ & kKindBits) == kGlowing; }
  // Both bits must be set here, while make_glow is content with either.
  bool is_solid() const { return (mode_ & kSolidBits) == kSolidBits; }
  bool is_reflection() const { return pass_.reflection_materials.contains(index_); }
  bool all_use_uv() const { return std::ranges::all_of(layers_, &sdr::Layer::uses_uv); }
  bool any_uses_uv() const { return std::ranges::any_of(layers_, &sdr::Layer::uses_uv); }
  double tint_level(std::size_t at) const {
    // 765 is three times 255, so the level runs from 0 to 1: the bytes 255, 255 and 0 give 0.67.
    return (source_.raw[at] + source_.raw[at + 1] + source_.raw[at + 2]) / 765.0;
  }
  std::vector<double> colour(std::size_t at) const { return {&source_.extra[at], &source_.extra[at] + 4}; }
  const std::string& pass_of(const TexturedLayer& layer) const { return list_at(pass_.image_pass, layer.texture); }
  const base::Bytes& bytes_of(LayerPointer layer) const { return list_at(pass_.model.images, layer->texture).data; }

  LayerPointer layer_named_at(std::size_t at) const {
    // The byte is a place among all layers, so a layer without a texture isn't found and the
    // result is null.
    const auto found = std::ranges::find(layers_, int{source_.raw[at]}, &TexturedLayer::place);
    return found == layers_.end() ? nullptr : &*found;
  }

  void take_own_colours() {
    material_.ambient = colour(kAmbient);
    material_.diffuse = colour(kDiffuse);
  }

  void drop_later_layers(auto test) {
    // The first layer always stays, so `order_` must not be empty. It also lies outside the range
    // that is moved, so a test may compare with it.
    order_.erase(std::remove_if(order_.begin() + 1, order_.end(), test), order_.end());
  }

  void choose_layers() {
    for (const TexturedLayer& layer : layers_) order_.push_back(&layer);
    // Reflections go behind the layers with coordinates, so one of them comes first only if
    // nothing else is there. The order within each group stays: reflection A and mapped B and C
    // become B, C, A.
    std::ranges::stable_partition(order_, &sdr::Layer::uses_uv);
    if (mode_ & kTinted) first_tint_ = layer_named_at(kFirstTintLayer);
    find_second_tint();
    // This needs the result of the line before, because a tinted reflection brings its own
    // strength.
    if (!second_tint_ && layers_.size() >= 2 && !all_use_uv()) find_dim_factor();

    // A picture equal to the first would only be laid over itself. This follows the search for
    // tints and dimming, which may need the brightness of a layer that is dropped.
    drop_later_layers([&](LayerPointer layer) { return is_same_picture(bytes_of(layer), bytes_of(order_.front())); });
    if (glows()) drop_later_layers(std::mem_fn(&TexturedLayer::is_grey_by_uv));
  }

  // Finds a tinted reflection. A grey layer that masks it is dropped, and its brightness goes into the tint.
  void find_second_tint() {
    const LayerPointer layer = layer_named_at(kSecondTintLayer);
    if (!layer || layer->uses_uv || (layer->position == 0 && any_uses_uv())) return;
    second_tint_ = layer;
    second_tint_level_ = tint_level(kSecondTint);

    const LayerPointer mask = layer_named_at(kSecondTintMask);
    if (!mask || !mask->is_grey_by_uv()) return;
    // The mask may be the first layer, and then the next one moves up. The list can't become
    // empty, because the tinted layer doesn't use coordinates and so is never its own mask.
    std::erase(order_, mask);
    // A tint level of 0.6 behind a mask of brightness 0.5 gives 0.3.
    second_tint_level_ *= pictures_.brightness_of(mask->texture);
  }

  // Reflections without a tint are masked by all later grey layers in the same way, or else shown at half strength.
  void find_dim_factor() {
    for (std::size_t k = 1; k < order_.size(); ++k) {
      if (!order_[k]->is_grey_by_uv()) continue;
      // The factors multiply: masks of brightness 0.8 and 0.5 leave 0.4 for every reflection
      // without a tint. The first layer is passed over because it stays visible as a texture.
      dim_factor_ *= pictures_.brightness_of(order_[k]->texture);
      grey_dimmed_ = true;
    }
    if (!grey_dimmed_) dim_factor_ = 0.5;
    drop_later_layers(std::mem_fn(&TexturedLayer::is_grey_by_uv));
  }

  Texture texture_of(const TexturedLayer& layer, std::uint32_t flags, double blending = 1) const {
    const sdr::Texture& source = list_at(pass_.sdr.textures, layer.texture);
    return {
        .image = layer.texture, .wrap_s = source.wrap_s, .wrap_t = source.wrap_t, .flags = flags, .blending = blending};
  }

  Texture dimmed_texture(const TexturedLayer& layer, std::uint32_t flags, double factor) {
    Texture texture = texture_of(layer, flags);
    if (kBrightEnough > factor) texture.image = pictures_.dimmed_copy(layer.texture, factor);
    return texture;
  }

  // Makes the first texture, which also decides the material's pass.
  Texture first_texture(const TexturedLayer& layer) {
    // A reflection material is treated so even if its layer asks for coordinates, because its
    // meshes have none. This returns before the pass is set, so the picture's alpha has no say.
    if (is_reflection() || !layer.uses_uv) {
      if (!layer.uses_uv) take_own_colours();
      // The lower limit keeps a tinted reflection faintly visible even when its tint is black.
      const double blending = &layer == second_tint_ ? std::max(second_tint_level_, 0.05) : 0.65;
      return texture_of(layer, kBlendColour | kReflected, blending);
    }
    const bool has_white_ambient = std::count(&source_.extra[kAmbient], &source_.extra[kAmbient + 3], 255) == 3;
    // Such a grey picture is drawn as opaque whatever its alpha class says.
    const bool is_plain_grey = layer.is_grey() && is_solid() && !has_white_ambient;
    if (is_plain_grey || pass_of(layer) == kOpaque) return texture_of(layer, kBlendColour | kByUv);

    material_.pass = pass_of(layer);
    material_.render_mode = material_.pass == kCutOut ? kRenderCutOut : kRenderSeeThrough;
    if (!layer.is_grey()) return texture_of(layer, kTakeAlpha | kBlendColour | kByUv);
    // A grey picture has no colour of its own, so it multiplies the material's diffuse colour,
    // which must be set before show_full_colour_unlit scales it.
    material_.diffuse = colour(kDiffuse);
    // The mode may have neither solid bit and no tint: 0x01 passes, 0x03 and 0x21 don't.
    if ((mode_ & (kSolidBits | kKindBits)) == kPlainColour) show_full_colour_unlit();
    return texture_of(layer, kTakeAlpha | kMultiplyColour | kByUv);
  }

  void show_full_colour_unlit() {
    std::vector<double>& rgba = material_.diffuse;
    // The strongest channel becomes 255 and the others keep their proportion: 100, 40, 0 becomes
    // 255, 102, 0. The floor of 1 avoids dividing by zero for black.
    const double strongest = std::max({rgba[0], rgba[1], rgba[2], 1.0});
    for (std::size_t c = 0; c < 3; ++c) rgba[c] = std::nearbyint(rgba[c] * 255 / strongest);
    rgba[3] = 255;
    material_.ambient = rgba;
    material_.render_mode &= ~kRenderLit;
  }

  void make_glow() {
    const auto channel = [&](std::size_t c) {
      // Tint and ambient colour add up and stop at 255: 200 and 100 give 255.
      return std::min<double>(255, source_.raw[kFirstTint + c] + source_.extra[kAmbient + c]);
    };
    material_.ambient = material_.diffuse = {channel(0), channel(1), channel(2), 255};
    material_.textures.front().flags = kTakeAlpha | kMultiplyColour | kByUv;
    // With either solid bit the material keeps its pass and only loses the lighting. Without them
    // it is added to the background.
    if (mode_ & kSolidBits) {
      material_.render_mode &= ~kRenderLit;
      return;
    }
    material_.pass = kSeeThrough;
    // This drops the bits set so far, which is harmless at this point because the new mode holds
    // the bit of slot 0 itself.
    material_.render_mode = kRenderGlow;
    material_.pixel_block = base::Bytes{0x19, 0, 0, 0, 1, 4, 1, 5, 3, 7, 0, 7}; // adds to what lies behind
  }

  Texture later_texture(const TexturedLayer& layer) {
    if (&layer == second_tint_) return dimmed_texture(layer, kAddColour | kReflected, second_tint_level_);
    return layer.uses_uv ? later_uv_texture(layer) : later_reflection(layer);
  }

  bool is_late_mid_sheet(const TexturedLayer& layer) {
    // `position` counts the textured layers of the source, so this means the third or a later one,
    // wherever `order_` has put it.
    return layer.position >= 2 && layer.is_grey_by_uv() && pictures_.is_mid_sheet(layer.texture);
  }

  Texture later_uv_texture(const TexturedLayer& layer) {
    // A coloured picture with alpha is laid over what is below, and its alpha decides where it
    // shows.
    if (!layer.is_grey() && pass_of(layer) != kOpaque) {
      Texture decal = texture_of(layer, kMaskColour | kByUv);
      decal.image = pictures_.cleaned_sheet(layer.texture);
      return decal;
    }
    constexpr double kDark = 0.3;
    const double light = pictures_.brightness_of(layer.texture);
    // The tint must be strong and the picture not dark: a tint of 255, 255, 0 has level 0.67, so a
    // copy dimmed to 0.67 is added.
    if (!layer.is_grey() && &layer == first_tint_ && tint_level(kFirstTint) >= 0.5 && light >= kDark) {
      return dimmed_texture(layer, kAddColour | kByUv, tint_level(kFirstTint));
    }
    // Multiplying by so dark a picture would nearly blacken what is below, so it is added instead,
    // and more weakly when `order_` holds a late mid sheet, before or after this layer.
    if (light < kDark) {
      const bool shaded = std::ranges::any_of(order_, [&](LayerPointer each) { return is_late_mid_sheet(*each); });
      return dimmed_texture(layer, kAddColour | kByUv, shaded ? 0.3 : 1.0);
    }
    Texture shade = texture_of(layer, kMultiplyColour | kByUv);
    if (is_late_mid_sheet(layer)) shade.image = pictures_.dimmed_copy(layer.texture, 2.0, 160);
    return shade;
  }

  Texture later_reflection(const TexturedLayer& layer) {
    if (!grey_dimmed_) {
      // With no grey layers, the factor is 0.5 if find_dim_factor ran, and still 1 if another
      // layer is the tinted reflection.
      if (dim_factor_ < 1 && layer.is_grey()) return texture_of(layer, kMaskColour | kReflected);
      const bool is_grey_with_alpha = layer.format == kGxIa4 || layer.format == kGxIa8;
      if (!is_grey_with_alpha && pass_of(layer) == kOpaque) return texture_of(layer, kBlendColour | kReflected, 0.4);
    }
    return dimmed_texture(layer, kAddColour | kReflected, dim_factor_);
  }

  void add_texture(const TexturedLayer& layer, Texture texture) {
    const auto slot = static_cast<std::uint32_t>(material_.textures.size());
    texture.texmap = slot;
    // Each texture has its own bit, counted up from the first: slot 2 sets 0x40.
    material_.render_mode |= kRenderFirstTexture << slot;
    pass_.texture_slot_of_layer[{index_, layer.place}] = static_cast<int>(slot);
    // The first texture of a reflection material takes its coordinates from the reflection, so
    // repeats and offsets don't apply.
    if (layer.uses_uv && !(slot == 0 && is_reflection())) set_coordinates(layer, texture);
    material_.textures.push_back(std::move(texture));
  }

  void set_coordinates(const TexturedLayer& layer, Texture& texture) const {
    texture.coord_source += static_cast<std::uint32_t>(std::min(layer.uv_set, 2));
    set_repeats(layer.values[3], texture.repeat_s, texture.scale[0]);
    set_repeats(layer.values[4], texture.repeat_t, texture.scale[1]);
    // Where a curve moves the offset, the fixed one is left at 0. Each direction is judged alone,
    // so a layer that scrolls sideways keeps its fixed vertical offset.
    const double u = is_scrolled(layer, 1) ? 0 : fixed_offset(layer.values[0], texture.wrap_s);
    const double v = is_scrolled(layer, 2) ? 0 : fixed_offset(layer.values[1], texture.wrap_t);
    texture.translation = {u, v, 0};
  }

  bool is_scrolled(const TexturedLayer& layer, int component) const {
    const auto anims = source_.anims.find(layer.place);
    if (anims == source_.anims.end()) return false;
    // One curve in any action is enough, because the material is shared by all actions.
    for (const auto& [action, curves] : anims->second) {
      for (const sdr::Curve& curve : curves) {
        if (curve.target == sdr::kTextureOffset && curve.component == component) return true;
      }
    }
    return false;
  }

  void take_alpha() {
    const int alpha = source_.extra[kDiffuseAlpha];
    // With mapped layers, the material's alpha counts only if all layers are mapped and the
    // material is solid. A material of reflections alone always uses it: 128 becomes about 0.5.
    if (alpha == 255 || (any_uses_uv() && !(all_use_uv() && is_solid()))) return;
    material_.alpha = alpha / 255.0;
    material_.pass = kSeeThrough;
    material_.render_mode |= kRenderBlendingBits;
  }

  Pass& pass_;
  Retoucher& pictures_;
  const int index_;
  // This must stay above `mode_` and `layers_`, which are initialised from it, as members are
  // initialised in the order of their declaration.
  const sdr::Material& source_;
  const int mode_;
  // `order_` and both tint pointers point into this list, so it must not change.
  const std::vector<TexturedLayer> layers_;
  Material material_;

  std::vector<LayerPointer> order_; // the layers that become textures
  LayerPointer first_tint_ = nullptr;
  LayerPointer second_tint_ = nullptr;
  double second_tint_level_ = 0;
  double dim_factor_ = 1;
  bool grey_dimmed_ = false;
};

} // namespace

// Each texture gives one image and one pass name, so all three lists share their indices, and a
// layer's texture number also finds its image. The lists aren't cleared, so this must run once.
void build_pictures(Pass& pass) {
  for (const sdr::Texture& texture : pass.sdr.textures) {
    const Image& image = pass.model.images.emplace_back(picture_of(texture));
    pass.image_pass.push_back(texture_alpha(image.format, image.width, image.height, image.data));
  }
}

// Materials keep their source indices, which the mesh parts use unchanged. The reflection
// materials must be known before the first maker asks for them, and all makers share one
// Retoucher.
void build_materials(Pass& pass) {
  pass.reflection_materials = find_reflection_materials(pass.sdr);
  Retoucher pictures(pass.sdr, pass.model, pass.image_pass);
  for (int index = 0; std::cmp_less(index, pass.sdr.materials.size()); ++index) {
    pass.model.materials.push_back(MaterialMaker(pass, pictures, index).make());
  }
}

} // namespace cmr
