// Moves the vertices of flames from the game's body to the same place on the new body, and skins them to it.
#pragma once

#include "engine/formats/cmr/battle/matrices.h"
#include "engine/formats/cmr/convert/graft.h"

#include <map>
#include <vector>

namespace cmr {

class FlameMover {
public:
  // Compares the bodies in the first frame of the animation `slot`. Throws when a region names a joint that is missing.
  FlameMover(Model& out, const Model& game, const std::vector<GraftRegion>& regions, int slot, double weight_step);

  // Says how many times as large as the game's body the new one is.
  double ratio() const { return ratio_; }

  // Moves a vertex of a mesh of the game. The joints of the new model that will pull on it get an inverse bind if they
  // lack one.
  Vertex moved(const Mesh& mesh, Vertex vertex);

private:
  // How a region lies in the two bodies.
  struct Place {
    Vec3 game_anchor{};
    Vec3 body_anchor{};
    Mat3 rotation = kIdentity3;
    int first_joint = 0;
    // These are for a stretch between two joints.
    int second_joint = -1;
    Vec3 axis{};
    double length = 0;
  };

  // A vertex in the game's pose.
  struct Posed {
    Vec3 position{};
    Vec3 normal{};
    Weights weights;
  };

  int body_joint(const std::string& name) const;
  Vec3 game_position(int joint) const;
  Vec3 body_position(int joint) const;
  double size_ratio(const std::vector<GraftRegion>& regions) const;
  Place place_of(const GraftRegion& region) const;
  Posed posed_in_game(const Mesh& mesh, const Vertex& vertex) const;
  const Place& main_place(const Weights& weights) const;
  Weights body_weights(const Place& place, const Vec3& way) const;
  Mat4 skin_matrix(const Weights& weights);

  Model& out_;
  const Model& game_;
  double weight_step_;
  std::vector<Mat34> game_pose_;
  std::vector<Mat34> body_pose_;
  std::vector<Mat34> body_rest_;
  Mat34 root_inverse_;
  std::map<std::string, int> joint_of_name_;
  double ratio_ = 1;
  std::vector<Place> places_;
  std::map<int, int> place_of_game_joint_;
};

} // namespace cmr
