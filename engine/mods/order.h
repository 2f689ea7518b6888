// Finds the order in which mods should stand, and what else has to be turned on with one. Reads manifests alone.
#pragma once

#include "engine/mods/finder.h"
#include "engine/mods/mod_list.h"

#include <string>
#include <string_view>
#include <vector>

namespace engine::mods {

struct OrderResult {
  std::vector<std::string> order;
  std::vector<std::string> stuck; // mods whose wishes go round in a circle; they come last in `order`, as they stood
  bool changed = false;
};

// Puts each mod after those that it needs or wants to follow. Among the free ones the lowest priority comes first.
OrderResult SortMods(const std::vector<const ModFolder*>& mods);

// Sorts the entries of installed mods; the others follow. True when the profile changed. `result` may be null.
bool SortProfile(ModList::Profile& profile, const std::vector<ModFolder>& folders, OrderResult* result);

struct Requirements {
  struct Missing {
    std::string id;
    std::string op;
    std::string version;
    std::string found_version; // the version of an installed mod that doesn't fit, "?" when it has none
    std::string link;          // where the mod can be found
    std::string needed_by;     // the id of the mod that needs it
  };

  std::vector<const ModFolder*> needed; // to be turned on as well, each after those that it needs itself
  std::vector<Missing> missing;
  std::vector<std::string> problems; // sentences for the player
};

// `on_ids` are the mods that are on now. `needed` points into `folders`.
Requirements ResolveRequirements(const ModFolder& mod, const std::vector<ModFolder>& folders,
                                 const std::vector<std::string>& on_ids, std::string_view target);

} // namespace engine::mods
