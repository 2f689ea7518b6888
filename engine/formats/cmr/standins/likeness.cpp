/*
 * Boils a battle-game model down to a few measurements and turns two sets of them into one number.
 * `gen4_features` parses the file, samples the idle action for the mean box and gathers the names;
 * `gen4_score` works on those results alone, so a model measured once can be compared with many
 * others. Names add to the score, while differences in shape, in size and in being airborne take
 * away from it.
 */
#include "engine/formats/cmr/standins/likeness.h"

#include "base/text.h"
#include "engine/formats/cmr/battle/eval.h"
#include "engine/formats/cmr/convert/convert.h"
#include "engine/formats/cmr/errors.h"
#include "engine/formats/cmr/support/model_work.h"

#include <algorithm>
#include <cmath>
#include <set>

namespace cmr {
namespace {

using Texts = std::vector<std::string>;

constexpr char kAirborneIdle[] = "kuchu_wait";
// A floor under each extent, so that a flat model leads to no logarithm of zero and no division by
// zero.
constexpr double kLeastExtent = 0.001;

int idle_action(const sdr::Sdr& model) {
  if (model.actions.empty()) fail("the model has no action");
  // The order matters: a model with both idles is measured in "wait". Without either, the first
  // action serves.
  for (const char* name : {"wait", kAirborneIdle}) {
    const auto found = std::ranges::find(model.actions, name, &sdr::Action::name);
    if (found != model.actions.end()) return static_cast<int>(found - model.actions.begin());
  }
  return 0;
}

Vec3 idle_extents(const sdr::Sdr& model) {
  const Eval eval(model, kUsualNodeRule);
  const Pose pose = eval.sample(idle_action(model));
  Vec3 extents{};
  // Each frame has a box of its own and the sizes are averaged, so moving about doesn't make a
  // creature larger: widths of 2 and 4 in two frames give 3. A box holds its three lower bounds
  // first, then the upper ones.
  for (const Box& box : boxes(eval.points(eval.world(pose), pose.frames, pose.visible), pose.frames)) {
    for (std::size_t axis = 0; axis < 3; ++axis) extents[axis] += box[axis + 3] - box[axis];
  }
  for (double& extent : extents) extent /= static_cast<double>(pose.frames);
  return extents;
}

// The share of all distinct texts that both lists have.
double jac(const Texts& a, const Texts& b) {
  const std::set<std::string_view> of_a(a.begin(), a.end()), of_b(b.begin(), b.end());
  // Two empty lists count as equal, which also avoids 0 / 0. When just one is empty the result is
  // 0.
  if (of_a.empty() && of_b.empty()) return 1;
  const auto shared = std::ranges::count_if(of_a, [&](std::string_view text) { return of_b.contains(text); });
  return static_cast<double>(shared) / static_cast<double>(std::ssize(of_a) + std::ssize(of_b) - shared);
}

// Neumaier's summation.
double compensated_sum(const Vec3& values) {
  double sum = 0, lost = 0;
  for (const double value : values) {
    const double next = sum + value;
    // Regains the digits that rounding dropped, starting from the larger operand: with a sum of
    // 1e16 and a value of 1, `next` stays 1e16 and `lost` grows by 1.
    lost += std::abs(sum) >= std::abs(value) ? (sum - next) + value : (value - next) + sum;
    sum = next;
  }
  // After an overflow `lost` isn't finite, and adding it would turn an infinite sum into NaN.
  return lost != 0 && std::isfinite(lost) ? sum + lost : sum;
}

// The logarithm of each extent's share in all three.
Vec3 proportions(const Gen4Features& model) {
  // Shares don't depend on scale, so size is left to `gen4_score`. Extents of 2, 1 and 1 give the
  // logarithms of 0.5, 0.25 and 0.25.
  Vec3 shares = {model.extent_x, model.extent_y, model.extent_z};
  const double whole = std::max(kLeastExtent, compensated_sum(shares));
  for (double& share : shares) share = std::log(std::max(kLeastExtent, share) / whole);
  return shares;
}

double largest_extent(const Gen4Features& model) {
  return std::max({kLeastExtent, model.extent_x, model.extent_y, model.extent_z});
}

bool is_airborne(const Gen4Features& model) { return std::ranges::count(model.actions, kAirborneIdle) != 0; }

} // namespace

// At most one side is cut from the front and one from the end, and digits go last: "LeftLeg2_r"
// becomes "leg2_r", then "leg2", then "leg". In the first list the words must precede the letters,
// or "left" would lose only its "l". A bare letter counts as a side even where it begins a word.
std::string gen4_tokens(std::string_view name) {
  std::string token = base::AsciiLower(name);
  for (const std::string_view side : {"left", "right", "l", "r"}) {
    if (!token.starts_with(side)) continue;
    token.erase(0, side.size());
    if (token.starts_with('_')) token.erase(0, 1);
    break;
  }
  for (const std::string_view side : {"_right", "_left", "_l", "_r"}) {
    if (!token.ends_with(side)) continue;
    token.resize(token.size() - side.size());
    break;
  }
  while (!token.empty() && base::IsDigit(token.back())) token.pop_back();
  return token;
}

Gen4Features gen4_features(base::ByteView sdr_file) {
  // Must exist before the parsing, so that all steps counted from here on share one limit.
  const ModelWork work;
  const sdr::Sdr model(sdr_file);
  const Vec3 extents = idle_extents(model);

  // Sets give the distinct, ascending order that the lists promise. `actions` keeps the file's
  // order and its duplicates, which `jac` ignores.
  std::set<std::string> effect_joints, tokens;
  for (const sdr::Node& node : model.nodes) {
    if (node.name.starts_with("ef_")) effect_joints.insert(node.name);
    if (node.kind == sdr::kJointNode) tokens.insert(gen4_tokens(node.name));
  }
  Texts actions;
  for (const sdr::Action& action : model.actions) {
    if (!action.name.starts_with("tx_")) actions.push_back(action.name);
  }
  return {.ok = true,
          .effect_joints = {effect_joints.begin(), effect_joints.end()},
          .tokens = {tokens.begin(), tokens.end()},
          .actions = std::move(actions),
          .extent_x = extents[0],
          .extent_y = extents[1],
          .extent_z = extents[2]};
}

double gen4_score(const Gen4Features& a, const Gen4Features& b) {
  const Vec3 of_a = proportions(a), of_b = proportions(b);
  const double shape =
      compensated_sum({std::abs(of_a[0] - of_b[0]), std::abs(of_a[1] - of_b[1]), std::abs(of_a[2] - of_b[2])});
  // The logarithm makes twice and half the size cost the same: 1.5 * ln 2, about 1.04.
  const double size = std::abs(std::log(largest_extent(a) / largest_extent(b)));
  const double airborne = is_airborne(a) != is_airborne(b) ? 1 : 0;
  // At most 2 + 2 + 3 = 7. Floating-point sums depend on their grouping, so regrouping these terms
  // can change the last digits and thereby a close decision.
  const double names =
      2 * jac(a.actions, b.actions) + (2 * jac(a.tokens, b.tokens) + 3 * jac(a.effect_joints, b.effect_joints));
  return ((names - 1.5 * size) - shape) - 1.5 * airborne;
}

} // namespace cmr
