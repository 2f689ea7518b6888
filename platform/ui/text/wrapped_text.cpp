/*
 * Breaks text into lines by measuring it character by character in the current ImGui font, so a
 * font must be set before a call. BreakLines cuts off one line after another at the place
 * FirstLineEnd finds, which weighs the widths against the breaks that MayBreakBetween allows.
 * Drawing and measuring both go through BreakLines and so agree on the lines for the same positive
 * width.
 */
#include "platform/ui/text/wrapped_text.h"

#include "base/text.h"

#include <imgui_internal.h>

#include <algorithm>

namespace platform::ui {
namespace {

constexpr std::u32string_view kNeverFirst = U"、。，．・：；？！）］｝」』】〉》〕ー々ゝゞヽヾ…～"
                                            U"ぁぃぅぇぉっゃゅょゎゕゖァィゥェォッャュョヮヵヶ"
                                            U",.:;?!)]}%";
constexpr std::u32string_view kNeverLast = U"（［｛「『【〈《〔([{";

bool IsKanaOrKanji(char32_t c) { return c >= 0x3040 && c <= 0x9FFF; }
bool IsJapanese(char32_t c) { return (c >= 0x3000 && c <= 0x9FFF) || (c >= 0xFF00 && c <= 0xFFEF); }

bool MayBreakBetween(char32_t before, char32_t after) {
  // A run of blanks stays with the word before it, so the break comes behind the last blank.
  if (after == ' ') return false;
  if (before >= '0' && before <= '9' && IsKanaOrKanji(after)) return false; // keep a number with what it counts
  const bool is_japanese = IsJapanese(before) || IsJapanese(after);
  // The two lists count only beside a Japanese character. In "あいうえお。かき" with room for five, 。 may
  // not begin a line, so お moves down with it.
  if (is_japanese && (kNeverFirst.find(after) != kNeverFirst.npos || kNeverLast.find(before) != kNeverLast.npos)) {
    return false;
  }
  return is_japanese || before == ' ';
}

float WidthOf(char32_t c) {
  const ImFont& font = *ImGui::GetFont();
  // A character beyond ImWchar's range would be cut to another one by the cast, so it gets the
  // fallback width.
  const float advance = c <= IM_UNICODE_CODEPOINT_MAX ? font.GetCharAdvance(static_cast<ImWchar>(c)) //
                                                      : font.FallbackAdvanceX;
  return advance * ImGui::GetFontSize() / font.FontSize;
}

// Finds where the second line begins: behind a line break, at the text's end, or else where the first line is full.
std::size_t FirstLineEnd(std::string_view text, float width) {
  // 0 can stand for "none", because no break is allowed before the first word.
  std::size_t last_chance = 0;
  float used = 0;
  char32_t before = 0;
  bool has_words = false; // an indent is no line of its own
  for (std::size_t at = 0; at < text.size();) {
    const auto [c, size] = base::NextCharacter(text.substr(at));
    if (c == '\n') return at + 1;
    if (has_words && MayBreakBetween(before, c)) last_chance = at;
    used += WidthOf(c);
    // Blanks may hang over the edge, as BreakLines trims them. Demanding a word first means that
    // at least one character is taken, even at width 0, so BreakLines always advances.
    if (used > width && c != ' ' && has_words) return last_chance > 0 ? last_chance : at;
    has_words |= c != ' ';
    before = c;
    at += std::max<std::size_t>(size, 1);
  }
  return text.size();
}

} // namespace

std::string BreakLines(std::string_view text, float width) {
  std::string broken;
  while (!text.empty()) {
    const std::string_view line = text.substr(0, FirstLineEnd(text, width));
    text.remove_prefix(line.size());
    // A line that ends the text or has its own line break is kept whole, so no break is doubled.
    if (text.empty() || line.ends_with('\n')) {
      broken += line;
    } else {
      broken += line.substr(0, line.find_last_not_of(' ') + 1);
      broken += '\n';
    }
  }
  return broken;
}

void WrappedText(const ImVec4& colour, const std::string& text, float width) {
  if (width <= 0) width = ImGui::CalcWrapWidthForPos(ImGui::GetCursorScreenPos(), 0);
  const std::string lines = BreakLines(text, width);
  ImGui::PushStyleColor(ImGuiCol_Text, colour);
  // A negative position turns ImGui's own wrapping off, which could otherwise break these lines
  // again.
  ImGui::PushTextWrapPos(-1);
  ImGui::TextUnformatted(lines.data(), lines.data() + lines.size());
  ImGui::PopTextWrapPos();
  ImGui::PopStyleColor();
}

float WrappedHeight(std::string_view text, float width) {
  return ImGui::CalcTextSize(BreakLines(text, width).c_str()).y;
}

} // namespace platform::ui
