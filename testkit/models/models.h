// Makes up creature models: the battle game's (.sdr), and the game's own of the same creature (.pkx). They are put
// together byte by byte, without the library that reads and writes such files.
#pragma once

#include "base/bytes.h"

#include <string>
#include <vector>

namespace testkit {

enum class ModelDamage {
  kNone,
  kSiblingLoop,   // a node or joint is its own next sibling
  kChildLoop,     // a node or joint is the child of its child
  kCutShort,      // the file's second half is missing
  kSharedPicture, // thousands of picture headers name the same megabyte
  kEndlessAction, // the first action or animation is some 2^31 frames long
  kEndlessKeys,   // only for the game's models: ten bytes ask for 2^60 keys
};

// A model of eight nodes: the joints "hips", "head" and "ef_head", a skinned "body", "eyes" whose picture scrolls in
// "tx_wink", a see-through "glass" and a touch box. The actions are "wait", "damage", "tackle", "kime", "down" and
// "tx_wink".
struct BattleModel {
  std::string name = "demo";
  double size = 1;           // multiplies every length; at 1 it stands 2.4 high
  bool shear = false;        // the hips scale unevenly in "tackle"
  bool flame_joints = false; // the model has the joints that the flames of the model "fire" follow
  bool large = false; // the model has five skinned limbs of 3,000 triangles in all, large pictures and 17 actions
  bool palette_layer = false;    // the body has an opaque C14X2 picture as its second layer
  bool bare_layer_first = false; // a layer without a picture comes before the one of the eyes
  ModelDamage damage = ModelDamage::kNone;

  base::Bytes Make() const;
};

// A model of five joints in a chain: root, skeleton root, hips, head, and one that faces the camera and carries a
// triangle. It has 17 sections, a wink record, and an animation with boxes for each action of the battle model.
struct GameModel {
  double size = 1;     // multiplies every length; at 1 its boxes are 2.2 high
  bool flames = false; // the model has 113 joints; 99 carries a flame whose animated picture has a palette, 256 x 128
  bool flame_mip_levels = false; // that picture is RGB5A3 with two more levels instead
  bool large = false;            // the model has 17 animations
  bool flat_boxes = false;       // the boxes have no extent
  ModelDamage damage = ModelDamage::kNone;

  base::Bytes Make() const;
};

struct ModelPair {
  std::string file; // the name of both files
  std::string what;
  BattleModel battle; // the model's name is the one to convert it by
  GameModel game;
};

// Makes every kind of pair that converts.
std::vector<ModelPair> ModelPairs();
// Makes pairs of which one file is damaged.
std::vector<ModelPair> DamagedModelPairs();

} // namespace testkit
