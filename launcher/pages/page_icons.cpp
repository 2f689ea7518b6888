// The small line drawings beside the pages' names.
#include "launcher/frame.h"

#include <algorithm>
#include <numbers>

namespace launcher {
namespace {

// Draws a small line picture for a page. DrawPageIcon sets up a Pen for the square at the given
// corner and picks one drawing function by the page. These give points from 0 to 1, with y growing
// downwards, and the Pen turns them into pixels and adds them to the draw list at once. Nothing is
// kept from one icon to the next.
constexpr float kPi = std::numbers::pi_v<float>;

// Draws in a square whose sides have the length 1.
class Pen {
public:
  // Strokes grow with the icon but stay at least 1.5 pixels thick: a size of 18 gives 1.62, and a
  // size of 12 would give 1.08 and gets 1.5.
  Pen(ImDrawList& list, ImVec2 corner, float size, ImU32 colour)
      : list_(list), corner_(corner), size_(size), thickness_(std::max(0.09F * size, 1.5F)), colour_(colour) {}

  void Circle(ImVec2 centre, float radius) { list_.AddCircle(At(centre), radius * size_, colour_, 0, thickness_); }
  void Dot(ImVec2 centre, float radius) { list_.AddCircleFilled(At(centre), radius * size_, colour_); }
  void Line(ImVec2 from, ImVec2 to) { list_.AddLine(At(from), At(to), colour_, thickness_); }
  void Box(ImVec2 from, ImVec2 to, float rounding) {
    list_.AddRect(At(from), At(to), colour_, rounding * size_, 0, thickness_);
  }
  // Angles are in radians from the right, and grow clockwise because y points down. PathArcTo only
  // gathers points; PathStroke draws them and empties the path for the next shape.
  void Arc(ImVec2 centre, float radius, float from, float to) {
    list_.PathArcTo(At(centre), radius * size_, from, to);
    list_.PathStroke(colour_, 0, thickness_);
  }
  // The last corner is joined to the first by the closed flag, so the first isn't repeated in the
  // list.
  void Shape(std::initializer_list<ImVec2> corners) {
    for (const ImVec2& corner : corners) list_.PathLineTo(At(corner));
    list_.PathStroke(colour_, ImDrawFlags_Closed, thickness_);
  }

private:
  // With the corner at (14, 100) and a size of 18, the middle (0.5, 0.5) lands on (23, 109). Radii
  // and roundings are lengths, so they are only multiplied by the size.
  ImVec2 At(ImVec2 point) const { return {corner_.x + point.x * size_, corner_.y + point.y * size_}; }

  // Not owned: the list must outlive the Pen.
  ImDrawList& list_;
  ImVec2 corner_;
  float size_;
  float thickness_;
  ImU32 colour_;
};

void DrawDisc(Pen& pen) {
  pen.Circle({0.5F, 0.5F}, 0.45F);
  pen.Circle({0.5F, 0.5F}, 0.14F);
  pen.Arc({0.5F, 0.5F}, 0.3F, -kPi / 2, 0); // a reflection
}

void DrawCrate(Pen& pen) {
  pen.Box({0.08F, 0.3F}, {0.92F, 0.92F}, 0.06F);
  pen.Line({0.5F, 0.06F}, {0.5F, 0.66F});
  pen.Line({0.3F, 0.48F}, {0.5F, 0.68F});
  pen.Line({0.7F, 0.48F}, {0.5F, 0.68F});
}

void DrawStar(Pen& pen) {
  // Points and notches take turns, clockwise from the top.
  pen.Shape({{0.5F, 0.04F},
             {0.63F, 0.36F},
             {0.97F, 0.38F},
             {0.71F, 0.6F},
             {0.79F, 0.94F},
             {0.5F, 0.75F},
             {0.21F, 0.94F},
             {0.29F, 0.6F},
             {0.03F, 0.38F},
             {0.37F, 0.36F}});
}

void DrawSliders(Pen& pen) {
  constexpr float kKnobs[] = {0.68F, 0.3F, 0.56F};
  for (int i = 0; i < 3; ++i) {
    // The three lines lie at 0.17, 0.5 and 0.83.
    const float y = 0.17F + 0.33F * static_cast<float>(i);
    pen.Line({0.04F, y}, {0.96F, y});
    pen.Dot({kKnobs[i], y}, 0.13F);
  }
}

void DrawController(Pen& pen) {
  pen.Box({0.02F, 0.22F}, {0.98F, 0.8F}, 0.28F);
  pen.Line({0.2F, 0.51F}, {0.42F, 0.51F});
  pen.Line({0.31F, 0.4F}, {0.31F, 0.62F});
  pen.Dot({0.64F, 0.58F}, 0.07F);
  pen.Dot({0.78F, 0.44F}, 0.07F);
}

void DrawPuzzlePiece(Pen& pen) {
  pen.Box({0.05F, 0.28F}, {0.72F, 0.95F}, 0.06F);
  // Half circles standing on the box's edges: this one bulges up from the top edge at 0.28, the
  // next one to the right from the edge at 0.72.
  pen.Arc({0.38F, 0.28F}, 0.17F, kPi, 2 * kPi);
  pen.Arc({0.72F, 0.62F}, 0.17F, -kPi / 2, kPi / 2);
}

void DrawCard(Pen& pen) {
  pen.Shape({{0.1F, 0.05F}, {0.68F, 0.05F}, {0.9F, 0.27F}, {0.9F, 0.95F}, {0.1F, 0.95F}});
  pen.Box({0.28F, 0.55F}, {0.72F, 0.95F}, 0);
  pen.Line({0.32F, 0.05F}, {0.32F, 0.28F});
}

void DrawReport(Pen& pen) {
  pen.Box({0.12F, 0.04F}, {0.88F, 0.96F}, 0.08F);
  for (const float y : {0.3F, 0.5F}) pen.Line({0.3F, y}, {0.7F, y});
  pen.Line({0.3F, 0.7F}, {0.52F, 0.7F});
}

} // namespace

void DrawPageIcon(ImDrawList& list, Page page, ImVec2 corner, float size, ImU32 colour) {
  Pen pen(list, corner, size, colour);
  // A page without a case here gets no picture.
  switch (page) {
  case Page::kDisc:
    return DrawDisc(pen);
  case Page::kExtra:
    return DrawCrate(pen);
  case Page::kPreset:
    return DrawStar(pen);
  case Page::kSettings:
    return DrawSliders(pen);
  case Page::kControls:
    return DrawController(pen);
  case Page::kMods:
    return DrawPuzzlePiece(pen);
  case Page::kSave:
    return DrawCard(pen);
  case Page::kReports:
    return DrawReport(pen);
  }
}

} // namespace launcher
