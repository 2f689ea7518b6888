// Goes through the launcher's pages and windows as a player with nothing but a controller does.
#include "launcher/app.h"
#include "launcher/tests/scripted_launcher.h"

#include <gmock/gmock.h>

#include <thread>

namespace launcher {
namespace {

using testing::ContainsRegex;
using testing::HasSubstr;
using testing::Not;
using PagesTest = ScriptedLauncher;

// A controller that is plugged in once the launcher runs, and a hand that presses one button after the other.
class Player {
public:
  explicit Player(std::vector<SDL_GamepadButton> buttons)
      : thread_([buttons = std::move(buttons)] { Play(buttons); }) {}
  ~Player() { thread_.join(); }

private:
  static constexpr Uint32 kHold = 120, kThink = 500; // milliseconds

  static void Play(const std::vector<SDL_GamepadButton>& buttons) {
    while (!SDL_WasInit(SDL_INIT_GAMEPAD)) SDL_Delay(10);
    SDL_Delay(kThink);
    SDL_VirtualJoystickDesc controller;
    SDL_INIT_INTERFACE(&controller);
    controller.type = SDL_JOYSTICK_TYPE_GAMEPAD;
    controller.naxes = SDL_GAMEPAD_AXIS_COUNT;
    controller.nbuttons = SDL_GAMEPAD_BUTTON_DPAD_RIGHT + 1;
    SDL_Joystick* const joystick = SDL_OpenJoystick(SDL_AttachVirtualJoystick(&controller));
    for (const SDL_GamepadButton button : buttons) {
      SDL_Delay(kThink);
      SDL_SetJoystickVirtualButton(joystick, button, true);
      SDL_Delay(kHold);
      SDL_SetJoystickVirtualButton(joystick, button, false);
    }
    SDL_CleanupTLS(); // SDL does so only in threads of its own
  }

  std::thread thread_;
};

TEST_F(PagesTest, LeadFromTheFirstQuestionToTheGame) {
  folder_.Write("home/Games/good.iso", std::string());
  for (const char* variable : {"HOME", "XDG_DATA_HOME"}) SetVariable(variable, (folder_ / "home").string());
  constexpr SDL_GamepadButton kA = SDL_GAMEPAD_BUTTON_SOUTH;
  const Player player({SDL_GAMEPAD_BUTTON_LEFT_SHOULDER,          // the launcher notices the controller
                       kA, kA,                                    // the two questions
                       SDL_GAMEPAD_BUTTON_DPAD_RIGHT, kA, kA, kA, // Choose, the folder, the disc
                       SDL_GAMEPAD_BUTTON_START, SDL_GAMEPAD_BUTTON_DPAD_DOWN, kA});
  EXPECT_THAT(Run(""), ContainsRegex("data folder: your user folder(.|\n)*preset chosen in the first window: Enhanced"
                                     "(.|\n)*disc: .*/Games/good.iso(.|\n)*started .*/game"));
}

TEST_F(PagesTest, CanBeUsedWithTheKeyboardAlone) {
  for (const char* variable : {"HOME", "XDG_DATA_HOME"}) SetVariable(variable, (folder_ / "home").string());
  info_.register_settings = [](engine::settings::Registry& registry) {
    engine::settings::RegisterStandardSettings(registry);
    registry.Add(engine::settings::Definition::Enum("system.language", engine::settings::Category::kSystem, "", "",
                                                    {{"us", ""}}, "us", "us"));
  };
  info_.extra.language_setting = "system.language";
  // The two questions; then the focus shows up at the pages' names, and goes on to the button that chooses a disc.
  const std::vector<SDL_Scancode> keys = {SDL_SCANCODE_RETURN, SDL_SCANCODE_RETURN, SDL_SCANCODE_RIGHT,
                                          SDL_SCANCODE_RIGHT, SDL_SCANCODE_RETURN};
  info_.extra.languages = [&, frame = 0U]() mutable { // asked for in every frame
    const std::size_t key = ++frame / 8;
    if (key > 0 && key <= keys.size() && frame % 4 == 0) SendKey(keys[key - 1], frame % 8 == 0);
    if (SDL_Event quit{.type = SDL_EVENT_QUIT}; key == keys.size() + 2) SDL_PushEvent(&quit);
    return std::vector<Labelled>{};
  };
  EXPECT_THAT(Run(""), ContainsRegex("data folder: your user folder(.|\n)*preset chosen in the first window: Enhanced"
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
