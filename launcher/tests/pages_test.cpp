// Goes through the launcher's pages and windows as a player with nothing but a controller does.
#include "launcher/app.h"
#include "launcher/tests/scripted_launcher.h"

#include <gmock/gmock.h>

namespace launcher {
namespace {

using testing::ContainsRegex;
using testing::HasSubstr;
using testing::Not;
using PagesTest = ScriptedLauncher;

TEST_F(PagesTest, LeadFromTheFirstQuestionToTheGame) {
  folder_.Write("home/Games/good.iso", std::string());
  for (const char* variable : {"HOME", "XDG_DATA_HOME"}) SetVariable(variable, (folder_ / "home").string());
  for (const char* variable : {"ASK_DATA", "ASK_PRESET"}) SetVariable(std::string("ZORV_LAUNCHER_") + variable, "1");
  const std::string answer_questions = "pad:a|wait:none|pad:a|wait:none|";
  const std::string choose_disc = "pad:right|wait:none|pad:a|wait:none|pad:a|wait:none|pad:a|wait:none|wait:disc|";
  const std::string play = "pad:start|wait:none|pad:down|pad:a|wait:none|wait:game|quit";
  EXPECT_THAT(Run("padmode:on|wait:none|" + answer_questions + choose_disc + play),
              ContainsRegex("data folder: your user folder(.|\n)*preset chosen in the first window: Enhanced(.|\n)*"
                            "disc: .*/Games/good.iso(.|\n)*the game ended \\(exit code 7\\)"));
}

TEST_F(PagesTest, AskBeforeADoubtfulDiscIsPlayed) {
  const std::string ask = "disc:doubtful.iso|wait:disc|pad:start|wait:none|pad:down|pad:a|wait:none|";
  EXPECT_THAT(Run(ask + "pad:a|wait:none|quit"), Not(HasSubstr("started")));
  EXPECT_THAT(Run(ask + "pad:left|pad:a|wait:none|wait:game|quit"), HasSubstr("the game ended"));
}

// What lies below a page's lower edge comes before the Play bar, and nothing holds the focus back.
TEST_F(PagesTest, LetTheFocusThroughToThePlayBar) {
  info_.updates.version = "1.0";
  for (const char* page : {"page:disc", "tab:audio"}) {
    EXPECT_THAT(Run(std::string("size:820x560|padmode:on|") + page +
                    "|pad:b|wait:none|pad:right|wait:none|padwhere|pad:down:16|padwhere|quit"),
                ContainsRegex("pad focus: window \"##launcher/##page(.|\n)*pad focus: window \"##launcher/##bottom"))
        << page;
  }
}

TEST_F(PagesTest, ReviewModsForTheDiscThatIsThere) {
  folder_.Write("data/mods/other/mod.json", std::string(R"({"id": "other", "name": "Other", "game": "GM4E01"})"));
  App app(info_);
  app.ReloadMods();
  app.mods.Active().entries = {{"other", true}};
  app.RebuildReview();
  ASSERT_EQ(app.review.size(), 1U);
  EXPECT_THAT(app.review[0].problems, testing::IsEmpty());

  app.background.verdict = {.type = DiscVerdict::kGood, .message = {}, .disc_id = "GQVE01", .title = {}, .edition = {}};
  app.background.verdict_ready = true;
  EXPECT_NE(app.review_target, app.ModTarget());
  app.RebuildReview();
  EXPECT_EQ(app.review_target, app.ModTarget());
  EXPECT_THAT(app.review[0].problems, Not(testing::IsEmpty()));
}

} // namespace
} // namespace launcher
