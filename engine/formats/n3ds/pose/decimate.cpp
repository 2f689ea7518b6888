/*
 * Slims a mesh by merging one vertex at a time into a neighbour, cheapest merge first. decimate
 * fills a Vertex for each used corner and hands them to Decimation, whose constructor sums face
 * planes, links faces and queues candidate merges, in that order because costs read the quadrics
 * and neighbours come from the links. reduce_to then pops candidates, drops the outdated or
 * harmful ones and lets collapse rewire the faces and queue new candidates around the survivor.
 * Last, corners are renumbered to the vertices left.
 */
#include "engine/formats/n3ds/pose/decimate.h"

#include "engine/formats/cmr/errors.h"
#include "engine/formats/n3ds/fail.h"
#include "engine/formats/n3ds/numbers/sums.h"

#include <algorithm>
#include <iterator>
#include <map>
#include <numeric>
#include <queue>
#include <set>
#include <tuple>

namespace n3ds {
namespace {

using cmr::Triangle;
using cmr::Vec3;

// Compared with the length of a face normal. A flatter face adds no plane and blocks merges in
// folds_over, which keeps both from dividing by almost zero.
constexpr double kNoArea = 1e-12;
constexpr std::size_t kWorkOfCandidate = 4; // looking at a face is 1

// Sums the squared distances of a point from planes.
using Quadric = std::array<double, 16>;

void add(Quadric& sum, const Quadric& other) {
  for (std::size_t i = 0; i < sum.size(); ++i) sum[i] += other[i];
}

// Computes p * Q * p for p = (x, y, z, 1), with Q stored row by row. For the plane z = 0 with
// weight w only q[10] is w, so the point (0, 0, 2) gives 2 * w * 2 = 4w.
double error_at(const Quadric& q, const Vec3& point) {
  const auto column = [&](std::size_t j) { return dot({q[j], q[4 + j], q[8 + j]}, point) + q[12 + j]; };
  return dot({column(0), column(1), column(2)}, point) + column(3);
}

double diagonal_of(const std::vector<Vec3>& positions) {
  Vec3 extent;
  for (std::size_t k = 0; k < 3; ++k) {
    const auto [least, most] = std::ranges::minmax(positions, {}, [k](const Vec3& point) { return point[k]; });
    extent[k] = most[k] - least[k];
  }
  // of_moving divides by the square of this, so points that all coincide count as size 1.
  return length(extent) == 0 ? 1 : length(extent);
}

struct Vertex {
  Vec3 position = {};
  cmr::Vec2 uv = {};
  std::map<int, double> skin;
  Quadric quadric = {};
  std::set<std::size_t> faces;
  bool on_border = false;
  int stamp = 0; // rises with every change around it, which outdates its candidates
};

// A bone that only one vertex has counts with its full weight: {1: 0.7, 2: 0.3} against {1: 0.5,
// 2: 0.5} gives 0.4, and two vertices on different single bones give 2.
double skin_difference(const Vertex& a, const Vertex& b) {
  std::map<int, double> by_bone = a.skin;
  for (const auto& [bone, weight] : b.skin) by_bone[bone] -= weight;
  std::vector<double> differences;
  for (const auto& [bone, difference] : by_bone) differences.push_back(std::fabs(difference));
  return py_sum(differences);
}

struct Costs {
  double scale;
  double uv_weight;
  double skin_weight;

  double of_moving(const Vertex& from, const Vertex& to) const {
    Quadric both = from.quadric;
    add(both, to.quadric);
    const double du = from.uv[0] - to.uv[0], dv = from.uv[1] - to.uv[1];
    const double cost = (error_at(both, to.position) / (scale * scale) + ((du * du + dv * dv) * uv_weight) * 0.01) +
                        (skin_weight * skin_difference(from, to)) * 0.001;
    // Rounding can push a tiny error below zero, and NaN fails the test too, so the queue gets
    // only values that it can order.
    return cost > 0 ? cost : 0;
  }
};

class Decimation {
public:
  // The work budget grows with the mesh: 10,000 faces allow 12,000,000 units.
  Decimation(std::vector<Vertex> vertices, const std::vector<Triangle>& faces, const Costs& costs)
      : vertices_(std::move(vertices)), faces_(faces), alive_(faces.size(), true), alive_count_(std::ssize(faces)),
        costs_(costs), work_left_(4'000'000 + 800 * faces.size()) {
    for (const Triangle& face : faces_) add_plane(face);
    link_faces();
    for (int v = 0; v < std::ssize(vertices_); ++v) push_candidates(v);
  }

  std::vector<Triangle> reduce_to(int target) {
    while (alive_count_ > target && !queue_.empty()) {
      const auto [cost, stamp, v, u] = queue_.top();
      queue_.pop();
      // A candidate refused here is gone until a merge nearby queues it again. The checks run now
      // and not when queueing, because the faces may have changed since.
      if (stamp == at(v).stamp && keeps_surface_whole(v, u) && !folds_over(v, u)) collapse(v, u);
    }
    std::vector<Triangle> left;
    for (std::size_t f = 0; f < faces_.size(); ++f) {
      if (alive_[f]) left.push_back(faces_[f]);
    }
    return left;
  }

private:
  // A candidate has its cost, its stamp, the vertex that goes and the one that stays.
  using Candidate = std::tuple<double, int, int, int>;

  Vertex& at(int v) { return vertices_[static_cast<std::size_t>(v)]; }
  bool has_corner(std::size_t face, int v) const { return std::ranges::count(faces_[face], v) > 0; }
  Vec3 normal_of(const Triangle& face) {
    return face_normal(at(face[0]).position, at(face[1]).position, at(face[2]).position);
  }

  void add_plane(const Triangle& face) {
    const Vec3 normal = normal_of(face);
    const double size = length(normal);
    if (size < kNoArea) return;
    const Vec3 unit = over(normal, size);
    const double plane[] = {unit[0], unit[1], unit[2], -dot(unit, at(face[0]).position)};
    Quadric quadric;
    // The plane's outer product with itself, i / 4 being the row and i % 4 the column. Half the
    // normal's length is the weight. For the plane z = 2, entry 11 is 1 * -2 times that weight.
    for (std::size_t i = 0; i < quadric.size(); ++i) quadric[i] = (plane[i / 4] * plane[i % 4]) * (size * 0.5);
    for (const int corner : face) add(at(corner).quadric, quadric);
  }

  void link_faces() {
    std::map<std::pair<int, int>, int> edges;
    for (std::size_t f = 0; f < faces_.size(); ++f) {
      for (std::size_t k = 0; k < 3; ++k) {
        at(faces_[f][k]).faces.insert(f);
        // Ordering the two ends makes both directions of an edge count as one.
        ++edges[std::minmax(faces_[f][k], faces_[f][(k + 1) % 3])];
      }
    }
    for (const auto& [edge, count] : edges) {
      // One face means an open edge, three or more a branching one. Both ends are then barred from
      // going, though others may still merge into them.
      if (count != 2) at(edge.first).on_border = at(edge.second).on_border = true;
    }
  }

  // Around a vertex with thousands of neighbours, time and memory grow with the square of their number.
  void spend(std::size_t work) {
    // Tested before subtracting, because the unsigned budget would wrap around below zero.
    if (work > work_left_) throw Fail("mesh too tangled to slim");
    work_left_ -= work;
  }

  std::vector<Triangle> faces_of(int v) {
    spend(at(v).faces.size());
    std::vector<Triangle> faces;
    for (const std::size_t f : at(v).faces) faces.push_back(faces_[f]);
    return faces;
  }

  std::vector<int> neighbours(int v) {
    // The result is ascending, which set_intersection in keeps_surface_whole needs.
    std::vector<int> found = used_vertices(faces_of(v));
    std::erase(found, v);
    return found;
  }

  void push_candidates(int v) {
    if (at(v).on_border) return;
    for (const int u : neighbours(v)) {
      spend(kWorkOfCandidate);
      queue_.emplace(costs_.of_moving(at(v), at(u)), at(v).stamp, v, u);
    }
  }

  // Whether the two share an edge, and no neighbour but those across it.
  bool keeps_surface_whole(int v, int u) {
    std::vector<Triangle> shared = faces_of(v);
    std::erase_if(shared, [u](const Triangle& face) { return std::ranges::count(face, u) == 0; });
    // Also ends the leftover candidates of a vertex merged away: its stamp doesn't rise, but it
    // has no faces any more.
    if (shared.empty()) return false;
    std::vector<int> across = used_vertices(shared), common;
    std::erase_if(across, [&](int corner) { return corner == v || corner == u; });
    std::ranges::set_intersection(neighbours(v), neighbours(u), std::back_inserter(common));
    // A further common neighbour w would leave too many faces on one edge: two on v-w and two on
    // u-w would make four on u-w.
    return common == across;
  }

  bool folds_over(int v, int u) {
    return std::ranges::any_of(at(v).faces, [&](std::size_t f) {
      // Faces with both vertices vanish in the merge, so their turning doesn't matter.
      if (has_corner(f, u)) return false;
      Triangle moved = faces_[f];
      std::ranges::replace(moved, v, u);
      const Vec3 before = normal_of(faces_[f]), after = normal_of(moved);
      // The length tests must stand before the division. A cosine below 0.3 means that the face
      // would turn by more than about 72 degrees.
      return length(before) < kNoArea || length(after) < kNoArea ||
             dot(before, after) / (length(before) * length(after)) < 0.3;
    });
  }

  void collapse(int v, int u) {
    // The set is taken out of v first, because the loop erases faces from the sets of all corners,
    // v included, and must not change the set it walks.
    for (const std::size_t f : std::exchange(at(v).faces, {})) {
      if (has_corner(f, u)) {
        for (const int corner : faces_[f]) at(corner).faces.erase(f);
        alive_[f] = false;
        --alive_count_;
      } else {
        std::ranges::replace(faces_[f], v, u);
        at(u).faces.insert(f);
      }
    }
    // The survivor keeps the planes of everything merged into it, so error adds up over repeated
    // merges instead of starting afresh.
    add(at(u).quadric, at(v).quadric);
    std::vector<int> changed = neighbours(u);
    changed.push_back(u);
    for (const int vertex : changed) {
      // Costs towards u have changed for each neighbour, so the stamp must rise before the new
      // candidates are queued with it.
      ++at(vertex).stamp;
      push_candidates(vertex);
    }
  }

  std::vector<Vertex> vertices_;
  std::vector<Triangle> faces_;
  // Dead faces are only marked, so the face indices in the vertices' sets stay valid.
  std::vector<bool> alive_;
  std::ptrdiff_t alive_count_;
  Costs costs_;
  std::size_t work_left_;
  // std::greater puts the lowest cost on top; equal costs fall back on stamp and vertex numbers,
  // which makes the order repeatable.
  std::priority_queue<Candidate, std::vector<Candidate>, std::greater<>> queue_;
};

} // namespace

std::vector<int> used_vertices(const std::vector<Triangle>& triangles) {
  std::vector<int> used;
  used.reserve(3 * triangles.size());
  for (const Triangle& triangle : triangles) used.insert(used.end(), triangle.begin(), triangle.end());
  std::ranges::sort(used);
  used.erase(std::unique(used.begin(), used.end()), used.end());
  return used;
}

// `used` must be ascending and contain each corner, since a missing one would silently get the
// place of the next larger. With {2, 5, 9}, corner 5 becomes 1.
Triangle renumbered(Triangle triangle, const std::vector<int>& used) {
  for (int& corner : triangle) corner = static_cast<int>(std::ranges::lower_bound(used, corner) - used.begin());
  return triangle;
}

DecimateResult decimate(const std::vector<Vec3>& positions, const std::vector<cmr::Vec2>& uvs,
                        const std::vector<cmr::Weights>& weights, const std::vector<Triangle>& triangles, int target,
                        double uv_weight, double skin_weight) {
  DecimateResult result{std::vector<int>(positions.size()), triangles};
  std::iota(result.kept.begin(), result.kept.end(), 0);
  // Here all vertices are kept, even those that no triangle uses; after a reduction only used ones
  // are.
  if (triangles.size() < 8 || std::ssize(triangles) <= target) return result;

  std::vector<Vertex> vertices(positions.size());
  for (const int corner : used_vertices(triangles)) {
    // This lookup checks the corner before Decimation indexes its vertices unchecked.
    Vertex& vertex = cmr::list_at(vertices, corner);
    const auto v = static_cast<std::size_t>(corner);
    vertex.position = positions[v];
    if (!uvs.empty()) vertex.uv = cmr::list_at(uvs, v);
    if (v >= weights.size()) continue;
    for (const auto& [bone, weight] : weights[v]) vertex.skin[bone] = weight;
  }
  const Costs costs{diagonal_of(positions), uv_weight, skin_weight};
  result.faces = Decimation(std::move(vertices), triangles, costs).reduce_to(target);
  result.kept = used_vertices(result.faces);
  for (Triangle& face : result.faces) face = renumbered(face, result.kept);
  return result;
}

} // namespace n3ds
