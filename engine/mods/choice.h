// Tells which of the mods that are on can be used together. The loader and the review both ask here and put the answers
// into their own words.
#pragma once

#include "engine/mods/mod_list.h"

#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

namespace engine::mods {

struct LoadOptions;

// Says why a mod drops out. Its pointers lead into the mods.
struct Unfit {
  enum Reason { kLacksPatchedMod, kLacksRequirement, kWrongVersion, kConflict };

  Reason reason = kLacksPatchedMod;
  const ModFolder* mod = nullptr;
  const std::string* lacking = nullptr; // the id of what it lacks, as the mod writes it
  const Manifest* other = nullptr;      // of the wrong version, or further up and in conflict
  const VersionNeed* need = nullptr;
  const Manifest* objector = nullptr; // whichever of the two names the conflict
};

class Choice {
public:
  // Puts the mod at the end, unless it is there.
  void Add(const ModFolder& mod);

  // Drops the first mod that doesn't fit, again and again until all do, and gives them in that order.
  std::vector<Unfit> DropUnfit();

  bool IsUsed(std::string_view id) const { return PlaceOf(id).has_value(); }
  std::vector<const ModFolder*> Used() const;

  // These give the mods in use that `mod` wants to come after but stands above, and those that it wants to come before
  // but stands below.
  std::vector<const Manifest*> ShouldFollow(const Manifest& mod) const;
  std::vector<const Manifest*> ShouldPrecede(const Manifest& mod) const;

private:
  using Ids = std::vector<std::string> Manifest::*;
  using Places = std::vector<std::size_t>;

  const Manifest& At(std::size_t place) const { return mods_[place]->manifest; }
  std::optional<std::size_t> PlaceOf(std::string_view id) const; // only mods in use have one
  // Gives for each mod the places of those that name it in one of these lists.
  std::vector<Places> NamedBy(std::initializer_list<Ids> lists) const;
  // `judge` may change its mind about a mod only when one drops out that the mod needs.
  std::vector<Unfit> Drop(const std::function<std::optional<Unfit>(std::size_t place)>& judge);

  std::optional<Unfit> JudgePatch(std::size_t place) const;
  std::optional<Unfit> JudgeRequirements(std::size_t place) const;
  std::optional<Unfit> JudgeConflicts(std::size_t place, const Places& objectors) const;

  std::vector<const ModFolder*> mods_;                  // null where a mod dropped out
  std::unordered_map<std::string, std::size_t> places_; // by the ids in small letters
};

// Gives the mods with which the loader would go on with the playthrough of `options`, in load order, and what it would
// say. The launcher checks these mods before it starts the game, so none is left out for not being checked.
std::vector<const ModFolder*> ChooseForPlaythrough(const LoadOptions& options, const std::vector<ModFolder>& installed,
                                                   const ModList::Profile& list, std::vector<Message>& messages);

} // namespace engine::mods
