// Shows what the game would read from the port right now, on a drawn GameCube controller.
#include "base/text.h"
#include "engine/i18n/i18n.h"
#include "engine/settings_ui/controls_panel.h"
#include "engine/settings_ui/internal.h"

#include <algorithm>

namespace engine::settings_ui {
namespace {

using base::Fmt;
using controls::PadState;
using controls::Target;
using i18n::Tr;
using i18n::TrLater;
using settings::Registry;

// Draws one port's page and, at its foot, a live picture of the controller state that the port's
// bindings produce. The panel's Draw settles the port first, then lets the sections edit the
// registry, and runs DrawLiveTest last. There LiveReading joins the bindings of the keyboard
// (during a test) and of the assigned pad, and evaluates them into one PadState. That state feeds
// both the picture and the line of numbers below it, so the two agree. A Drawing takes its place
// from ImGui's cursor when it is made, so it has to be made inside the window and at the spot
// where it is to appear.
constexpr ImVec4 Rgb(int red, int green, int blue) {
  // ImGui wants channels from 0 to 1, so 200 becomes about 0.784. The casts matter: a division of
  // whole numbers would give 0 for any channel below 255.
  return {static_cast<float>(red) / 255, static_cast<float>(green) / 255, static_cast<float>(blue) / 255, 1};
}
constexpr ImVec4 kGrey = Rgb(200, 200, 208);
constexpr ImVec4 kGreen = Rgb(63, 191, 106);
constexpr ImVec4 kRed = Rgb(224, 82, 74);
constexpr ImVec4 kViolet = Rgb(138, 99, 230);
constexpr ImVec4 kYellow = Rgb(242, 194, 48);
constexpr ImVec4 kOnPressed = Rgb(21, 16, 31); // letters on a lit button

constexpr float kHeight = 236;

// ImGui has arithmetic for ImVec2 only if IMGUI_DEFINE_MATH_OPERATORS is defined before its
// header, so the drawing brings the two operators it needs.
ImVec2 operator+(ImVec2 a, ImVec2 b) { return {a.x + b.x, a.y + b.y}; }
ImVec2 operator-(ImVec2 a, ImVec2 b) { return {a.x - b.x, a.y - b.y}; }

// Tells whether the controller clicks by itself, so that there is no click point to show or to derive.
bool HasOwnClicks(controls::Device kind) {
  // LiveReading and DrawLiveTest both ask this, so a click is derived from the trigger's travel in
  // just those cases where its mark is drawn.
  return kind == controls::Device::kGameCube || kind == controls::Device::kNsoGameCube;
}

// Parts of the full travel, from 0 to 1. A mark left at 0 isn't drawn, which is how a port without
// a pad gets none.
struct Marks {
  float l_click = 0, r_click = 0;
  float left_deadzone = 0, right_deadzone = 0;
};

// Draws with lengths in sixteenths of the font's size, and with places across the drawing in parts of its width.
class Drawing {
public:
  // The members are initialised in the order of their declaration, and the width needs the unit.
  // With a 16 pixel font the unit is 1, so a region 300 wide still gives a drawing 420 wide, and
  // one 800 wide gives 800.
  Drawing(const PadState& state, const Marks& marks, const Options& options)
      : state_(state), marks_(marks), options_(options), list_(*ImGui::GetWindowDrawList()),
        unit_(ImGui::GetFontSize() / 16), origin_(ImGui::GetCursorScreenPos()),
        width_(std::max(420 * unit_, ImGui::GetContentRegionAvail().x)),
        text_(ImGui::GetStyleColorVec4(ImGuiCol_Text)) {
    // Draw-list calls don't move ImGui's cursor. This reserves the room, or the text that follows
    // would land on top of the picture. The origin has to be read before it, since it moves the
    // cursor on.
    ImGui::Dummy({width_, kHeight * unit_});
  }

  void Draw() const {
    // The bars are 0.3 of the width, so L covers 0.06 to 0.36 and R covers 0.64 to 0.94, which
    // leaves equal margins at both sides.
    DrawTrigger(At(0.06F, 6), state_.trigger_l, IsPressed(Target::kL), marks_.l_click, "L");
    DrawTrigger(At(0.64F, 6), state_.trigger_r, IsPressed(Target::kR), marks_.r_click, "R");
    DrawZ();
    DrawStick(At(0.17F, 112), 44, kGrey, state_.stick_x, state_.stick_y, marks_.left_deadzone, Tr("Main stick"));
    DrawStick(At(0.62F, 150), 0.72F * 44, kYellow, state_.cstick_x, state_.cstick_y, marks_.right_deadzone,
              Tr("C-stick"));
    DrawDpad(At(0.36F, 160));
    DrawButton(At(0.47F, 100), 10, kGrey, "", Target::kStart);
    DrawText(At(0.47F, 122), options_.dim_rgba, Tr("Start"));
    // The face buttons are placed around A in units, not in parts of the width, so the group keeps
    // its shape when the window gets wider.
    const ImVec2 a = At(0.83F, 120);
    DrawButton(a, 22, kGreen, "A", Target::kA);
    DrawButton(a + Units(-40, 26), 13, kRed, "B", Target::kB);
    DrawButton(a + Units(40, -8), 14, kGrey, "X", Target::kX);
    DrawButton(a + Units(-8, -40), 14, kGrey, "Y", Target::kY);
  }

private:
  ImVec2 Units(float x, float y) const { return {x * unit_, y * unit_}; }
  // Gives screen pixels. With a width of 500 and a unit of 1, At(0.64F, 6) lies 320 to the right
  // of the origin and 6 below it.
  ImVec2 At(float part_of_width, float y) const { return origin_ + ImVec2(part_of_width * width_, y * unit_); }
  bool IsPressed(Target target) const { return (state_.buttons & controls::ButtonBit(target)) != 0; }
  // GetColorU32 also applies the style's overall alpha, so the picture fades together with the
  // widgets around it.
  static ImU32 Color(const ImVec4& color, float alpha = 1) { return ImGui::GetColorU32(WithAlpha(color, alpha)); }

  void DrawText(ImVec2 center, const ImVec4& color, const std::string& text) const {
    const ImVec2 size = ImGui::CalcTextSize(text.c_str());
    list_.AddText(center - ImVec2(size.x / 2, size.y / 2), Color(color), text.c_str());
  }

  // The value and the click are separate facts: the fill follows the analog value, while the
  // outline and the text light up for the digital press. A bar can thus be nearly full without a
  // click.
  void DrawTrigger(ImVec2 corner, int value, bool pressed, float click, const char* label) const {
    const float width = 0.3F * width_;
    const ImVec2 end = corner + ImVec2(width, 16 * unit_);
    const float rounding = 5 * unit_;
    list_.AddRectFilled(corner, end, Color(kGrey, 0.10F), rounding);
    if (value > 0) {
      // The value runs to 255, so 102 fills 102 / 255 = 0.4 of the bar.
      const ImVec2 filled(corner.x + width * static_cast<float>(value) / 255, end.y);
      list_.AddRectFilled(corner, filled, Color(options_.accent_rgba, 0.85F), rounding);
    }
    if (click > 0) {
      const float x = corner.x + click * width;
      // The bar is 16 units high, so the mark sticks out by 3 units above and below and stays
      // visible on a filled bar.
      list_.AddLine({x, corner.y - 3 * unit_}, {x, corner.y + 19 * unit_}, Color(options_.dim_rgba), 1.5F * unit_);
    }
    list_.AddRect(corner, end, pressed ? Color(options_.accent_rgba) : Color(kGrey, 0.5F), rounding, 0,
                  (pressed ? 2.5F : 1.0F) * unit_);
    const std::string text = Fmt("%s  %d%s", label, value, pressed ? Tr("  click") : "");
    list_.AddText(corner + Units(0, 20), Color(pressed ? options_.accent_rgba : options_.dim_rgba), text.c_str());
  }

  void DrawZ() const {
    const bool pressed = IsPressed(Target::kZ);
    // The right edge at 0.94 lines up with the end of R's bar. The height is 64 - 46 = 18 units,
    // so a rounding of 9 makes the ends half circles.
    const ImVec2 start = At(0.775F, 46), end = At(0.94F, 64);
    list_.AddRectFilled(start, end, Color(kViolet, pressed ? 1.0F : 0.16F), 9 * unit_);
    list_.AddRect(start, end, Color(kViolet, pressed ? 1.0F : 0.65F), 9 * unit_, 0, 1.5F * unit_);
    DrawText({(start.x + end.x) / 2, (start.y + end.y) / 2}, pressed ? kOnPressed : text_, "Z");
  }

  // The centre is in screen pixels but the radius is in units. The deadzone is a part of the
  // radius: 0.15 on the main stick gives a ring of 0.15 * 44 = 6.6 units.
  void DrawStick(ImVec2 center, float radius_units, const ImVec4& color, int x, int y, float deadzone,
                 const char* label) const {
    const float radius = radius_units * unit_;
    const bool moved = x != 0 || y != 0;
    list_.AddNgonFilled(center, radius, Color(color, 0.10F), 8);
    list_.AddNgon(center, radius, Color(color, 0.55F), 8, 1.5F * unit_);
    if (deadzone > 0) list_.AddCircle(center, deadzone * radius, Color(color, 0.35F), 0, unit_);
    list_.AddLine(center - ImVec2(radius, 0), center + ImVec2(radius, 0), Color(color, 0.18F));
    list_.AddLine(center - ImVec2(0, radius), center + ImVec2(0, radius), Color(color, 0.18F));
    // Full deflection is 127. The y part is negated because screen coordinates grow downwards
    // while a stick pushed up reads positive: y = 64 puts the dot about half a radius above the
    // centre.
    const ImVec2 point = center + ImVec2(radius * static_cast<float>(x) / 127, -radius * static_cast<float>(y) / 127);
    if (moved) list_.AddLine(center, point, Color(color, 0.8F), 2 * unit_);
    list_.AddCircleFilled(point, 0.3F * radius, Color(color, moved ? 1.0F : 0.55F));
    DrawText(center + ImVec2(0, radius + 12 * unit_), options_.dim_rgba, label);
    DrawText(center + ImVec2(0, radius + 28 * unit_), moved ? text_ : options_.dim_rgba, Fmt("%d, %d", x, y));
  }

  void DrawDpad(ImVec2 center) const {
    // Half of an 11 unit square. The arms sit 13 units from the middle, which leaves gaps of 2
    // units around the centre piece.
    const ImVec2 half = Units(5.5F, 5.5F);
    list_.AddRectFilled(center - half, center + half, Color(kGrey, 0.16F));
    // The arms are tested one by one, so a diagonal lights two of them.
    const auto arm = [&](float x, float y, Target target) {
      const ImVec2 middle = center + Units(x, y);
      list_.AddRectFilled(middle - half, middle + half, Color(kGrey, IsPressed(target) ? 1.0F : 0.16F), 2 * unit_);
      list_.AddRect(middle - half, middle + half, Color(kGrey, 0.65F), 2 * unit_);
    };
    arm(0, -13, Target::kUp);
    arm(0, 13, Target::kDown);
    arm(-13, 0, Target::kLeft);
    arm(13, 0, Target::kRight);
    DrawText(center + Units(0, 33), options_.dim_rgba, Tr("D-pad"));
  }

  // A lit button is filled at full opacity, so its letter changes to the dark colour to stay
  // readable. The radius is in units, the centre in pixels.
  void DrawButton(ImVec2 center, float radius, const ImVec4& color, const char* letter, Target target) const {
    const bool pressed = IsPressed(target);
    list_.AddCircleFilled(center, radius * unit_, Color(color, pressed ? 1.0F : 0.16F));
    list_.AddCircle(center, radius * unit_, Color(color, pressed ? 1.0F : 0.65F), 0, 1.5F * unit_);
    DrawText(center, pressed ? kOnPressed : text_, letter);
  }

  // The state, marks and options are held by reference and must outlive the drawing. DrawLiveTest
  // meets this by using it as a temporary within one statement.
  const PadState& state_;
  const Marks& marks_;
  const Options& options_;
  ImDrawList& list_;
  float unit_;
  ImVec2 origin_;
  float width_;
  ImVec4 text_;
};

std::string PressedButtons(const PadState& state) {
  struct Named {
    Target target;
    controls::GcInput name;
  };
  using controls::GcInput;
  // Pairs two enumerations: the button bits go by Target, the names by GcInput. The order here is
  // the order in the text, whatever the order of the bits.
  constexpr Named kOrder[] = {
      {Target::kA, GcInput::kA},           {Target::kB, GcInput::kB},           {Target::kX, GcInput::kX},
      {Target::kY, GcInput::kY},           {Target::kZ, GcInput::kZ},           {Target::kL, GcInput::kL},
      {Target::kR, GcInput::kR},           {Target::kStart, GcInput::kStart},   {Target::kUp, GcInput::kDpadUp},
      {Target::kDown, GcInput::kDpadDown}, {Target::kLeft, GcInput::kDpadLeft}, {Target::kRight, GcInput::kDpadRight}};
  std::string names;
  for (const auto& [target, name] : kOrder) {
    if ((state.buttons & controls::ButtonBit(target)) == 0) continue;
    if (!names.empty()) names += ", ";
    names += InputName(name);
  }
  // The suffix keeps this text apart from the keyboard's "none##key" when it is looked up.
  return names.empty() ? Tr("none##button") : names;
}

// A running keyboard test takes precedence, whether or not a pad is assigned. Ports count from 0
// and are shown from 1, so port 0 reads "controller 1".
std::string TestExplanation(const ControlsPanel& panel, int pad) {
  if (panel.keyboard_test) {
    return Fmt(Tr("The keyboard plays controller %d here now (keys don't work on this page meanwhile; Esc ends it)."),
               panel.port + 1);
  }
  return pad < 0
             ? Tr("No PC controller plays as this one. Click \"Try the keyboard\" to try the keys.")
             : Tr("Move the sticks and press buttons: this is what the game reads. Click \"Try the keyboard\" to try "
                  "the keys.");
}

} // namespace

// Both devices' bindings go into one list, so keys and pad work together during a keyboard test.
// Outside a test the keys are left out, and with no pad either the list is empty.
PadState ControlsPanel::LiveReading(const Registry& registry) const {
  const controls::PortMap map = controls::ReadPort(registry, port);
  std::vector<controls::Binding> bindings;
  if (keyboard_test) bindings = controls::ResolveKeyboard(map.keyboard);
  if (const int pad = AssignedPad(registry, port); pad >= 0) {
    const controls::Device kind = pads[static_cast<std::size_t>(pad)].kind;
    // Two kinds are at work here. The one set in the map, if any, decides how buttons are
    // resolved, but the question of clicks goes to the connected device: an Xbox controller with a
    // GameCube kind in its map still gets derived clicks.
    const std::vector<controls::Binding> of_pad =
        controls::ResolveGamepad(map.gamepad, map.gamepad.kind.value_or(kind), !HasOwnClicks(kind));
    bindings.insert(bindings.end(), of_pad.begin(), of_pad.end());
  }
  return controls::Evaluate(bindings, live);
}

void ControlsPanel::DrawLiveTest(const Registry& registry, const Options& options) {
  const controls::GamepadMap map = controls::ReadPort(registry, port).gamepad;
  // Read before the button below, so a click on it changes the explanation in this frame but the
  // reading only in the next.
  const PadState state = LiveReading(registry);
  const int pad = AssignedPad(registry, port);

  const char* const label = keyboard_test ? TrLater("Stop the keyboard test (Esc)") : TrLater("Try the keyboard");
  if (ChoiceButton(Tr(label), label, keyboard_test, options)) {
    keyboard_test = !keyboard_test;
    // A capture still waiting would take the first key pressed in the test as a new binding, so it
    // ends here.
    ClearCapture();
  }
  Remark(options, TestExplanation(*this, pad));

  Marks marks;
  if (pad >= 0) {
    marks.left_deadzone = map.left_stick_deadzone;
    marks.right_deadzone = map.right_stick_deadzone;
    // The click points stay at 0 for controllers with clicks of their own, while the deadzones are
    // shown for whatever pad is assigned.
    if (!HasOwnClicks(pads[static_cast<std::size_t>(pad)].kind)) {
      marks.l_click = map.l_click;
      marks.r_click = map.r_click;
    }
  }
  Drawing(state, marks, options).Draw();
  WrappedText(options.dim_rgba, Fmt(Tr("Game reads: main stick %d, %d   C-stick %d, %d   L %d   R %d   buttons: %s"),
                                    state.stick_x, state.stick_y, state.cstick_x, state.cstick_y, state.trigger_l,
                                    state.trigger_r, PressedButtons(state).c_str()));
}

bool ControlsPanel::Draw(Registry& registry, int shown_port, const Options& options) {
  // The sections below use the panel's port rather than the argument. A value of -1 becomes 0, and
  // one that is too large becomes the last port.
  port = std::clamp(shown_port, 0, controls::kPortCount - 1);
  bool stored = DrawController(registry, options);
  ImGui::Spacing();
  // The call has to stand to the left of ||. The other way round, a change stored by an earlier
  // section would skip the call, and this section would vanish for a frame.
  stored = DrawMapping(registry, options) || stored;
  ImGui::Spacing();
  Heading(options, Tr("Sticks and triggers"));
  stored = DrawSticks(registry, options) || stored;
  ImGui::Spacing();
  Heading(options, Tr("Try it"));
  DrawLiveTest(registry, options);
  return stored;
}

} // namespace engine::settings_ui
