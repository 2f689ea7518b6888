/*
 * Measures the battle game's textures and makes changed copies of a model's pictures, working on
 * decoded pixels of four bytes each. `Retoucher` looks in its caches first; on a miss it decodes
 * the picture, has a free function measure or change it, and for a change encodes the result and
 * appends it to the model. The list of images and the list of their passes grow together, so one
 * index serves both. Cleaning a sheet rests on `Sheet::flood`, which first finds the rectangles
 * and then the light pixels connected to their edges.
 */
#include "engine/formats/cmr/convert/retouch.h"

#include "engine/formats/cmr/errors.h"
#include "engine/formats/cmr/log.h"
#include "engine/formats/cmr/numbers/arithmetic.h"
#include "engine/formats/cmr/support/model_work.h"

#include <algorithm>
#include <cstdint>

namespace cmr {
namespace {

// This is also the number of colour channels, which come before alpha; the loops and ranges over a
// pixel's colours end here.
constexpr std::size_t kAlpha = 3;
constexpr std::uint64_t kStepsPerMeasuredPixel = 5, kStepsPerSearchedPixel = 100;

// The pixels of a picture by their index, row after row.
class Sheet {
public:
  // Keeps a reference to the picture's bytes, so the picture must outlive the sheet, and writing
  // through `pixel` changes it.
  explicit Sheet(Rgba& picture) : pixels_(picture.pixels), width_(static_cast<std::size_t>(picture.width)) {}

  std::size_t size() const { return pixels_.size() / 4; }
  std::size_t width() const { return width_; }
  std::uint8_t* pixel(std::size_t i) const { return &pixels_[4 * i]; }
  bool is_opaque(std::size_t i) const { return pixel(i)[kAlpha] >= 128; }
  // Judging by the darkest channel keeps strong colours from passing as white: pure red has 0
  // here.
  int darkest_channel(std::size_t i) const { return *std::min_element(pixel(i), pixel(i) + kAlpha); }
  bool is_white(std::size_t i) const { return is_opaque(i) && darkest_channel(i) >= 226; }
  bool is_light(std::size_t i) const { return is_opaque(i) && darkest_channel(i) >= 201; }

  // Gives the pixels that belong, aren't `seen` yet, and hang together with `start`. They are marked as seen.
  std::vector<std::size_t> flood(std::size_t start, bool (Sheet::*belongs)(std::size_t) const,
                                 std::vector<char>& seen) const {
    std::vector<std::size_t> found;
    const auto reach = [&](std::size_t i) {
      // A start that doesn't belong or was seen before leaves the result empty, which
      // `white_frames` uses to step over pixels.
      if (seen[i] || !(this->*belongs)(i)) return;
      seen[i] = true;
      found.push_back(i);
    };
    reach(start);
    for (std::size_t next = 0; next < found.size(); ++next) {
      // The list of found pixels is also the queue still to be visited. The index is copied out
      // because `reach` may add to the list and move its storage.
      const std::size_t i = found[next];
      if (i + width_ < size()) reach(i + width_);
      if (i >= width_) reach(i - width_);
      // Neighbours to the side must lie in the same row: in a picture 4 wide, pixel 3 has none to
      // its right, as pixel 4 begins the next row.
      if ((i + 1) % width_ != 0) reach(i + 1);
      if (i % width_ != 0) reach(i - 1);
    }
    return found;
  }

private:
  base::Bytes& pixels_;
  std::size_t width_;
};

// Adds the cells on the edge of the rectangle that a block fills, the corners twice. Gives false when it fills none.
bool add_frame(const std::vector<std::size_t>& block, std::size_t width, std::vector<std::size_t>& frame) {
  const auto [first, last] = std::ranges::minmax(block);
  // The comparison is by column, but the result is still a whole index, so the column is taken
  // from it again below.
  const auto [leftmost, rightmost] = std::ranges::minmax(block, {}, [&](std::size_t i) { return i % width; });
  const std::size_t top = first / width, bottom = last / width, left = leftmost % width, right = rightmost % width;
  // A little may be missing, such as rounded corners: a block 20 wide and 10 high passes with 197
  // pixels but not with 195.
  const double least_filled = (static_cast<double>(bottom - top + 1) * 0.98) * static_cast<double>(right - left + 1);
  if (least_filled > static_cast<double>(block.size())) return false;

  for (std::size_t y = top; y <= bottom; ++y) frame.insert(frame.end(), {y * width + left, y * width + right});
  for (std::size_t x = left; x <= right; ++x) frame.insert(frame.end(), {top * width + x, bottom * width + x});
  return true;
}

// Gives none unless the opaque pixels form several rectangles whose edges are white.
std::vector<std::size_t> white_frames(const Sheet& sheet) {
  std::vector<std::size_t> frames;
  std::vector<char> seen(sheet.size());
  int blocks = 0;
  for (std::size_t i = 0; i < sheet.size(); ++i) {
    const std::vector<std::size_t> block = sheet.flood(i, &Sheet::is_opaque, seen);
    if (block.empty()) continue;
    // A single block that isn't a rectangle rules out the whole picture.
    if (!add_frame(block, sheet.width(), frames)) return {};
    ++blocks;
  }
  const auto white = std::ranges::count_if(frames, [&](std::size_t i) { return sheet.is_white(i); });
  if (blocks < 2 || 0.95 * static_cast<double>(frames.size()) > static_cast<double>(white)) return {};
  return frames;
}

} // namespace

// This format needs a decoder of its own that is also told the format of the palette.
Rgba decoded(const sdr::Texture& texture) {
  if (texture.format != kGxC14x2) return gx_decode(texture.format, texture.width, texture.height, texture.data);
  return gx_decode_c14x2(texture.width, texture.height, texture.data, texture.tlut_format);
}

// The three weights add up to 1, so a white picture gives 1 after the division by 255. The picture
// needs at least one pixel.
double brightness(const Rgba& picture) {
  std::vector<double> luminances(picture.pixels.size() / 4);
  for (std::size_t i = 0; i < luminances.size(); ++i) {
    const std::uint8_t* pixel = &picture.pixels[4 * i];
    luminances[i] = (0.3 * pixel[0] + 0.59 * pixel[1]) + 0.11 * pixel[2];
  }
  return pairwise_sum(luminances.data(), luminances.size()) / static_cast<double>(luminances.size()) / 255;
}

// Reads only the red channel, which is enough for grey. The mean alone wouldn't do: a picture half
// black and half white has a mean of 0.5, but none of its pixels is middling.
bool mid_sheet(const Rgba& picture) {
  double count = 0, middling = 0, total = 0;
  for (std::size_t red = 0; red < picture.pixels.size(); red += 4) {
    const int level = picture.pixels[red];
    count += 1;
    middling += level > 90 && level < 170;
    total += level;
  }
  const double mean = total / count / 255;
  return mean >= 0.4 && mean <= 0.7 && middling / count > 0.8;
}

Rgba dimmed(Rgba picture, double factor, int threshold) {
  const Sheet sheet(picture);
  for (std::size_t i = 0; i < sheet.size(); ++i) {
    std::uint8_t* pixel = sheet.pixel(i);
    const Vec3 colour{pixel[0] * factor, pixel[1] * factor, pixel[2] * factor};
    // The brightest channel decides, after the multiplication. With factor 0.5 and threshold 40, a
    // pixel of 60, 70, 50 reaches only 35 and turns white. A threshold of 0 switches this off.
    const bool too_dark = threshold != 0 && std::ranges::max(colour) < threshold;
    for (std::size_t c = 0; c < kAlpha; ++c) pixel[c] = too_dark ? 255 : saturated<std::uint8_t>(colour[c] + 0.5);
    pixel[kAlpha] = 255;
  }
  return picture;
}

std::optional<Rgba> without_frames(Rgba picture) {
  const Sheet sheet(picture);
  count_work(kStepsPerSearchedPixel * sheet.size());
  const std::vector<std::size_t> frames = white_frames(sheet);
  if (frames.empty()) return std::nullopt;

  std::vector<char> fades(sheet.size());
  // Only the marks in `fades` matter here, not the returned lists. All floods share them, so an
  // edge cell that an earlier flood reached costs almost nothing.
  for (const std::size_t cell : frames) sheet.flood(cell, &Sheet::is_light, fades);
  for (std::size_t i = 0; i < sheet.size(); ++i) {
    std::uint8_t* pixel = sheet.pixel(i);
    if (fades[i]) {
      // The whiter the pixel, the clearer it gets: 255 gives alpha 0, 226 gives 134 and 201 gives
      // 250. The 55 belongs to the limit of 201 in `is_light`; a darker pixel could go beyond 255.
      pixel[kAlpha] = static_cast<std::uint8_t>((255 - sheet.darkest_channel(i)) * 255 / 55);
    } else if (!sheet.is_opaque(i)) {
      std::fill_n(pixel, kAlpha, 255);
      pixel[kAlpha] = 0;
    }
  }
  return picture;
}

// The reference stays valid while more textures are measured, since a `std::map` doesn't move its
// entries.
const Retoucher::Measures& Retoucher::measure(int texture) {
  if (const auto known = measures_.find(texture); known != measures_.end()) return known->second;
  const Rgba picture = decoded(list_at(sdr_.textures, texture));
  count_work(kStepsPerMeasuredPixel * picture.pixels.size() / 4);
  return measures_[texture] = {brightness(picture), mid_sheet(picture)};
}

Rgba Retoucher::decode(int picture) const {
  const Image& image = list_at(model_.images, picture);
  return gx_decode(image.format, image.width, image.height, image.data);
}

int Retoucher::append(const Rgba& picture, GxFormat format, base::Bytes data, std::string pass) {
  model_.images.push_back(
      {.width = picture.width, .height = picture.height, .format = format, .data = std::move(data)});
  image_pass_.push_back(std::move(pass));
  return static_cast<int>(model_.images.size()) - 1;
}

// The factor enters the key with three decimals, so 0.5001 and 0.5002 share the copy made for
// whichever came first. The copy goes to the opaque pass because `dimmed` sets every alpha to 255.
int Retoucher::dimmed_copy(int picture, double factor, int threshold) {
  const std::string key = sf("%d|%.3f|%d", picture, factor, threshold);
  if (const auto known = dim_cache_.find(key); known != dim_cache_.end()) return known->second;
  const Rgba copy = dimmed(decode(picture), factor, threshold);
  return dim_cache_[key] = append(copy, kGxCmpr, gx_encode_cmpr(copy), kOpaque);
}

// A picture without such frames is remembered under its own index, so the costly search isn't
// repeated. A changed copy keeps the pass of its source, and is stored as RGB5A3 because CMPR has
// only one bit of alpha, too little for a fade.
int Retoucher::cleaned_sheet(int picture) {
  if (const auto known = sheet_cache_.find(picture); known != sheet_cache_.end()) return known->second;
  const std::optional<Rgba> copy = without_frames(decode(picture));
  return sheet_cache_[picture] =
             copy ? append(*copy, kGxRgb5a3, gx_encode_rgb5a3(*copy), list_at(image_pass_, picture)) : picture;
}

} // namespace cmr
