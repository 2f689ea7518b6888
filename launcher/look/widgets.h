// The widgets that the launcher's pages share.
#pragma once

#include "engine/i18n/text.h"
#include "launcher/look/style.h"
#include "platform/ui/text/label.h"
#include "platform/ui/text/room.h"
#include "platform/ui/text/wrapped_text.h"

#include <cstdint>
#include <string>

namespace launcher {

using platform::ui::ButtonRow;
using platform::ui::ButtonWidth;
using platform::ui::CheckBox;
using platform::ui::LabelWidth;
using platform::ui::Lbl;
using platform::ui::SameLineIfFits;
using platform::ui::WrappedHeight;
using platform::ui::WrappedText;

std::string TrLbl(const char* text); // translates the text, which is the id too
std::string Lbl(const engine::i18n::Text& text);

std::string HumanBytes(std::uint64_t bytes);

// Draws the button that leads on. A page or window has one of them.
bool PrimaryButton(const char* label, const ImVec2& size = {});

// Draws a button for what is seldom needed. ImGui's own small button leaves no room around its text.
bool SmallButton(const char* label);

void WrappedText(ImFont* font, const ImVec4& colour, const std::string& text);
void WrappedText(ImFont* font, const ImVec4& colour, const engine::i18n::Text& text);
void WrappedText(const ImVec4& colour, const engine::i18n::Text& text, float width = 0);

// Draws a text on one line. If it is wider than `room`, it ends with dots and is shown whole under the mouse.
void ShortText(const ImVec4& colour, const std::string& text, float room);
std::string Shortened(const std::string& text, float room);

// Draws a path in a field. If it is too long for the field, it is shown whole under the mouse.
void PathField(std::string path, float width);

void Gap(float height);

// Scales a size for the style, to whole pixels: with parts of a pixel, windows that take their size from their content
// get scroll bars.
ImVec2 Scaled(float x, float y, float scale);

constexpr ImVec4 Faded(const ImVec4& colour, float alpha) { return {colour.x, colour.y, colour.z, colour.w * alpha}; }

// Sets up a table's column of that width, or as wide as its heading if that is wider.
void FixedColumn(const std::string& label, float width, ImGuiTableColumnFlags flags = 0);
// Draws the first row of a table as mere texts, with nothing to press.
void DrawTableHeaders();

bool ItemHasCursor(); // The keyboard's or controller's cursor is on the last item.
bool ItemIsLit();     // That cursor or the mouse is on the last item.
// Says more about the last item while the mouse or the cursor is on it.
void Explain(const std::string& text);

// Begins a window in front of everything, in the middle of the room above `prompt_bar`. Returns whether it is open; end
// it with `EndPopup` then. Without a size the window is as large as what stands in it.
bool BeginModal(const std::string& title, float prompt_bar, const ImVec2& size = {});

bool AnyPopupOpen();
// Return the id of a window in front of the page, or 0 for the page itself.
ImGuiID FrontWindow();
ImGuiID WindowBeingDrawn();

} // namespace launcher
