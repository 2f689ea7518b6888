// Measures battle-game models, and says how alike two of them are.
#pragma once

#include "base/bytes.h"

#include <string>
#include <string_view>
#include <vector>

namespace cmr {

struct Gen4Features {
  bool ok = false;                        // the model could be measured
  std::vector<std::string> effect_joints; // distinct, ascending
  std::vector<std::string> tokens;        // the words of the joints' names, distinct and ascending
  std::vector<std::string> actions;       // without those that only move pictures
  // The mean size of its box while it idles.
  double extent_x = 0;
  double extent_y = 0;
  double extent_z = 0;
};

// A joint's name in small letters, without its side and its number.
std::string gen4_tokens(std::string_view name);

// Measures a model. Throws for one that is damaged, or has no mesh or no action.
Gen4Features gen4_features(base::ByteView sdr_file);

// Higher is more alike; equal measurements give 7.
double gen4_score(const Gen4Features& a, const Gen4Features& b);

} // namespace cmr
