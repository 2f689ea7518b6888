// Tells whose model a group of the dump is, by the name of its first texture: "pm0025_00_Body1".
#pragma once

#include "engine/formats/n3ds/dump/garc.h"

#include <map>
#include <optional>
#include <string>
#include <vector>

namespace n3ds {

// Stands for the name of a group that is so damaged that nothing tells whose it is.
inline constexpr char kUnreadableGroup[] = "?";

// Names stand by group; a group without a model has none.
using GroupNames = std::vector<std::optional<std::string>>;

// Unpacks no more of the model than it must. Throws for a damaged group.
std::optional<std::string> model_texture_name(const Garc& models, std::size_t group);
GroupNames all_names(const Garc& models, int threads);

struct GroupOwner {
  int species = 0; // the model number, which is the national number only up to 649
  std::string form;

  bool operator==(const GroupOwner&) const = default;
};

inline constexpr char kOrdinaryForm[] = "00";

// Gives the groups whose names tell a species.
std::map<int, GroupOwner> scan_groups(const GroupNames& names);

// Finds the group that holds the ordinary form of this model, and of several the one whose number is nearest to the
// model's. Gives -1 without one.
int nearest_group(const GroupNames& names, int model_number);

} // namespace n3ds
