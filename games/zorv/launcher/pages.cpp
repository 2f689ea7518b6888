/*
 * Draws the launcher's settings window anew each frame with Dear ImGui. Pages::Draw lays out a
 * painted header, a navigation column and one page beside it; the navigation sets `page`, which
 * picks what is drawn next. The pages read and change the same registry and options, so the
 * header's preset and the settings stay in step without messages between them. The order of calls
 * is also the layout, since each part starts where the one before left the cursor.
 */
#include "games/zorv/launcher/pages.h"

#include "base/text.h"
#include "engine/i18n/i18n.h"

#include <imgui_internal.h>

namespace zorv {
namespace {

using base::Fmt;
using engine::i18n::Tr;
using engine::settings::Category;
using engine::settings::Preset;
namespace ui = engine::settings_ui;

// Sizes here are for a scale of 1 and are multiplied by `scale` where they are used: at 1.5 the
// header is 126 pixels high.
constexpr float kHeaderHeight = 84;
constexpr float kNavigationWidth = 186;
constexpr ImVec4 kCurrentItem = Rgb(46, 35, 80);
constexpr ImVec4 kLitItem = Rgb(36, 27, 57);
constexpr ImVec4 kLitText = Rgb(217, 210, 236);
constexpr ImGuiChildFlags kPanelFlags = ImGuiChildFlags_Border | ImGuiChildFlags_AlwaysUseWindowPadding;

// The text is passed unformatted, so a percent sign in a translation or a path is shown as it is.
// A wrap position of 0 wraps at the edge of the window.
void Text(ImFont* font, const ImVec4& color, const std::string& text) {
  ImGui::PushFont(font);
  ImGui::PushStyleColor(ImGuiCol_Text, color);
  ImGui::PushTextWrapPos(0);
  ImGui::TextUnformatted(text.c_str());
  ImGui::PopTextWrapPos();
  ImGui::PopStyleColor();
  ImGui::PopFont();
}

// A raised panel as high as what `draw` puts into it.
template <typename DrawContent>
void Box(const Pages& pages, const char* id, const std::string& heading, const DrawContent& draw) {
  ImGui::PushStyleColor(ImGuiCol_ChildBg, kPanelHigh);
  ImGui::PushStyleVar(ImGuiStyleVar_WindowPadding, {16 * pages.scale, 14 * pages.scale});
  const bool visible =
      ImGui::BeginChild(id, {}, kPanelFlags | ImGuiChildFlags_AutoResizeY, ImGuiWindowFlags_NavFlattened);
  // The panel has taken its padding and colour by now. They are popped before `draw` runs so that
  // child windows inside don't inherit them.
  ImGui::PopStyleVar();
  ImGui::PopStyleColor();
  if (visible) {
    Text(pages.fonts.heading, kText, heading);
    draw();
  }
  // ImGui wants this call even when BeginChild returned false; leaving it out would upset the
  // window stack.
  ImGui::EndChild();
  ImGui::Spacing();
}

} // namespace

void Pages::Draw() {
  const ImGuiViewport* const viewport = ImGui::GetMainViewport();
  ImGui::SetNextWindowPos(viewport->WorkPos);
  ImGui::SetNextWindowSize(viewport->WorkSize);
  ImGui::Begin("##launcher", nullptr,
               ImGuiWindowFlags_NoDecoration | ImGuiWindowFlags_NoMove | ImGuiWindowFlags_NoSavedSettings |
                   ImGuiWindowFlags_NoBringToFrontOnFocus);
  // The header must come first: it ends by placing the cursor where the navigation begins.
  DrawHeader();
  DrawNavigation();
  ImGui::SameLine(0, 14 * scale);
  ImGui::PushStyleVar(ImGuiStyleVar_WindowPadding, {26 * scale, 22 * scale});
  ImGui::BeginChild("##page", {}, kPanelFlags, ImGuiWindowFlags_NavFlattened);
  ImGui::PopStyleVar();
  // DrawNavigation may have changed `page` a moment ago, so a click shows its page in the same
  // frame.
  switch (page) {
  case Page::kPreset:
    DrawPresetPage();
    break;
  case Page::kSettings:
    DrawSettingsPage();
    break;
  case Page::kControls:
    DrawControlsPage();
    break;
  }
  ImGui::EndChild();
  ImGui::End();
}

// All of this is painted straight onto the window's draw list and takes up no room in the layout,
// which is why the cursor is moved by hand at the end.
void Pages::DrawHeader() const {
  const ImGuiViewport& viewport = *ImGui::GetMainViewport();
  const float padding = ImGui::GetStyle().WindowPadding.x;
  const ImVec2 start = viewport.WorkPos;
  const ImVec2 end(start.x + viewport.WorkSize.x, start.y + kHeaderHeight * scale);
  ImDrawList& list = *ImGui::GetWindowDrawList();
  const auto color = [](const ImVec4& rgba) { return ImGui::GetColorU32(rgba); };

  list.PushClipRectFullScreen(); // the band goes beyond the window's padding
  list.AddRectFilledMultiColor(start, end, color(Rgb(42, 20, 80)), color(kGround), color(kGround),
                               color(Rgb(30, 15, 56)));
  list.AddLine({start.x, end.y - 1}, {end.x, end.y - 1}, color(kLine));
  // The corners are given clockwise from the upper left, so the accent colour is full at the left
  // edge and fades to nothing at the middle of the window.
  list.AddRectFilledMultiColor({start.x, end.y - 2 * scale}, {start.x + viewport.WorkSize.x / 2, end.y}, color(kAccent),
                               color(Rgb(155, 107, 255, 0)), color(Rgb(155, 107, 255, 0)), color(kAccent));
  const float title_size = fonts.title->FontSize;
  // Centres the two lines of text as one block. At scale 1, with fonts of 30 and 14, this is (84 -
  // 30 - 14 - 2) / 2 = 19 below the top.
  const float top = start.y + (kHeaderHeight * scale - title_size - fonts.small->FontSize - 2 * scale) / 2;
  list.AddText(fonts.title, title_size, {start.x + padding, top}, color(kText), "Vorling ZORV");
  list.AddText(fonts.small, fonts.small->FontSize, {start.x + padding + 1, top + title_size + 2 * scale}, color(kDim),
               Tr("Settings and controls"));

  const std::string preset = Fmt(Tr("%s preset"), ui::PresetName(registry.preset).c_str());
  const ImVec2 text_size = fonts.nav->CalcTextSizeA(fonts.nav->FontSize, 1e6F, 0, preset.c_str());
  // The 32 are 20 on the left, which hold the dot, and 12 on the right; the 10 are 5 above and 5
  // below the text.
  const ImVec2 chip(text_size.x + 32 * scale, text_size.y + 10 * scale);
  const ImVec2 corner(end.x - padding - chip.x, start.y + (kHeaderHeight * scale - chip.y) / 2);
  const ImVec2 far_corner(corner.x + chip.x, corner.y + chip.y);
  ImVec4 tint = registry.is_original ? kGood : kAccentHover;
  list.AddText(fonts.nav, fonts.nav->FontSize, {corner.x + 20 * scale, corner.y + 5 * scale}, color(tint),
               preset.c_str());
  list.AddCircleFilled({corner.x + 12 * scale, corner.y + chip.y / 2}, 3.5F * scale, color(tint));
  // One tint serves for the whole chip, with its opacity lowered step by step. The fill lies over
  // the text and the dot drawn before it, so it has to stay this faint.
  tint.w = 0.14F;
  list.AddRectFilled(corner, far_corner, color(tint), chip.y / 2);
  tint.w = 0.55F;
  list.AddRect(corner, far_corner, color(tint), chip.y / 2, 0, scale);
  list.PopClipRect();
  ImGui::SetCursorScreenPos({start.x + padding, end.y + 14 * scale});
}

void Pages::DrawNavigation() {
  ImGui::PushStyleVar(ImGuiStyleVar_WindowPadding, {10 * scale, 12 * scale});
  ImGui::BeginChild("##nav", {kNavigationWidth * scale, 0}, kPanelFlags, ImGuiWindowFlags_NavFlattened);
  ImGui::PopStyleVar();
  for (const PageName& name : kPages) {
    if (!DrawNavigationItem(name)) continue;
    // This runs for a click on the current page too. Waiting for a button and the keyboard test
    // both end here, so neither goes on behind another page.
    page = name.page;
    controls.ClearCapture();
    controls.keyboard_test = false;
  }
  if (!problem.empty()) Text(fonts.small, kBad, problem);
  ImGui::EndChild();
}

// An invisible button takes the input and the room in the layout, and the looks are painted over
// it. The caller acts on the click; this method changes no state.
bool Pages::DrawNavigationItem(const PageName& name) const {
  const ImVec2 start = ImGui::GetCursorScreenPos();
  const ImVec2 size(ImGui::GetContentRegionAvail().x, 44 * scale);
  const ImVec2 end(start.x + size.x, start.y + size.y);
  const bool clicked = ImGui::InvisibleButton(name.id, size);
  const bool is_current = page == name.page;
  // The focus stays on an item after the player goes back to the mouse. ImGui hides its highlight
  // then, and the item must not look lit either.
  const bool has_cursor = ImGui::IsItemFocused() && !ImGui::GetCurrentContext()->NavDisableHighlight;
  const bool is_lit = ImGui::IsItemHovered() || has_cursor;

  ImDrawList& list = *ImGui::GetWindowDrawList();
  const auto color = [](const ImVec4& rgba) { return ImGui::GetColorU32(rgba); };
  if (is_current || is_lit) list.AddRectFilled(start, end, color(is_current ? kCurrentItem : kLitItem), 8 * scale);
  if (is_current) {
    list.AddRectFilled({start.x, start.y + 9 * scale}, {start.x + 3.5F * scale, end.y - 9 * scale}, color(kAccentHover),
                       2 * scale);
  }
  const float font_size = fonts.nav->FontSize;
  list.AddText(fonts.nav, font_size, {start.x + 18 * scale, start.y + (size.y - font_size) / 2},
               color(is_current ? kText
                     : is_lit   ? kLitText
                                : kDim),
               Tr(name.label));
  return clicked;
}

void Pages::DrawTitle(const char* title, const std::string& explanation) const {
  Text(fonts.title, kText, title);
  if (!explanation.empty()) Text(fonts.body, kDim, explanation);
  ImGui::Dummy({0, 6 * scale});
}

void Pages::DrawPresetPage() {
  DrawTitle(Tr("How do you want to play?"),
            Tr("Pick a preset. You can change single settings later on the Settings page."));
  ui::DrawPresetChooser(registry, options);
}

void Pages::DrawSettingsPage() {
  const std::string preset = ui::PresetName(registry.preset);
  DrawTitle(Tr("Settings"),
            registry.preset == Preset::kOriginal
                ? Fmt(Tr("Preset: %s. Changing a game setting switches to Custom; volumes, window and controls never "
                         "do."),
                      preset.c_str())
                : Fmt(Tr("Preset: %s. Settings marked \"Changed\" are not as on the GameCube."), preset.c_str()));
  // EndTabBar may follow only a BeginTabBar that returned true, and the same goes for the tab
  // items below.
  if (!ImGui::BeginTabBar("##cats")) return;
  for (const Category category :
       {Category::kVideo, Category::kAudio, Category::kGameplay, Category::kAccessibility, Category::kSystem}) {
    // A category whose settings are all hidden under the current options gets no tab, rather than
    // an empty one.
    if (ui::VisibleSettings(registry, category, options).empty()) continue;
    const char* const name = CategoryName(category);
    // ImGui takes the identity from the part behind ###, here the untranslated name, so a change
    // of language doesn't lose the selected tab.
    if (!ImGui::BeginTabItem((std::string(Tr(name)) + "###" + name).c_str())) continue;
    // The settings scroll in a child of their own, which keeps the tab bar in view.
    ImGui::BeginChild("##scroll", {}, 0, ImGuiWindowFlags_NavFlattened);
    DrawSettingsTab(category);
    ImGui::EndChild();
    ImGui::EndTabItem();
  }
  ImGui::EndTabBar();
}

void Pages::DrawSettingsTab(Category category) {
  ui::DrawCategory(registry, category, options);
  ImGui::Spacing();
  // Custom has no values to go back to, so the reset uses the preset that it was based on.
  const Preset base = registry.preset == Preset::kCustom ? registry.based_on : registry.preset;
  // The label changes with the preset and the language; the fixed part behind ### keeps it the
  // same button.
  const std::string reset = Fmt(Tr("Back to %s on this page"), ui::PresetName(base).c_str()) + "###reset";
  if (ImGui::Button(reset.c_str())) ui::ResetCategory(registry, category, options);
  if (category != Category::kSystem || notes.empty()) return;
  ImGui::Spacing();
  Text(fonts.heading, kText, Tr("Notes about your settings file"));
  for (const std::string& note : notes) {
    // A bullet leaves the cursor on its line, so the note follows to its right.
    ImGui::Bullet();
    Text(fonts.body, kText, note);
  }
}

void Pages::DrawControlsPage() {
  DrawTitle(Tr("Controls"), Tr("Which PC controller and which keys play each of the four GameCube controllers. "
                               "Controls are yours in every preset, Original too: they change how you press the "
                               "buttons, never what the game does with them."));
  // Drawn outside the scrolling child, so the tabs stay in view above the boxes.
  controls.DrawPortTabs(registry, options);
  ImGui::BeginChild("##scroll", {}, 0, ImGuiWindowFlags_NavFlattened);
  // Ports count from 0, so port 0 is shown as Controller 1. The box's id stays the same for all
  // ports, whatever the heading says.
  Box(*this, "##ctl_pc", Fmt(Tr("Controller %d"), controls.port + 1),
      [&] { controls.DrawController(registry, options); });
  Box(*this, "##ctl_test", Tr("Try it"), [&] { controls.DrawLiveTest(registry, options); });
  Box(*this, "##ctl_map", Tr("Buttons"), [&] { controls.DrawMapping(registry, options); });
  Box(*this, "##ctl_sticks", Tr("Sticks and triggers"), [&] { controls.DrawSticks(registry, options); });

  // A copy, because the prefixes hidden for this last box must not disappear from what the other
  // boxes and pages draw with `options`.
  ui::Options shared = options;
  shared.hidden_prefixes = {"keyboard", "gamepad"};
  // Asked first so that no box with a bare heading appears when nothing is left to show.
  if (!ui::VisibleSettings(registry, Category::kControls, shared).empty()) {
    Box(*this, "##ctl_all", Tr("For every controller"),
        [&] { ui::DrawCategory(registry, Category::kControls, shared); });
  }
  ImGui::EndChild();
}

} // namespace zorv
