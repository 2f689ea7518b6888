// Shows the on-screen keyboard over the lower part of the window.
#include "engine/i18n/i18n.h"
#include "launcher/pad/drawing.h"
#include "launcher/pad/pad.h"

#include <imgui_internal.h>

#include <algorithm>

namespace launcher::pad {
namespace {

using engine::i18n::Tr;
using engine::i18n::TrLater;
using Kind = Keyboard::Key::Kind;

// All lengths are those at a scale of 1.
constexpr float kUnit = 56, kGap = 6, kKeyHeight = 46, kRowHeight = kKeyHeight + kGap;
// Ten character keys and a margin on both sides: 10 * 56 + 2 * 14 = 588.
constexpr float kMargin = 14, kLeastWidth = 10 * kUnit + 2 * kMargin;
// With the five rows that Build makes, the rows take 5 * 52 = 260, the panel is 260 + 99 = 359
// high and the middle of the hints lies 73 + 260 = 333 below its top.
constexpr float kFieldTop = 8.4F, kFieldHeight = 38, kFirstRowTop = 58, kPromptsBelowRows = 73, kHeightBesideRows = 99;
constexpr ImU32 kLabel = Packed(kText);

std::string Utf8(const ImWchar* begin, const ImWchar* end) {
  if (begin == end) return {};
  // ImGui also writes a terminating zero, hence one byte more than the text needs. The resize then
  // cuts the string to the length that was really written.
  std::string text(static_cast<std::size_t>(ImTextCountUtf8BytesFromStr(begin, end)) + 1, '\0');
  text.resize(static_cast<std::size_t>(ImTextStrToUtf8(text.data(), static_cast<int>(text.size()), begin, end)));
  return text;
}

// The text field that is being typed into.
struct FieldText {
  // Copies the characters, so that masking a password changes only what is shown here. The
  // positions still fit, as each character becomes one asterisk. A selection made backwards, from
  // 5 to 2, is turned round to 2 and 5, since Text needs its begin before its end.
  explicit FieldText(const ImGuiInputTextState& state)
      : characters(state.TextW.Data, state.TextW.Data + state.CurLenW), caret(Inside(state.GetCursorPos())),
        selection_start(Inside(std::min(state.GetSelectionStart(), state.GetSelectionEnd()))),
        selection_end(Inside(std::max(state.GetSelectionStart(), state.GetSelectionEnd()))) {
    if ((state.Flags & ImGuiInputTextFlags_Password) != 0) std::ranges::fill(characters, ImWchar{'*'});
  }

  int Inside(int position) const { return std::clamp(position, 0, static_cast<int>(characters.size())); }

  // Measures from the text's start to a position.
  float WidthTo(ImFont* font, int position) const { return TextSize(font, Text(0, position)).x; }
  std::string Text(int begin, int end) const { return Utf8(characters.data() + begin, characters.data() + end); }

  // Has to stay the first member: members are initialised in this order, and Inside already needs
  // the size of `characters` for the three positions.
  std::vector<ImWchar> characters;
  int caret;
  int selection_start;
  int selection_end;
};

// Draws a copy of the active text field, with its selection and caret. Without an active field
// only the empty box is shown.
void DrawField(ImDrawList* list, ImVec2 top, float width, float scale, ImFont* font) {
  const ImVec2 bottom(top.x + width, top.y + kFieldHeight * scale);
  list->AddRectFilled(top, bottom, Packed(kGround), 8 * scale);
  const ImGuiInputTextState* const state = ImGui::GetInputTextState(ImGui::GetActiveID());
  if (state == nullptr) return;
  const FieldText text(*state);
  const float room = bottom.x - top.x - 24 * scale;
  const float caret = text.WidthTo(font, text.caret);
  // Moves the text left once the caret would leave the box. At a scale of 1 and a width of 560
  // there is room for 536; with the caret at 600 the text starts 64 further left, and the caret
  // stays 12 from the right edge.
  const float x = top.x + 12 * scale - std::max(0.0F, caret - room);
  const float y = (top.y + bottom.y - font->FontSize) / 2;
  list->PushClipRect(top, bottom, true);
  // Without a selection both ends are the same and the rectangle has no width. It is drawn before
  // the text so that it lies behind it.
  list->AddRectFilled({x + text.WidthTo(font, text.selection_start), y},
                      {x + text.WidthTo(font, text.selection_end), y + font->FontSize}, Packed(kAccent, 0.35F));
  DrawText(list, font, {x, y}, kLabel, text.Text(0, static_cast<int>(text.characters.size())));
  // Counts half seconds and shows the caret in the even ones, so it blinks once per second.
  if (static_cast<int>(ImGui::GetTime() * 2) % 2 == 0) {
    list->AddRectFilled({x + caret, y}, {x + caret + 2 * scale, y + font->FontSize}, Packed(kAccentHover));
  }
  list->PopClipRect();
}

// Follows the same order as PressKey, symbols before shift, so the label is what the key types.
// Characters are returned untranslated.
std::string LabelOf(const Keyboard& keyboard, const Keyboard::Key& key) {
  if (key.kind == Kind::Char) return keyboard.symbols ? key.symbol : keyboard.shift ? key.shifted : key.base;
  if (key.kind == Kind::Symbols && keyboard.symbols) return "abc";
  return Tr(key.base);
}

// The highlight comes first, so it covers the colour that marks Shift or Symbols as on.
ImU32 GroundOf(const Keyboard& keyboard, const Keyboard::Key& key, bool highlighted) {
  if (highlighted) return Packed(kAccent);
  if (key.kind == Kind::Done) return Packed(Rgb(61, 44, 112));
  const bool is_on = (key.kind == Kind::Shift && keyboard.shift) || (key.kind == Kind::Symbols && keyboard.symbols);
  return Packed(is_on ? Rgb(74, 58, 117) : Rgb(47, 37, 73));
}

void DrawKey(ImDrawList* list, const Keyboard& keyboard, const Keyboard::Key& key, ImVec2 top, bool highlighted,
             float scale, ImFont* font) {
  // A key takes up `width` * kUnit, and the gap is cut from its right and lower sides: one of
  // width 1.5 takes 84 and is drawn 78 wide.
  const ImVec2 bottom(top.x + (key.width * kUnit - kGap) * scale, top.y + kKeyHeight * scale);
  list->AddRectFilled(top, bottom, GroundOf(keyboard, key, highlighted), 8 * scale);
  if (highlighted) {
    const float out = 2 * scale;
    list->AddRect({top.x - out, top.y - out}, {bottom.x + out, bottom.y + out}, Packed(Rgb(255, 255, 255), 0.9F),
                  9 * scale, 0, out);
  }
  DrawCentred(list, font, {(top.x + bottom.x) / 2, (top.y + bottom.y) / 2}, kLabel, LabelOf(keyboard, key));
}

// Draws the rows around the middle `top.x`.
void DrawKeys(ImDrawList* list, const Keyboard& keyboard, ImVec2 top, float scale, ImFont* font) {
  for (std::size_t row = 0; row < keyboard.rows.size(); ++row) {
    const std::vector<Keyboard::Key>& keys = keyboard.rows[row];
    float width = 0;
    for (const Keyboard::Key& key : keys) width += key.width * kUnit;
    // Each row is centred by its own width, so rows of different widths would still share one
    // middle.
    ImVec2 at(top.x - width / 2 * scale, top.y + static_cast<float>(row) * kRowHeight * scale);
    for (std::size_t column = 0; column < keys.size(); ++column) {
      const bool highlighted = static_cast<int>(row) == keyboard.row && static_cast<int>(column) == keyboard.column;
      DrawKey(list, keyboard, keys[column], at, highlighted, scale, font);
      at.x += keys[column].width * kUnit * scale;
    }
  }
}

// Tells what the controller's other buttons do. Returns the row's width; without a list it only measures.
float DrawHints(ImDrawList* list, ImVec2 at, float scale, ImFont* font, engine::controls::Device device) {
  constexpr std::pair<Btn, const char*> kHints[] = {
      {Btn::A, TrLater("Type")}, {Btn::X, TrLater("Delete")},   {Btn::Y, TrLater("Space")}, {Btn::LT, TrLater("Shift")},
      {Btn::RT, "123"},          {Btn::Start, TrLater("Done")}, {Btn::B, TrLater("Cancel")}};
  // `at.x` moves on in the same way with and without a list, so the width measured first is the
  // one drawn later.
  const float start = at.x;
  for (const auto& [button, text] : kHints) {
    at.x += DrawButton(list, at.x, at.y, font->FontSize * 1.35F, button, device, font) + 6 * scale;
    const std::string label = Tr(text);
    const ImVec2 size = TextSize(font, label);
    if (list != nullptr) DrawText(list, font, {at.x, at.y - size.y / 2}, Packed(kDim), label);
    // The space after the last hint is part of the returned width; Draw takes that into account.
    at.x += size.x + 14 * scale;
  }
  return at.x - start;
}

} // namespace

// Paints from back to front: the dimmed lower part of the window, the panel, its border, then the
// field, keys and hints. The foreground list puts all of it above the launcher's windows.
void Keyboard::Draw(float scale, ImFont* font, ImFont* prompt_font, engine::controls::Device device) {
  if (!open) return;
  ImGuiViewport* const viewport = ImGui::GetMainViewport();
  ImDrawList* const list = ImGui::GetForegroundDrawList(viewport);
  const ImVec2 work = viewport->WorkPos;
  const ImVec2 end(work.x + viewport->WorkSize.x, work.y + viewport->WorkSize.y);
  const float rows_height = static_cast<float>(rows.size()) * kRowHeight;
  // Measured before anything is drawn, as the panel's width depends on it.
  const float hints = DrawHints(nullptr, {}, scale, prompt_font, device);
  // `hints` already ends with a space of 14, the same as kMargin, so one more margin is enough for
  // both sides.
  const float width = std::max(kLeastWidth * scale, hints + kMargin * scale); // some languages have longer words
  const float middle = work.x + viewport->WorkSize.x / 2;
  const ImVec2 bottom(middle + width / 2, end.y - kMargin * scale);
  const ImVec2 top(middle - width / 2, bottom.y - (rows_height + kHeightBesideRows) * scale);

  list->AddRectFilled({work.x, top.y - 12 * scale}, end, Packed(Rgb(6, 3, 12), 0.45F));
  list->AddRectFilled(top, bottom, Packed(Rgb(30, 22, 49)), 14 * scale);
  list->AddRect(top, bottom, Packed(kAccent, 0.7F), 14 * scale, 0, 1.5F * scale);

  DrawField(list, {top.x + kMargin * scale, top.y + kFieldTop * scale}, width - 2 * kMargin * scale, scale, font);
  DrawKeys(list, *this, {middle, top.y + kFirstRowTop * scale}, scale, font);
  const float hints_middle = top.y + (kPromptsBelowRows + rows_height) * scale;
  // Takes that trailing space off again, so that the visible hints are centred: with 514 measured
  // at a scale of 1, they start 250 left of the middle.
  DrawHints(list, {middle - (hints - kMargin * scale) / 2, hints_middle}, scale, prompt_font, device);
}

} // namespace launcher::pad
