/*
 * Keeps the mods in load order and takes out those that can't be used with the others. A mod's
 * place is its index in `mods_` and stays the same for good: a mod that drops out leaves a null
 * there, so the places in `places_` and in the lists of who names whom remain right. All mods are
 * added first, then DropUnfit judges them, and the remaining methods answer for those still in
 * use. Only pointers are kept, so the mods must outlive the choice and its answers.
 */
#include "engine/mods/choice.h"

#include "base/text.h"

#include <algorithm>
#include <set>

namespace engine::mods {

void Choice::Add(const ModFolder& mod) {
  // The first mod with an id wins, whatever the case of its letters. The size before the push is
  // the place that the new mod gets.
  if (places_.emplace(base::AsciiLower(mod.manifest.id), mods_.size()).second) mods_.push_back(&mod);
}

// Patches for mods that are off go first, so that no mod is dropped for a conflict with one.
std::vector<Unfit> Choice::DropUnfit() {
  std::vector<Unfit> dropped = Drop([&](std::size_t place) { return JudgePatch(place); });
  // Collected between the two passes, so the patches that just dropped out no longer object to
  // anything.
  const std::vector<Places> objectors = NamedBy({&Manifest::conflicts});
  const std::vector<Unfit> others = Drop([&](std::size_t place) {
    // Patches are judged again, since this pass may drop the very mod that one of them is for.
    std::optional<Unfit> unfit = JudgePatch(place);
    if (!unfit) unfit = JudgeRequirements(place);
    return unfit ? unfit : JudgeConflicts(place, objectors[place]);
  });
  dropped.insert(dropped.end(), others.begin(), others.end());
  return dropped;
}

std::vector<const ModFolder*> Choice::Used() const {
  std::vector<const ModFolder*> used = mods_;
  // Only the copy loses its nulls. Closing the gaps in `mods_` would shift the places.
  std::erase(used, nullptr);
  return used;
}

std::vector<const Manifest*> Choice::ShouldFollow(const Manifest& mod) const {
  std::vector<const Manifest*> others;
  for (const std::string& id : mod.after) {
    const std::optional<std::size_t> other = PlaceOf(id);
    // A greater place is further down. A mod at 0 that wants to come after one at 2 gets that one
    // here.
    if (other && other > PlaceOf(mod.id)) others.push_back(&At(*other));
  }
  return others;
}

std::vector<const Manifest*> Choice::ShouldPrecede(const Manifest& mod) const {
  std::vector<const Manifest*> others;
  for (const std::string& id : mod.before) {
    const std::optional<std::size_t> other = PlaceOf(id);
    if (other && other < PlaceOf(mod.id)) others.push_back(&At(*other));
  }
  return others;
}

std::optional<std::size_t> Choice::PlaceOf(std::string_view id) const {
  const auto found = places_.find(base::AsciiLower(id));
  // The id of a dropped mod is still in the map, so the null must be checked too.
  if (found == places_.end() || mods_[found->second] == nullptr) return std::nullopt;
  return found->second;
}

std::vector<Choice::Places> Choice::NamedBy(std::initializer_list<Ids> lists) const {
  std::vector<Places> named_by(mods_.size());
  for (std::size_t place = 0; place < mods_.size(); ++place) {
    if (mods_[place] == nullptr) continue;
    for (const Ids ids : lists) {
      for (const std::string& id : At(place).*ids) {
        // Turns the lists around: if the mod at 0 names the one at 1, then 0 goes into the list of
        // 1. As the outer loop counts up, each list is in rising order, which JudgeConflicts
        // relies on.
        if (const std::optional<std::size_t> named = PlaceOf(id)) named_by[*named].push_back(place);
      }
    }
  }
  return named_by;
}

std::vector<Unfit> Choice::Drop(const std::function<std::optional<Unfit>(std::size_t place)>& judge) {
  const std::vector<Places> needed_by = NamedBy({&Manifest::requires_, &Manifest::only_with});
  std::set<std::size_t> in_doubt;
  for (std::size_t place = 0; place < mods_.size(); ++place) in_doubt.insert(in_doubt.end(), place);

  std::vector<Unfit> dropped;
  while (!in_doubt.empty()) {
    // Takes the lowest place in doubt, so mods higher up are judged first.
    const std::size_t place = in_doubt.extract(in_doubt.begin()).value();
    const std::optional<Unfit> unfit = mods_[place] == nullptr ? std::nullopt : judge(place);
    if (!unfit) continue;
    dropped.push_back(*unfit);
    mods_[place] = nullptr;
    // Whoever needs the dropped mod is judged once more, even if it passed before. Say 0 requires
    // 1, and 1 requires a mod that isn't there: 0 passes, 1 drops, then 0 comes back into doubt
    // and drops as well. Dropped mods don't return, so this ends.
    in_doubt.insert(needed_by[place].begin(), needed_by[place].end());
  }
  return dropped;
}

std::optional<Unfit> Choice::JudgePatch(std::size_t place) const {
  for (const std::string& id : At(place).only_with) {
    if (!IsUsed(id)) return Unfit{.reason = Unfit::kLacksPatchedMod, .mod = mods_[place], .lacking = &id};
  }
  return std::nullopt;
}

std::optional<Unfit> Choice::JudgeRequirements(std::size_t place) const {
  const Manifest& mod = At(place);
  for (std::size_t k = 0; k < mod.requires_.size(); ++k) {
    const std::optional<std::size_t> other = PlaceOf(mod.requires_[k]);
    if (!other) return Unfit{.reason = Unfit::kLacksRequirement, .mod = mods_[place], .lacking = &mod.requires_[k]};
    // `needs` runs alongside `requires_` but may be shorter, and a requirement without an entry
    // there takes any version.
    if (k < mod.needs.size() && !mod.needs[k].SatisfiedBy(At(*other).version)) {
      return Unfit{.reason = Unfit::kWrongVersion, .mod = mods_[place], .other = &At(*other), .need = &mod.needs[k]};
    }
  }
  return std::nullopt;
}

// Names the first mod in use above this one that it objects to, or that objects to it.
std::optional<Unfit> Choice::JudgeConflicts(std::size_t place, const Places& objectors) const {
  std::size_t named = place;
  // The mod's own place stands for no conflict, and mods below it can't lower the minimum. At
  // place 3, with conflicts at 1 and 5, this gives 1. So the lower mod of a pair drops and the
  // upper one stays.
  for (const std::string& id : At(place).conflicts) named = std::min(named, PlaceOf(id).value_or(place));
  const auto objector = std::ranges::find_if(objectors, [&](std::size_t other) { return mods_[other] != nullptr; });
  const std::size_t other = objector == objectors.end() ? named : std::min(named, *objector);
  if (other == place) return std::nullopt;
  // When both mods name each other, `other` equals `named`, and the judged mod is given as the
  // objector.
  return Unfit{.reason = Unfit::kConflict,
               .mod = mods_[place],
               .other = &At(other),
               .objector = &At(other == named ? place : other)};
}

} // namespace engine::mods
