// Exact only when every operation is rounded by itself: keep each grouping, and never fuse a product with a sum.
#include "engine/formats/n3ds/numbers/detmath.h"

#include <cmath>

namespace dm {
namespace {

// Constants that need more than one double are the sum of their parts.
constexpr double kTwoOverPi = 0x1.45f306dc9c883p-1;
// Pi / 2 in four parts. Near a multiple of a quarter turn the leading digits cancel, and the later
// parts supply the ones that are left.
constexpr double kHalfPi[] = {0x1.921fb54442d18p+0, 0x1.1a62633145c07p-54, -0x1.f1976b7ed8fbcp-110,
                              0x1.4cf98e804177dp-164};
constexpr double kOneOverLn2 = 0x1.71547652b82fep+0;
constexpr double kLn2[] = {0x1.62e42fefa39efp-1, 0x1.abc9e3b39803fp-56, 0x1.7b57a079a1934p-111};

// A number as the sum of two doubles; `hi` is the double nearest to it.
struct DD {
  // `lo` holds what rounding took from `hi`.
  double hi, lo;
};

DD neg(DD a) { return {-a.hi, -a.lo}; }

// The result of one operation, and its rounding error.
DD two_sum(double a, double b) {
  double s = a + b, v = s - a;
  return {s, (a - (s - v)) + (b - v)};
}
// Like `two_sum`, for a difference.
DD two_diff(double a, double b) {
  double s = a - b, v = s - a;
  return {s, (a - (s - v)) - (b + v)};
}
// Needs `a` to be at least as large as `b` in magnitude, or zero; otherwise the error is wrong.
DD fast_two_sum(double a, double b) {
  double s = a + b;
  return {s, b - (s - a)};
}

DD two_prod(double a, double b) {
  const double p = a * b;
  // Multiplying by 2^27 + 1 splits a double into two halves short enough for their products to be
  // exact. The factor must not overflow, so inputs have to stay below about 1e300.
  const double ta = 134217729.0 * a, ah = ta - (ta - a), al = a - ah;
  const double tb = 134217729.0 * b, bh = tb - (tb - b), bl = b - bh;
  return {p, (((ah * bh - p) + ah * bl) + al * bh) + al * bl};
}

DD join(DD s, DD t) { // the shared tail of dd_add and dd_sub
  // Renormalises after each part, so that `hi` is the rounded sum again before the smallest part
  // comes in.
  s = fast_two_sum(s.hi, s.lo + t.hi);
  return fast_two_sum(s.hi, s.lo + t.lo);
}

DD dd_add(DD a, DD b) { return join(two_sum(a.hi, b.hi), two_sum(a.lo, b.lo)); }
DD dd_sub(DD a, DD b) { return join(two_diff(a.hi, b.hi), two_diff(a.lo, b.lo)); }
DD dd_add_d(DD a, double d) {
  DD s = two_sum(a.hi, d);
  return fast_two_sum(s.hi, s.lo + a.lo);
}
DD dd_mul(DD a, DD b) {
  DD p = two_prod(a.hi, b.hi);
  // The product of the two `lo` parts is left out, being too small to matter.
  return fast_two_sum(p.hi, p.lo + (a.hi * b.lo + a.lo * b.hi));
}
DD mul_d(DD a, double d) {
  DD p = two_prod(a.hi, d);
  return fast_two_sum(p.hi, p.lo + a.lo * d);
}
DD dd_sqr(DD a) {
  DD p = two_prod(a.hi, a.hi);
  return fast_two_sum(p.hi, 2 * (a.hi * a.lo) + p.lo);
}
DD dd_div(DD a, DD b) {
  // Long division: each quotient is a plain double taken from what the one before left over.
  const double q1 = a.hi / b.hi;
  DD r = dd_sub(a, mul_d(b, q1));
  const double q2 = r.hi / b.hi;
  r = dd_sub(r, mul_d(b, q2));
  const double q3 = r.hi / b.hi;
  return dd_add_d(fast_two_sum(q1, q2), q3);
}

// Adds the small correction `c` to the guess `g`, so that the sum is rounded just once.
double round_once(double g, double c) { return dd_add({g, 0}, {c, 0}).hi; }

// The entries are for the multiples of 1/64 within an eighth of a turn of 0.
struct SinCosTable {
  // Entry j + 51 is for the angle j / 64. The last, 51 / 64 = 0.797, lies just beyond an eighth of
  // a turn, 0.785.
  DD sine[103], cosine[103];
  DD sixth{(1.0 / 6), 0x1.5555555555555p-57};
  DD twenty_fourth{(1.0 / 24), 0x1.5555555555555p-59};
  static DD series(DD first, DD a2, int n) {
    DD sum = first, term = first;
    for (int k = 0; k < 14; ++k, n += 2) {
      // Each term is the last one times a2 / (n * (n - 1)), with alternating signs. Starting at n
      // = 3 from the angle gives the sine, at n = 2 from 1 the cosine.
      term = dd_div(dd_mul(term, a2), {static_cast<double>(n * (n - 1)), 0});
      sum = k % 2 ? dd_add(sum, term) : dd_sub(sum, term);
    }
    return sum;
  }
  SinCosTable() {
    for (int j = -51; j <= 51; ++j) {
      DD a{j / 64.0, 0}, a2 = dd_sqr(a);
      sine[j + 51] = series(a, a2, 3);
      cosine[j + 51] = series({1, 0}, a2, 2);
    }
  }
};
const SinCosTable& sin_cos_table() {
  // Built on the first call, and only once even if several threads call together.
  static const SinCosTable t;
  return t;
}

struct ExpTable {
  DD inverse_factorial[12];
  ExpTable() {
    DD f{1, 0};
    inverse_factorial[0] = f;
    for (int n = 1; n < 12; ++n) {
      f = mul_d(f, n);
      inverse_factorial[n] = dd_div({1, 0}, f);
    }
  }
};
const ExpTable& exp_table() {
  static const ExpTable t;
  return t;
}

// Takes whole quarter turns off, then the nearest angle of the table; short series do for the rest.
void sincos_dd(double x, DD& sine, DD& cosine) {
  // For x = 2, k is 1 and the rest is 0.4292; the nearest table angle is 27 / 64, which leaves
  // 0.0073.
  const double k = std::nearbyint(x * kTwoOverPi);
  DD r{x, 0};
  if (k != 0) {
    // The largest part goes first, and `two_prod` keeps the rounding error of each product.
    r = dd_sub(r, two_prod(k, kHalfPi[0]));
    r = dd_sub(r, two_prod(k, kHalfPi[1]));
    r = dd_sub(r, two_prod(k, kHalfPi[2]));
    r = dd_sub(r, {k * kHalfPi[3], 0});
  }
  double j = std::nearbyint(64 * r.hi);
  // Keeps the index inside the table.
  j = j < -51 ? -51 : j > 51 ? 51 : j;
  const DD t = dd_sub(r, {j / 64, 0});
  const double v = t.hi, w = v * v;
  // The terms from the fifth power on are so small that plain doubles do for them; the lower ones
  // need both parts.
  const double sine_tail = (((1.0 / 362880) * w + (-1.0 / 5040)) * w + (1.0 / 120)) * ((v * w) * w);
  const double cosine_tail = (((-1.0 / 3628800) * w + (1.0 / 40320)) * w + (-1.0 / 720)) * ((w * w) * w);
  const DD t2 = dd_sqr(t), t3 = dd_mul(t, t2), t4 = dd_sqr(t2);
  const SinCosTable& table = sin_cos_table();
  const DD st = dd_add(dd_sub(t, dd_mul(t3, table.sixth)), {sine_tail, 0});
  const DD ct = dd_add(dd_add(dd_sub({1, 0}, dd_mul(t2, {0.5, 0})), dd_mul(t4, table.twenty_fourth)), {cosine_tail, 0});
  const DD sa = table.sine[static_cast<int>(j) + 51], ca = table.cosine[static_cast<int>(j) + 51];
  // The sum formulas put the table angle and the small rest together again.
  const DD s = dd_add(dd_mul(sa, ct), dd_mul(ca, st)), c = dd_sub(dd_mul(ca, ct), dd_mul(sa, st));
  // Each quarter turn makes the sine a cosine and the cosine a negative sine. The mask works for
  // negative k as well: -1 gives 3.
  switch (static_cast<long long>(k) & 3) {
  case 0:
    sine = s;
    cosine = c;
    break;
  case 1:
    sine = c;
    cosine = neg(s);
    break;
  case 2:
    sine = neg(s);
    cosine = neg(c);
    break;
  default:
    sine = neg(c);
    cosine = s;
  }
}

// Takes whole powers of two off, sums the series for a 256th of the rest, and squares that eight times.
DD exp_dd(DD a) {
  const double k = std::nearbyint(a.hi * kOneOverLn2);
  DD r = a;
  if (k != 0) {
    r = dd_sub(r, two_prod(k, kLn2[0]));
    r = dd_sub(r, two_prod(k, kLn2[1]));
    r = dd_sub(r, {k * kLn2[2], 0});
  }
  // A 256th is a power of two, so this scaling is exact.
  r = {r.hi * 0.00390625, r.lo * 0.00390625};
  const DD* f = exp_table().inverse_factorial;
  const double x = r.hi;
  const double tail = (((x * (x * x)) * x) * x) * (((f[8].hi * x + f[7].hi) * x + f[6].hi) * x + f[5].hi);
  const DD r2 = dd_sqr(r), r3 = dd_mul(r, r2), r4 = dd_sqr(r2);
  // Sums e^r - 1, not e^r, so that the small digits aren't lost against the 1.
  DD s = dd_add(dd_add(dd_add(r, dd_mul(r2, f[2])), dd_mul(r3, f[3])), dd_add(dd_mul(r4, f[4]), {tail, 0}));
  // With s = e^r - 1, squaring e^r turns s into 2s + s * s. Eight rounds undo the 256th, and the 1
  // comes back last.
  for (int i = 0; i < 8; ++i) s = dd_add(dd_mul(s, {2, 0}), dd_sqr(s));
  s = dd_add({1, 0}, s);
  return {std::ldexp(s.hi, static_cast<int>(k)), std::ldexp(s.lo, static_cast<int>(k))};
}

DD log_dd(double x) {
  const double g = std::log(x);
  // x * e^-g is 1 + u with a tiny u, so the logarithm is g + u - u^2 / 2 + u^3 / 3.
  const DD u = dd_sub(mul_d(exp_dd({-g, 0}), x), {1, 0});
  const double h = u.hi, v = ((h * h) * h) * (1.0 / 3) + (-0.5 * h) * h;
  return dd_add(dd_add({g, 0}, u), {v, 0});
}

} // namespace

double sin(double x) {
  // Zero goes to the library, which keeps its sign.
  if (x == 0 || !std::isfinite(x) || std::fabs(x) > 100000) return std::sin(x);
  DD s, c;
  sincos_dd(x, s, c);
  return s.hi;
}

double cos(double x) {
  if (!std::isfinite(x) || std::fabs(x) > 100000) return std::cos(x);
  DD s, c;
  sincos_dd(x, s, c);
  return c.hi;
}

// The inverse functions correct the guess of the standard library by one Newton step.
double atan2(double y, double x) {
  const double g = std::atan2(y, x);
  if (!std::isfinite(x) || !std::isfinite(y) || y == 0 || x == 0) return g;
  DD s, c;
  sincos_dd(g, s, c);
  // The quotient is the tangent of the angle still missing from g, which for so small an angle is
  // the angle itself.
  return round_once(g, dd_sub(mul_d(c, y), mul_d(s, x)).hi / dd_add(mul_d(c, x), mul_d(s, y)).hi);
}

double asin(double x) {
  const double g = std::asin(x);
  // At 1 and -1 the cosine in the divisor below vanishes, and beyond them there is no result.
  if (!std::isfinite(x) || x == 0 || std::fabs(x) >= 1) return g;
  DD s, c;
  sincos_dd(g, s, c);
  return round_once(g, -dd_sub(s, {x, 0}).hi / c.hi);
}

double acos(double x) {
  const double g = std::acos(x);
  if (!std::isfinite(x) || std::fabs(x) >= 1) return g;
  DD s, c;
  sincos_dd(g, s, c);
  // The cosine falls as the angle grows, so the sign is the opposite of the one in `asin`.
  return round_once(g, dd_sub(c, {x, 0}).hi / s.hi);
}

double hypot(double a, double b) {
  const double fa = std::fabs(a), fb = std::fabs(b);
  // The limits keep the squares from overflowing, or from both sinking too low to carry their
  // errors.
  if (!std::isfinite(a) || !std::isfinite(b) || a == 0 || b == 0 || fa > 1e150 || fb > 1e150 ||
      (fa < 1e-150 && fb < 1e-150))
    return std::hypot(a, b);
  const DD s = dd_add(two_prod(b, b), two_prod(a, a));
  const double g = std::sqrt(s.hi);
  return round_once(g, dd_sub(s, two_prod(g, g)).hi / (g * 2));
}

double exp(double x) {
  // Overflow and underflow are left to the library.
  if (!std::isfinite(x) || std::fabs(x) > 700) return std::exp(x);
  return x == 0 ? 1.0 : exp_dd({x, 0}).hi;
}

double log(double x) {
  if (!std::isfinite(x) || x < 1e-300 || x == 1 || x > 1e300) return std::log(x); // above 1e300: left to the library
  return log_dd(x).hi;
}

double pow(double base, double exponent) {
  if (!std::isfinite(base) || base == 1 || exponent == 0 || base == 0 || !std::isfinite(exponent))
    return std::pow(base, exponent);
  if (exponent == 1) return base;
  if (exponent == 2) return base * base;
  if (base > 0 && exponent == 0.5) return std::sqrt(base);
  bool odd = false;
  if (base < 0) {
    const double m = std::fabs(exponent);
    // A negative base with a fractional exponent has no real result; the library decides what to
    // return.
    if (m != std::trunc(m)) return std::pow(base, exponent);
    // For 5 this is 5 - 2 * 2 = 1. The size is worked out without the sign, which an odd exponent
    // brings back at the end.
    odd = m - 2 * std::trunc(m / 2) == 1;
  }
  double a = std::fabs(base), r;
  if (exponent == 3) {
    // Cubes skip the logarithm: the square keeps its error until the last product.
    r = mul_d(two_prod(a, a), a).hi;
  } else {
    // Stays inside the range that `log_dd` handles, as the next test does for `exp_dd`.
    if (a < 1e-290 || a > 1e290) return std::pow(base, exponent);
    const DD d = mul_d(log_dd(a), exponent);
    if (std::fabs(d.hi) > 690) return std::pow(base, exponent);
    r = exp_dd(d).hi;
  }
  return odd ? -r : r;
}

double cbrt(double x) {
  const double g = std::cbrt(x);
  if (x == 0 || !std::isfinite(x)) return g;
  // The Newton step (g^3 - x) / (-3g^2), with the cube kept in two parts because it almost cancels
  // against x.
  return round_once(g, dd_sub(mul_d(two_prod(g, g), g), {x, 0}).hi / ((g * g) * -3));
}

} // namespace dm
