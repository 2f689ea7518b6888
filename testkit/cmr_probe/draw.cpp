// Draws figures without a graphics card: triangle by triangle, the nearest winning each pixel.
#include "engine/formats/cmr/errors.h"
#include "engine/formats/cmr/numbers/arithmetic.h"
#include "testkit/cmr_probe/figure.h"

#include <algorithm>
#include <cmath>

namespace cmr_probe {
namespace {

using cmr::Mat34;
using cmr::Vec3;

constexpr int kSquare = 320;
// The longer side of a row's figures fills 288 of the 320 pixels, which leaves a margin of 16 at
// either end.
constexpr double kFilledShare = 0.9;
constexpr Vec3 kGround = {40, 40, 44};
constexpr std::array<Vec3, 6> kColours = {
    {{235, 150, 90}, {110, 190, 250}, {140, 225, 140}, {240, 220, 110}, {215, 140, 230}, {230, 230, 230}}};

// Maps the model's space to the pixels of a square, in which all the figures fit. Z comes towards the viewer.
Mat34 ViewOf(const std::vector<Figure>& figures) {
  // mat_mul applies its right matrix first: the model is turned sideways, and then tilted.
  const Mat34 turn = cmr::mat_mul(cmr::mat_rot(0.35, 0, 0), cmr::mat_rot(0, -0.5, 0));
  Vec3 least = {HUGE_VAL, HUGE_VAL}, greatest = {-HUGE_VAL, -HUGE_VAL};
  for (const Figure& figure : figures) {
    for (const Shape& shape : figure) {
      for (const Vec3& point : shape.points) {
        const Vec3 turned = cmr::mat_point(turn, point);
        for (std::size_t axis = 0; axis < 2; ++axis) {
          least[axis] = std::min(least[axis], turned[axis]);
          greatest[axis] = std::max(greatest[axis], turned[axis]);
        }
      }
    }
  }
  // Figures 2 wide and 4 high get a scale of 288 / 4 = 72. The 1e-9 keeps the division finite when
  // all the points fall together.
  const double scale = kSquare * kFilledShare / std::max({greatest[0] - least[0], greatest[1] - least[1], 1e-9});
  // Brings the middle of the figures to pixel 160. Heights from 0 to 4 at scale 72 give a shift of
  // 304, so the top lands on row 16 and the bottom on row 304.
  const Vec3 shift = {(kSquare - scale * (least[0] + greatest[0])) / 2,
                      (kSquare + scale * (least[1] + greatest[1])) / 2, 0};
  // Y is negated because rows count downwards. Z gets the same scale, so that the slopes which
  // Brightness sees stay true.
  return cmr::mat_mul(cmr::mat_srt({scale, -scale, scale}, {}, shift), turn);
}

// Twice the signed area of a triangle, as seen along an axis.
double Area(const Vec3& a, const Vec3& b, const Vec3& c, std::size_t along = 2) {
  // Takes the other two axes in turn: along 2 they are x and y, along 0 they are y and z. Thus the
  // three directions together give the triangle's normal.
  const std::size_t u = (along + 1) % 3, v = (along + 2) % 3;
  return (b[u] - a[u]) * (c[v] - a[v]) - (b[v] - a[v]) * (c[u] - a[u]);
}

// The brightness of a triangle, lit from the upper left, and alike on either side.
double Brightness(const Vec3& a, const Vec3& b, const Vec3& c) {
  // The light's direction has length 1, and the normal is divided by its own, so the result lies
  // between 0.35 and 1. Fill leaves out triangles of no area, for which the length could be 0.
  const double x = Area(a, b, c, 0), y = Area(a, b, c, 1), z = Area(a, b, c, 2);
  return 0.35 + 0.65 * std::abs(-0.36 * x - 0.48 * y + 0.8 * z) / std::hypot(x, y, z);
}

// One square of the picture.
class Canvas {
public:
  Canvas(cmr::Rgba& picture, int left, int top) : picture_(picture), left_(left), top_(top) {
    // Paints the ground without touching the depths, so that a shape at any depth still covers it.
    for (int i = 0; i < kSquare * kSquare; ++i) Paint(i % kSquare, i / kSquare, kGround, 1);
  }

  void Draw(const Shape& shape, const Mat34& view) {
    // Numbers past the last colour start over: 7 is drawn like 1.
    const Vec3& colour = kColours[static_cast<std::size_t>(shape.colour) % kColours.size()];
    const auto seen = [&](int corner) { return cmr::mat_point(view, cmr::list_at(shape.points, corner)); };
    for (const auto& [a, b, c] : shape.triangles) Fill(seen(a), seen(b), seen(c), colour);
  }

private:
  void Fill(const Vec3& a, const Vec3& b, const Vec3& c, const Vec3& colour) {
    const double area = Area(a, b, c);
    // Turns away triangles seen edge-on and those with infinite or undefined corners, since the
    // shares below divide by the area.
    if (!std::isnormal(area)) return;
    const double brightness = Brightness(a, b, c);
    // Keeps a triangle inside its own square; otherwise it could run into the neighbour's pixels.
    const auto pixel = [](double place) { return std::clamp(cmr::saturated<int>(place), 0, kSquare - 1); };
    for (int y = pixel(std::min({a[1], b[1], c[1]})); y <= pixel(std::max({a[1], b[1], c[1]})); ++y) {
      for (int x = pixel(std::min({a[0], b[0], c[0]})); x <= pixel(std::max({a[0], b[0], c[0]})); ++x) {
        const Vec3 middle = {x + 0.5, y + 0.5, 0};
        // The weight of each corner at the middle of the pixel; at corner a they would be 1, 0, 0.
        // Dividing by the signed area makes them positive inside for either winding, and outside
        // at least one is negative.
        const Vec3 share = {Area(middle, b, c) / area, Area(a, middle, c) / area, Area(a, b, middle) / area};
        const double nearness = share[0] * a[2] + share[1] * b[2] + share[2] * c[2];
        double& nearest = cmr::list_at(nearest_, y * kSquare + x);
        // A greater z is nearer. On a tie the triangle drawn first stays.
        if (std::ranges::min(share) < 0 || nearness <= nearest) continue;
        nearest = nearness;
        Paint(x, y, colour, brightness);
      }
    }
  }

  void Paint(int x, int y, const Vec3& colour, double brightness) {
    const auto at = 4 * static_cast<std::size_t>((top_ + y) * picture_.width + left_ + x);
    for (std::size_t c = 0; c < 3; ++c) picture_.pixels[at + c] = cmr::saturated<std::uint8_t>(colour[c] * brightness);
    picture_.pixels[at + 3] = 255;
  }

  cmr::Rgba& picture_;
  int left_, top_;
  // The depths belong to one square, so figures side by side can't hide each other.
  std::vector<double> nearest_ = std::vector<double>(kSquare * kSquare, -HUGE_VAL);
};

} // namespace

cmr::Rgba Draw(const std::vector<std::vector<Figure>>& rows) {
  std::size_t columns = 0;
  for (const std::vector<Figure>& row : rows) columns = std::max(columns, row.size());
  // The widest row sets the width. Places after the end of a shorter row get no canvas, and so not
  // even the ground.
  cmr::Rgba picture = {static_cast<int>(columns) * kSquare, static_cast<int>(rows.size()) * kSquare,
                       base::Bytes(columns * rows.size() * kSquare * kSquare * 4)};
  for (std::size_t row = 0; row < rows.size(); ++row) {
    const Mat34 view = ViewOf(rows[row]);
    for (std::size_t column = 0; column < rows[row].size(); ++column) {
      Canvas canvas(picture, static_cast<int>(column) * kSquare, static_cast<int>(row) * kSquare);
      for (const Shape& shape : rows[row][column]) canvas.Draw(shape, view);
    }
  }
  return picture;
}

} // namespace cmr_probe
