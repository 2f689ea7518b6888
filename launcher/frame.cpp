// One frame of the launcher's window: header, navigation, page and Play bar, and the windows in front of them.
#include "launcher/frame.h"

#include "base/text.h"
#include "engine/i18n/i18n.h"
#include "launcher/look/areas.h"
#include "launcher/look/widgets.h"

#include <algorithm>
#include <cmath>

namespace launcher {
namespace {

constexpr float kHeaderHeight = 84;
constexpr float kIconSize = 52;
constexpr float kPromptBarHeight = 46;
constexpr float kWidestPage = 1200;
constexpr float kRoomyWidth = 1920, kRoomyHeight = 1080;
constexpr ImVec4 kHeaderTop = Rgb(42, 20, 80);
constexpr ImVec4 kHeaderBottom = Rgb(30, 15, 56);

// Returns the chosen background, or null.
SDL_Texture* Ground(const DiscState& state) {
  const int index = state.GroundIndex();
  const auto i = static_cast<std::size_t>(index);
  return index >= 0 && i < state.ground_textures.size() ? state.ground_textures[i].get() : nullptr;
}

// Covers the window with the picture's middle, darker towards the bottom.
void DrawGround(SDL_Texture* picture) {
  float width = 0;
  float height = 0;
  if (!SDL_GetTextureSize(picture, &width, &height) || width <= 0 || height <= 0) return;
  const ImGuiViewport& viewport = *ImGui::GetMainViewport();
  const ImVec2 start = viewport.Pos;
  const ImVec2 end(start.x + viewport.Size.x, start.y + viewport.Size.y);
  const float cover = std::max(viewport.Size.x / width, viewport.Size.y / height);
  const ImVec2 part(viewport.Size.x / (cover * width), viewport.Size.y / (cover * height));

  ImDrawList& list = *ImGui::GetBackgroundDrawList();
  list.AddImage(picture, start, end, {(1 - part.x) / 2, (1 - part.y) / 2}, {(1 + part.x) / 2, (1 + part.y) / 2});
  list.AddRectFilled(start, end, ImGui::GetColorU32(Faded(kGround, 0.4F)));
  const ImU32 clear = ImGui::GetColorU32(Faded(kGround, 0));
  const ImU32 dark = ImGui::GetColorU32(Faded(kGround, 0.35F));
  list.AddRectFilledMultiColor({start.x, start.y + viewport.Size.y / 2}, end, clear, clear, dark, dark);
}

void DrawBand(ImDrawList& list, ImVec2 start, ImVec2 end, float scale, float alpha) {
  const auto colour = [&](const ImVec4& rgba) { return ImGui::GetColorU32(Faded(rgba, alpha)); };
  list.AddRectFilledMultiColor(start, end, colour(kHeaderTop), colour(kGround), colour(kGround), colour(kHeaderBottom));
  list.AddLine({start.x, end.y - 1}, {end.x, end.y - 1}, ImGui::GetColorU32(kLine));
  const ImU32 bright = ImGui::GetColorU32(Faded(kAccent, 0.9F));
  const ImU32 clear = ImGui::GetColorU32(Faded(kAccent, 0));
  list.AddRectFilledMultiColor({start.x, end.y - 2 * scale}, {(start.x + end.x) / 2, end.y}, bright, clear, clear,
                               bright);
}

// Tells the preset, in green while the game is as on the GameCube. Returns its left edge.
float DrawPresetChip(const App& app, ImDrawList& list, float right, float middle) {
  const float s = app.scale;
  const std::string preset = engine::settings_ui::PresetName(app.settings.preset).Words();
  const std::string text = base::Fmt(engine::i18n::Tr("%s preset"), preset.c_str());
  ImFont& font = *app.fonts.nav;
  const ImVec2 text_size = font.CalcTextSizeA(font.FontSize, FLT_MAX, 0, text.c_str());
  const ImVec2 size(text_size.x + 32 * s, text_size.y + 10 * s);
  const ImVec2 corner(right - size.x, middle - size.y / 2);
  const ImVec4 colour = app.settings.is_original ? kGood : kAccentHover;

  list.AddRectFilled(corner, {right, corner.y + size.y}, ImGui::GetColorU32(Faded(colour, 0.14F)), size.y / 2);
  list.AddRect(corner, {right, corner.y + size.y}, ImGui::GetColorU32(Faded(colour, 0.55F)), size.y / 2, 0, s);
  list.AddCircleFilled({corner.x + 12 * s, middle}, 3.5F * s, ImGui::GetColorU32(colour));
  list.AddText(&font, font.FontSize, {corner.x + 20 * s, corner.y + 5 * s}, ImGui::GetColorU32(colour), text.c_str());
  return corner.x;
}

void DrawHeader(const App& app, float alpha) {
  const float s = app.scale;
  const ImGuiViewport& viewport = *ImGui::GetMainViewport();
  const ImVec2 start = viewport.WorkPos;
  const ImVec2 end(start.x + viewport.WorkSize.x, start.y + kHeaderHeight * s);
  const float padding = ImGui::GetStyle().WindowPadding.x;
  const float middle = (start.y + end.y) / 2;
  ImDrawList& list = *ImGui::GetWindowDrawList();
  list.PushClipRect(start, end); // the band goes beyond the window's padding
  DrawBand(list, start, end, s, alpha);

  float x = start.x + padding;
  if (app.icon_texture != nullptr) {
    const float half = kIconSize * s / 2;
    list.AddImage(app.icon_texture.get(), {x, middle - half}, {x + 2 * half, middle + half});
    x += 2 * half + 16 * s;
  }
  const float chip = DrawPresetChip(app, list, end.x - padding, middle);
  list.PushClipRect(start, {chip - 10 * s, end.y}, true);
  const ImFont& title = *app.fonts.title;
  const ImFont& small = *app.fonts.small;
  const float top = middle - (title.FontSize + small.FontSize + 2 * s) / 2;
  list.AddText(&title, title.FontSize, {x, top}, ImGui::GetColorU32(kText), app.info.display_name.c_str());
  list.AddText(&small, small.FontSize, {x + 1, top + title.FontSize + 2 * s}, ImGui::GetColorU32(kDim),
               app.info.subtitle.Words().c_str());
  list.PopClipRect();
  list.PopClipRect();
}

// Enlarges everything in a large window: 4K displays often tell no scale. The sizes are steps, since each needs fonts
// of its own.
void FollowWindowSize(WindowState& window) {
  const ImVec2 size = ImGui::GetMainViewport()->Size;
  const float fit = std::min(size.x / kRoomyWidth, size.y / kRoomyHeight) / window.window_scale;
  const float zoom = std::clamp(std::floor(fit * 4) / 4, 1.0F, 2.0F);
  if (std::exchange(window.window_zoom, zoom) != zoom) window.rebuild_fonts = true;
}

void DrawPage(App& app) {
  switch (app.page) {
  case Page::kDisc:
    return app.DrawDiscPage();
  case Page::kExtra:
    return app.DrawExtraPage();
  case Page::kPreset:
    return app.DrawPresetPage();
  case Page::kSettings:
    return app.DrawSettingsPage();
  case Page::kControls:
    return app.DrawControlsPage();
  case Page::kMods:
    return app.DrawModsPage();
  case Page::kSave:
    return app.DrawSavePage();
  case Page::kReports:
    return app.DrawReportsPage();
  }
}

// Scrolls to the first item of the page that a controller has just entered, since that gets the focus.
void ShowFirstItem() {
  const ImGuiNavItemData& first = ImGui::GetCurrentContext()->NavInitResult;
  if (first.ID != 0) ImGui::ScrollToRect(first.Window, ImGui::WindowRectRelToAbs(first.Window, first.RectRel));
}

void DrawPageArea(App& app, float height) {
  // On a wide screen the page stays a column in the middle, so that lines are readable and controls near their texts.
  const float margin = (ImGui::GetContentRegionAvail().x / app.scale - kWidestPage) / 2;
  ImGui::PushStyleVar(ImGuiStyleVar_WindowPadding, Scaled(std::max(26.0F, margin), 22, app.scale));
  const std::pair page(app.page, !app.edit_slot.empty());
  if (std::exchange(app.page_drawn, page) != page) ImGui::SetNextWindowScroll({0, 0});
  ImGui::BeginChild("##page", {0, height}, ImGuiChildFlags_Border | ImGuiChildFlags_AlwaysUseWindowPadding,
                    ImGuiWindowFlags_NavFlattened);
  ImGui::PopStyleVar();
  const bool enters = std::exchange(app.enter_page, false);
  if (enters) pad::EnterCurrentWindow();
  DrawPage(app);
  if (enters) ShowFirstItem();
  EndArea();
}

void DrawPages(App& app) {
  const float scale = app.scale;
  const ImGuiStyle& style = ImGui::GetStyle();
  const ImVec2 corner = ImGui::GetMainViewport()->WorkPos;
  ImGui::SetCursorScreenPos({corner.x + style.WindowPadding.x, corner.y + (kHeaderHeight + 14) * scale});
  const float hidden =
      app.controller_mode ? std::max(app.prompt_bar_height + 8 * scale - style.WindowPadding.y, 0.0F) : 0;
  const float height = ImGui::GetContentRegionAvail().y - hidden - PlayBarHeight(app) - style.ItemSpacing.y;
  TakeShortcuts(app);
  // The Play bar names the save that Play loads, on every page. The list stays as it is while a question about it is
  // open.
  if (!AnyPopupOpen()) app.LookAtSlots(false);
  DrawNavigation(app, height);
  ImGui::SameLine(0, 14 * scale);
  DrawPageArea(app, height);
  app.DrawBottomBar();
}

void DrawWindows(App& app) {
  app.DrawDiscardQuestion();
  DrawStartQuestion(app);
  app.DrawNotOpened();
  app.DrawDataWindows();
  app.DrawWelcome();
  app.DrawUpdateWindows();
  app.DrawModWindows();
  app.DrawLauncherMenu(); // also without a controller: the player may have gone on with the mouse
  app.DrawBrowser();
}

// Draws the on-screen keyboard, or else the line that tells what the controller's buttons do.
void DrawControllerMode(App& app) {
  if (app.keyboard.open) {
    app.keyboard.Draw(app.scale, app.fonts.nav, app.fonts.small, app.pad_input.last_device);
  } else {
    DrawPromptBar(app);
  }
  pad::WarnAboutChildWindows();
}

} // namespace

void App::Frame() {
  FollowWindowSize(*this);
  const ImGuiViewport& viewport = *ImGui::GetMainViewport();
  ImGui::SetNextWindowPos(viewport.WorkPos);
  ImGui::SetNextWindowSize(viewport.WorkSize);
  SDL_Texture* const ground = Ground(*this);
  if (ground != nullptr) {
    DrawGround(ground);
    ImGui::PushStyleColor(ImGuiCol_WindowBg, Faded(kGround, 0));
    ImGui::PushStyleColor(ImGuiCol_ChildBg, Faded(kPanel, 0.76F));
    ImGui::PushStyleVar(ImGuiStyleVar_WindowPadding, Scaled(34, 26, scale));
  }
  ImGui::Begin("##launcher", nullptr,
               ImGuiWindowFlags_NoDecoration | ImGuiWindowFlags_NoMove | ImGuiWindowFlags_NoSavedSettings |
                   ImGuiWindowFlags_NoBringToFrontOnFocus);
  DrawHeader(*this, ground != nullptr ? 0.35F : 1);

  prompt_bar_height = controller_mode ? kPromptBarHeight * scale : 0;
  if (!data_moved) DrawPages(*this);
  if (ground != nullptr) { // the windows in front don't let it shine through
    ImGui::PopStyleVar();
    ImGui::PopStyleColor(2);
  }

  data_moved ? DrawMovedData() : DrawWindows(*this);
  if (controller_mode) DrawControllerMode(*this);
  ImGui::End();
  browser_drawn = false;
}

void App::DrawBrowser() {
  if (!std::exchange(browser_drawn, true)) browser.Draw(scale, fonts.heading, pad_input, controller_mode);
}

bool App::OpenByItself(const std::string& id) const {
  if (AnyPopupOpen() || ImGui::IsAnyItemActive() || controls.capturing) return false;
  ImGui::OpenPopup(Lbl("", id).c_str());
  return true;
}

void WindowState::PageTitle(const char* title, const std::string& subtitle) const {
  WrappedText(fonts.title, kText, title);
  if (!subtitle.empty()) WrappedText(kDim, subtitle);
  Gap(6 * scale);
}

} // namespace launcher
