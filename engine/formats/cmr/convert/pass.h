// One pass of the conversion: its state, and its stages in the order in which they run.
#pragma once

#include "engine/formats/cmr/battle/decompose.h"
#include "engine/formats/cmr/battle/eval.h"
#include "engine/formats/cmr/convert/convert.h"
#include "engine/formats/cmr/convert/picks.h"

#include <map>
#include <optional>
#include <set>
#include <string>
#include <vector>

namespace cmr {

// What the animations need of one sampled action.
struct ActionTracks {
  Decomp decomp;
  std::vector<Box> boxes; // placed, one for each frame

  int last_frame() const { return static_cast<int>(decomp.frames) - 1; }
};

struct Pass {
  // The three models must outlive the pass.
  Pass(const sdr::Sdr& source, const Pkx& container, const Model& own, Log lines, ConvertOptions choices);

  const sdr::Sdr& sdr;
  const Pkx& game_pkx;
  const Model& game;
  Log log;
  ConvertOptions options;
  std::set<int> split;
  Eval eval;

  // The result so far.
  Model model;
  Pkx pkx;
  Joint& top_joint() { return model.joints[kTopJoint]; }
  const Joint& top_joint() const { return model.joints[kTopJoint]; }

  // `build_skeleton` fills these.
  Pose rest_pose;
  Decomp rest_decomp;
  std::vector<int> joint_of_node;
  std::vector<int> joint_of_decomp;              // `joint_of_node`, then the joint added above each split node
  std::map<std::size_t, int> mesh_joint_of_node; // skinned meshes hang on joints of their own
  std::vector<Mat4> rest_world;                  // the nodes' matrices
  std::vector<Mat34> model_world;                // the joints' matrices before the model is sized

  // `build_pictures` and `build_materials` fill these.
  std::vector<std::string> image_pass;
  std::set<int> reflection_materials;
  std::map<std::pair<int, int>, int> texture_slot_of_layer; // by material and place in its `layers`

  // `pick_slot_actions` and `keep_face_records` fill these.
  std::vector<int> slot_lengths;
  PickResult picks;
  std::map<int, TMap> time_maps; // by action
  std::set<int> face_slots;
  std::set<std::size_t> face_kept; // part records of the container

  // `sample_actions` and `place_model` fill these.
  int idle_slot = 0;
  std::optional<int> idle_action;
  std::map<int, Pose> action_poses;
  std::vector<Box> own_idle_boxes; // the game's; empty when it has none that tell a size
  Mat4 base_matrix{};              // the root joint's matrix
  Mat4 placement{};                // the world matrix of the top joint

  // `check_poses` and `remove_travel` fill these.
  std::map<int, ActionTracks> action_tracks;
  double pose_height = -1;
  Mat3 base_inverse{};
  std::map<int, std::vector<Vec3>> travel_fix; // by action: what each frame must add to stay in place

  // Gives the game's timing for an action, or else the action's own.
  TMap time_map_of(int action) const;
};

void build_skeleton(Pass& pass);
void build_pictures(Pass& pass);
void build_materials(Pass& pass);
// This stage and the two for the animations may run again: they replace what they built before.
void build_meshes(Pass& pass);

void pick_slot_actions(Pass& pass);
void keep_face_records(Pass& pass);
void sample_actions(Pass& pass);
void place_model(Pass& pass);
// Gives false when the pass gives up, because bones must be split: `options.info` then says which.
bool check_poses(Pass& pass);
void remove_travel(Pass& pass);
void build_animations(Pass& pass);
void add_texture_scrolls(Pass& pass);

void carry_joint_roles(Pass& pass);
void adjust_face_records(Pass& pass);

// Runs the first four stages.
void build_body(Pass& pass);

// Runs all stages, then adds the flames. Gives no result when `check_poses` gives up.
std::optional<ConvertOut> convert_pass(Pass& pass);

// Gives what a pass that gave a result would have given with other settings, without a log. Only the stages that depend
// on them run again.
ConvertOut redo_pass(Pass& pass, double weight_step, double key_factor);

// Several stages use what follows.

inline Mat4 matrix_of(const Joint& joint) { return to_mat4(mat_srt(joint.scale, joint.rotation, joint.translation)); }

// Gives the boxes around the visible meshes of a pose that `placement` moves.
std::vector<Box> placed_boxes(const Eval& eval, const Pose& pose, const Mat4& placement);

// Gives at least 1e-6.
double largest_side(const Box& box);

// Gives the mean distance between the numbers of two lists of boxes, over the frames that both have.
double mean_box_distance(const std::vector<Box>& a, const std::vector<Box>& b);

} // namespace cmr
