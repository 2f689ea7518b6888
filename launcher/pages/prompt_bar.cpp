// A bar along the window's bottom that tells what the controller's buttons do now.
#include "launcher/frame.h"
#include "launcher/look/widgets.h"

namespace launcher {
namespace {

constexpr ImVec4 kBar = Rgb(12, 7, 20, 0.96F);
constexpr float kMargin = 30;

// The limit grows with the scale: at 1.5 a window less than 1200 wide is narrow. Such a window
// goes without the "Move" prompt and the words at the right end.
bool IsNarrow(const App& app) { return ImGui::GetMainViewport()->WorkSize.x < 800 * app.scale; }

// The first case that fits wins: an open file browser brings its own prompts, then an item being
// changed shows just two, and an open popup cuts the list short before the buttons for pages, tabs
// and the menu.
std::vector<pad::Prompt> Prompts(const App& app) {
  using pad::Btn;
  if (app.browser.open) return app.browser.Prompts();
  if (ImGui::IsAnyItemActive()) return {{Btn::Left, "Change"}, {Btn::A, "Done"}};
  std::vector<pad::Prompt> prompts;
  if (!IsNarrow(app)) prompts.push_back({Btn::Up, "Move"});
  prompts.insert(prompts.end(), {{Btn::A, "Select"}, {Btn::B, AnyPopupOpen() ? "Back" : "To the pages"}});
  if (AnyPopupOpen()) return prompts; // the other buttons rest
  // The left one of a pair has no words, so that both buttons stand before the one word they
  // share.
  prompts.insert(prompts.end(), {{Btn::LB, ""}, {Btn::RB, "Page"}});
  if (app.page == Page::kExtra || app.page == Page::kSettings || app.page == Page::kControls) {
    prompts.insert(prompts.end(), {{Btn::LT, ""}, {Btn::RT, "Tab"}});
  }
  prompts.push_back({Btn::Start, "Menu"});
  return prompts;
}

} // namespace

void DrawPromptBar(const App& app) {
  const ImGuiViewport& viewport = *ImGui::GetMainViewport();
  const float bottom = viewport.WorkPos.y + viewport.WorkSize.y;
  const float right = viewport.WorkPos.x + viewport.WorkSize.x;
  const ImVec2 start(viewport.WorkPos.x, bottom - app.prompt_bar_height);
  const float left = start.x + kMargin * app.scale;
  const float middle = start.y + app.prompt_bar_height / 2;
  ImFont& font = *app.fonts.small;
  // The foreground list is painted over all windows, so an open popup doesn't cover the bar.
  ImDrawList& list = *ImGui::GetForegroundDrawList();
  const auto say = [&](float x, const ImVec4& colour, const char* text) {
    list.AddText(&font, font.FontSize, {x, middle - font.FontSize / 2}, ImGui::GetColorU32(colour), text);
  };

  list.AddRectFilled(start, {right, bottom}, ImGui::GetColorU32(kBar));
  list.AddLine(start, {right, start.y}, ImGui::GetColorU32(kLine));
  // While a new button is awaited, the prompts would be wrong, so this text takes their place.
  if (app.controls.capturing) {
    return say(left, kBusy, "Press the new button now (a key needs a keyboard). It gives up after a few seconds.");
  }
  const float row = 1.45F * font.FontSize;
  pad::DrawPrompts(&list, {left, middle - row / 2}, Prompts(app), app.pad_input.last_device, &font, app.scale,
                   ImGui::GetColorU32(kText));
  if (IsNarrow(app)) return;
  constexpr char kMode[] = "Controller mode";
  // Measured with the same font and size that `say` draws with, so that the words end exactly at
  // the right margin.
  const float width = font.CalcTextSizeA(font.FontSize, FLT_MAX, 0, kMode).x;
  say(right - kMargin * app.scale - width, kFaint, kMode);
}

} // namespace launcher
