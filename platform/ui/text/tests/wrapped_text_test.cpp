/*
 * Checks BreakLines against a table of texts, widths and expected lines. Each width is a number of
 * letters, multiplied by the measured width of one, so the cases hold at whatever size the font
 * has.
 */
#include "platform/ui/text/wrapped_text.h"

#include <gmock/gmock.h>

namespace platform::ui {
namespace {

TEST(WrappedText, BreaksWhereAReaderWould) {
  ImGui::CreateContext();
  ImGuiIO& io = ImGui::GetIO();
  // Without a file name ImGui neither reads nor writes its settings on disk.
  io.IniFilename = nullptr;
  io.DisplaySize = {100, 100};
  io.Fonts->Build();
  // CalcTextSize and BreakLines need the current font, which is set once the frame has begun.
  ImGui::NewFrame();
  const float letter = ImGui::CalcTextSize("a").x; // all characters of the built-in font are this wide
  const struct {
    const char* text;
    float letters;
    const char* lines;
  } cases[] = {
      {"one two  three", 7, "one two\nthree"},
      {"one\n\n  two three", 6, "one\n\n  two\nthree"},
      {"press \"Make\". Then", 11, "press\n\"Make\".\nThen"},
      {"a /very/long/path", 6, "a\n/very/\nlong/p\nath"},
      {"oui ou non\u00A0?", 10, "oui ou\nnon\u00A0?"},
      {"あいうえお。かき", 5, "あいうえ\nお。かき"},
      {"あいうセーブ", 4, "あいう\nセーブ"},
      {"あいうちょっと", 5, "あいう\nちょっと"},
      {"あいう「かき」", 4, "あいう\n「かき」"},
      {"あいうVorlingの", 8, "あいう\nVorlingの"},
      {"あいう12個の", 5, "あいう\n12個の"},
      {"あいう2～4", 4, "あいう\n2～4"},
      {"PC あいうえおかき", 6, "PC あいう\nえおかき"},
      {"é\xFFz", 0, "é\n\xFF\nz"},
  };
  for (const auto& [text, letters, lines] : cases) EXPECT_EQ(BreakLines(text, letters * letter), lines);
  // Closes the frame without drawing it.
  ImGui::EndFrame();
  ImGui::DestroyContext();
}

} // namespace
} // namespace platform::ui
