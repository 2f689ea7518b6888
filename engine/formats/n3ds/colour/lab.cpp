/*
 * Converts colours between sRGB and Lab by way of linear light and XYZ, and splits Lab into
 * lightness, chroma and hue. The way to Lab runs through linear and compress, the way back through
 * expand and encoded, which undo them in reverse order.
 */
#include "engine/formats/n3ds/colour/lab.h"

#include "engine/formats/n3ds/colour/pixels.h"
#include "engine/formats/n3ds/numbers/detmath.h"

namespace n3ds::kqi {
namespace {

// Y of the white is 1 and needs no constant.
constexpr double kWhiteX = 0.95047, kWhiteZ = 1.08883;
// Near black the cube root gives way to a line.
constexpr double kKnee = 0.008856, kSlope = 7.787, kOffset = 0.13793103448275862;

double work_out_linear(double channel) {
  const double c = channel / 255;
  return c <= 0.04045 ? c / 12.92 : dm::pow((c + 0.055) / 1.055, 2.4);
}

double linear(double channel) {
  static const std::array<double, 256> table = [] {
    std::array<double, 256> values;
    for (std::size_t i = 0; i < values.size(); ++i) values[i] = work_out_linear(static_cast<double>(i));
    return values;
  }();
  const std::uint8_t byte = cmr::saturated<std::uint8_t>(channel);
  // Whole values from 0 to 255 come from the table. Others, such as 127.5, differ from their byte
  // and are worked out.
  return byte == channel ? table[byte] : work_out_linear(channel);
}

double encoded(double light) {
  // Lab can describe colours outside sRGB, whose light may be negative; the power must not see
  // that.
  const double c = clamp01(light);
  return std::clamp((c <= 0.0031308 ? 12.92 * c : dm::pow(c, 0.4166666666666667) * 1.055 - 0.055) * 255, 0.0, 255.0);
}

// Black gives kOffset, which is 16/116, so its lightness 116 * y - 16 comes to 0.
double compress(double t) { return t > kKnee ? dm::cbrt(t) : t * kSlope + kOffset; }

double expand(double f) {
  // The cube is compared, not `f`, so both directions change over at the same knee.
  const double cube = dm::pow(f, 3);
  return cube > kKnee ? cube : (f - kOffset) / kSlope;
}

} // namespace

Vec3 rgb_to_lab(const Vec3& rgb) {
  const Vec3 light = each_channel(rgb, linear);
  const double x = compress(dot({0.4124564, 0.3575761, 0.1804375}, light) / kWhiteX);
  const double y = compress(dot({0.2126729, 0.7151522, 0.072175}, light));
  const double z = compress(dot({0.0193339, 0.119192, 0.9503041}, light) / kWhiteZ);
  return {116 * y - 16, (x - y) * 500, (y - z) * 200};
}

Vec3 lab_to_rgb(const Vec3& lab) {
  const double y = (lab[0] + 16) / 116;
  // Solves the formulas of rgb_to_lab backwards: a = (x - y) * 500 gives x = y + a / 500, and
  // likewise for z.
  const Vec3 xyz = {expand(y + lab[1] / 500) * kWhiteX, expand(y), expand(y - lab[2] / 200) * kWhiteZ};
  return {encoded(dot({3.2404548360214087, -1.5371388501025751, -0.498531546868481}, xyz)),
          encoded(dot({-0.9692663898756538, 1.876010928842491, 0.041556082346673545}, xyz)),
          encoded(dot({0.05564341960421367, -0.20402585426769818, 1.057225162457929}, xyz))};
}

double chroma_of(const Vec3& lab) { return dm::hypot(lab[1], lab[2]); }

double hue_of(const Vec3& lab) { return dm::atan2(lab[2], lab[1]) * kDegreesPerRadian; }

Vec3 lab_from(double lightness, double chroma, double hue) {
  return {lightness, dm::cos(hue * kRadiansPerDegree) * chroma, dm::sin(hue * kRadiansPerDegree) * chroma};
}

} // namespace n3ds::kqi
