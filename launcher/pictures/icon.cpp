// Cuts, enlarges and shrinks small pictures.
#include "launcher/pictures/icon.h"

#include "launcher/pictures/pixels.h"

#include <cstdlib>
#include <numeric>

namespace launcher::icon {
namespace {

// Cuts, squares, enlarges and shrinks pictures in memory; the functions return their result and
// leave the given picture as it was. Trim looks for the visible part by its alpha, and FocusTop
// builds on it to cut out a square around a figure's head. Enlarging compares each pixel with its
// eight neighbours to keep slanted edges sharp, while shrinking averages areas. UpscaleTo joins
// the two: it enlarges in whole steps until the picture is large enough, then shrinks it to the
// wanted size.
constexpr int kVisible = 17;    // alpha
constexpr int kSameColour = 40; // colours that differ by no more than this count as one

struct Box {
  int left, top, right, bottom; // the last two lie within

  // Both edges count: from 2 to 4 are three columns.
  int width() const { return right - left + 1; }
  int height() const { return bottom - top + 1; }
  bool empty() const { return right < left; }
};

Box VisibleBox(const Image& image) {
  // Starts inside out, so the first visible pixel sets all four edges. If none is found, right
  // stays at -1 and the box is empty.
  Box box{image.width, image.height, -1, -1};
  for (int y = 0; y < image.height; ++y) {
    for (int x = 0; x < image.width; ++x) {
      if (PixelAt(image, x, y)[kAlpha] < kVisible) continue;
      box = {std::min(box.left, x), std::min(box.top, y), std::max(box.right, x), std::max(box.bottom, y)};
    }
  }
  return box;
}

// Finds the column in which the visible part has its centre, in the topmost `rows` rows of the box.
int CentreColumn(const Image& image, const Box& box, int rows) {
  double sum = 0;
  double weight = 0;
  for (int y = box.top; y < std::min(box.top + rows, image.height); ++y) {
    for (int x = box.left; x <= box.right; ++x) {
      // Each column counts by its opacity, so faint edges hardly move the centre.
      const double alpha = PixelAt(image, x, y)[kAlpha];
      sum += x * alpha;
      weight += alpha;
    }
  }
  // If these rows are wholly transparent, the middle of the box is used instead of dividing by
  // zero.
  return weight > 0 ? static_cast<int>(sum / weight) : (box.left + box.right) / 2;
}

bool Same(const Pixel& a, const Pixel& b) {
  // Adds up the differences of all channels, alpha included: 10 in each of four gives 40, which
  // still counts as the same colour.
  int difference = 0;
  for (std::size_t i = 0; i < a.size(); ++i) difference += std::abs(a[i] - b[i]);
  return difference <= kSameColour;
}

// A pixel and those around it, row by row from `a` to `i`. Beyond the picture's edge its last pixels are repeated.
struct Neighbours {
  // Needs a picture with at least one pixel, since std::clamp has no valid range otherwise.
  Neighbours(const Image& image, int x, int y) {
    const auto at = [&](int column, int row) {
      return PixelAt(image, std::clamp(x + column, 0, image.width - 1), std::clamp(y + row, 0, image.height - 1));
    };
    a = at(-1, -1), b = at(0, -1), c = at(1, -1);
    d = at(-1, 0), e = at(0, 0), f = at(1, 0);
    g = at(-1, 1), h = at(0, 1), i = at(1, 1);
    const bool db = Same(d, b), bf = Same(b, f), dh = Same(d, h), fh = Same(f, h);
    // A corner is set when the two neighbours at it are alike and each differs from the next one
    // further round. Without these two tests flat areas and thin lines would be altered as well.
    top_left = db && !dh && !bf;
    top_right = bf && !db && !fh;
    bottom_left = dh && !fh && !db;
    bottom_right = fh && !bf && !dh;
  }

  Pixel a, b, c, d, e, f, g, h, i;
  // Set where an edge runs across that corner of the pixel: the corner gets the neighbours' colour.
  bool top_left, top_right, bottom_left, bottom_right;
};

// Replaces every pixel by `kFactor` times `kFactor` pixels, which `enlarge` gives row by row.
template <std::size_t kFactor, typename Enlarge>
Image Enlarged(const Image& image, const Enlarge& enlarge) {
  constexpr int kSide = static_cast<int>(kFactor);
  Image result = Blank(image.width * kSide, image.height * kSide);
  for (int y = 0; y < image.height; ++y) {
    for (int x = 0; x < image.width; ++x) {
      const std::array<Pixel, kFactor* kFactor> pixels = enlarge(Neighbours(image, x, y));
      for (int i = 0; i < kSide * kSide; ++i) {
        // The index runs row by row: with a factor of 3, pixel 5 goes to column 2 of row 1.
        SetPixel(result, x * kSide + i % kSide, y * kSide + i / kSide, pixels[static_cast<std::size_t>(i)]);
      }
    }
  }
  return result;
}

// Gives the mean colour of a part of the picture, whose edges may run through pixels.
Pixel Mean(const Image& image, double left, double top, double right, double bottom) {
  double area = 0;
  double weight = 0;
  std::array<double, 3> sums{};
  for (int y = static_cast<int>(top); y < image.height && y < bottom; ++y) {
    // How much of this pixel row lies within the part, from 0 to 1.
    const double rows = std::min(bottom, y + 1.0) - std::max(top, static_cast<double>(y));
    for (int x = static_cast<int>(left); x < image.width && x < right; ++x) {
      const double covered = rows * (std::min(right, x + 1.0) - std::max(left, static_cast<double>(x)));
      const Pixel pixel = PixelAt(image, x, y);
      // Colours count by opacity, so the hidden colour of transparent pixels doesn't tint the
      // edges.
      const double seen = pixel[kAlpha] / 255.0 * covered;
      area += covered;
      weight += seen;
      for (std::size_t i = 0; i < sums.size(); ++i) sums[i] += pixel[i] * seen;
    }
  }
  // Nothing visible was covered; returning here also avoids dividing by zero below.
  if (weight <= 0) return {};
  // Colours are divided by the visible weight, alpha by the whole area: half opaque white and half
  // transparent black gives white at about half opacity, not grey.
  return {ToByte(sums[kRed] / weight), ToByte(sums[kGreen] / weight), ToByte(sums[kBlue] / weight),
          ToByte(weight / area * 255)};
}

} // namespace

Image Crop(const Image& image, int x, int y, int width, int height) {
  // The start is brought into the picture first, then the size is cut to what is left: x = 8 and
  // width 5 in a picture 10 wide give 2 columns. The result can be empty.
  x = std::clamp(x, 0, image.width);
  y = std::clamp(y, 0, image.height);
  Image part = Blank(std::clamp(width, 0, image.width - x), std::clamp(height, 0, image.height - y));
  for (int row = 0; row < part.height; ++row) {
    std::copy_n(image.pixels.data() + OffsetOf(image, x, y + row), static_cast<std::size_t>(part.width) * 4,
                part.pixels.data() + OffsetOf(part, 0, row));
  }
  return part;
}

Image AlphaFromBrightness(const Image& image, int level) {
  Image result = image;
  for (int y = 0; y < image.height; ++y) {
    for (int x = 0; x < image.width; ++x) {
      Pixel pixel = PixelAt(image, x, y);
      const int brightest = std::max({pixel[kRed], pixel[kGreen], pixel[kBlue]});
      // Pixels at or above the level keep their alpha. This also keeps a level of 0 away from the
      // division below.
      if (brightest >= level) continue;
      // With a level of 100, a brightest channel of 50 halves the alpha: 200 becomes 100.
      const float share = static_cast<float>(brightest) / static_cast<float>(level);
      pixel[kAlpha] = static_cast<std::uint8_t>(share * static_cast<float>(pixel[kAlpha]));
      SetPixel(result, x, y, pixel);
    }
  }
  return result;
}

Image Trim(const Image& image) {
  const Box box = VisibleBox(image);
  // A wholly transparent picture comes back unchanged, and not squared either.
  if (box.empty()) return image;
  // Leaves a margin of one pixel on each side where the picture has one.
  const int left = std::max(0, box.left - 1);
  const int top = std::max(0, box.top - 1);
  const int right = std::min(image.width - 1, box.right + 1);
  const int bottom = std::min(image.height - 1, box.bottom + 1);
  return Square(Crop(image, left, top, right - left + 1, bottom - top + 1));
}

Image Square(const Image& image) {
  if (image.width == image.height) return image;
  const int side = std::max(image.width, image.height);
  // An odd rest goes to the right and the bottom: 3 columns in a side of 6 start at column 1 and
  // leave 2 free on the right.
  const int left = (side - image.width) / 2;
  const int top = (side - image.height) / 2;
  Image square = Blank(side, side);
  for (int y = 0; y < image.height; ++y) {
    for (int x = 0; x < image.width; ++x) SetPixel(square, left + x, top + y, PixelAt(image, x, y));
  }
  return square;
}

Image FocusTop(const Image& image) {
  const Image trimmed = Trim(image);
  // Measured again, because trimming and squaring have moved the visible part.
  const Box box = VisibleBox(trimmed);
  if (box.empty()) return trimmed;
  const auto width = static_cast<float>(box.width());
  const auto height = static_cast<float>(box.height());
  // A standing figure has a smaller head than one that is shown from the waist up.
  const float head = height > 1.25F * width ? 0.4F * height : 0.52F * std::max(width, height);
  // A box of 20 by 40 counts as standing and gives 0.4 * 40 = 16; one of 30 by 32 gives 0.52 * 32,
  // cut to 16 as well.
  const int side = std::max(1, static_cast<int>(head));
  const int left = CentreColumn(trimmed, box, side) - side / 2;
  // The square is shifted to stay within the picture's width. Where the rows below run out, the
  // part comes out lower than wide, and Square fills it up.
  return Square(Crop(trimmed, std::clamp(left, 0, std::max(0, trimmed.width - side)), box.top, side, side));
}

// Each quarter of the pixel keeps its colour unless its corner is set; it then takes that of the
// left or right neighbour.
Image Scale2x(const Image& image) {
  return Enlarged<2>(image, [](const Neighbours& n) {
    return std::array{n.top_left ? n.d : n.e, n.top_right ? n.f : n.e, n.bottom_left ? n.d : n.e,
                      n.bottom_right ? n.f : n.e};
  });
}

Image Scale3x(const Image& image) {
  return Enlarged<3>(image, [](const Neighbours& n) {
    const bool ea = Same(n.e, n.a), ec = Same(n.e, n.c), eg = Same(n.e, n.g), ei = Same(n.e, n.i);
    // The middle of a side changes only if a corner next to it is set and the pixel differs from
    // the diagonal neighbour at the side's other end. The other three sides follow the same rule.
    const bool top = (n.top_left && !ec) || (n.top_right && !ea);
    const bool left = (n.bottom_left && !ea) || (n.top_left && !eg);
    const bool right = (n.top_right && !ei) || (n.bottom_right && !ec);
    const bool bottom = (n.bottom_right && !eg) || (n.bottom_left && !ei);
    return std::array{
        n.top_left ? n.d : n.e, top ? n.b : n.e,           n.top_right ? n.f : n.e, left ? n.d : n.e,          n.e,
        right ? n.f : n.e,      n.bottom_left ? n.d : n.e, bottom ? n.h : n.e,      n.bottom_right ? n.f : n.e};
  });
}

Image UpscaleTo(const Image& image, int size) {
  // Without this an empty picture would stay at side 0, and the loop below would not end.
  if (image.empty()) return {};
  Image result = image;
  int side = std::max(result.width, result.height);
  while (side < size) {
    // Doubles once that is about enough, otherwise triples. From 16 to 64: 48 > 96 is false, so
    // 48; then 144 > 96, so 96, which is shrunk to 64.
    result = 3 * side > 3 * size / 2 ? Scale2x(result) : Scale3x(result);
    side = std::max(result.width, result.height);
  }
  if (side == size) return result;
  // Both sides shrink by the same ratio, and a very narrow picture keeps at least one pixel.
  return Shrink(result, std::max(1, result.width * size / side), std::max(1, result.height * size / side));
}

Image Shrink(const Image& image, int width, int height) {
  Image result = Blank(width, height);
  const double across = static_cast<double>(image.width) / width;
  const double down = static_cast<double>(image.height) / height;
  for (int y = 0; y < result.height; ++y) {
    for (int x = 0; x < result.width; ++x) {
      // Each new pixel is the mean of the area it stands for: 3 columns shrunk to 2 are read from
      // 0 to 1.5 and from 1.5 to 3, so the middle one counts half for each.
      SetPixel(result, x, y, Mean(image, x * across, y * down, (x + 1) * across, (y + 1) * down));
    }
  }
  return result;
}

} // namespace launcher::icon
