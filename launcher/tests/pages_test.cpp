// Goes through the launcher's pages and windows as a player with nothing but a controller does.
#include "launcher/app.h"
#include "launcher/look/areas.h"
#include "launcher/tests/made_up_saves.h"
#include "launcher/tests/scripted_launcher.h"
#include "platform/program_places.h"

#include <gmock/gmock.h>

namespace launcher {
namespace {

using testing::ContainsRegex;
using testing::HasSubstr;
using testing::Not;

class PagesTest : public ScriptedLauncher {
protected:
  // What an answer to the first question can put beside this program would outlast it, and answer for all that follow.
  PagesTest() { RemovePortableData(); }
  ~PagesTest() override { RemovePortableData(); }

  // Plays as somebody who has never started the launcher.
  std::string PlayFirst(App& app, const Steps& steps) {
    for (const char* variable : {"HOME", "XDG_DATA_HOME"}) SetVariable(variable, (folder_ / "home").string());
    for (const char* variable : {"ZORV_LAUNCHER_ASK_DATA", "ZORV_LAUNCHER_ASK_PRESET"}) SetVariable(variable, "1");
    return Play(app, steps);
  }

private:
  static void RemovePortableData() {
    const std::filesystem::path folder = FindPlaces().baseFolder;
    for (const char* name : {"data_location.json", "portable"}) std::filesystem::remove_all(folder / name);
  }
};

SDL_Joystick* PlugInController() {
  SDL_VirtualJoystickDesc controller;
  SDL_INIT_INTERFACE(&controller);
  controller.type = SDL_JOYSTICK_TYPE_GAMEPAD;
  controller.naxes = SDL_GAMEPAD_AXIS_COUNT;
  controller.nbuttons = SDL_GAMEPAD_BUTTON_DPAD_RIGHT + 1;
  return SDL_OpenJoystick(SDL_AttachVirtualJoystick(&controller));
}

TEST_F(PagesTest, LeadFromTheFirstQuestionToTheGame) {
  folder_.Write("home/Games/good.iso", std::string());
  App app(info_);
  SDL_Joystick* controller = nullptr;
  Steps steps = {[&] { controller = PlugInController(); }};
  constexpr SDL_GamepadButton kA = SDL_GAMEPAD_BUTTON_SOUTH;
  for (const SDL_GamepadButton button : {SDL_GAMEPAD_BUTTON_LEFT_SHOULDER, // the launcher notices the controller
                                         kA, kA,                           // the two questions
                                         SDL_GAMEPAD_BUTTON_DPAD_RIGHT, kA, kA, kA, // Choose, the folder, the disc
                                         SDL_GAMEPAD_BUTTON_START, SDL_GAMEPAD_BUTTON_DPAD_DOWN, kA}) {
    steps.push_back([&, button] {
      SDL_SetJoystickVirtualButton(controller, button, true);
      InNextFrame(app, [&, button] { SDL_SetJoystickVirtualButton(controller, button, false); });
    });
  }
  EXPECT_THAT(PlayFirst(app, steps),
              ContainsRegex("data folder: your user folder(.|\n)*preset chosen in the first window: Enhanced"
                            "(.|\n)*disc: .*/Games/good.iso(.|\n)*started .*/game"));
}

TEST_F(PagesTest, CanBeUsedWithTheKeyboardAlone) {
  App app(info_);
  Steps steps;
  // These keys answer the two questions. Then the focus shows up at the pages' names, and goes on to the button that
  // chooses a disc.
  for (const SDL_Scancode key :
       {SDL_SCANCODE_RETURN, SDL_SCANCODE_RETURN, SDL_SCANCODE_RIGHT, SDL_SCANCODE_RIGHT, SDL_SCANCODE_RETURN}) {
    steps.push_back([key] {
      for (const bool down : {true, false}) SendKey(key, down);
    });
  }
  EXPECT_THAT(PlayFirst(app, steps),
              ContainsRegex("data folder: your user folder(.|\n)*preset chosen in the first window: Enhanced"
                            "(.|\n)*file browser: Choose a file"));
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

TEST_F(PagesTest, ShowWhatHasTheFocusOnceTheyAreEntered) {
  AddMadeUpSaves(info_, folder_ / "saves");
  App app(info_);
  Play(app, {[&] {
               SDL_SetWindowSize(app.window, 820, 560);
               app.controller_mode = true;
               app.ShowPage(Page::kSave);
             },
             [&] { app.enter_page = true; },
             [&] {
               ImGuiWindow& window = *ImGui::GetCurrentContext()->NavWindow;
               const ImRect item = ImGui::WindowRectRelToAbs(&window, window.NavRectRel[ImGuiNavLayer_Main]);
               EXPECT_TRUE(window.InnerRect.Contains(item)) << window.Name << " " << item.Min.y;
             }});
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
