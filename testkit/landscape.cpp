/*
 * Paints a landscape pixel by pixel, from back to front: sky and sun first, then five ridges, each
 * covering what lies below its edge. Places are shares of the picture's sides, with y growing
 * downwards, so the same scene fits any size. Edges of ridges and sun are softened by mixing
 * colours over about one pixel.
 */
#include "testkit/landscape.h"

#include <algorithm>
#include <cmath>

namespace testkit {
namespace {

constexpr int kRidges = 5;

Colour Mix(Colour from, Colour to, double share) {
  const double part = std::clamp(share, 0.0, 1.0);
  const auto channel = [&](std::uint8_t a, std::uint8_t b) {
    // Adding before rounding keeps a falling channel right: from 200 to 100 at 0.25 gives 175.
    return static_cast<std::uint8_t>(std::lround(a + (b - a) * part));
  };
  return {channel(from.red, to.red), channel(from.green, to.green), channel(from.blue, to.blue), 255};
}

// A wave like a sine with a period of 1, but the same on every machine.
double Wave(double at) {
  // Each half period is a parabola through 0, 1 and 0. At 0.25 `half` is 0.5 and the height 1; at
  // 0.75 it is -1.
  const double phase = at - std::floor(at), half = phase < 0.5 ? phase * 2 : phase * 2 - 1;
  const double height = 4 * half * (1 - half);
  return phase < 0.5 ? height : -height;
}

// The height of a ridge's edge above `x`. The ridge behind all others is 0.
double Ridge(const Landscape& landscape, int ridge, double x) {
  // The shift by 0.37 keeps the ridges from running in parallel. Nearer ones lie lower and are
  // flatter.
  const double start = landscape.place + ridge * 0.37, roughness = 0.045 - ridge * 0.005;
  return 0.52 + ridge * 0.1 + roughness * (Wave(x * 0.9 + start) + 0.4 * Wave(x * 2.3 + start * 3));
}

class Painter {
public:
  // Sky and At read the size from `picture_`, so it has to be set up before the first pixel is
  // painted.
  Painter(int width, int height, const Landscape& landscape) : picture_(width, height), landscape_(landscape) {
    std::size_t pixel = 0;
    for (int row = 0; row < height; ++row) {
      for (int column = 0; column < width; ++column) {
        picture_.pixels[pixel++] = At((column + 0.5) / width, (row + 0.5) / height);
      }
    }
  }

  Picture Take() { return std::move(picture_); }

private:
  Colour At(double x, double y) const {
    Colour colour = Sky(x, y);
    for (int ridge = 0; ridge < kRidges; ++ridge) {
      // The home comes before the nearest ridge, which then hides its foot. That edge never rises
      // above 0.885, so the window, which ends at 0.88, stays in view.
      if (landscape_.is_home && ridge == kRidges - 1) colour = Home(colour, x, y);
      const double below_edge = (y - Ridge(landscape_, ridge, x)) * picture_.height; // the distance in pixels
      // A pixel whose centre lies on the edge gets half of each colour; half a pixel higher it
      // keeps the old one.
      colour = Mix(colour, Mix(landscape_.far_hills, landscape_.near_hills, ridge / (kRidges - 1.0)), below_edge + 0.5);
    }
    return colour;
  }

  Colour Sky(double x, double y) const {
    // Measures both ways in picture heights, so that the sun is round in a wide picture too.
    const double right = (x - landscape_.sun_x) * picture_.width / picture_.height, down = y - landscape_.sun_y;
    const double distance = std::sqrt(right * right + down * down);
    const double glow = std::max(0.6 - distance, 0.0);
    const Colour air = Mix(Mix(landscape_.sky, landscape_.horizon, y / 0.6), landscape_.sun, glow * glow);
    return Mix(air, landscape_.sun, (0.05 - distance) * picture_.height + 0.5);
  }

  Colour Home(Colour behind, double x, double y) const {
    constexpr Colour kLight = {255, 220, 130, 255};
    constexpr double kMiddle = 0.36, kHalfWidth = 0.07, kEaves = 0.8, kRoof = 0.7;
    const double aside = std::abs(x - kMiddle);
    const Colour dark = Mix(landscape_.near_hills, {}, 0.35);
    // The window lies within the wall, so it must be tested first.
    if (aside < 0.016 && y > kEaves + 0.025 && y < kEaves + 0.08) return kLight;
    if (y > kEaves && aside < kHalfWidth) return Mix(dark, landscape_.horizon, 0.25);
    // The roof widens from nothing at 0.7 to 0.09 on either side at the eaves, 0.02 more than the
    // wall. Half way down, at 0.75, it is 0.045.
    if (y > kRoof && y <= kEaves && aside < (kHalfWidth + 0.02) * (y - kRoof) / (kEaves - kRoof)) return dark;
    for (const double trunk : {0.2, 0.53, 0.6}) {
      const double top = 0.62 + trunk * 0.1;
      if (y > top && std::abs(x - trunk) < (y - top) * 0.2)
        return Mix(landscape_.near_hills, landscape_.far_hills, 0.2);
    }
    return behind;
  }

  Picture picture_;
  const Landscape& landscape_;
};

} // namespace

Picture Draw(int width, int height, const Landscape& landscape) { return Painter(width, height, landscape).Take(); }

} // namespace testkit
