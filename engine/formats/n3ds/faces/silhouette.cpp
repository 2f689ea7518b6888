/*
 * Aims a closer camera at the top part of a drawn creature, going by the picture's alpha alone.
 * The covered pixels are listed from the top, cut down to a band of whole rows and measured.
 * Through the camera that the picture was drawn with, the band's middle and size in pixels then
 * become a point and a radius in the world. The angles of that camera are kept.
 */
#include "engine/formats/n3ds/faces/silhouette.h"

#include "engine/formats/n3ds/faces/spread.h"
#include "engine/formats/n3ds/numbers/detmath.h"
#include "engine/formats/n3ds/numbers/sums.h"

#include <algorithm>

namespace n3ds {
namespace {

constexpr std::size_t kFewestPixels = 50;
constexpr int kFewestRows = 8;
constexpr double kMargin = 1.2;
constexpr double kSmallestRadius = 0.05;
constexpr double kRadiansPerDegree = 0.017453292519943295;
constexpr double kHalfFieldOfView = 0.2617993877991494; // 15 degrees

struct Pixel {
  int x;
  int y;
};

// Lists the pixels row by row from the top.
std::vector<Pixel> covered_pixels(const Image8& picture) {
  std::vector<Pixel> covered;
  std::size_t alpha = 3;
  for (int y = 0; y < picture.height; ++y) {
    for (int x = 0; x < picture.width; ++x, alpha += 4) {
      if (picture.pixels[alpha] > 128) covered.push_back({x, y});
    }
  }
  return covered;
}

// Keeps the whole rows that hold the first `share` of the pixels.
std::vector<Pixel> top_band(std::vector<Pixel> covered, double share) {
  const auto total = static_cast<double>(covered.size());
  // Takes at least one pixel, then as many as the share needs: of 924 pixels a share of 0.25 takes
  // 231. The list must not be empty, as its first pixel is read below.
  std::size_t count = 1;
  while (count < covered.size() && static_cast<double>(count) / total < share) ++count;
  const int end = std::max(covered[count - 1].y + 1, covered.front().y + kFewestRows);
  std::erase_if(covered, [&](const Pixel& pixel) { return pixel.y >= end; });
  return covered;
}

// The directions of a picture in the world.
struct Axes {
  Vec3 right;
  Vec3 up;
};

Axes axes_of(const FaceView& view) {
  const double yaw = view.yaw * kRadiansPerDegree, pitch = view.pitch * kRadiansPerDegree;
  const Vec3 right = {dm::cos(yaw), 0, -dm::sin(yaw)};
  // Points into the picture: at yaw 0 and pitch 0 that is -z, and a positive pitch looks down.
  const Vec3 forward = {-dm::cos(pitch) * dm::sin(yaw), -dm::sin(pitch), -dm::cos(pitch) * dm::cos(yaw)};
  return {right, face_normal({}, right, forward)};
}

} // namespace

std::optional<FaceView> view_from_silhouette(const Image8& picture, const FaceView& wide, double share) {
  std::vector<Pixel> covered = covered_pixels(picture);
  if (covered.size() < kFewestPixels) return std::nullopt;
  const std::vector<Pixel> band = top_band(std::move(covered), share);

  std::vector<double> columns;
  for (const Pixel& pixel : band) columns.push_back(pixel.x);
  const Spread across(std::move(columns), 0.04, 0.96);
  const double top = band.front().y, tall = band.back().y - top;
  const double half = std::max(tall, across.extent()) * 0.5 * kMargin;

  // Both count from the middle of the picture, whose edges are at 1 and -1 and lie `reach` away in the world.
  const double to_right = (across.middle() / picture.width - 0.5) * 2;
  const double upwards = (0.5 - (top + tall * 0.5) / picture.height) * 2;
  // A sphere of radius r that just touches the view's sides is r / sin away, where half the view
  // is tan times that: r / cos. Both directions use this one reach, so the picture has to be
  // square.
  const double reach = wide.r / dm::cos(kHalfFieldOfView);
  const Axes axes = axes_of(wide);
  const Vec3 target = plus(plus({wide.x, wide.y, wide.z}, times(times(axes.right, to_right), reach)),
                           times(times(axes.up, upwards), reach));
  return FaceView{.x = target[0],
                  .y = target[1],
                  .z = target[2],
                  .r = std::max(kSmallestRadius, half / (picture.width * 0.5) * reach),
                  .yaw = wide.yaw,
                  .pitch = wide.pitch,
                  .how = "silhouette top part"};
}

} // namespace n3ds
