// Sends ports through the registry and settings.ini.
#include "engine/controls/controls_settings.h"

#include <gmock/gmock.h>

namespace engine::controls {
namespace {

using testing::ElementsAre;

// GoogleTest makes a new fixture for each test, so every test starts from a registry with nothing
// written to it.
class ControlsSettings : public testing::Test {
protected:
  ControlsSettings() { RegisterSettings(registry_); }

  settings::Registry registry_;
};

TEST_F(ControlsSettings, FreshPortsAreTheDefaultsAndReadBackAsWritten) {
  // This is 58 entries for each of four ports, so one more entry per port raises it by four.
  EXPECT_EQ(registry_.entries.size(), 232U);
  for (int port = 0; port < kPortCount; ++port) {
    EXPECT_EQ(ReadPort(registry_, port), DefaultPort(port));
    EXPECT_TRUE(WritePort(registry_, port, DefaultPort(port)));
  }
  // Writing back what is already the default must not move the preset.
  EXPECT_EQ(registry_.preset, settings::Preset::kOriginal);

  PortMap map = DefaultPort(2);
  map.keyboard.walk = Key(225);
  map.keyboard.keys[GcInput::kA] = {Key(4), Key(5)};
  // An empty list must come back as a choice of nothing, stored as "none", and not as the standard
  // buttons.
  map.gamepad.inputs[GcInput::kB] = InputList{};
  map.gamepad.inputs[GcInput::kX] = InputList{Axis(0, -1), Label(FaceLabel::kX)};
  map.gamepad.kind = Device::kSwitch;
  map.gamepad.layout = Layout::kPosition;
  map.gamepad.rumble = false;
  map.gamepad.l_click = 0.5F;
  map.controller = {ControllerChoice::Mode::kPad, std::string(32, 'a'), 1, "Pad"};
  map.actions.pads[Action::kReplayBar] = {};
  EXPECT_TRUE(WritePort(registry_, 2, map));
  EXPECT_EQ(ReadPort(registry_, 2), map);
  EXPECT_EQ(registry_.Text("gamepad3.b"), "none");

  // This kind is accepted but not kept: it reads back as no value, which leaves the kind to the
  // controller.
  map.gamepad.kind = Device::kNsoGameCube;
  EXPECT_TRUE(WritePort(registry_, 2, map));
  EXPECT_EQ(ReadPort(registry_, 2).gamepad.kind, std::nullopt);

  // Port 4 is one past the last: reading gives defaults, writing is refused.
  EXPECT_EQ(ReadPort(registry_, 4), DefaultPort(4));
  EXPECT_FALSE(WritePort(registry_, 4, map));
}

TEST_F(ControlsSettings, ARefusedValueLeavesTheRestStored) {
  PortMap map = DefaultPort(0);
  // The registry refuses 95 and keeps 50, yet the action key changed in the same call is stored.
  map.keyboard.walk_tilt = 95;
  map.actions.keys[Action::kCheatMenu] = {};
  EXPECT_FALSE(WritePort(registry_, 0, map));
  EXPECT_EQ(registry_.Int("keyboard1.walk_tilt"), 50);
  EXPECT_EQ(registry_.Text("keyboard1.cheat_menu"), "none");
  // The walk key is a single input, so a list of two is refused.
  EXPECT_FALSE(registry_.SetText("keyboard1.walk", "lshift, rshift"));
}

TEST_F(ControlsSettings, ReadsTheFilesWords) {
  // Sections count from one, so [keyboard1] is port 0.
  registry_.ParseFile("[keyboard1]\nwalk = lshift\nwobble = x\n[gamepad2]\nfast_forward = default\nturbo = a\n"
                      "[gamepad5]\na = b\n");
  EXPECT_EQ(ReadPort(registry_, 0).keyboard.walk, Key(225));
  EXPECT_EQ(ReadPort(registry_, 1).actions, DefaultActions(1));
  // The messages come with gamepad2 first, not in the file's order, and the entry under [gamepad5]
  // gets none.
  EXPECT_THAT(
      UnknownEntries(registry_),
      ElementsAre("settings.ini: [gamepad2] has no entry called \"turbo\"; ignored (it is kept in the file)",
                  "settings.ini: [keyboard1] has no entry called \"wobble\"; ignored (it is kept in the file)"));
}

} // namespace
} // namespace engine::controls
