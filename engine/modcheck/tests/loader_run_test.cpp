/*
 * Runs CheckMod with load options, so that the game's mod loader takes part, against a pretend
 * disc with a few small files. Each test adds mods side by side in one scratch folder and checks
 * one of them, which shows how neighbours and required mods affect the result. The report tells
 * through loader_ran whether the loader was used, and through its findings what came of it. The
 * last test needs no folder: it covers FindPlace, which picks a path and a line out of a message.
 */
#include "engine/modcheck/check.h"
#include "engine/modcheck/loader_message.h"
#include "engine/modcheck/tests/findings.h"
#include "testkit/scratch.h"

#include <gmock/gmock.h>

#include <cstdlib>

namespace engine::modcheck {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

class LoaderRun : public testing::Test {
protected:
  // Each mod replaces a file named after its own folder. The names are on the disc in Check, and
  // as they differ, no two mods replace the same file.
  void AddMod(const std::string& folder, const std::string& members) {
    scratch_.Write("mods/" + folder + "/mod.json", "{\"game\": \"zorv\", " + members + "}");
    scratch_.Write("mods/" + folder + "/files/" + folder + ".bin", std::string_view("x"));
  }

  // Checks the mod with a disc that holds the files of these mods.
  Report Check(const std::string& folder) {
    engine::mods::LoadOptions load;
    load.disc = {.game = "GQVE01",
                 .files = {"a.bin", "b.bin", "c.bin", "good.bin", "p.bin"},
                 .read = [](const std::string&, base::Bytes& out) {
                   out = {1, 2, 3};
                   return true;
                 }};
    // Points into the scratch folder at a file that doesn't exist. The first test makes sure that
    // the check doesn't create it.
    load.list_file = scratch_ / "mods.ini";
    return CheckMod({.folder = scratch_ / "mods" / folder, .load = &load});
  }

  testkit::ScratchFolder scratch_;
};

TEST_F(LoaderRun, TurnsOnAllThatTheModNeeds) {
  AddMod("a", R"("id": "chain-a", "requires": "Chain-B", "only_with": ["patched"])");
  // Mods b and c require each other, so following the requirements must end in spite of the
  // circle. "Chain-B" in the first mod must also find "chain-b", and "patched" is needed through
  // only_with.
  AddMod("b", R"("id": "chain-b", "requires": "chain-c >= 1", "after": "chain-c")");
  AddMod("c", R"("id": "chain-c", "version": "1.0", "requires": "chain-b")");
  scratch_.Write("mods/c/files/new.bin", std::string_view("x")); // brings a note about that mod alone
  AddMod("p", R"("id": "patched")");
  // The note that new.bin causes belongs to mod c and must not show up in the report about a.
  const Report report = Check("a");
  EXPECT_TRUE(report.loader_ran);
  EXPECT_THAT(Places(report), IsEmpty()) << report.Format();
  EXPECT_FALSE(std::filesystem::exists(scratch_ / "mods.ini"));
}

TEST_F(LoaderRun, BlamesNoModForItsNeighbours) {
  AddMod("good", R"("id": "good")");
  // The neighbours are a manifest that is cut off, a folder without a manifest and a file that is
  // no real archive. None of them may stop the loader or appear in the report about "good".
  scratch_.Write("mods/broken/mod.json", std::string_view("{"));
  scratch_.Write("mods/empty/x", std::string_view("x"));
  scratch_.Write("mods/packed.zip", std::string_view("x"));
  const Report report = Check("good");
  EXPECT_TRUE(report.loader_ran);
  EXPECT_THAT(Places(report), IsEmpty()) << report.Format();
}

TEST_F(LoaderRun, PassesOnWhatTheLoaderSays) {
  AddMod("a", R"("id": "demo.a", "requires": "gone")");
  const Report report = Check("a");
  // Check gives no mods_folder here, and the missing mod is reported once, in the loader's words.
  EXPECT_THAT(Places(report), ElementsAre("game-loader"));
  EXPECT_THAT(TextOf(report, "game-loader"), HasSubstr("the game's loader says: The mod \"demo.a\" needs the mod"));
}

TEST_F(LoaderRun, SaysSoWhenTheLoaderWouldTakeAnotherFolder) {
  AddMod("a", R"("id": "twice")");
  AddMod("b", R"("id": "twice")");
  // Two folders have the same id, and the loader takes a. A run for b would judge the wrong
  // folder, so there the check reports that the loader was not run.
  EXPECT_TRUE(Check("a").loader_ran);
  const Report report = Check("b");
  EXPECT_FALSE(report.loader_ran);
  EXPECT_THAT(Places(report), ElementsAre("loader-not-run"));
}

TEST_F(LoaderRun, SaysSoWhenItHasNoPlaceForTheList) {
  AddMod("a", R"("id": "a")");
  const char* const before = std::getenv("TMPDIR");
  // Copied because setenv may make the pointer from getenv invalid.
  const std::string kept = before == nullptr ? "" : before;
  setenv("TMPDIR", (scratch_ / "gone").c_str(), 1);
  const Report report = Check("a");
  // Restores the variable before anything is compared. One that was unset is removed again, since
  // an empty value would not be the same.
  before == nullptr ? unsetenv("TMPDIR") : setenv("TMPDIR", kept.c_str(), 1);
  EXPECT_FALSE(report.loader_ran);
  EXPECT_THAT(Places(report), ElementsAre("loader-not-run"));
}

TEST(LoaderMessage, FindsTheFileAndTheLine) {
  const auto place = [](const char* text) {
    const MessagePlace found = FindPlace(text);
    return found.path + ":" + std::to_string(found.line);
  };
  EXPECT_EQ(place("Big: data/moves.json line 12: no such field"), "data/moves.json:12");
  EXPECT_EQ(place("in data/my moves.json line 3, and"), "data/my moves.json:3");
  EXPECT_EQ(place("The file fsys/a.fsys/#3.bin is too long."), "fsys/a.fsys/#3.bin:0");
  EXPECT_EQ(place("Put it into data/ or scripts/a.luau, please"), "scripts/a.luau:0");
  EXPECT_EQ(place("data/a.json line 99999999999"), "data/a.json:0");
  EXPECT_EQ(place("the line 12"), ":0");
}

} // namespace
} // namespace engine::modcheck
