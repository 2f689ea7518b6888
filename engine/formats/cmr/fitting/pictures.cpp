/*
 * Tells from a texture's data how it must be drawn, and makes a model's pictures fit for the game
 * and for a budget of bytes. `fit_textures` first gives each used picture a size that can be
 * drawn, then shrinks one picture at a time, the largest first, until the total fits or nothing
 * more can be done. Halving comes before compressing. Images are known by their index in the
 * model, and the list of drawing passes runs parallel to them.
 */
#include "engine/formats/cmr/fitting/pictures.h"

#include "engine/formats/cmr/errors.h"
#include "engine/formats/cmr/numbers/arithmetic.h"
#include "engine/formats/cmr/picture/gx_tex.h"
#include "engine/formats/cmr/support/model_work.h"

#include <algorithm>
#include <bit>
#include <numeric>

namespace cmr {
namespace {

constexpr int kLongestSide = 1024;
// As many as 256 by 256, so 1024 by 64 still passes while 512 by 256 doesn't.
constexpr long long kMostPixels = 65536;
constexpr int kFittedSide = 256;
constexpr int kHalvedAbove = 128;
constexpr int kCmprTile = 8;
constexpr std::uint64_t kStepsPerCandidate = 3; // when the largest picture is looked for

std::size_t clear_cmpr_texels(base::ByteView data) {
  const base::BigEndian in(data);
  std::size_t count = 0;
  for (std::size_t block = 0; in.Holds(block, 8); block += 8) {
    // A block whose first colour is the greater has four solid colours; in the others choice 3 is
    // clear.
    if (in.U16(block) > in.U16(block + 2)) continue;
    const std::uint32_t choices = in.U32(block + 4);
    // Leaves one bit for each two-bit choice that is 3. For the choices 3, 2, 1, 0 (0xE4) that is
    // 0xE4 & 0x72 & 0x55 = 0x40, so one texel.
    count += static_cast<std::size_t>(std::popcount(choices & choices >> 1 & 0x55555555));
  }
  return count;
}

// Counts the texels at each of eight levels of alpha; none for a format without alpha.
std::array<std::size_t, 8> alpha_levels(int format, base::ByteView data) {
  std::array<std::size_t, 8> texels = {};
  // Rounds to the nearest of the levels 0 to 7: alpha 18 gives 253 / 255 = 0, and 19 gives 260 /
  // 255 = 1.
  const auto level_of = [](std::size_t alpha) { return (7 * alpha + 127) / 255; };
  if (format == kGxIa4) {
    for (const std::uint8_t texel : data) ++texels[texel >> 5];
  } else if (format == kGxIa8) {
    for (std::size_t at = 0; at + 2 <= data.size(); at += 2) ++texels[level_of(data[at])];
  } else if (format == kGxRgb5a3) {
    // A set top bit marks an opaque texel and makes the number 8 or more, which is cut to 7.
    // Otherwise the three bits below it are the alpha: 0x30 gives 3.
    for (std::size_t at = 0; at + 2 <= data.size(); at += 2) ++texels[std::min(data[at] >> 4U, 7)];
  } else if (format == kGxRgba8) {
    for (std::size_t tile = 0; tile + 64 <= data.size(); tile += 64) {
      // The first half of a tile holds pairs of alpha and red, the second half green and blue.
      for (std::size_t at = tile; at < tile + 32; at += 2) ++texels[level_of(data[at])];
    }
  }
  return texels;
}

// Gathers pictures that an animation swaps in; some may appear in no material and would otherwise
// be missed.
void add_animated_images(const Animation& animation, std::vector<int>& images) {
  for (const auto& [joint, list] : animation.materials) {
    if (!list) continue;
    for (const std::optional<MatAnim>& material : *list) {
      if (!material) continue;
      for (const TexAnim& texture : material->tex_anims) {
        images.insert(images.end(), texture.images.begin(), texture.images.end());
      }
    }
  }
}

int longer_side(const Image& image) { return std::max(image.width, image.height); }

bool can_decode(const Image& image) {
  int tile_width = 0, tile_height = 0;
  return gx_tile(image.format, tile_width, tile_height);
}

Rgba decoded(const Image& image) { return gx_decode(image.format, image.width, image.height, image.data); }

// Encodes the picture in the format that the drawing pass calls for. The new data has no mip levels, and the game must
// not look for any.
void reencode(Image& image, const Rgba& picture, const std::string& pass) {
  // A see-through picture needs graded alpha, which the compressed format lacks. Formats up to
  // `kGxIa8` hold only grey and stay grey; the others keep their colour.
  const int format = pass != kSeeThrough ? kGxCmpr : image.format > kGxIa8 ? kGxRgb5a3 : kGxIa8;
  const auto encode = format == kGxCmpr ? gx_encode_cmpr : format == kGxRgb5a3 ? gx_encode_rgb5a3 : gx_encode_ia8;
  image = {.width = picture.width, .height = picture.height, .format = format, .data = encode(picture)};
}

void resize(Image& image, int width, int height, const std::string& pass) {
  reencode(image, gx_resize(decoded(image), width, height), pass);
}

// Gives the image's own size when the game can draw it, or when it can't be decoded.
std::pair<int, int> drawable_size(const Image& image) {
  int width = image.width, height = image.height;
  int tile_width = 0, tile_height = 0;
  if (!gx_tile(image.format, tile_width, tile_height)) return {width, height};

  // Each side is capped by itself, so the proportions may change: 512 by 256 becomes 256 by 256.
  if (longer_side(image) > kLongestSide || static_cast<long long>(width) * height > kMostPixels) {
    width = std::min(width, kFittedSide);
    height = std::min(height, kFittedSide);
  }
  if (width % tile_width == 0 && height % tile_height == 0) return {width, height};
  // From 8 up, a power of two is a multiple of every tile side. A compressed picture of 300 by 200
  // isn't whole in tiles across, so it becomes 256 by 256.
  const auto power_of_two = [](int side) {
    return static_cast<int>(std::bit_ceil(static_cast<unsigned>(std::clamp(side, kCmprTile, kFittedSide))));
  };
  return {power_of_two(width), power_of_two(height)};
}

class Fitting {
public:
  // Keeps references to the model's images and to `classes`, so both must outlive it. The used
  // images are listed once, since fitting changes their data but not their numbers.
  Fitting(Model& model, const std::vector<std::string>& classes)
      : images_(model.images), classes_(classes), used_(used_images(model)) {}

  long long used_bytes() const {
    long long total = 0;
    for (const int i : used_) total += std::ssize(list_at(images_, i).data);
    return total;
  }

  void fit_sides() {
    std::vector<int> in_order = used_;
    std::ranges::sort(in_order);
    for (const int i : in_order) {
      const auto [width, height] = drawable_size(image(i));
      // A picture that already fits isn't encoded again, so it keeps its format and loses no
      // quality.
      if (width != image(i).width || height != image(i).height) resize(image(i), width, height, pass(i));
    }
  }

  // Gives false when nothing is left to do.
  bool shrink_one() { return halve_largest() || compress_largest(); }

private:
  Image& image(int i) { return list_at(images_, i); }
  const std::string& pass(int i) const { return list_at(classes_, i); }

  template <typename Test>
  std::optional<int> largest(Test is_candidate) {
    count_work(kStepsPerCandidate * used_.size());
    std::optional<int> found;
    for (const int i : used_) {
      // Only a strictly larger picture replaces the one found, so among equals the first in
      // `used_` wins and that order affects the result.
      if (is_candidate(i) && (!found || image(i).data.size() > image(*found).data.size())) found = i;
    }
    return found;
  }

  bool halve_largest() {
    const auto i = largest([&](int k) { return longer_side(image(k)) > kHalvedAbove && can_decode(image(k)); });
    // A side of 1 would halve to 0, so 256 by 1 becomes 128 by 1. Pictures drop out once their
    // longer side is 128 or less, which ends the halving.
    if (i) resize(image(*i), std::max(image(*i).width / 2, 1), std::max(image(*i).height / 2, 1), pass(*i));
    return i.has_value();
  }

  // Compressed data takes 4 bits a texel, a quarter of the 16-bit formats and an eighth of
  // `kGxRgba8`. The new format is outside the range tested here, so no picture is taken twice.
  bool compress_largest() {
    const auto i = largest(
        [&](int k) { return image(k).format >= kGxRgb565 && image(k).format <= kGxRgba8 && pass(k) == kOpaque; });
    if (!i || image(*i).width % kCmprTile != 0 || image(*i).height % kCmprTile != 0) return false;
    reencode(image(*i), decoded(image(*i)), kOpaque);
    return true;
  }

  std::vector<Image>& images_;
  const std::vector<std::string>& classes_;
  std::vector<int> used_;
};

} // namespace

std::string texture_alpha(int format, int width, int height, base::ByteView data) {
  constexpr double kFewClear = 0.002;
  constexpr double kFewPartial = 0.02;
  if (format == kGxI4 || format == kGxI8) return kSeeThrough;
  if (format == kGxCmpr) {
    // For 64 by 64 texels the limit is 8.192, so nine clear ones make a cut-out.
    return static_cast<double>(clear_cmpr_texels(data)) > (width * kFewClear) * height ? kCutOut : kOpaque;
  }
  const std::array<std::size_t, 8> texels = alpha_levels(format, data);
  const std::size_t all = std::accumulate(texels.begin(), texels.end(), std::size_t{0});
  const auto share = [&](std::size_t count) {
    // A format without alpha counts no texels; dividing by at least 1 then gives shares of 0, and
    // the picture is opaque.
    return static_cast<double>(count) / std::max(static_cast<double>(all), 1.0);
  };
  // Levels 1 to 6 are partly clear. They are tested first, so a picture with many of them is
  // see-through even if it also has fully clear texels.
  if (share(all - texels.front() - texels.back()) > kFewPartial) return kSeeThrough;
  return share(texels.front()) > kFewClear ? kCutOut : kOpaque;
}

std::vector<int> used_images(const Model& model) {
  std::vector<int> images;
  for (const Material& material : model.materials) {
    for (const Texture& layer : material.textures) {
      if (layer.image) images.push_back(*layer.image);
    }
  }
  for (const Animation& animation : model.animations) add_animated_images(animation, images);
  return pyset_order(images);
}

// A negative budget fits the sizes but shrinks nothing further. `classes` needs an entry for each
// used image that is changed or considered for compression. The result is the bytes saved, below
// zero when rounding sides up made the data grow.
long long fit_textures(Model& model, const std::vector<std::string>& classes, const Log& log, long long budget) {
  Fitting fitting(model, classes);
  const long long before = fitting.used_bytes();
  fitting.fit_sides();
  while (budget >= 0 && fitting.used_bytes() > budget && fitting.shrink_one()) continue;

  const long long after = fitting.used_bytes();
  if (after != before) {
    // A changed total means that at least one image is used, so the list isn't empty here. The
    // side is the largest of all images, used or not.
    const int largest_side = longer_side(*std::ranges::max_element(model.images, {}, longer_side));
    log(sf("INFO: pictures %lld -> %lld bytes (largest side %d)", before, after, largest_side));
  }
  return before - after;
}

} // namespace cmr
