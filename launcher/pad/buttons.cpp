// Shows the buttons of the controller in use.
#include "engine/controls/labels.h"
#include "launcher/pad/drawing.h"
#include "launcher/pad/pad.h"

#include <algorithm>

namespace launcher::pad {
namespace {

using engine::controls::Device;
using engine::controls::FaceLabel;

// Draws controller buttons the way the device in use shows them, and lines of prompts made of
// them. DrawButton picks a cross for directions, a symbol or letter for the face buttons, and a
// rounded box with a name for the rest. It returns the width, with which DrawPrompts places what
// follows. Names come from the engine's labels through ButtonName, so they fit the device.
constexpr ImU32 kCross = Packed(Rgb(217, 210, 236));
constexpr ImU32 kDark = Packed(Rgb(43, 38, 64));
constexpr ImU32 kRim = Packed(Rgb(106, 98, 136));
constexpr ImU32 kLetter = Packed(kText);

// This and the next two functions rely on the order of Btn: the directions come first, and A to Y
// follow one another.
bool IsDirection(Btn button) { return button <= Btn::Right; }
bool IsFace(Btn button) { return button >= Btn::A && button <= Btn::Y; }
// Gives 0 to 3 and serves as an index into the colour tables, so the button must be a face button.
std::size_t FaceIndex(Btn button) { return Input::Index(button) - Input::Index(Btn::A); }

// Two crossed bars. With a radius of 10, each is 17.2 long and 6.2 thick.
void DrawCross(ImDrawList* list, ImVec2 centre, float radius) {
  const float length = 0.86F * radius;
  const float width = 0.31F * radius;
  list->AddRectFilled({centre.x - length, centre.y - width}, {centre.x + length, centre.y + width}, kCross, 2);
  list->AddRectFilled({centre.x - width, centre.y - length}, {centre.x + width, centre.y + length}, kCross, 2);
}

void DrawSymbol(ImDrawList* list, ImVec2 centre, float size, Btn button) {
  constexpr ImU32 kSymbols[] = {Packed(Rgb(108, 155, 232)), Packed(Rgb(232, 112, 122)), Packed(Rgb(216, 144, 192)),
                                Packed(Rgb(92, 200, 160))};
  const ImU32 colour = kSymbols[FaceIndex(button)];
  // Keeps small symbols legible: a size of 40 gives a line of 2.8, while a size of 20 would give
  // 1.4 and is raised to 1.5.
  const float line = std::max(0.07F * size, 1.5F);
  const float s = 0.24F * size;
  const auto at = [&](float x, float y) { return ImVec2(centre.x + x * s, centre.y + y * s); };
  list->AddCircleFilled(centre, size / 2, kDark, 24);
  list->AddCircle(centre, size / 2, Packed(Rgb(74, 66, 102)), 24, 1.2F);
  if (button == Btn::A) {
    list->AddLine(at(-1, -1), at(1, 1), colour, line);
    list->AddLine(at(-1, 1), at(1, -1), colour, line);
  } else if (button == Btn::B) {
    list->AddCircle(centre, 1.05F * s, colour, 20, line);
  } else if (button == Btn::X) {
    list->AddRect(at(-1, -1), at(1, 1), colour, 0, 0, line);
  } else {
    list->AddTriangle(at(0, -1.1F), at(1.1F, 0.8F), at(-1.1F, 0.8F), colour, line);
  }
}

void DrawLetter(ImDrawList* list, ImVec2 centre, float size, Btn button, Device device, ImFont* font) {
  constexpr ImVec4 kColours[] = {Rgb(98, 196, 106), Rgb(229, 96, 90), Rgb(91, 141, 239), Rgb(242, 193, 78)};
  // On the other devices all four letters share one neutral colour.
  const bool coloured = device == Device::kXbox || device == Device::kGeneric;
  const ImVec4& colour = kColours[FaceIndex(button)];
  list->AddCircleFilled(centre, size / 2, Packed(coloured ? Rgb(36, 30, 51) : Rgb(58, 53, 80)), 24);
  list->AddCircle(centre, size / 2, coloured ? Packed(colour, 0.9F) : kRim, 24, 1.6F);
  DrawCentred(list, font, centre, coloured ? Packed(colour) : kLetter, ButtonName(button, device));
}

} // namespace

std::string ButtonName(Btn button, Device device) {
  using namespace engine::controls;
  const auto name = [&](const engine::controls::Input& input) { return InputLabel(input, device).text; };
  switch (button) {
  case Btn::A:
  case Btn::B:
  case Btn::X:
  case Btn::Y:
    // The cast needs FaceLabel to list its values in the same order as the face buttons in Btn.
    return name(Label(static_cast<FaceLabel>(FaceIndex(button))));
  case Btn::LB:
    return name(Button(SDL_GAMEPAD_BUTTON_LEFT_SHOULDER));
  case Btn::RB:
    return name(Button(SDL_GAMEPAD_BUTTON_RIGHT_SHOULDER));
  case Btn::LT:
    // SDL reports triggers as axes and not as buttons.
    return name(Axis(SDL_GAMEPAD_AXIS_LEFT_TRIGGER, 1));
  case Btn::RT:
    return name(Axis(SDL_GAMEPAD_AXIS_RIGHT_TRIGGER, 1));
  case Btn::Start:
    return name(Button(SDL_GAMEPAD_BUTTON_START));
  case Btn::Back:
    return name(Button(SDL_GAMEPAD_BUTTON_BACK));
  default:
    return "D-pad";
  }
}

// `x` is the left edge, but `y` is the middle. Without a draw list nothing is painted and the
// width is still returned, so a caller can measure first.
float DrawButton(ImDrawList* list, float x, float y, float size, Btn button, Device device, ImFont* font) {
  if (IsDirection(button) || IsFace(button)) {
    const ImVec2 centre(x + size / 2, y);
    if (list == nullptr) return size;
    if (IsDirection(button)) {
      DrawCross(list, centre, size / 2);
    } else if (device == Device::kPlayStation) {
      DrawSymbol(list, centre, size, button);
    } else {
      DrawLetter(list, centre, size, button, device, font);
    }
    return size;
  }
  const std::string name = ButtonName(button, device);
  // Never narrower than it is high. At a size of 40, a name 30 wide gives 52, and one 10 wide
  // gives 32, which is raised to 40.
  const float width = std::max(0.55F * size + TextSize(font, name).x, size);
  if (list != nullptr) {
    const ImVec2 top(x, y - size / 2);
    const ImVec2 bottom(x + width, y + size / 2);
    list->AddRectFilled(top, bottom, kDark, 0.275F * size);
    list->AddRect(top, bottom, kRim, 0.275F * size, 0, 1.4F);
    DrawCentred(list, font, {x + width / 2, y}, kLetter, name);
  }
  return width;
}

// `position` is the top left corner, and the result is the height of the line. A font size of 20
// gives buttons 29 high.
float DrawPrompts(ImDrawList* list, ImVec2 position, const std::vector<Prompt>& prompts, Device device, ImFont* font,
                  float scale, ImU32 text_colour) {
  const float size = font->FontSize * 1.45F;
  const float middle = position.y + size / 2;
  float x = position.x;
  for (const Prompt& prompt : prompts) {
    // At scale 1, a face button of 29 puts its text 36 further right, and the next button starts
    // 26 after that text.
    x += DrawButton(list, x, middle, size, prompt.button, device, font) + 7 * scale;
    const ImVec2 text = TextSize(font, prompt.text);
    DrawText(list, font, {x, middle - text.y / 2}, text_colour, prompt.text);
    x += text.x + 26 * scale;
  }
  return size;
}

} // namespace launcher::pad
