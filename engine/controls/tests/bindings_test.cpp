// Follows default and changed maps to what the game reads.
#include "engine/controls/bindings.h"

#include <gtest/gtest.h>

namespace engine::controls {
namespace {

constexpr std::uint16_t kUp = 82, kLeft = 80, kRight = 79, kLeftShift = 225, kQ = 20;

// The text "default" leaves the list without a value and so comes back empty, just like "none". A
// refused text fails the test but lets it run on.
InputList Pads(const char* text) {
  PadList list;
  EXPECT_TRUE(ParsePadList(text, list)) << text;
  return list.value_or(InputList{});
}

// Resolves the map anew for each call, so no press carries over to the next.
PadState PressKeys(const KeyboardMap& map, std::vector<std::uint16_t> keys) {
  return Evaluate(ResolveKeyboard(map), {.keys = std::move(keys)});
}

TEST(PortMap, StandardButtonsFollowTheController) {
  struct Case {
    GcInput input;
    Device device;
    Layout layout;
    const char* buttons;
  };
  // The cases pair a kind's automatic layout with an explicit one: B on a Switch controller goes
  // by letter until kPosition asks for the place. The last case is one past the highest GcInput
  // and must give an empty list.
  for (const auto& [input, device, layout, buttons] :
       {Case{GcInput::kB, Device::kXbox, Layout::kAuto, "west"},
        {GcInput::kB, Device::kPlayStation, Layout::kAuto, "east"},
        {GcInput::kB, Device::kSwitch, Layout::kAuto, "b"},
        {GcInput::kB, Device::kSwitch, Layout::kPosition, "east"},
        {GcInput::kB, Device::kGameCube, Layout::kLabel, "b"},
        {GcInput::kX, Device::kGameCube, Layout::kPosition, "east"},
        {GcInput::kL, Device::kGameCube, Layout::kAuto, "misc3, ltrigger"},
        {GcInput::kR, Device::kNsoGameCube, Layout::kAuto, "rshoulder, rtrigger"},
        {GcInput::kR, Device::kGeneric, Layout::kAuto, "rtrigger"},
        {GcInput::kZ, Device::kNsoGameCube, Layout::kAuto, "back"},
        {GcInput::kStickUp, Device::kXbox, Layout::kAuto, "lstick_up"},
        {GcInput::kCLeft, Device::kXbox, Layout::kAuto, "rstick_left"},
        {static_cast<GcInput>(20), Device::kXbox, Layout::kAuto, "none"}}) {
    EXPECT_EQ(DefaultPadInputs(input, device, layout), Pads(buttons)) << buttons;
  }
  GamepadMap map;
  // An empty list is a choice of no button, so A must stay silent while the untouched B falls back
  // to its standard one.
  map.inputs[GcInput::kA] = InputList{};
  EXPECT_EQ(PadInputs(map, GcInput::kA, Device::kXbox), InputList{});
  EXPECT_EQ(PadInputs(map, GcInput::kB, Device::kXbox), Pads("west"));
}

TEST(PortMap, PresetsAreRecognisedByWhatTheySet) {
  GamepadMap map;
  EXPECT_EQ(PadPresetOf(map), std::nullopt);
  EXPECT_TRUE(UsesDefaultButtons(map, Device::kXbox));
  // The automatic layout goes by letter on Switch controllers, so even a fresh map does not count
  // as by place there.
  EXPECT_FALSE(UsesDefaultButtons(map, Device::kSwitch));
  map.rumble = false;
  // Each preset must wipe this button but keep the changed rumble.
  map.inputs[GcInput::kA] = Pads("east");
  for (const PadPreset preset :
       {PadPreset::kGameCube, PadPreset::kXbox, PadPreset::kPlayStation, PadPreset::kSwitchPro}) {
    const GamepadMap applied = ApplyPadPreset(map, preset);
    EXPECT_EQ(PadPresetOf(applied), preset);
    EXPECT_FALSE(applied.rumble);
  }
  // ApplyPadPreset works on a copy, so the map still has its own button and no kind.
  EXPECT_EQ(PadPresetOf(map), std::nullopt);
}

TEST(Keyboard, KeysTiltFullyAndTheWalkKeyHoldsBack) {
  KeyboardMap map = DefaultKeyboard(0);
  map.walk = Key(kLeftShift);
  EXPECT_EQ(PressKeys(map, {kUp}), (PadState{.stick_y = 127}));
  // Half of 127 is 63.5, which rounds to 64; below, 10 percent gives 12.7 and so 13.
  EXPECT_EQ(PressKeys(map, {kUp, kLeftShift}), (PadState{.stick_y = 64}));
  // Opposite keys cancel out.
  EXPECT_EQ(PressKeys(map, {kLeft, kRight}), PadState{});
  map.walk_tilt = 10;
  EXPECT_EQ(PressKeys(map, {kLeft, kLeftShift}), (PadState{.stick_x = -13}));
  // A key has no travel, so L sets its button bit together with a fixed 180 on the trigger.
  EXPECT_EQ(PressKeys(map, {kQ}), (PadState{.buttons = 0x0040, .trigger_l = 180}));
  EXPECT_EQ(PressKeys(DefaultKeyboard(1), {kUp, kQ}), PadState{});
}

TEST(Gamepad, SticksHaveADeadzoneAndTriggersAClickPoint) {
  const std::vector<Binding> xbox = ResolveGamepad({}, Device::kXbox, true);
  const auto with_axis = [](std::size_t axis, float value) {
    RawInputs raw;
    raw.axes[axis] = value;
    return raw;
  };
  // A value exactly on the edge of the deadzone still reads as rest.
  EXPECT_EQ(Evaluate(xbox, with_axis(0, GamepadMap{}.left_stick_deadzone)), PadState{});
  // The travel is not stretched to start at the deadzone's edge: 0.5 × 127 rounds to 64, where
  // stretching would give 43.
  EXPECT_EQ(Evaluate(xbox, with_axis(0, 0.5F)), (PadState{.stick_x = 64}));
  // The raw axis counts down as positive, the GameCube stick as negative.
  EXPECT_EQ(Evaluate(xbox, with_axis(3, 1)), (PadState{.cstick_y = -127}));
  EXPECT_EQ(Evaluate(xbox, with_axis(4, 0.5F)), (PadState{.trigger_l = 128}));
  // At the click point the trigger reads 180, the same as for a key, and not the 242 that its
  // travel alone would give.
  EXPECT_EQ(Evaluate(xbox, with_axis(4, GamepadMap{}.l_click)), (PadState{.buttons = 0x0040, .trigger_l = 180}));

  // A GameCube controller clicks by itself, so no clicks are derived.
  const std::vector<Binding> gamecube = ResolveGamepad({}, Device::kGameCube, false);
  EXPECT_EQ(Evaluate(gamecube, with_axis(4, 1)), (PadState{.trigger_l = 255}));
  RawInputs clicked;
  // Button 22 is the adapter's click of L; it gives 180 even though the axis is at rest.
  clicked.buttons[22] = true;
  EXPECT_EQ(Evaluate(gamecube, clicked), (PadState{.buttons = 0x0040, .trigger_l = 180}));

  // On Switch controllers the letters decide: A is on the right.
  RawInputs right_button;
  right_button.buttons[1] = true;
  EXPECT_EQ(Evaluate(ResolveGamepad({}, Device::kSwitch, true), right_button), (PadState{.buttons = 0x0100}));
}

TEST(Bindings, ModifiersGateAndOddInputsReadAsNothing) {
  RawInputs raw;
  raw.axes[4] = 0.5F;
  raw.keys = {kUp};
  const auto value = [&](Input input, Input modifier) {
    // Makes a single binding; an empty modifier sets no condition.
    return TargetValue({{.input = input, .target = Target::kLeftX, .modifier = modifier}}, Target::kLeftX, raw);
  };
  // The modifier only opens the gate: at 0.5 it lets the key through at its full 1. Pulled the
  // other way, or naming a button that does not exist, it keeps the gate shut.
  EXPECT_EQ(value(Key(kUp), Axis(4, +1)), 1);
  EXPECT_EQ(value(Key(kUp), Axis(4, -1)), 0);
  EXPECT_EQ(value(Key(kUp), Button(26)), 0);
  EXPECT_EQ(value(Button(26), {}), 0);
  EXPECT_EQ(value(Axis(6, +1), {}), 0);
  // An axis without a direction passes its value on unchanged.
  EXPECT_EQ(value(Axis(4, 0), {}), 0.5F);
}

} // namespace
} // namespace engine::controls
