// The widgets that the launcher's pages share.
#pragma once

#include "engine/i18n/text.h"
#include "launcher/look/style.h"
#include "platform/ui/text/room.h"
#include "platform/ui/text/wrapped_text.h"

#include <cstdint>
#include <string>

namespace launcher {

using platform::ui::ButtonRow;
using platform::ui::ButtonWidth;
using platform::ui::CheckBox;
using platform::ui::LabelWidth;
using platform::ui::SameLineIfFits;
using platform::ui::WrappedHeight;
using platform::ui::WrappedText;

// A label whose widget stays the same one whatever language its text is in.
std::string Lbl(const char* text, const char* id);
std::string Lbl(const std::string& text, const std::string& id);
std::string TrLbl(const char* text); // translates the text, which is the id too
std::string Lbl(const engine::i18n::Text& text);

std::string HumanBytes(std::uint64_t bytes);

// The one button of a page or window that leads on.
bool PrimaryButton(const char* label, const ImVec2& size = {});

// For what is seldom needed. ImGui's own leaves no room around its text.
bool SmallButton(const char* label);

void WrappedText(ImFont* font, const ImVec4& colour, const std::string& text);
void WrappedText(ImFont* font, const ImVec4& colour, const engine::i18n::Text& text);
void WrappedText(const ImVec4& colour, const engine::i18n::Text& text, float width = 0);

// On one line. A text that is wider than `room` ends with dots and is shown whole when the mouse is over it.
void ShortText(const ImVec4& colour, const std::string& text, float room);
std::string Shortened(const std::string& text, float room);

// A file's name in a field of its own. One that is too long for it is shown whole when the mouse is over it.
void PathField(std::string path, float width);

void Gap(float height);

// Scaled sizes for the style, in whole pixels: with parts of one, windows that take their size from their content get
// scroll bars.
ImVec2 Scaled(float x, float y, float scale);

constexpr ImVec4 Faded(const ImVec4& colour, float alpha) { return {colour.x, colour.y, colour.z, colour.w * alpha}; }

// A table's column of that width, or as wide as its heading.
void FixedColumn(const std::string& label, float width, ImGuiTableColumnFlags flags = 0);
// The first row of a table: only texts, with nothing to press.
void DrawTableHeaders();

// Of the last item: whether the keyboard's or controller's cursor is on it, or that or the mouse.
bool ItemHasCursor();
bool ItemIsLit();
// Says more about the last item to whoever points at it.
void Explain(const std::string& text);

// A window in front of everything, in the middle of the room that is left above `prompt_bar`. Returns whether it is
// open; then `EndPopup` ends it. `size` empty: as large as what stands in it.
bool BeginModal(const std::string& title, float prompt_bar, const ImVec2& size = {});

bool AnyPopupOpen();
// Windows in front of the page, by their ids; 0 stands for the page itself.
ImGuiID FrontWindow();
ImGuiID WindowBeingDrawn();

} // namespace launcher
