/*
 * Takes evenly spaced colours from pictures, pools them as weighted Lab points and groups these by
 * k-means. The starting centres and the number of rounds are fixed, so equal input gives equal
 * clusters. Pools are filled through Pool::add, and kmeans works on its own copy with weights
 * scaled to a total of 1.
 */
#include "engine/formats/n3ds/colour/clusters.h"

#include "engine/formats/n3ds/colour/lab.h"
#include "engine/formats/n3ds/colour/pixels.h"

#include <limits>

namespace n3ds::kqi {
namespace {

// This is a mean only when the weights add up to 1, so first_centres needs the scaled pool from
// kmeans.
Vec3 weighted_sum(const Pool& pool) {
  Vec3 sum = {};
  for (std::size_t i = 0; i < pool.points.size(); ++i) sum = plus(sum, times(pool.points[i], pool.weights[i]));
  return sum;
}

// Begins with the mean, then takes each time the point that is farthest from all centres so far.
std::vector<Vec3> first_centres(const Pool& pool, std::size_t k) {
  std::vector<Vec3> centres = {weighted_sum(pool)};
  std::vector<double> distances(pool.points.size(), std::numeric_limits<double>::infinity());
  while (centres.size() < k) {
    for (std::size_t i = 0; i < distances.size(); ++i) {
      // Each round compares with the newest centre alone, as the earlier ones are already in the
      // stored distance. Weight 0 gives distance 0, which keeps such a point from being chosen
      // before a weighted one that is off the centres.
      distances[i] = pool.weights[i] > 0 ? std::min(distances[i], squared_distance(pool.points[i], centres.back())) : 0;
    }
    centres.push_back(pool.points[static_cast<std::size_t>(std::ranges::max_element(distances) - distances.begin())]);
  }
  return centres;
}

std::vector<Pool> members_of(const std::vector<Vec3>& centres, const Pool& pool) {
  std::vector<Pool> members(centres.size());
  for (std::size_t i = 0; i < pool.points.size(); ++i) {
    // Ties go to the earlier centre, so a repeated centre gets no members and kmeans drops it at
    // the end.
    const auto nearest =
        std::ranges::min_element(centres, {}, [&](const Vec3& c) { return squared_distance(pool.points[i], c); });
    Pool& cluster = members[static_cast<std::size_t>(nearest - centres.begin())];
    cluster.points.push_back(pool.points[i]);
    cluster.weights.push_back(pool.weights[i]);
  }
  return members;
}

} // namespace

std::vector<Vec3> sample_pixels(const Rgba& picture, std::size_t most) {
  std::vector<std::uint32_t> shown;
  for (std::uint32_t i = 0; i < pixel_count(picture); ++i) {
    if (alpha_at(picture, i) > 128) shown.push_back(i);
  }
  const std::size_t count = std::min(most, shown.size());
  std::vector<Vec3> samples;
  // With 10 shown pixels and `most` 4 the step is 3: the loop takes 0, 3 and 6, and the last pixel
  // is added after it. For a count of 1 the loop doesn't run, which avoids dividing by 0.
  for (std::size_t i = 0; i + 1 < count; ++i) {
    const double step = static_cast<double>(shown.size() - 1) / static_cast<double>(count - 1);
    samples.push_back(colour_at(picture, shown[static_cast<std::size_t>(static_cast<double>(i) * step)]));
  }
  if (count > 0) samples.push_back(colour_at(picture, shown.back()));
  return samples;
}

void Pool::add(const std::vector<Vec3>& samples, double weight) {
  // Written as a negation so that NaN is refused too.
  if (!(weight > 0)) return;
  for (const Vec3& sample : samples) {
    points.push_back(rgb_to_lab(sample));
    weights.push_back(weight / static_cast<double>(samples.size()));
  }
}

Vec3 Pool::weighted_mean() const { return points.empty() ? Vec3{} : over(weighted_sum(*this), np_sum(weights)); }

std::vector<Cluster> kmeans(Pool pool, std::size_t k) {
  constexpr int kRounds = 14;
  if (pool.points.empty()) return {};
  const double total = np_sum(pool.weights);
  for (double& weight : pool.weights) weight /= total;

  std::vector<Vec3> centres = first_centres(pool, k);
  std::vector<Pool> members = members_of(centres, pool);
  for (int round = 0; round < kRounds; ++round) {
    for (std::size_t j = 0; j < centres.size(); ++j) {
      // A cluster without weight keeps its centre, since its mean can't be worked out, and may
      // gain members in a later round.
      if (np_sum(members[j].weights) > 0) centres[j] = members[j].weighted_mean();
    }
    members = members_of(centres, pool);
  }
  std::vector<Cluster> clusters;
  for (std::size_t j = 0; j < centres.size(); ++j) {
    if (const double share = np_sum(members[j].weights); share > 0) clusters.push_back({centres[j], share});
  }
  return clusters;
}

} // namespace n3ds::kqi
