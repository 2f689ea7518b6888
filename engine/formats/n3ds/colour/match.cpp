/*
 * Works out how to move a handheld model's colours towards those of the game's own model.
 * colour_match_plan measures both into pools, and decide groups each by kmeans and pairs the
 * groups into a plan of small shifts. The plan is tried on samples and given back when it brings
 * the mean colours closer. Later MatchPlan::apply uses it on pictures, where shifted blends the
 * shifts of all groups for each colour.
 */
#include "engine/formats/n3ds/colour/match.h"

#include "engine/formats/n3ds/colour/lab.h"
#include "engine/formats/n3ds/colour/measure.h"
#include "engine/formats/n3ds/colour/pixels.h"
#include "engine/formats/n3ds/numbers/detmath.h"

#include <cstdio>
#include <cstdlib>
#include <numeric>

namespace n3ds::kqi {
namespace {

using cmr::sf;

constexpr std::size_t kClusters = 5;

void explain(const std::string& line) {
  // The variable need only be set, even to nothing.
  if (std::getenv("N3DS_DBG_MATCH")) std::fprintf(stderr, "%s\n", line.c_str());
}

std::string centre_text(const MatchPlan& plan, std::size_t i) {
  return sf("%.2f %.2f %.2f", plan.centres[i][0], plan.centres[i][1], plan.centres[i][2]);
}

std::string shift_text(const MatchPlan& plan, std::size_t i) {
  return sf("dl %.2f gain %.3f dh %.2f", plan.dl[i], plan.gain[i], plan.dh[i]);
}

std::string sums_text(const Rgba& picture) {
  Vec3 sums = {};
  for (std::size_t i = 0; i < pixel_count(picture); ++i) sums = plus(sums, colour_at(picture, i));
  return sf("%.0f %.0f %.0f", sums[0], sums[1], sums[2]);
}

// Takes the shorter way round the circle: from 170 to -170 degrees is 20, not -340.
double hue_step(const Vec3& from, const Vec3& to) { return wrapped(hue_of(to) - hue_of(from) + 180, 360) - 180; }

// Finds the game's cluster that is most alike in colour and share, when it is near enough.
std::optional<Vec3> partner_of(const Cluster& own, const std::vector<Cluster>& game) {
  std::optional<Vec3> best;
  double best_score = 1e9;
  for (const Cluster& other : game) {
    // The hue of a nearly grey colour says little, so the limit of 45 degrees holds just when both
    // are colourful.
    const bool both_colourful = chroma_of(own.centre) >= 15 && chroma_of(other.centre) >= 15;
    if (other.share < 0.04 || (both_colourful && std::fabs(hue_step(own.centre, other.centre)) > 45)) continue;
    const auto [l, a, b] = minus(other.centre, own.centre);
    const double distance = std::sqrt((0.6 * l) * (0.6 * l) + (a * a + b * b));
    // Lightness counts less than hue and chroma. Unequal shares cost extra: one twice as large as
    // the other adds 12 * ln 2, about 8.3.
    const double score = distance + std::fabs(dm::log(other.share / own.share)) * 12;
    if (!(score < best_score)) continue;
    best_score = score;
    // The distance limit is tested on the best score so far. A better score that is too far away
    // clears an earlier partner, and the cluster then stays as it is.
    best = distance <= 50 ? std::optional(other.centre) : std::nullopt;
  }
  return best;
}

MatchPlan pair_up(const std::vector<Cluster>& handheld, const std::vector<Cluster>& game) {
  MatchPlan plan;
  for (const Cluster& own : handheld) {
    // Paired with itself, a cluster stays as it is.
    const Vec3 goal = (own.share >= 0.03 ? partner_of(own, game) : std::nullopt).value_or(own.centre);
    const double chroma = chroma_of(own.centre), goal_chroma = chroma_of(goal);
    const std::size_t index = plan.centres.size();
    plan.centres.push_back(own.centre);
    // Moves 30 % of the way and 3.6 at most: a goal that is 30 lighter is cut to 12, then scaled.
    plan.dl.push_back(std::clamp(goal[0] - own.centre[0], -12.0, 12.0) * 0.3);
    // Near grey the ratio of chromas would be wild, so the gain stays 1. From 20 to 40 the ratio 2
    // is cut to 1.7 and gives 1.63; the lowest gain is 0.775.
    plan.gain.push_back(chroma >= 6 ? (std::clamp(goal_chroma / chroma, 0.75, 1.7) - 1) * 0.9 + 1 : 1);
    // Half of the turn, 7.5 degrees at most, and none when either colour is too grey to have a
    // clear hue.
    plan.dh.push_back(chroma >= 10 && goal_chroma >= 10 ? std::clamp(hue_step(own.centre, goal), -15.0, 15.0) * 0.5
                                                        : 0);
    explain(sf("  hhd group %zu: %s share %.4f %s", index, centre_text(plan, index).c_str(), own.share,
               shift_text(plan, index).c_str()));
  }
  return plan;
}

// Gives the mean colour after the plan, tried on some thousands of the samples.
Vec3 mean_after(const MatchPlan& plan, const Pool& pool) {
  const std::size_t step = std::max<std::size_t>(1, pool.points.size() / 4000);
  // Rounded up so that a last, shorter step counts too. 10,000 points give a step of 2 and 5,000
  // samples; below 8,000 points all are used.
  const std::size_t count = (pool.points.size() + step - 1) / step;
  // The samples become a picture of one row, so that the trial goes through the same apply as real
  // textures.
  Rgba trial{static_cast<int>(count), 1, base::Bytes(4 * count, 255)};
  for (std::size_t i = 0; i < count; ++i) set_colour(trial, i, lab_to_rgb(pool.points[i * step]));
  const Rgba out = plan.apply(trial, false);
  explain(sf("probe in %s out %s n %zu", sums_text(trial).c_str(), sums_text(out).c_str(), count));
  Pool after;
  for (std::size_t i = 0; i < count; ++i) {
    after.points.push_back(rgb_to_lab(colour_at(out, i)));
    // Each sample keeps its weight from the pool. These needn't add up to 1, since weighted_mean
    // divides by their total.
    after.weights.push_back(pool.weights[i * step]);
  }
  return after.weighted_mean();
}

struct Decision {
  std::string line;
  double before = 0; // how far apart the two mean colours were
  double after = 0;
  std::optional<MatchPlan> plan;
};

Decision decide(const Pool& handheld, const Pool& game) {
  if (handheld.points.empty() || game.points.empty()) {
    const auto has_samples = [](const Pool& pool) { return pool.points.empty() ? "False" : "True"; };
    return {sf("INFO: colour match: no pictures to measure (ZORV side %s, 3DS side %s)", has_samples(game),
               has_samples(handheld))};
  }
  const Vec3 goal = game.weighted_mean();
  const double before = length(minus(handheld.weighted_mean(), goal));
  const auto left_alone = [&](const char* why) {
    return sf("INFO: colour match: left alone (dE %.1f, %s)", before, why);
  };
  // A distance below 12 isn't worth the risk of a change, and saves the clustering.
  if (before < 12) return {left_alone("close already"), before};

  MatchPlan plan = pair_up(kmeans(handheld, kClusters), kmeans(game, kClusters));
  const double after = cmr::py_round(length(minus(mean_after(plan, handheld), goal)), 1);
  // `after` is already rounded to one decimal here, while `before` is not. NaN also ends as no
  // gain.
  if (!(after < before)) return {left_alone("no gain"), before, after};
  return {sf("INFO: colour match: texture dE %.1f -> %.1f", before, after), before, after, std::move(plan)};
}

void explain(const Decision& decision, const Pool& handheld, const Pool& game) {
  const Vec3 own = handheld.weighted_mean(), goal = game.weighted_mean();
  explain(sf("match: hhd %zu px, zorv %zu px, mean hhd %.4f %.4f %.4f, zorv %.4f %.4f %.4f, de %.3f..%.3f",
             handheld.points.size(), game.points.size(), own[0], own[1], own[2], goal[0], goal[1], goal[2],
             decision.before, decision.after));
  for (std::size_t i = 0; decision.plan && i < decision.plan->centres.size(); ++i) {
    explain(
        sf("  group %zu hhd %s %s", i, centre_text(*decision.plan, i).c_str(), shift_text(*decision.plan, i).c_str()));
  }
}

// Needs at least one centre, which pair_up gives for a pool that isn't empty.
Vec3 shifted(const MatchPlan& plan, const Vec3& lab) {
  std::vector<double> pulls;
  for (const Vec3& centre : plan.centres) pulls.push_back(squared_distance(lab, centre));
  const double nearest = std::ranges::min(pulls);
  // Subtracting the nearest distance makes the largest pull exactly 1. Without it, all pulls of a
  // colour far from the centres could underflow to 0, and the division by their total would fail.
  for (double& pull : pulls) pull = dm::exp(-(pull - nearest) / (plan.sigma * plan.sigma * 2));
  const double total = std::accumulate(pulls.begin(), pulls.end(), 0.0);
  for (double& pull : pulls) pull /= total;
  const auto blend = [&](const std::vector<double>& values) {
    return std::inner_product(pulls.begin(), pulls.end(), values.begin(), 0.0);
  };
  // The hue may leave the range of -180 to 180, as lab_from takes just its sine and cosine.
  return lab_from(std::clamp(lab[0] + blend(plan.dl), 0.0, 100.0), blend(plan.gain) * chroma_of(lab),
                  blend(plan.dh) + hue_of(lab));
}

} // namespace

Rgba MatchPlan::apply(const Rgba& picture, bool spare_neutrals) const {
  return map_colours_once(picture, [&](const Vec3& colour) {
    const Vec3 lab = rgb_to_lab(colour), moved = lab_to_rgb(shifted(*this, lab));
    if (!spare_neutrals) return rounded(moved);
    // Dark and greyish colours keep their look. The share grows from 0 to 1 between lightness 30
    // and 40 and between chroma 8 and 16, so lightness 35 with chroma 12 gets a quarter of the
    // move.
    const double share = clamp01((lab[0] - 30) / 10) * clamp01((chroma_of(lab) - 8) * 0.125);
    return rounded(plus(times(minus(moved, colour), share), colour));
  });
}

std::optional<MatchPlan> colour_match_plan(const KqModel& model, const Pictures& pictures, base::ByteView game_model,
                                           const Opts& opts, int species, const cmr::Log& log) {
  Decision decision;
  try {
    const Pool game = measure_game_model(game_model), handheld = measure_handheld_model(model, pictures, opts, species);
    decision = decide(handheld, game);
    explain(decision, handheld, game);
  } catch (const std::exception& error) {
    // A failed measurement costs the match, not the conversion: the new decision has no plan, and
    // its line still reaches the log.
    decision = {std::string("INFO: colour match skipped: ") + error.what()};
  }
  log(decision.line);
  return std::move(decision.plan);
}

} // namespace n3ds::kqi
