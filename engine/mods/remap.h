// Carries a save from the rows that mods added when it was made to those that they add now.
#pragma once

#include "engine/mods/labels.h"

#include <map>
#include <string>
#include <string_view>
#include <vector>

namespace engine::mods {

struct RemapStep {
  std::string kind;
  std::string label;
  std::uint32_t from = 0; // the number in the save
  std::uint32_t to = 0;
};

struct RemapPlan {
  std::vector<std::string> problems; // in English, each once; the save can't be carried over while there are any
  std::vector<RemapStep> steps;

  // Gives the new numbers of the rows of a kind by their old ones.
  std::map<std::uint32_t, std::uint32_t> Map(std::string_view kind) const;
};

RemapPlan PlanRemap(const std::vector<LabelRow>& saved, const std::vector<LabelRow>& current);

} // namespace engine::mods
