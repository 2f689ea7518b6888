// Some actions carry the body across the ground where the game moves the creature by other means: it would walk out of
// its spot and snap back. The top joint then moves against that travel.
#include "engine/formats/cmr/convert/pass.h"
#include "engine/formats/cmr/errors.h"

#include <algorithm>
#include <cmath>

namespace cmr {
namespace {

// Tells how far the middle of a frame's box is from that of the first.
Vec3 way_at(const std::vector<Box>& boxes, std::size_t frame) {
  const auto centre = [](const Box& box) {
    return Vec3{(box[0] + box[3]) * 0.5, (box[1] + box[4]) * 0.5, (box[2] + box[5]) * 0.5};
  };
  return minus(centre(boxes[frame]), centre(boxes.front()));
}

double travel_of(const std::vector<Box>& boxes) {
  double travel = 0;
  for (std::size_t frame = 0; frame < boxes.size(); ++frame) {
    const Vec3 way = way_at(boxes, frame);
    travel = std::max({travel, std::abs(way[0]), std::abs(way[2])});
  }
  return travel;
}

// Gives the way back along the ground, smoothed so that the body keeps its small moves.
std::vector<Vec3> offsets_against(const std::vector<Box>& boxes) {
  constexpr std::size_t kReach = 4;
  std::vector<Vec3> offsets;
  for (std::size_t frame = 0; frame < boxes.size(); ++frame) {
    const std::size_t first = frame - std::min(frame, kReach);
    const std::size_t end = std::min(frame + kReach + 1, boxes.size());
    double x = 0, z = 0;
    for (std::size_t near = first; near < end; ++near) {
      const Vec3 way = way_at(boxes, near);
      x += way[0];
      z += way[2];
    }
    const auto count = static_cast<double>(end - first);
    offsets.push_back({-(x / count), -0.0, -(z / count)});
  }
  return offsets;
}

Mat3 inverse_of(const Mat3& m) {
  const Vec3 x = solve3(m, {1, 0, 0}), y = solve3(m, {0, 1, 0}), z = solve3(m, {0, 0, 1});
  return {x[0], y[0], z[0], x[1], y[1], z[1], x[2], y[2], z[2]};
}

} // namespace

void remove_travel(Pass& pass) {
  for (const auto& [slot, uses] : pass.picks.users) {
    const std::optional<int> action = list_at(pass.picks.action, slot);
    if (!action || pass.travel_fix.contains(*action)) continue;

    const std::vector<Box>& boxes = map_at(pass.action_tracks, *action).boxes;
    const std::optional<std::vector<Box>>& own_boxes = list_at(pass.game.animations, slot).boxes;
    const double travel = travel_of(boxes);
    if (travel <= 0.3 * pass.pose_height || travel * 0.5 <= (own_boxes ? travel_of(*own_boxes) : 0)) continue;

    pass.travel_fix[*action] = offsets_against(boxes);
    pass.log(sf("NOTE: \"%s\" carries the body %.0f %% of its height away and ZORV's animation stays in place: travel "
                "taken out",
                list_at(pass.sdr.actions, *action).name.c_str(), travel * 100 / pass.pose_height));
  }
  pass.base_inverse = inverse_of(linear_part(pass.base_matrix));
}

} // namespace cmr
