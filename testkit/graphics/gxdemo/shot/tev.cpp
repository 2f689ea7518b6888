// Every TEV operation in a column of its own, with inputs that are greater, equal and less in the rows.
#include <algorithm>
#include <cmath>

#include <fmt/format.h>

#include "duvire/gx/api/gx.h"
#include "testkit/graphics/gxdemo/shot/shot.h"
#include "testkit/graphics/scenes.h"

namespace gxdemo {
namespace {

struct Operation {
  GXTevOp op;
  GXTevBias bias = GX_TB_ZERO;
  GXTevScale scale = GX_CS_SCALE_1;
};

constexpr Operation kOperations[]{{GX_TEV_ADD},
                                  {GX_TEV_ADD, GX_TB_SUBHALF, GX_CS_SCALE_4},
                                  {GX_TEV_ADD, GX_TB_ADDHALF, GX_CS_DIVIDE_2},
                                  {GX_TEV_SUB, GX_TB_ADDHALF, GX_CS_SCALE_2},
                                  {GX_TEV_COMP_R8_GT},
                                  {GX_TEV_COMP_R8_EQ},
                                  {GX_TEV_COMP_GR16_GT},
                                  {GX_TEV_COMP_GR16_EQ},
                                  {GX_TEV_COMP_BGR24_GT},
                                  {GX_TEV_COMP_BGR24_EQ},
                                  {GX_TEV_COMP_RGB8_GT},
                                  {GX_TEV_COMP_RGB8_EQ}};

constexpr GXColor kB{100, 120, 140, 160}, kC{150, 100, 200, 120}, kD{30, 50, 20, 40};
constexpr GXColor kAs[]{kB, {101, 119, 140, 161}, {100, 121, 139, 159}, {100, 120, 141, 160}, {10, 250, 60, 220}};

double Combine(const Operation& operation, const Rgba& a, std::size_t channel) {
  const Rgba b = ToRgba(kB);
  const double c = ToRgba(kC)[channel], d = ToRgba(kD)[channel];
  if (operation.op <= GX_TEV_SUB) {
    constexpr double kBiases[]{0, 127.5, -127.5}, kScales[]{1, 2, 4, 0.5};
    const double mixed = std::lerp(a[channel], b[channel], c / 255);
    const double sum = d + (operation.op == GX_TEV_SUB ? -mixed : mixed) + kBiases[operation.bias];
    return std::clamp(sum * kScales[operation.scale], 0.0, 255.0);
  }
  const auto compared = [&](const Rgba& v) {
    const double widths[]{v[0], v[0] + 256 * v[1], v[0] + 256 * v[1] + 65536 * v[2], v[channel]};
    return widths[(operation.op - GX_TEV_COMP_R8_GT) / 2];
  };
  const bool holds = operation.op % 2 == 0 ? compared(a) > compared(b) : compared(a) == compared(b);
  return d + (holds ? c : 0);
}

Marks DrawGrid() {
  testkit::UseColoredVertices();
  GXSetTevColorIn(GX_TEVSTAGE0, GX_CC_C0, GX_CC_C1, GX_CC_RASC, GX_CC_KONST);
  GXSetTevAlphaIn(GX_TEVSTAGE0, GX_CA_A0, GX_CA_A1, GX_CA_RASA, GX_CA_KONST);
  GXSetTevColor(GX_TEVREG1, kB);
  GXSetTevKColor(GX_KCOLOR2, kD);
  GXSetTevKColorSel(GX_TEVSTAGE0, GX_TEV_KCSEL_K0 + 2);
  GXSetTevKAlphaSel(GX_TEVSTAGE0, GX_TEV_KASEL_K0_A + 2);

  Marks marks;
  for (float x = 20; const Operation& operation : kOperations) {
    GXSetTevColorOp(GX_TEVSTAGE0, operation.op, operation.bias, operation.scale, true, GX_TEVPREV);
    GXSetTevAlphaOp(GX_TEVSTAGE0, operation.op, operation.bias, operation.scale, true, GX_TEVPREV);
    for (float y = 20; const GXColor a : kAs) {
      GXSetTevColor(GX_TEVREG0, a);
      testkit::DrawRect({x, y, x + 40, y + 40}, kC);
      Mark& mark = marks.emplace_back(Mark{fmt::format("operation {}", +operation.op), x + 20, y + 20});
      for (std::size_t channel = 0; channel < 4; ++channel)
        mark.color[channel] = Combine(operation, ToRgba(a), channel);
      y += 50;
    }
    x += 50;
  }
  return marks;
}

const Shot kTev{"tev", DrawGrid};

} // namespace
} // namespace gxdemo
