// Tests the Controls page: captures, the choice of controllers, and what the game would read.
#include "engine/settings_ui/controls_panel.h"
#include "engine/settings_ui/tests/screen.h"

#include <gtest/gtest.h>

namespace engine::settings_ui {
namespace {

// Key codes in the numbering that FeedKey() and live.keys take.
constexpr std::uint16_t kEscape = 41, kF1 = 58, kUp = 82, kBesideLeftShift = 100, kLeftShift = 225;

// Gives each test a fresh registry that holds just the controls' settings. A Screen keeps a lambda
// that refers to these members, so it has to be a local of the test, which is gone before they
// are.
class Panel : public testing::Test {
protected:
  Panel() { controls::RegisterSettings(registry_); }

  settings::Registry registry_;
  Options options_;
  ControlsPanel panel_;
};

TEST_F(Panel, ACellTakesTheNextFittingInput) {
  Screen screen([&] { panel_.DrawMapping(registry_, options_); });
  // The row is the number that the page pushes for a line of the table: 0 is a, 4 is z, 20 is
  // walk, 1000 is fast_forward and 1003 is cheat_menu. Column "k" holds the keys, "p" the buttons
  // of the pad.
  const auto click = [&](int row, const char* column) { screen.Click({"mapping", row, column, "###cell"}); };

  click(0, "k");
  ASSERT_TRUE(panel_.capturing);
  // A pad's button doesn't fit a cell for keys, so the capture goes on waiting.
  panel_.FeedPadButton(registry_, 1);
  EXPECT_TRUE(panel_.capturing);
  panel_.FeedKey(registry_, kBesideLeftShift); // settings.ini has no word for it
  EXPECT_TRUE(panel_.capturing);
  EXPECT_EQ(registry_.Text("keyboard1.a"), "x");
  panel_.FeedKey(registry_, kF1);
  EXPECT_FALSE(panel_.capturing);
  EXPECT_EQ(registry_.Text("keyboard1.a"), "f1");

  click(0, "k");
  // Escape ends the capture and isn't stored itself: the cell still holds f1 below.
  panel_.FeedKey(registry_, kEscape);
  EXPECT_FALSE(panel_.capturing);
  click(0, "k");
  click(0, "k"); // the same cell again
  EXPECT_FALSE(panel_.capturing);
  EXPECT_EQ(registry_.Text("keyboard1.a"), "f1");

  click(4, "p");
  // Half a push of the stick is too little and -1 on axis 4 is no input, so the capture outlasts
  // both. 0.7 is enough.
  panel_.FeedPadAxis(registry_, 0, 0.5F);
  panel_.FeedPadAxis(registry_, 4, -1);
  EXPECT_TRUE(panel_.capturing);
  panel_.FeedPadAxis(registry_, 0, 0.7F);
  EXPECT_EQ(registry_.Text("gamepad1.z"), "lstick_right");

  click(20, "k");
  panel_.FeedKey(registry_, kLeftShift);
  EXPECT_EQ(registry_.Text("keyboard1.walk"), "lshift");
  click(1003, "p");
  panel_.FeedPadButton(registry_, 5);
  EXPECT_EQ(registry_.Text("gamepad1.cheat_menu"), "guide");
}

TEST_F(Panel, ACellsMenuAddsEmptiesAndRestores) {
  Screen screen([&] { panel_.DrawMapping(registry_, options_); });
  // The second click starts from the popup that the first one opened, so the entry's name alone
  // finds it. A failed ASSERT_TRUE leaves just this lambda, and the test goes on.
  const auto pick = [&](int row, const char* column, const char* entry) {
    screen.Click({"mapping", row, column, "..."});
    ASSERT_TRUE(Screen::HasPopup());
    screen.Click({entry});
  };
  // Adding keeps the key that is there, where a click on the cell itself replaces it.
  pick(0, "k", "###Add another key");
  panel_.FeedKey(registry_, kF1);
  EXPECT_EQ(registry_.Text("keyboard1.a"), "x, f1");
  pick(0, "k", "###Standard key");
  EXPECT_EQ(registry_.Text("keyboard1.a"), "x");

  pick(0, "p", "###Add another button");
  panel_.FeedPadButton(registry_, 0);
  EXPECT_EQ(registry_.Text("gamepad1.a"), "south"); // now the map's own
  pick(0, "p", "###No button");
  EXPECT_EQ(registry_.Text("gamepad1.a"), "none");
  // A button goes back to the word "default", while a key goes back to the name of the standard
  // key, as with "x" above.
  pick(0, "p", "###Standard button");
  EXPECT_EQ(registry_.Text("gamepad1.a"), "default");
  pick(1000, "k", "###No key");
  EXPECT_EQ(registry_.Text("keyboard1.fast_forward"), "none");

  // The reset puts the mapping back, but not the choice of controller, which has to stay "none".
  ASSERT_TRUE(registry_.SetText("gamepad1.controller", "none"));
  screen.Click({"###Reset this controller to the defaults"});
  EXPECT_EQ(registry_.Text("keyboard1.fast_forward"), "tab");
  EXPECT_EQ(registry_.Text("gamepad1.controller"), "none");
}

TEST_F(Panel, AControllerPlaysOnePortOnly) {
  const std::string guid(32, 'a');
  // Two pads of one kind share their guid. The number behind "#" tells them apart and counts from
  // 0, so "#1" is the second, at index 1.
  panel_.pads = {{guid, "Pad", controls::Device::kXbox}, {guid, "Pad", controls::Device::kXbox}};
  ASSERT_TRUE(registry_.SetText("gamepad1.controller", guid + "#1|Pad"));
  EXPECT_EQ(panel_.AssignedPad(registry_, 0), 1);

  // Ports count from 0 and the settings' names from 1: port 1 is "gamepad2".
  panel_.port = 1;
  Screen screen([&] { panel_.DrawController(registry_, options_); });
  screen.Click({"##pc_controller"});
  // Picks the pad at index 1, which controller 1 holds. One pad can't serve two ports, so
  // controller 1 is left with "none".
  screen.Click({1, "###pad"});
  EXPECT_EQ(registry_.Text("gamepad2.controller"), guid + "#1|Pad");
  EXPECT_EQ(registry_.Text("gamepad1.controller"), "none");

  ASSERT_TRUE(registry_.SetText("keyboard1.a", "f1"));
  screen.Click({"###Copy controller 1's keys"});
  EXPECT_EQ(registry_.Text("keyboard2.a"), "f1");
  // Copying takes over the keys of the game's buttons, but not fast_forward, which has a key on
  // controller 1 only.
  EXPECT_EQ(registry_.Text("keyboard2.fast_forward"), "none");
  screen.Click({"###Switch Pro"});
  EXPECT_EQ(panel_.Device(registry_), controls::Device::kSwitch);
  screen.Click({"###Test rumble"});
  EXPECT_TRUE(panel_.rumble_test);
}

TEST_F(Panel, ShowsWhatTheGameWouldRead) {
  registry_.ParseFile("[keyboard1]\nwalk = lshift\n");
  // Up and the walk key are both held. They count only while keyboard_test is set, and walking
  // gives a stick_y of 64.
  panel_.live.keys = {kUp, kLeftShift};
  EXPECT_EQ(panel_.LiveReading(registry_), controls::PadState{});
  panel_.keyboard_test = true;
  EXPECT_EQ(panel_.LiveReading(registry_), (controls::PadState{.stick_x = 0, .stick_y = 64}));

  panel_.keyboard_test = false;
  panel_.pads = {{std::string(32, 'a'), "Pad", controls::Device::kXbox}};
  // The same push reads differently for each kind of pad: on an Xbox pad it also sets a button's
  // bit. As a GameCube pad it gives 247, which agrees with 0.97 * 255 = 247.35.
  panel_.live.axes[4] = 0.97F;
  EXPECT_EQ(panel_.LiveReading(registry_), (controls::PadState{.buttons = 0x0040, .trigger_l = 180}));
  panel_.pads.front().kind = controls::Device::kGameCube;
  EXPECT_EQ(panel_.LiveReading(registry_), (controls::PadState{.trigger_l = 247}));
}

TEST_F(Panel, AnotherTabEndsWhatTheOldOneWasDoing) {
  Screen screen([&] {
    panel_.DrawPortTabs(registry_, options_);
    panel_.DrawLiveTest(registry_, options_);
  });
  // Both are set as if the old tab were in the middle of a test and a capture.
  panel_.keyboard_test = true;
  panel_.capturing = true;
  screen.Click({"##ports", "###Controller 3"});
  screen.Draw();
  EXPECT_EQ(panel_.port, 2);
  EXPECT_FALSE(panel_.keyboard_test);
  EXPECT_FALSE(panel_.capturing);

  panel_.port = 1; // a script may choose the port
  // After two drawings the tabs have followed the port. The tab that was open before mustn't set
  // it back to 2.
  screen.Draw();
  screen.Draw();
  EXPECT_EQ(panel_.shown_tab, 1);
  EXPECT_EQ(panel_.port, 1);
}

} // namespace
} // namespace engine::settings_ui
