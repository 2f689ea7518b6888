// Shows texts of several lines. Dear ImGui's own wrapping knows no Japanese and parts quotation marks from their words.
#pragma once

#include <imgui.h>

#include <string>
#include <string_view>

namespace platform::ui {

// Puts line breaks into the text, so that no line is wider than `width` in the current font. A line ends at a blank or
// between Japanese characters, and inside a word only when that is too long for a line of its own.
std::string BreakLines(std::string_view text, float width);

// Shows a text as it stands, never as a format. With a `width` of 0 it takes all that is left of the window or column.
void WrappedText(const ImVec4& colour, const std::string& text, float width = 0);
float WrappedHeight(std::string_view text, float width);

} // namespace platform::ui
