// Sums up the colours of a model's pictures in a few clusters, without chance.
#pragma once

#include "engine/formats/cmr/model/matrix.h"
#include "engine/formats/cmr/picture/gx_tex.h"

#include <cstddef>
#include <vector>

namespace n3ds::kqi {

// Gives the colours of at most `most` of the pixels that show, evenly spread.
std::vector<cmr::Vec3> sample_pixels(const cmr::Rgba& picture, std::size_t most);

// Holds Lab colours, and how much each counts.
struct Pool {
  // Takes red, green and blue. The samples share the weight; nothing is added unless it is above 0.
  void add(const std::vector<cmr::Vec3>& samples, double weight);

  cmr::Vec3 weighted_mean() const;

  std::vector<cmr::Vec3> points;
  std::vector<double> weights;
};

struct Cluster {
  cmr::Vec3 centre;
  double share;
};

// Gives at most `k` clusters, whose shares add up to 1; none for an empty pool.
std::vector<Cluster> kmeans(Pool pool, std::size_t k);

} // namespace n3ds::kqi
