/*
 * Orders mods by placing a free one again and again, and finds what one mod needs by walking its
 * requirements depth first. Sorting a profile groups its entries by installed mod, sorts those
 * mods by position, and writes the groups back. The walk gathers needed mods, missing ones and
 * problems in one result, and looks for conflicts last because that step reads the needed mods.
 */
#include "engine/mods/order.h"

#include "base/text.h"
#include "engine/i18n/i18n.h"
#include "engine/mods/games.h"

#include <algorithm>
#include <map>
#include <set>

namespace engine::mods {
namespace {

using base::Fmt;
using i18n::Tr;

// Gives for each mod the positions of those that must stand before it.
std::vector<std::set<std::size_t>> Predecessors(const std::vector<const ModFolder*>& mods) {
  // Ids are compared in small letters. Of two mods with the same id, the later position is the one
  // that wishes find.
  std::map<std::string, std::size_t> positions;
  for (std::size_t i = 0; i < mods.size(); ++i) positions[base::AsciiLower(mods[i]->manifest.id)] = i;

  std::vector<std::set<std::size_t>> predecessors(mods.size());
  const auto for_each_other = [&](std::size_t i, const std::vector<std::string>& ids, const auto& use) {
    for (const std::string& id : ids) {
      const auto other = positions.find(base::AsciiLower(id));
      // Wishes about mods outside the list don't count. A mod that waited for itself could never
      // be placed, so that is left out too.
      if (other != positions.end() && other->second != i) use(other->second);
    }
  };
  for (std::size_t i = 0; i < mods.size(); ++i) {
    const Manifest& mod = mods[i]->manifest;
    for (const auto* ids : {&mod.requires_, &mod.after, &mod.only_with}) {
      for_each_other(i, *ids, [&](std::size_t other) { predecessors[i].insert(other); });
    }
    // `before` is the same wish seen from the other side: if the mod at 1 wants to be before the
    // mod at 0, then 1 goes into the set of 0.
    for_each_other(i, mod.before, [&](std::size_t other) { predecessors[other].insert(i); });
  }
  return predecessors;
}

// Keeps references to what the caller passed and moves its result out at the end, so each walk
// needs a new object.
class RequirementWalk {
public:
  RequirementWalk(const Manifest& mod, const std::vector<ModFolder>& folders, const std::vector<std::string>& on_ids,
                  std::string_view target)
      : mod_(mod), folders_(folders), on_ids_(on_ids), target_(target) {}

  Requirements Walk() {
    Visit(mod_);
    FindConflicts();
    return std::move(result_);
  }

private:
  void Visit(const Manifest& mod) {
    // Marking a mod before going into its requirements ends circles: if B and C need each other,
    // the second visit to B returns here.
    if (!visited_.insert(base::AsciiLower(mod.id)).second) return;
    for (std::size_t i = 0; i < mod.requires_.size(); ++i) {
      // `needs` runs parallel to `requires_` but may be shorter; ids past its end get a default
      // need.
      Require(mod, mod.requires_[i], i < mod.needs.size() ? mod.needs[i] : VersionNeed{});
    }
  }

  // Looks for conflicts with the mods that are on, and with those that would be turned on too.
  void FindConflicts() {
    std::vector<std::string> ids = on_ids_;
    for (const ModFolder* const needed : result_.needed) ids.push_back(needed->manifest.id);
    for (const std::string& id : ids) {
      const ModFolder* const other = FindById(folders_, id);
      if (other == nullptr || base::SameIgnoringCase(other->manifest.id, mod_.id)) continue;
      // It is enough that one of the two names the other.
      if (ContainsId(mod_.conflicts, other->manifest.id) || ContainsId(other->manifest.conflicts, mod_.id)) {
        result_.problems.push_back(
            Fmt(Tr("\"%s\" can't be used together with \"%s\"."), mod_.name.c_str(), other->manifest.name.c_str()));
      }
    }
  }

  void Require(const Manifest& mod, const std::string& id, const VersionNeed& need) {
    const ModFolder* const found = FindById(folders_, id);
    if (found == nullptr) {
      const auto link = mod.links.find(id);
      return AddMissing(mod, id, need, "", link == mod.links.end() ? "" : link->second);
    }
    const Manifest& other = found->manifest;
    // This stands before the check for mods that are on, so one that is on in a version that
    // doesn't fit is still reported.
    if (!need.SatisfiedBy(other.version)) {
      // Only its own address counts: another author's could put another mod in its place.
      return AddMissing(mod, id, need, other.version.empty() ? "?" : other.version, other.updates);
    }
    if (!SupportsGame(other, target_)) {
      result_.problems.push_back(
          Fmt(Tr("\"%s\" is made for another game, so it can't be used here."), other.name.c_str()));
      return;
    }
    // Nothing has to be turned on here, and the requirements of a mod that is already on aren't
    // followed.
    if (ContainsId(on_ids_, id) || base::SameIgnoringCase(id, mod_.id)) return;
    // Going deeper before adding gives the order: if A needs B and B needs C, `needed` becomes C,
    // B.
    Visit(other);
    std::vector<const ModFolder*>& needed = result_.needed;
    if (std::find(needed.begin(), needed.end(), found) == needed.end()) needed.push_back(found);
  }

  void AddMissing(const Manifest& mod, const std::string& id, const VersionNeed& need, const std::string& found,
                  const std::string& link) {
    result_.missing.push_back({id, need.op, need.version, found, link, mod.id});
  }

  const Manifest& mod_; // the one to be turned on
  const std::vector<ModFolder>& folders_;
  const std::vector<std::string>& on_ids_;
  std::string_view target_;
  std::set<std::string> visited_;
  Requirements result_;
};

} // namespace

// With A at priority 5, B at 1 but after A, and C at 3, the order is C, A, B: B has the lowest
// priority but isn't free until A is placed.
OrderResult SortMods(const std::vector<const ModFolder*>& mods) {
  const std::vector<std::set<std::size_t>> predecessors = Predecessors(mods);
  std::vector<bool> is_placed(mods.size());
  const auto is_ready = [&](std::size_t i) {
    return !is_placed[i] && std::all_of(predecessors[i].begin(), predecessors[i].end(),
                                        [&](std::size_t before) { return is_placed[before]; });
  };
  const auto next = [&] {
    std::size_t best = mods.size();
    for (std::size_t i = 0; i < mods.size(); ++i) {
      // `mods.size()` stands for none found, so it is tested before `best` is used as a position.
      // The strict comparison leaves mods of equal priority in the order in which they stood.
      const bool is_better = best == mods.size() || mods[i]->manifest.priority < mods[best]->manifest.priority;
      if (is_better && is_ready(i)) best = i;
    }
    return best;
  };

  OrderResult result;
  for (std::size_t i = next(); i < mods.size(); i = next()) {
    is_placed[i] = true;
    result.order.push_back(mods[i]->manifest.id);
  }
  // This also catches mods that are in no circle themselves but wait for one that is.
  for (std::size_t i = 0; i < mods.size(); ++i) {
    if (!is_placed[i]) result.stuck.push_back(mods[i]->manifest.id);
  }
  result.order.insert(result.order.end(), result.stuck.begin(), result.stuck.end());
  // Placed and stuck mods together give one id for each mod, so both ranges have the same length,
  // which this form of `std::equal` needs.
  result.changed = !std::equal(mods.begin(), mods.end(), result.order.begin(),
                               [](const ModFolder* mod, const std::string& id) { return mod->manifest.id == id; });
  return result;
}

bool SortProfile(ModList::Profile& profile, const std::vector<ModFolder>& folders, OrderResult* result) {
  using Entries = std::vector<std::pair<std::string, bool>>;
  std::vector<const ModFolder*> mods;
  std::map<std::string, Entries> entries_of; // ids may differ in case, so a mod may have several
  Entries without_mod;
  for (const auto& entry : profile.entries) {
    const ModFolder* const mod = FindById(folders, entry.first);
    if (mod == nullptr) {
      without_mod.push_back(entry);
      continue;
    }
    Entries& entries = entries_of[mod->manifest.id];
    // Only the first entry of a mod adds it, so each mod is sorted once, from the place of its
    // first entry.
    if (entries.empty()) mods.push_back(mod);
    entries.push_back(entry);
  }

  OrderResult sorted = SortMods(mods);
  Entries entries;
  for (const std::string& id : sorted.order) {
    entries.insert(entries.end(), entries_of[id].begin(), entries_of[id].end());
  }
  entries.insert(entries.end(), without_mod.begin(), without_mod.end());
  // Compares all entries, so this can be true when `sorted.changed` is false: an entry without a
  // mod that stood first moves to the end although the mods keep their order.
  const bool is_changed = entries != profile.entries;
  profile.entries = std::move(entries);
  if (result != nullptr) *result = std::move(sorted);
  return is_changed;
}

Requirements ResolveRequirements(const ModFolder& mod, const std::vector<ModFolder>& folders,
                                 const std::vector<std::string>& on_ids, std::string_view target) {
  return RequirementWalk(mod.manifest, folders, on_ids, target).Walk();
}

} // namespace engine::mods
