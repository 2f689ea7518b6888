// Which action of the battle-game model plays in which animation slot of the game's model. The game says what a slot is
// for through the sections of its container; the battle game gives its actions names.
#pragma once

#include "engine/formats/cmr/battle/eval.h"
#include "engine/formats/cmr/log.h"
#include "engine/formats/cmr/model/pkx.h"

#include <map>
#include <optional>
#include <string>
#include <utility>
#include <vector>

namespace cmr {

// A motion entry of a section that names a slot.
struct SlotUse {
  int section = 0;
  int entry = 0;
};

// The uses of each slot that has any, in the container's order.
using Users = std::map<int, std::vector<SlotUse>>;

Users make_users(const Pkx& pkx, std::size_t slot_count);

enum class PickedBy { kLength, kRole, kName, kFace };

struct PickResult {
  std::vector<std::optional<int>> action; // for every slot
  std::map<int, PickedBy> how;
  Users users;
};

// An action of a slot's own length wins; the other slots get one that suits their role.
PickResult pick_actions(const sdr::Sdr& sdr, const Pkx& pkx, const std::vector<int>& slot_lengths, const Log& log);

// Picks for a creature on a stand-in's model: the action that has the slot's name in `names` wins.
PickResult pick_actions_named(const sdr::Sdr& sdr, const Pkx& pkx, std::size_t slot_count,
                              const std::map<int, std::string>& names, const Log& log);

// How an action is stretched to a stand-in's timing.
struct TMap {
  int frames = -1; // the action's own
  TimeFunction time;
};

// The moment of an action's hit and its length, in seconds.
using Timing = std::pair<double, double>;

// Lets the hit and the end come when the stand-in's do.
TMap stretch(const Timing& action, const Timing& standin);

} // namespace cmr
