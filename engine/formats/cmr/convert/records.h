// What callers hand to a conversion besides the two models, and what they get from it.
#pragma once

#include "engine/formats/cmr/model/model.h"
#include "engine/formats/cmr/model/pkx.h"

#include <map>
#include <stdexcept>
#include <string>
#include <utility>
#include <vector>

namespace cmr {

// A bone's name, and its place in the box around all bones: x and z from -0.5 to 0.5, y from 0 to 1.
using JointPlace = std::pair<std::string, Vec3>;

// A creature that the game lacks is converted onto the game's model of another, its stand-in. This is how the
// stand-in's own battle-game model went onto that model.
struct Gen4Info {
  bool translations_too = false; // see `Eval::divide_translation`
  std::map<int, std::string> slot_actions;
  std::map<int, std::pair<double, double>> slot_timing; // the moment of the hit and the length, in seconds
  std::map<int, JointPlace> joint_places;               // by the game's joint
};

// While a stand-in is converted, its tables for `Gen4Info` are filled in here.
struct StandinStats {
  bool stop = false; // end with `StopConversion` once they are filled
  std::map<int, std::string> slot_actions;
  std::map<int, std::pair<double, double>> slot_timing;
  std::map<int, JointPlace> joint_places;
};

struct StopConversion : std::runtime_error {
  StopConversion() : std::runtime_error("stop") {}
};

// Says that a model is to stay the game's own, and why.
struct KeepZORV : std::runtime_error {
  using std::runtime_error::runtime_error;
};

// Why a pass with one joint for each bone gave up.
struct ConvertInfo {
  std::vector<int> sheared; // nodes, ascending
  double pose_error = 0;    // percent of the height
};

// Every converted skeleton begins with the game's root placement, and below that the transform that the game's own
// model has above its skeleton.
inline constexpr int kRootJoint = 0;
inline constexpr int kTopJoint = 1;

inline constexpr int kMostWeights = 4; // on one vertex

struct ConvertOut {
  Model model;
  Pkx pkx; // without an archive
};

} // namespace cmr
