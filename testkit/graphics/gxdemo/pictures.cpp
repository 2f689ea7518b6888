// Makes and examines the pictures of scenes.
#include "testkit/graphics/pictures.h"
#include "testkit/graphics/gxdemo/command.h"
#include "testkit/graphics/window.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>

namespace gxdemo {
namespace {

using testkit::Colour;
using testkit::Picture;

std::optional<Picture> Load(std::string_view file) {
  auto picture = testkit::LoadPng(file);
  if (!picture) fmt::print(stderr, "{} can't be read\n", file);
  return picture;
}

// The test card is nowhere black: a ramp, with a bright disc for edges of every slope and single lines for the finest
// detail.
Colour TestCardAt(int x, int y, Size size) {
  if (std::hypot(x - size.width / 2, y - size.height / 2) < size.height / 4) return {250, 240, 90, 255};
  if (y > size.height * 7 / 8 && x % 3 == 0) return {255, 255, 255, 255};
  return {static_cast<std::uint8_t>(40 + 100 * x / size.width), static_cast<std::uint8_t>(30 + 60 * y / size.height),
          90, 255};
}

int TestCard(Arguments arguments) {
  const auto size = arguments.size() == 2 ? ParseSize(arguments[1]) : std::nullopt;
  if (!size) return kBadArguments;
  Picture card(size->width, size->height);
  auto next = card.pixels.begin();
  for (int y = 0; y < size->height; ++y)
    for (int x = 0; x < size->width; ++x) *next++ = TestCardAt(x, y, *size);
  return testkit::SavePng(arguments[0], card) ? 0 : 1;
}

int Pixel(Arguments arguments) {
  if (arguments.size() != 3 || !ParseNumber(arguments[1]) || !ParseNumber(arguments[2])) return kBadArguments;
  const auto picture = Load(arguments[0]);
  if (!picture) return 1;
  const Colour colour = picture->At(*ParseNumber(arguments[1]), *ParseNumber(arguments[2]));
  fmt::print("{} {} {}\n", colour.red, colour.green, colour.blue);
  return 0;
}

int SaveScreen(Arguments arguments) {
  if (arguments.size() != 1) return kBadArguments;
  return testkit::SavePng(arguments[0], testkit::ReadScreen()) ? 0 : 1;
}

// The channels run from 0 to 255.
struct Rgb {
  double red = 0, green = 0, blue = 0;

  Rgb operator+(Rgb other) const { return {red + other.red, green + other.green, blue + other.blue}; }
  Rgb operator*(double factor) const { return {red * factor, green * factor, blue * factor}; }
  double Luma() const { return (0.299 * red + 0.587 * green + 0.114 * blue) / 255; }
};

Rgb Texel(const Picture& picture, int x, int y) {
  const Colour colour = picture.At(std::clamp(x, 0, picture.width - 1), std::clamp(y, 0, picture.height - 1));
  return {static_cast<double>(colour.red), static_cast<double>(colour.green), static_cast<double>(colour.blue)};
}

// Returns the mean over a rectangle around a point, all in texels. With a size of 1 x 1 that is bilinear filtering.
Rgb Mean(const Picture& picture, double x, double y, double width = 1, double height = 1) {
  const auto overlap = [](int texel, double middle, double size) {
    return (std::min(texel + 1.0, middle + size / 2) - std::max<double>(texel, middle - size / 2)) / size;
  };
  Rgb sum;
  for (auto row = static_cast<int>(std::floor(y - height / 2)); row < y + height / 2; ++row)
    for (auto column = static_cast<int>(std::floor(x - width / 2)); column < x + width / 2; ++column)
      sum = sum + Texel(picture, column, row) * (overlap(column, x, width) * overlap(row, y, height));
  return sum;
}

Rgb Fxaa(const Picture& picture, double x, double y) {
  const auto luma = [&](int right, int down) { return Mean(picture, x + right, y + down).Luma(); };
  const double nw = luma(-1, -1), ne = luma(1, -1), sw = luma(-1, 1), se = luma(1, 1);
  const auto [darkest, brightest] = std::minmax({luma(0, 0), nw, ne, sw, se});
  if (brightest - darkest < std::max(0.0312, brightest / 8)) return Mean(picture, x, y);

  const double across = sw + se - nw - ne, down = nw + sw - ne - se;
  const double divisor = std::min(std::abs(across), std::abs(down)) + std::max((nw + ne + sw + se) / 32, 1.0 / 128);
  const double dx = std::clamp(across / divisor, -8.0, 8.0), dy = std::clamp(down / divisor, -8.0, 8.0);
  const auto both_ways = [&](double step) {
    return (Mean(picture, x - dx * step, y - dy * step) + Mean(picture, x + dx * step, y + dy * step)) * 0.5;
  };
  const Rgb near = both_ways(1.0 / 6);
  const Rgb wide = (near + both_ways(0.5)) * 0.5;
  return wide.Luma() < darkest || wide.Luma() > brightest ? near : wide;
}

struct Frame {
  int left, top, right, bottom;
};

// Finds all that isn't black bars.
Frame FindFrame(const Picture& window) {
  Frame frame{window.width, window.height, 0, 0};
  for (int y = 0; y < window.height; ++y) {
    for (int x = 0; x < window.width; ++x) {
      if (window.At(x, y) == Colour{0, 0, 0, 255}) continue;
      frame = {std::min(frame.left, x), std::min(frame.top, y), std::max(frame.right, x + 1), y + 1};
    }
  }
  return frame;
}

int Compare(Arguments arguments) {
  constexpr double kTolerance = 2.5; // the GPU filters with weights of eight bits
  constexpr int kStep = 3;           // rows; all would take long under the sanitizers
  if (arguments.size() < 2) return kBadArguments;
  const auto source = Load(arguments[0]);
  const auto window = Load(arguments[1]);
  if (!source || !window) return 1;

  const Frame frame = FindFrame(*window);
  const int width = frame.right - frame.left, height = frame.bottom - frame.top;
  const double scale_x = static_cast<double>(source->width) / width;
  const double scale_y = static_cast<double>(source->height) / height;
  const bool area = Has(arguments, "area"), fxaa = Has(arguments, "fxaa");
  int differing = 0;
  for (int y = 0; y < height; y += kStep) {
    for (int x = 0; x < width; ++x) {
      const double u = (x + 0.5) * scale_x, v = (y + 0.5) * scale_y;
      const Rgb wanted = fxaa   ? Fxaa(*source, u, v)
                         : area ? Mean(*source, u, v, scale_x, scale_y)
                                : Mean(*source, u, v);
      const Rgb error = Texel(*window, frame.left + x, frame.top + y) + wanted * -1;
      differing += std::max({std::abs(error.red), std::abs(error.green), std::abs(error.blue)}) > kTolerance;
    }
  }
  fmt::print("picture {}x{} at {},{}\ndiffering {}\n", width, height, frame.left, frame.top, differing);
  return 0;
}

const Command kTestCard{"test-card", "OUT.png WIDTHxHEIGHT", "makes a picture to present", TestCard};
const Command kPixel{"pixel", "FILE.png X Y", "prints a pixel's red, green and blue", Pixel};
const Command kScreen{"screen", "OUT.png", "saves what the X screen shows", SaveScreen};
const Command kCompare{
    "compare-present", "IN.png SHOWN.png [area] [fxaa]",
    "finds the picture between the bars, and counts its pixels that a plain computation gives otherwise", Compare};

} // namespace
} // namespace gxdemo
