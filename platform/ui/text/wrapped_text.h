// Texts of several lines. Dear ImGui's own wrapping knows no Japanese and parts quotation marks from their words.
#pragma once

#include <imgui.h>

#include <string>
#include <string_view>

namespace platform::ui {

// The text with line breaks put in, so that no line is wider than `width` in the current font. A line ends at a blank
// or between Japanese characters, and inside a word only when that is too long for a line of its own.
std::string BreakLines(std::string_view text, float width);

// Never taken for a format. `width` 0: all that is left of the window or column.
void WrappedText(const ImVec4& colour, const std::string& text, float width = 0);
float WrappedHeight(std::string_view text, float width);

} // namespace platform::ui
