// Reads and writes mod lists that players give each other: names, versions and where to get the mods, but none of the
// mods themselves.
#pragma once

#include "engine/mods/finder.h"
#include "engine/mods/mod_list.h"

#include <cstdint>
#include <string>
#include <vector>

namespace engine::modupdate {

struct SharedMod {
  std::string id;
  std::string name;
  std::string version;
  std::string updates;
  bool on = true;
};

struct SharedList {
  std::string name;
  std::string game; // a target key
  std::vector<SharedMod> mods;
};

struct ImportRow {
  enum State : std::int32_t { present, other_version, missing };

  SharedMod mod;
  State state = missing;
  std::string installed_version;
  std::string link; // where to get the mod; may be empty
};

struct ImportPlan {
  std::vector<ImportRow> rows;
  std::string note; // says so when the list is for another game
};

std::string ExportList(const engine::mods::ModList::Profile& profile,
                       const std::vector<engine::mods::ModFolder>& folders, const std::string& name,
                       const std::string& game);

// False with a phrase in `why` when the text is no list.
bool ParseList(const std::string& text, SharedList& list, std::string& why);

// `game` is the target key of the player's disc, or empty.
ImportPlan PlanImport(const SharedList& list, const std::vector<engine::mods::ModFolder>& folders,
                      const std::string& game);

// Turns on what is there and puts it in the list's order. Returns the ids of the missing mods.
std::vector<std::string> ApplyImport(engine::mods::ModList::Profile& profile, const ImportPlan& plan);

} // namespace engine::modupdate
