#include "engine/mods/checked_mods.h"

#include "testkit/scratch.h"

#include <gtest/gtest.h>

namespace engine::mods {
namespace {

TEST(CheckedMods, RemembersAnswersThatCouldNotBeSaved) {
  const testkit::ScratchFolder folder;
  CheckedMods known;
  known.Read(folder.Write("checked", std::string("a old\n")));
  std::filesystem::create_directories(folder / "checked.tmp/in the way");
  known.Add("a", "new");
  known.Add("b", "new");
  EXPECT_TRUE(known.Has("a", "new") && known.Has("b", "new"));
  std::filesystem::remove_all(folder / "checked.tmp");
  known.Add("c", "new");
  EXPECT_EQ(folder.Files()["checked"], "a new\nb new\nc new\n");
}

} // namespace
} // namespace engine::mods
