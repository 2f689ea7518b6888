/*
 * Decides which action plays in each animation slot, and maps the time of one animation onto
 * another. Both ways of choosing share a Picker, which keeps the result so far and the actions
 * already used. One way matches slots by their exact number of frames and fills the rest by role;
 * the other goes by given names and then finds substitutes. The firm choices must all come first,
 * because attack slots prefer actions that play nowhere yet.
 */
#include "engine/formats/cmr/convert/picks.h"

#include "engine/formats/cmr/battle/frames.h"
#include "engine/formats/cmr/errors.h"
#include "engine/formats/cmr/support/model_work.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <cstdlib>
#include <set>
#include <string_view>

namespace cmr {
namespace {

using Names = std::vector<std::string_view>;

constexpr std::uint64_t kStepsPerCandidate = 50; // for an action that could play in a slot

// The order is a ranking: where several of these exist, the earlier name is preferred.
constexpr std::array<std::string_view, 9> PHYSICAL = {"tackle",  "kime_phy", "punch", "kick",  "hikkaku",
                                                      "kyukoka", "binta",    "kime",  "kime_a"};
// The first of these sections that uses a slot decides what it is for.
constexpr std::array ROLE_ORDER = {0, 16, 8, 10, 1, 9, 2, 3, 4, 5, 7, 6, 12, 13, 14, 15, 11};
constexpr std::array kPhysicalSections = {2, 3, 4, 5, 7};

// Puts what isn't in the list behind all that is.
std::size_t position_in(const auto& list, const auto& item) {
  return static_cast<std::size_t>(std::ranges::find(list, item) - list.begin());
}
// For a missing item, position_in gives the size of the list, so anything below that is a hit.
bool is_in(const auto& list, const auto& item) { return position_in(list, item) < list.size(); }

// Names the actions that can play a role, the best first. Some models spell "damage" in their own way.
Names role_names(int role) {
  // These sections are dealt with here and so have no case below.
  if (is_in(kPhysicalSections, role)) return {PHYSICAL.begin(), PHYSICAL.end()};
  switch (role) {
  case 0:
    return {"wait", "kuchu_wait"};
  case 1:
    return {"kime", "kime_a", "kime_b"};
  case 6:
    return {"kime", "wait_a", "wait"};
  case 8:
    return {"damage", "damege", "damage_a"};
  case 9:
    return {"damage", "damege", "down"};
  case 10:
    return {"down", "kuchu_down"};
  case 12:
  case 13:
  case 14:
    return {"kime", "kime_a"};
  case 15:
    return {"mamoru", "kime_a", "kime"};
  case 16:
    return {"kuchu_wait", "wait"};
  default:
    return {"wait"};
  }
}

struct Wanted {
  int section = -1;
  Names names;
};

Wanted wanted(const Users& users, int slot) {
  const auto uses = users.find(slot);
  // A slot that no section uses gets section -1 and no names.
  if (uses == users.end()) return {};
  // If sections 11 and 8 share a slot, 8 wins, as it stands at position 2 and 11 at 16.
  const SlotUse use =
      std::ranges::min(uses->second, {}, [](const SlotUse& each) { return position_in(ROLE_ORDER, each.section); });
  // Section 9 is a hit and then the fall.
  return {use.section, role_names(use.section == 9 && use.entry > 0 ? 10 : use.section)};
}

struct Act {
  // This is the place in the model's list of actions, not in the Picker's shorter one.
  int index = 0;
  std::string name;
  int frames = 0;
};

using Acts = std::vector<const Act*>;

// One decision in the making.
class Picker {
public:
  Picker(const sdr::Sdr& sdr, const Pkx& pkx, std::size_t slot_count)
      : result_{.action = std::vector<std::optional<int>>(slot_count), .users = make_users(pkx, slot_count)} {
    count_work(kStepsPerCandidate * slot_count * sdr.actions.size());
    for (int index = 0; const sdr::Action& action : sdr.actions) {
      // Face actions are left out, but the index still moves on, so that the others keep their
      // true numbers.
      const bool is_face = action.name.starts_with("tx_");
      if (!is_face) acts_.push_back({index, action.name, frames_in(action.length)});
      ++index;
    }
  }

  const PickResult& result() const { return result_; }

  // The pointers lead into `acts_`, which doesn't change after the constructor, so they hold as
  // long as the Picker stays where it is.
  Acts acts_where(auto test) const {
    Acts found;
    for (const Act& act : acts_) {
      if (test(act)) found.push_back(&act);
    }
    return found;
  }

  // Finds the first action of that name, or gives null.
  const Act* act_named(std::string_view name) const {
    const auto found = std::ranges::find(acts_, name, &Act::name);
    return found == acts_.end() ? nullptr : &*found;
  }

  // Gives those that play nowhere yet, or all when there are none.
  Acts fresh(const Acts& acts) const {
    Acts unused = acts;
    std::erase_if(unused, [&](const Act* act) { return used_.contains(act->index); });
    return unused.empty() ? acts : unused;
  }

  // Attacks should differ from each other; any other role takes its best action again.
  Acts for_section(int section, const Acts& acts) const {
    return is_in(kPhysicalSections, section) ? fresh(acts) : acts;
  }

  void take(int slot, const Act& act, PickedBy reason) {
    // The action and the reason are always set together, so every filled slot has an entry in
    // `how`.
    list_at(result_.action, slot) = act.index;
    result_.how[slot] = reason;
    used_.insert(act.index);
  }

  // The slots that a section uses and that have no action.
  std::vector<int> open_slots() const {
    // The list is a snapshot, so a caller may fill slots while walking through it. Slots that no
    // section uses aren't listed and may stay empty.
    std::vector<int> slots;
    for (const auto& [slot, uses] : result_.users) {
      if (!list_at(result_.action, slot)) slots.push_back(slot);
    }
    return slots;
  }

private:
  PickResult result_;
  std::vector<Act> acts_;
  std::set<int> used_;
};

void pick_by_length(Picker& picker, int slot, int length) {
  // Unused actions come first, but when all of this length are taken, one of them plays again.
  const Acts exact = picker.fresh(picker.acts_where([&](const Act& act) { return act.frames == length; }));
  if (exact.empty()) return;
  const Names names = wanted(picker.result().users, slot).names;
  // Names outside the role all rank equally behind the rest, so an action of the right length is
  // taken even if its name doesn't fit; among equals, the first in the model wins.
  const auto rank = [&](const Act* act) { return position_in(names, act->name); };
  picker.take(slot, *std::ranges::min(exact, {}, rank), PickedBy::kLength);
}

void pick_by_role(Picker& picker, int slot, int length, const Log& log) {
  const Wanted role = wanted(picker.result().users, slot);
  const Acts suitable =
      picker.for_section(role.section, picker.acts_where([&](const Act& act) { return is_in(role.names, act.name); }));
  if (suitable.empty()) {
    return log(sf("WRONG: an ZORV animation used by section %d has no CMR action to stand in: nothing plays there",
                  role.section));
  }
  // The name counts before the length: for section 1 and 60 frames, "kime" with 40 frames beats
  // "kime_a" with 60. The wider integer keeps the difference from overflowing.
  const Act& best = *std::ranges::min(suitable, {}, [&](const Act* act) {
    return std::pair(position_in(role.names, act->name), std::abs(std::int64_t{act->frames} - length));
  });
  picker.take(slot, best, PickedBy::kRole);
  log(sf("NOTE: an ZORV animation (section %d) has no CMR action of its length: CMR's \"%s\" plays there", role.section,
         best.name.c_str()));
}

// Where the stand-in attacks, any attack is better than what the role would have.
Names names_to_try(Names names, std::string_view missing) {
  if (!is_in(PHYSICAL, missing)) return names;
  // A name may now stand in the list twice, which does no harm because only the first suitable
  // action is taken.
  names.insert(names.begin(), PHYSICAL.begin(), PHYSICAL.end());
  return names;
}

void pick_instead_of(Picker& picker, int slot, const std::string& missing, const Log& log) {
  const Wanted role = wanted(picker.result().users, slot);
  Acts suitable;
  // The actions are collected in the order of the names, so the first is the best. Their length
  // plays no part here.
  for (const std::string_view name : names_to_try(role.names, missing)) {
    if (const Act* act = picker.act_named(name)) suitable.push_back(act);
  }
  if (suitable.empty()) {
    return log(sf("WRONG: slot %d (section %d) has no CMR action to stand in (\"%s\" missing): nothing plays there",
                  slot, role.section, missing.c_str()));
  }
  const Act& best = *picker.for_section(role.section, suitable).front();
  picker.take(slot, best, PickedBy::kRole);
  log(sf("NOTE: no CMR action called \"%s\" (what the stand-in plays in slot %d): \"%s\" plays there", missing.c_str(),
         slot, best.name.c_str()));
}

} // namespace

Users make_users(const Pkx& pkx, std::size_t slot_count) {
  Users users;
  for (std::size_t section = 0; section < pkx.sections.size(); ++section) {
    for (int entry = 0; const auto& [used, slot] : pkx.section_motions(section)) {
      // Unused entries and slots beyond the count are skipped, but `entry` still counts them,
      // because `wanted` treats the later entries of section 9 differently.
      if (used != 0 && slot < slot_count) users[static_cast<int>(slot)].push_back({static_cast<int>(section), entry});
      ++entry;
    }
  }
  return users;
}

PickResult pick_actions(const sdr::Sdr& sdr, const Pkx& pkx, const std::vector<int>& slot_lengths, const Log& log) {
  Picker picker(sdr, pkx, slot_lengths.size());
  // Every slot is tried by length, even one that no section uses. Only then are the open ones
  // filled by role, so that they can avoid all actions already taken.
  for (int slot = 0; const int length : slot_lengths) pick_by_length(picker, slot++, length);
  for (const int slot : picker.open_slots()) pick_by_role(picker, slot, list_at(slot_lengths, slot), log);
  return picker.result();
}

PickResult pick_actions_named(const sdr::Sdr& sdr, const Pkx& pkx, std::size_t slot_count,
                              const std::map<int, std::string>& names, const Log& log) {
  Picker picker(sdr, pkx, slot_count);
  for (const auto& [slot, name] : names) {
    const Act* act = picker.act_named(name);
    // A name without an action leaves its slot open for the second loop, and a slot number out of
    // range is ignored.
    if (act && slot >= 0 && std::cmp_less(slot, slot_count)) picker.take(slot, *act, PickedBy::kName);
  }
  for (const int slot : picker.open_slots()) {
    const auto name = names.find(slot);
    // "None" isn't the name of an attack, so a slot without a given name gets only the names of
    // its role.
    pick_instead_of(picker, slot, name == names.end() ? "None" : name->second, log);
  }
  return picker.result();
}

TMap stretch(const Timing& action, const Timing& standin) {
  const auto has_hit = [](const Timing& timing) {
    constexpr double kMargin = 0.05;
    // The first number must lie more than 0.05 after the start and before the end. This also keeps
    // both divisions below away from zero.
    return !(timing.first <= kMargin || timing.second - kMargin <= timing.first);
  };
  const double a0 = standin.first, a1 = standin.second;
  const double b0 = action.first, b1 = action.second;
  TMap map{.frames = frames_in(a1)};
  if (has_hit(action) && has_hit(standin)) {
    map.time = [=](double t) { return t <= a0 ? (t * b0) / a0 : ((b1 - b0) * (t - a0)) / (a1 - a0) + b0; };
  } else {
    map.time = [rate = a1 == 0 ? 1.0 : b1 / a1](double t) { return t * rate; };
  }
  return map;
}

} // namespace cmr
