// Carries one player's changes of a mod list over to a newer list.
#include "base/text.h"
#include "engine/mods/mod_list.h"

#include <algorithm>
#include <map>

namespace engine::mods {
namespace {

using Profile = ModList::Profile;
using Places = std::map<std::string, std::size_t>; // by the id in small letters

// If ids differ only in case, the first place counts, since emplace doesn't replace an entry.
Places PlacesIn(const Profile& profile) {
  Places places;
  for (std::size_t i = 0; i < profile.entries.size(); ++i)
    places.emplace(base::AsciiLower(profile.entries[i].first), i);
  return places;
}

void RepeatSwitches(const Profile& before, const Profile& after, Profile& profile) {
  const Places old_places = PlacesIn(before), new_places = PlacesIn(after);
  // Removes what the player took out, but leaves mods that only the newer list knows.
  std::erase_if(profile.entries, [&](const auto& entry) {
    const std::string id = base::AsciiLower(entry.first);
    return old_places.contains(id) && !new_places.contains(id);
  });
  // Taken after the removal, which shifts the entries. Those added below go to the end and leave
  // these places valid.
  const Places places = PlacesIn(profile);
  for (const auto& [id, on] : after.entries) {
    const auto old_place = old_places.find(base::AsciiLower(id)), place = places.find(base::AsciiLower(id));
    const bool is_new = old_place == old_places.end();
    // A new mod is compared with "off". If it is new and off, a state that the newer list already
    // has for it stays.
    const bool switched = on != (!is_new && before.entries[old_place->second].second);
    if (place != places.end()) {
      if (switched) profile.entries[place->second].second = on;
    } else if (is_new || switched) {
      // A known mod that the player didn't switch isn't added again when the newer list has
      // dropped it.
      profile.entries.emplace_back(id, on);
    }
    if (after.no_scripts.contains(id) == before.no_scripts.contains(id)) continue;
    if (after.no_scripts.contains(id)) {
      profile.no_scripts.insert(id);
    } else {
      profile.no_scripts.erase(id);
    }
  }
}

// Tells whether the player changed the order. Mods that were only put at the end don't count.
bool WasReordered(const Profile& before, const Profile& after) {
  const Places old_places = PlacesIn(before);
  // With a, b before, a, b, c gives places 0, 1, 2 and counts as unchanged; b, a gives 1, 0 and
  // counts as reordered. Removed mods only leave gaps.
  return !std::ranges::is_sorted(after.entries, {}, [&](const auto& entry) {
    const auto place = old_places.find(base::AsciiLower(entry.first));
    return place != old_places.end() ? place->second : before.entries.size();
  });
}

// Puts mods that `model` doesn't know last.
void TakeOrder(const Profile& model, Profile& profile) {
  const Places places = PlacesIn(model);
  // With the model b, a, the entries a, x, b become b, a, x. Unknown mods share one place, and the
  // stable sort keeps their order.
  std::ranges::stable_sort(profile.entries, {}, [&](const auto& entry) {
    const auto place = places.find(base::AsciiLower(entry.first));
    return place != places.end() ? place->second : model.entries.size();
  });
}

} // namespace

void RepeatChanges(const ModList& before, const ModList& after, ModList& list) {
  if (after.active != before.active) list.active = after.active;
  for (const Profile& changed : after.profiles) {
    const auto known = std::ranges::find(before.profiles, changed.name, &Profile::name);
    const bool is_new = known == before.profiles.end();
    const Profile old = is_new ? Profile{} : *known;
    // Skipped before Named is called, which would otherwise bring back an untouched profile that
    // the newer list no longer has.
    if (!is_new && old.entries == changed.entries && old.no_scripts == changed.no_scripts) continue;
    Profile& profile = list.Named(changed.name);
    RepeatSwitches(old, changed, profile);
    // Comes after the switches, so that entries they added are put in order too.
    if (WasReordered(old, changed)) TakeOrder(changed, profile);
  }
}

} // namespace engine::mods
