// Controllers that SDL makes up are plugged in, pressed and taken away.
#include "launcher/pad/gamepads.h"

#include <gtest/gtest.h>

namespace launcher {
namespace {

using engine::controls::Device;

class GamepadsTest : public testing::Test {
protected:
  GamepadsTest() {
    SDL_SetHint(SDL_HINT_JOYSTICK_ALLOW_BACKGROUND_EVENTS, "1"); // there is no window
    EXPECT_TRUE(SDL_Init(SDL_INIT_GAMEPAD)) << SDL_GetError();
  }
  ~GamepadsTest() override {
    gamepads_ = {};
    SDL_Quit();
  }

  SDL_JoystickID PlugIn(Uint16 vendor, Uint16 product, const char* name) {
    SDL_VirtualJoystickDesc description;
    SDL_INIT_INTERFACE(&description);
    description.type = SDL_JOYSTICK_TYPE_GAMEPAD;
    description.vendor_id = vendor;
    description.product_id = product;
    description.naxes = SDL_GAMEPAD_AXIS_COUNT;
    description.nbuttons = SDL_GAMEPAD_BUTTON_COUNT;
    description.name = name;
    const SDL_JoystickID id = SDL_AttachVirtualJoystick(&description);
    HandleEvents();
    return id;
  }

  void HandleEvents() {
    for (SDL_Event event; SDL_PollEvent(&event);) gamepads_.HandleEvent(event);
  }

  Gamepads gamepads_;
};

TEST_F(GamepadsTest, AreListedReadAndForgotten) {
  const SDL_JoystickID xbox = PlugIn(0x045E, 0x028E, "First");
  PlugIn(0x057E, 0x0337, "Second");
  auto pads = gamepads_.List();
  ASSERT_EQ(pads.size(), 2U);
  EXPECT_EQ(pads[0].kind, Device::kXbox);
  EXPECT_EQ(pads[0].guid.size(), 32U);
  EXPECT_EQ(pads[1].kind, Device::kGameCube);
  EXPECT_NE(pads[0].guid, pads[1].guid);

  SDL_Joystick* const joystick = SDL_GetJoystickFromID(xbox);
  SDL_SetJoystickVirtualButton(joystick, SDL_GAMEPAD_BUTTON_SOUTH, true);
  SDL_SetJoystickVirtualAxis(joystick, SDL_GAMEPAD_AXIS_LEFTX, 32767);
  SDL_UpdateGamepads();
  const engine::controls::RawInputs raw = gamepads_.Read(0);
  EXPECT_TRUE(raw.buttons[SDL_GAMEPAD_BUTTON_SOUTH]);
  EXPECT_EQ(raw.axes[SDL_GAMEPAD_AXIS_LEFTX], 1);
  EXPECT_FALSE(gamepads_.Read(-1).buttons[SDL_GAMEPAD_BUTTON_SOUTH]);

  SDL_DetachVirtualJoystick(xbox);
  HandleEvents();
  pads = gamepads_.List();
  ASSERT_EQ(pads.size(), 1U);
  EXPECT_EQ(pads[0].kind, Device::kGameCube);
}

TEST_F(GamepadsTest, AreOneToTheLauncher) {
  SDL_Joystick* const xbox = SDL_GetJoystickFromID(PlugIn(0x045E, 0x028E, "First"));
  SDL_Joystick* const gamecube = SDL_GetJoystickFromID(PlugIn(0x057E, 0x0337, "Second"));
  pad::Input input;
  std::uint64_t now = 0;
  const auto update = [&](bool active) {
    SDL_UpdateGamepads();
    input.Update(gamepads_.Handles(), active, now);
  };
  SDL_SetJoystickVirtualButton(xbox, SDL_GAMEPAD_BUTTON_SOUTH, true);
  update(true);
  EXPECT_TRUE(input.Pressed(pad::Btn::A));
  EXPECT_EQ(input.last_device, Device::kXbox);

  SDL_SetJoystickVirtualButton(gamecube, SDL_GAMEPAD_BUTTON_WEST, true);
  update(true);
  EXPECT_TRUE(input.Held(pad::Btn::A) && !input.Pressed(pad::Btn::A));
  EXPECT_TRUE(input.Pressed(pad::Btn::B)) << "that is where its B is";
  EXPECT_TRUE(input.new_press);
  EXPECT_EQ(input.last_device, Device::kGameCube);

  SDL_SetJoystickVirtualAxis(xbox, SDL_GAMEPAD_AXIS_LEFTY, 18000);
  update(true);
  EXPECT_FALSE(input.Held(pad::Btn::Down) || input.new_press);
  SDL_SetJoystickVirtualAxis(xbox, SDL_GAMEPAD_AXIS_LEFTY, 18100);
  update(true);
  EXPECT_TRUE(input.Fired(pad::Btn::Down));
  update(true);
  EXPECT_FALSE(input.Fired(pad::Btn::Down));
  now += 421;
  update(true);
  EXPECT_TRUE(input.Fired(pad::Btn::Down)) << "it is held";

  update(false);
  EXPECT_FALSE(input.AnyDown());
}

} // namespace
} // namespace launcher
