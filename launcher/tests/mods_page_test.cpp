// What the Mods page tells about each mod, and what its controls do.
#include "launcher/app.h"
#include "launcher/tests/scripted_launcher.h"

#include <gmock/gmock.h>

namespace launcher {
namespace {

using testing::ContainsRegex;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Pair;

class ModsPageTest : public ScriptedLauncher {
protected:
  void AddMod(const std::string& id, const std::string& more = "", const std::string& game = "GQVE01") {
    folder_.Write("data/mods/" + id + "/mod.json",
                  "{" + more + "\"id\": \"" + id + "\", \"name\": \"" + id + "\", \"game\": \"" + game + "\"}");
  }
  std::string List() const {
    std::error_code error;
    return base::ReadTextFile(info_.mod_list_file, 1 << 20, error).value_or("");
  }
};

TEST_F(ModsPageTest, TellsWhatModsNeed) {
  AddMod("library", R"("version": "1.0", )");
  AddMod("newer", R"("requires": "library >= 1.2", )");
  AddMod("lonely", R"("requires": "gone", )");
  AddMod("other", R"("applies": "restart", )", "GM4E01");
  App app(info_);
  app.ReloadMods();
  app.background.verdict.disc_id = "GQVE01";
  app.background.verdict_ready = true;
  app.RebuildReview();
  EXPECT_THAT(app.review_needs, ElementsAre(Pair("lonely", "Needs \"gone\", which isn't installed."),
                                            Pair("newer", "Needs \"library\" in version >= 1.2; you have 1.0."),
                                            Pair("other", HasSubstr("Made for "))));
  EXPECT_THAT(app.review_applies["other"], HasSubstr("Applies: "));

  EXPECT_EQ(app.TellBegunOtherwise("newer", true), "") << "there is no save";
  app.known_rows["main"].row.keeps_mods = true;
  app.known_rows["main"].row.mods = {"Library"};
  EXPECT_THAT(app.TellBegunOtherwise("newer", true), HasSubstr("\"Save 1\" was begun without it"));
  EXPECT_THAT(app.TellBegunOtherwise("library", false), HasSubstr("\"Save 1\" was begun with it"));
  EXPECT_EQ(app.TellBegunOtherwise("library", true) + app.TellBegunOtherwise("newer", false), "");
  EXPECT_EQ(app.TellBegunOtherwise("other", true), "") << "it may change at any start";

  app.mods.Active().entries = {{"newer", true}};
  app.RebuildReview();
  EXPECT_THAT(app.review_needs, testing::IsEmpty());
}

// The focus goes with the mod, so that one press after the other moves it on.
TEST_F(ModsPageTest, SwitchesAndMovesWithAController) {
  for (const char* id : {"first", "second", "third"}) AddMod(id);
  folder_.Write("data/mods.ini", std::string("[profile default]\nfirst = on\nsecond = off\nthird = off\n"));
  Run("size:1280x800|padmode:on|page:mods|pad:b|wait:none|pad:right|wait:none|pad:down:2|pad:a|wait:none|pad:right|pad:"
      "a:2|"
      "wait:none|quit");
  EXPECT_THAT(List(), ContainsRegex("second = off(.|\n)*third = off(.|\n)*first = off"));
}

TEST_F(ModsPageTest, KeepsAModOffThatLacksAnother) {
  AddMod("lonely", R"("requires": "gone", )");
  folder_.Write("data/mods.ini", std::string("[profile default]\nlonely = off\n"));
  Run("padmode:on|modneeds:lonely|wait:none|pad:a|wait:none|quit");
  EXPECT_THAT(List(), HasSubstr("lonely = off"));
}

} // namespace
} // namespace launcher
