/*
 * Saves the player's answers and the known keys to files in the state folder and loads them again,
 * also after the files were edited or damaged by hand. The scratch folder stands for both the mods
 * and the state, and what matters is what a load gives after a save and which files are left.
 */
#include "engine/modupdate/state.h"

#include "testkit/scratch.h"

#include <gmock/gmock.h>

namespace engine::modupdate {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::Pair;

class State : public testing::Test {
protected:
  testkit::ScratchFolder scratch_;
  Folders folders_{.mods = scratch_ / "mods", .state = scratch_ / "state"};
  std::string key_ = std::string(64, 'a');
};

TEST_F(State, KeepsTheAnswers) {
  EXPECT_FALSE(LoadChoices(folders_).asked);
  // A stranger's server names the version that is skipped.
  ASSERT_TRUE(SaveChoices(folders_, {.asked = true, .skip = {{"a", "2 beta"}, {"b", "2\nalways=yes"}}}));
  const Choices choices = LoadChoices(folders_);
  EXPECT_TRUE(choices.asked);
  EXPECT_FALSE(choices.always);
  // The line break in the version has become a blank. Otherwise "always=yes" would stand on a line
  // of its own and be read as the player's answer.
  EXPECT_THAT(choices.skip, ElementsAre(Pair("a", "2 beta"), Pair("b", "2 always=yes")));

  // Names are compared with their case, so "Asked" is not "asked". Blanks at the end are dropped,
  // "skip=x" has no version and is left out, and of two lines for "c" the last counts.
  scratch_.Write("state/modupdates.ini", std::string("Asked=yes\nalways=yes  \r\nskip=x\nskip=c 1\nskip=c 2"));
  EXPECT_FALSE(LoadChoices(folders_).asked);
  EXPECT_TRUE(LoadChoices(folders_).always);
  EXPECT_THAT(LoadChoices(folders_).skip, ElementsAre(Pair("c", "2")));
}

TEST_F(State, KeepsKeysWhenPlayersDeleteALine) {
  ASSERT_TRUE(SaveKeys(folders_, {{{"a", key_}, {"b", key_}}}));
  std::string text = scratch_.Files()["state/mod_keys.json"];
  const std::size_t last = text.find("    \"b\"");
  // Cuts out the whole last line with its line break. The comma after the entry for "a" stays,
  // which strict JSON doesn't allow, and "a" must still load.
  text.erase(last, text.find('\n', last) + 1 - last);
  scratch_.Write("state/mod_keys.json", text);
  EXPECT_EQ(LoadKeys(folders_).Pinned("A"), key_);
  EXPECT_EQ(LoadKeys(folders_).Pinned("b"), "");
}

TEST_F(State, KeepsAFileOfKeysThatItCantUse) {
  scratch_.Write("state/mod_keys.json", std::string("{\"keys\": {\"a\" \"bb\"}}"));
  EXPECT_THAT(LoadKeys(folders_).keys, IsEmpty());
  // The first save moves the unusable file aside under a new name. The second finds a good file
  // and makes no further copy, so two files remain.
  ASSERT_TRUE(SaveKeys(folders_, {}));
  ASSERT_TRUE(SaveKeys(folders_, {{{"b", key_}}}));
  EXPECT_EQ(scratch_.Files()["state/mod_keys.unusable-1.json"], "{\"keys\": {\"a\" \"bb\"}}");
  EXPECT_EQ(scratch_.Files().size(), 2U);
  EXPECT_EQ(LoadKeys(folders_).Pinned("b"), key_);
}

} // namespace
} // namespace engine::modupdate
