/*
 * Changes the colours of whole pictures: each public function takes a picture and gives back a new
 * one of the same size. Those that go through `map_colours` keep the alpha they are given, while
 * the fire and lure ones set it. Where a change depends on the whole picture, as in `cheek_boost`,
 * `whiten` and `bake_emission`, a first pass gathers its figures before a second changes pixels.
 * `apply_fix` works mainly in hue, saturation and value, and `hand_tune` in Lab with rows of
 * `creature_rules()`.
 */
#include "engine/formats/n3ds/colour/tints.h"

#include "engine/formats/cmr/errors.h"
#include "engine/formats/n3ds/colour/creature_rules.h"
#include "engine/formats/n3ds/colour/lab.h"
#include "engine/formats/n3ds/colour/pixels.h"
#include "engine/formats/n3ds/numbers/detmath.h"

#include <optional>

namespace n3ds::kqi {
namespace {

Vec3 spread_around(const Vec3& colour, double centre, double factor) {
  return each_channel(colour, [&](double c) { return (c - centre) * factor + centre; });
}

double spread_of(const Vec3& colour) { return std::ranges::max(colour) - std::ranges::min(colour); }

double saturation_of(const Vec3& colour) { return spread_of(colour) / std::max(1e-6, std::ranges::max(colour)); }

double largest_difference(const Vec3& a, const Vec3& b) {
  return std::ranges::max(each_channel(minus(a, b), [](double c) { return std::fabs(c); }));
}

// Finds the commonest colour among the pixels that show, to five bits a channel.
std::optional<Vec3> dominant_colour(const Rgba& picture) {
  std::vector<int> counts(1 << 15);
  for (std::size_t i = 0; i < pixel_count(picture); ++i) {
    const Vec3 steps = each_channel(colour_at(picture, i), [](double c) { return std::floor(c / 8); });
    if (alpha_at(picture, i) > 128) ++counts[static_cast<std::size_t>(dot(steps, {1024, 32, 1}))];
  }
  const auto most = std::ranges::max_element(counts);
  if (*most == 0) return std::nullopt;
  const auto key = static_cast<int>(most - counts.begin());
  return Vec3{(key >> 10) * 8 + 4.0, (key >> 5 & 31) * 8 + 4.0, (key & 31) * 8 + 4.0};
}

Rgba sized_like(const Rgba& picture, const Rgba& other) {
  if (picture.width == other.width && picture.height == other.height) return picture;
  return cmr::gx_resize(picture, other.width, other.height);
}

// The values are whole numbers, so their sum is exact in any order.
double mean_channel(const Rgba& picture) {
  double sum = 0;
  for (std::size_t i = 0; i < pixel_count(picture); ++i) sum += dot(colour_at(picture, i), {1, 1, 1});
  // Needs at least one pixel, or this is 0 / 0; `bake_emission` returns early for an empty glow.
  return sum / static_cast<double>(3 * pixel_count(picture));
}

struct Hsv {
  double hue;
  double saturation;
  double value;
};

Hsv hsv_of(const Vec3& colour) {
  const Vec3 unit = over(colour, 255);
  const auto [r, g, b] = unit;
  const double value = std::ranges::max(unit), spread = std::max(1e-6, spread_of(unit));
  // For (200, 100, 150) red is largest and (g - b) / spread is -0.5, which wraps to 5.5 and gives
  // hue 330. Greys get hue 0.
  const double sixths = r == value   ? wrapped((g - b) / spread, 6)
                        : g == value ? (b - r) / spread + 2
                                     : (r - g) / spread + 4;
  return {sixths * 60, saturation_of(unit), value};
}

Vec3 colour_of(const Hsv& hsv) {
  const double sixths = wrapped(hsv.hue, 360) / 60;
  const double c = hsv.saturation * hsv.value, x = c * (1 - std::fabs(wrapped(sixths, 2) - 1));
  const Vec3 sectors[] = {{c, x, 0}, {x, c, 0}, {0, c, x}, {0, x, c}, {x, 0, c}, {c, 0, x}};
  // The smallest channel is `value - c`, which is added to each part. The `min` keeps a hue that
  // rounds up to 360 inside the table.
  return each_channel(sectors[std::min(static_cast<int>(sixths), 5)],
                      [&](double part) { return (part + (hsv.value - c)) * 255; });
}

// Changes the colours that are inside all three ranges.
struct Retone {
  std::optional<double> hue;
  double sat_mul = 1;
  double sat_min = 0;
  double val_mul = 1;
  double val_add = 0;
  Range hues = {0, 360};
  Range saturations = {0, 1};
  Range values = {0, 1};
};

bool is_inside(double x, const Range& range) { return range.low <= x && x <= range.high; }

Rgba retone(const Rgba& picture, const Retone& how) {
  return map_colours(picture, [&](const Vec3& colour) {
    Hsv hsv = hsv_of(colour);
    if (is_inside(hsv.hue, how.hues) && is_inside(hsv.saturation, how.saturations) &&
        is_inside(hsv.value, how.values)) {
      // The floor applies after the multiplier: with fix 0 a saturation of 0.2 becomes 0.6 and is
      // then raised to 0.82.
      hsv = {how.hue.value_or(hsv.hue), clamp01(std::max(how.sat_min, hsv.saturation * how.sat_mul)),
             clamp01(how.val_mul * hsv.value + how.val_add)};
    }
    // Colours outside the ranges make the trip to HSV and back too; rounding brings them back to
    // their bytes.
    return rounded(colour_of(hsv));
  });
}

Rgba whiten(const Rgba& picture) {
  double brightest = 1e-6;
  for (std::size_t i = 0; i < pixel_count(picture); ++i)
    brightest = std::max(brightest, luma(over(colour_at(picture, i), 255)));
  return map_colours(picture, [&](const Vec3& colour) {
    // Runs from 0.7905 for black to 0.85 for the brightest pixel; 15% of the pixel's own colour is
    // added to that.
    const double white = (luma(over(colour, 255)) / brightest * (1 - 0.93) + 0.93) * 0.85;
    return rounded(each_channel(colour, [&](double c) { return (c / 255 * (1 - 0.85) + white) * 255; }));
  });
}

// Gives 1 inside the range, falling to 0 over `fade` at both ends.
double weight_in(const std::optional<Range>& range, double x, double fade) {
  // For 40 to 60 with a fade of 6, 37 gives (37 - 34) / 6 = 0.5.
  return range ? clamp01((x - (range->low - fade)) / fade) * clamp01(((range->high + fade) - x) / fade) : 1;
}

double hue_weight_in(const std::optional<Range>& range, double hue) {
  if (!range) return 1;
  // Takes the shorter way round the circle: hue 350 lies 20 from a centre of 10, not 340.
  const double away = std::fabs(wrapped((hue - (range->low + range->high) * 0.5) + 180, 360) - 180);
  return clamp01((((range->high - range->low) * 0.5 + 12) - away) / 12);
}

Vec3 tuned(const Vec3& lab, const HandRule& rule) {
  const double chroma = chroma_of(lab), hue = wrapped(hue_of(lab), 360);
  // The three weights multiply, so a colour that lies outside one range, past its fade, does not
  // move at all.
  const double weight =
      (weight_in(rule.lightness, lab[0], 6) * weight_in(rule.chroma, chroma, 4)) * hue_weight_in(rule.hue, hue);
  const Vec3 goal = lab_from(std::clamp(lab[0] + rule.l_add, 0.0, 100.0), chroma * rule.c_mul, hue + rule.hue_add);
  return plus(lab, times(minus(goal, lab), weight));
}

} // namespace

Rgba light_tweak(const Rgba& picture, double amount) {
  std::array<double, 256> lighter;
  // An exponent below 1 lightens: at amount 1 it is 0.88, and 128 becomes 139. The table can be
  // indexed by colour because pictures hold whole bytes.
  for (std::size_t i = 0; i < lighter.size(); ++i)
    lighter[i] = dm::pow(static_cast<double>(i) / 255, 1 - 0.12 * amount);
  return map_colours(picture, [&](const Vec3& colour) {
    const Vec3 light = each_channel(colour, [&](double c) { return lighter[static_cast<std::size_t>(c)]; });
    return rounded(times(spread_around(light, luma(light), amount * 0.14 + 1), 255));
  });
}

Rgba fire_tint(const Rgba& picture) {
  return map_colours(with_alpha(picture, 255), [](const Vec3& colour) {
    const double heat = std::min(colour[0] / 255 * 1.7, 1.0);
    // Both ramps meet at (255, 150, 25) for a heat of 0.5, so there is no jump. Red alone sets the
    // heat, which is full from 150.
    if (heat < 0.5) return plus(times({20, 95, 10}, heat * 2), {235, 55, 15});
    return plus(times({0, 85, 95}, (heat - 0.5) * 2), {255, 150, 25});
  });
}

Rgba fire_alpha(const Rgba& picture) {
  Rgba out = picture;
  // Green of 55 or less becomes clear and 190 or more solid; 100 gives the root of 1/3, so 147.
  // `fire_tint` sets alpha to 255, so calling it afterwards would undo this.
  for (std::size_t i = 0; i < pixel_count(out); ++i)
    set_alpha(out, i, std::sqrt(clamp01((colour_at(out, i)[1] - 55) / 135)) * 255);
  return out;
}

Rgba lure_fill(const Rgba& picture) { return with_colour(with_alpha(picture, 255), {255, 250, 190}); }

Rgba steel_tint(const Rgba& picture, double strength) {
  // The detour through 1 drops low bits of the product, so shortening it could change the last
  // digits of a result.
  const Vec3 shift = each_channel({-0.1, -0.02, 0.12}, [&](double k) { return (k * strength + 1) - 1; });
  return map_colours(picture, [&](Vec3 colour) {
    const double greyness = clamp01(1 - spread_of(colour) / 40);
    for (std::size_t c = 0; c < 3; ++c) colour[c] *= greyness * shift[c] + 1;
    return rounded(colour);
  });
}

Rgba sat_boost(const Rgba& picture, double strength) {
  return map_colours(picture,
                     [&](const Vec3& colour) { return rounded(spread_around(colour, luma(colour), strength + 1)); });
}

Rgba cheek_boost(const Rgba& picture, double strength) {
  const std::optional<Vec3> dominant = dominant_colour(picture);
  if (!dominant) return picture;
  return map_colours(picture, [&](const Vec3& colour) {
    // Pixels within 15 of the dominant colour stay, and those 40 or more away get the whole boost.
    const double apart = clamp01((largest_difference(colour, *dominant) - 15) / 25);
    const double gain = clamp01(1 - saturation_of(colour) / 0.55) * (strength * 1.4) + 1;
    const Vec3 boosted = each_channel(spread_around(colour, dot(colour, {1, 1, 1}) / 3, gain),
                                      [](double c) { return std::clamp(c, 0.0, 255.0); });
    return rounded(plus(times(minus(boosted, colour), apart), colour));
  });
}

Rgba bake_emission(const Rgba& base, const Rgba& emission, double strength, const Rgba* reference) {
  if (base.pixels.empty() || emission.pixels.empty()) return base;
  const Rgba glow = sized_like(emission, base), unlit = reference ? sized_like(*reference, base) : Rgba{};
  // Only a strength of exactly 1 is lowered, and only for a glow whose mean is at least 12% of
  // full brightness.
  if (strength == 1 && mean_channel(glow) / 255 >= 0.12) strength = 0.3;
  // One pixel of alpha below 250 is enough for alpha to scale the light everywhere.
  const bool uses_alpha = alpha_share(glow, 0, 249) > 0;
  Rgba out = base;
  for (std::size_t i = 0; i < pixel_count(out); ++i) {
    Vec3 light = times(colour_at(glow, i), uses_alpha ? alpha_at(glow, i) / 255.0 : 1);
    // Where glow and reference differ by 10 or less nothing is added, and from 40 the light counts
    // fully.
    if (reference)
      light = times(light, clamp01((largest_difference(colour_at(glow, i), colour_at(unlit, i)) - 10) / 30));
    set_colour(out, i, plus(times(light, strength), colour_at(base, i)));
  }
  return out;
}

Rgba apply_fix(int fix, const Rgba& picture) {
  switch (fix) {
  case 0:
    return retone(picture, {.hue = 0, .sat_mul = 3, .sat_min = 0.82, .val_add = -0.04, .saturations = {0.18, 1}});
  case 1:
    return retone(picture, {.val_mul = 0.42, .saturations = {0, 0.3}, .values = {0, 0.62}});
  case 2:
    return retone(picture,
                  {.hue = 268, .sat_mul = 0.95, .val_mul = 0.88, .hues = {285, 350}, .saturations = {0.12, 1}});
  case 3:
    return whiten(picture);
  default:
    return retone(picture, {.hue = 338, .sat_mul = 1.6, .sat_min = 0.8, .val_add = 0.35});
  }
}

Rgba hand_tune(const Rgba& picture, const std::vector<int>& rules) {
  if (rules.empty()) return picture;
  return map_colours_once(picture, [&](const Vec3& colour) {
    Vec3 lab = rgb_to_lab(colour);
    // Each rule works on what the one before it left, so their order matters; rounding waits until
    // the end.
    for (const int rule : rules) lab = tuned(lab, cmr::list_at(creature_rules().hand_rules, rule));
    return rounded(lab_to_rgb(lab));
  });
}

} // namespace n3ds::kqi
