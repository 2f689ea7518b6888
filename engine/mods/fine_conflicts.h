// Finds clashes inside the mods' own files: two mods that set the same number, bring the same room or use the same
// hook.
#pragma once

#include "engine/mods/finder.h"

#include <string>
#include <string_view>
#include <vector>

namespace engine::mods {

struct FineConflict {
  enum Kind : std::int32_t { TableValue, StoryRoom, ScriptHook };

  Kind kind = TableValue;
  std::string what;   // "moves / Tackle / power", "room d100", "hook battle_start"
  std::string first;  // the id of the mod further up the list
  std::string second; // the id of the mod further down
};

// `mods` are the mods in use, in list order.
std::vector<FineConflict> FineConflicts(const std::vector<const ModFolder*>& mods, std::string_view target);

} // namespace engine::mods
