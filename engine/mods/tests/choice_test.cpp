/*
 * Holds the answers of Choice::DropUnfit against a slow model that follows the plain rule. Dropped
 * and DroppedFromTheTopEachTime both turn what was dropped, and why, into lines of text in the
 * order of dropping, so that a difference in choice, order or reason shows. Random lists of mods
 * go through both; the other tests give fixed lists with known answers.
 */
#include "engine/mods/choice.h"

#include <gmock/gmock.h>

#include <random>

namespace engine::mods {
namespace {

std::string Id(std::size_t number) { return "m" + std::to_string(number); }

std::vector<ModFolder> Mods(std::size_t count) {
  std::vector<ModFolder> mods(count);
  for (std::size_t i = 0; i < count; ++i) mods[i].manifest.id = Id(i);
  return mods;
}

// Gives lines like "m3 lacks m1" and "m3 against m2, says m2".
std::vector<std::string> Dropped(const std::vector<ModFolder>& mods) {
  Choice choice;
  for (const ModFolder& mod : mods) choice.Add(mod);
  std::vector<std::string> lines;
  for (const Unfit& unfit : choice.DropUnfit()) {
    lines.push_back(unfit.mod->manifest.id + (unfit.reason == Unfit::kConflict
                                                  ? " against " + unfit.other->id + ", says " + unfit.objector->id
                                                  : " lacks " + *unfit.lacking));
  }
  return lines;
}

// A required mod may stand anywhere in the list, but a conflict counts only against the mods
// above, so the lower one of a pair goes. What the mod lacks is reported before its conflicts, and
// its own objection before the other's. Empty means that it fits.
std::string FaultOf(const std::vector<ModFolder>& used, std::size_t place) {
  const Manifest& mod = used[place].manifest;
  for (const std::string& id : mod.requires_) {
    if (FindById(used, id) == nullptr) return mod.id + " lacks " + id;
  }
  for (std::size_t above = 0; above < place; ++above) {
    const Manifest& other = used[above].manifest;
    if (ContainsId(mod.conflicts, other.id)) return mod.id + " against " + other.id + ", says " + mod.id;
    if (ContainsId(other.conflicts, mod.id)) return mod.id + " against " + other.id + ", says " + other.id;
  }
  return "";
}

// Follows the rule as players are told it.
std::vector<std::string> DroppedFromTheTopEachTime(std::vector<ModFolder> used) {
  std::vector<std::string> lines;
  for (std::size_t place = 0; place < used.size();) {
    const std::string fault = FaultOf(used, place);
    if (fault.empty()) {
      ++place;
      continue;
    }
    lines.push_back(fault);
    // The search goes back to the top, because a mod higher up may have needed the one that goes
    // now.
    used.erase(used.begin() + static_cast<std::ptrdiff_t>(std::exchange(place, 0)));
  }
  return lines;
}

TEST(Choice, DropsTheFirstUnfitModUntilAllFit) {
  std::minstd_rand random(1);
  for (int round = 0; round < 500; ++round) {
    // The ids drawn below run from m0 to m8 but the mods end at m7, so some requirements can't be
    // met.
    std::vector<ModFolder> mods = Mods(8);
    for (ModFolder& mod : mods) {
      while (random() % 3 == 0) mod.manifest.requires_.push_back(Id(random() % 9));
      while (random() % 3 == 0) mod.manifest.conflicts.push_back(Id(random() % 9));
    }
    ASSERT_EQ(Dropped(mods), DroppedFromTheTopEachTime(mods)) << round;
  }
}

TEST(Choice, DropsThePatchOfAModThatDropsOut) {
  std::vector<ModFolder> mods = Mods(3);
  mods[0].manifest.only_with = {Id(1)};
  mods[1].manifest.requires_ = {"library"};
  // m1 has gone before m2's turn comes, so this conflict drops nobody.
  mods[2].manifest.conflicts = {Id(1)};
  EXPECT_EQ(Dropped(mods), std::vector<std::string>({"m1 lacks library", "m0 lacks m1"}));
}

// A search that starts from the top each time would take hours here.
TEST(Choice, FollowsALongChain) {
  std::vector<ModFolder> mods = Mods(20'000);
  // The last mod needs m20000, which isn't there, so the mods drop out one by one from m19999 up
  // to m0.
  for (std::size_t i = 0; i < mods.size(); ++i) mods[i].manifest.requires_ = {Id(i + 1)};
  const std::vector<std::string> dropped = Dropped(mods);
  ASSERT_EQ(dropped.size(), mods.size());
  EXPECT_EQ(dropped.back(), "m0 lacks m1");
}

} // namespace
} // namespace engine::mods
