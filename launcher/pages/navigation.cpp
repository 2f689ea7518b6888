// The column of pages, and the ways of a controller between them.
#include "engine/i18n/i18n.h"
#include "launcher/frame.h"
#include "launcher/look/widgets.h"
#include "launcher/sys/text.h"

#include <imgui_internal.h>

#include <algorithm>
#include <cmath>
#include <iterator>

namespace launcher {
namespace {

using engine::i18n::Tr;

// Draws the column of pages and turns presses of a controller or of the right arrow key into
// changes of page, tab and focus. TakeShortcuts reads the input and mostly leaves wishes in App's
// flags, such as focus_nav, enter_page and menu_wanted. The items drawn by DrawNavigation carry
// out focus_nav and note in nav_focused whether one of them has the focus. That note outlives the
// drawing: the next one, and TakeShortcuts, decide by it. Drawing, measuring and page turning
// share PagesOf, so the shoulder buttons don't lead to a page that the column leaves out.
constexpr float kLeastWidth = 186;
constexpr float kIconSize = 18;
constexpr float kLabelStart = 45;
constexpr ImVec4 kCurrentItem = Rgb(46, 35, 80);
constexpr ImVec4 kLitItem = Rgb(36, 27, 57);
constexpr ImVec4 kLitText = Rgb(217, 210, 236);
constexpr ImVec4 kLitIcon = Rgb(197, 181, 236);
constexpr int kFramesToPage = 3; // from a press to the step into the page: sooner, the press would move the focus there

// Leaves out the pages that the game has no use for.
std::vector<PageName> PagesOf(const GameInfo& info) {
  // The order of kPageIds is kept. It is both the order in the column and the order in which the
  // shoulder buttons step.
  std::vector<PageName> pages(std::begin(kPageIds), std::end(kPageIds));
  if (info.extra.sources.empty()) std::erase_if(pages, [](const PageName& name) { return name.page == Page::kExtra; });
  if (info.reports_folder.empty())
    std::erase_if(pages, [](const PageName& name) { return name.page == Page::kReports; });
  return pages;
}

// Returns 1 for forward, -1 for back, or 0.
int Direction(const pad::Input& input, pad::Btn forward, pad::Btn back) {
  // Forward wins when both are pressed in the same frame. The 0 lets a caller go on to its next
  // pair of buttons.
  return input.Pressed(forward) ? 1 : input.Pressed(back) ? -1 : 0;
}

// Steps around a ring, so count must not be 0. Adding count first makes a step of -1 work in
// unsigned numbers: index 0 of 5 gives 4. An index equal to count, from a search that found
// nothing, is taken as 0, so a step forward then leads to 1.
std::size_t Neighbour(std::size_t index, std::size_t count, int step) {
  if (index >= count) index = 0; // the player is on none of them
  return (index + count + static_cast<std::size_t>(step)) % count;
}

void TurnPage(App& app, int step) {
  const std::vector<PageName> pages = PagesOf(app.info);
  const auto current = std::ranges::find(pages, app.page, &PageName::page);
  // A reference into the local vector, so it is good only until this function returns.
  const PageName& next = pages[Neighbour(static_cast<std::size_t>(current - pages.begin()), pages.size(), step)];
  app.ShowPage(next.page);
  // DrawPageItem takes this up when it draws the new page's item, and moves the focus there.
  app.focus_nav = true;
  Log(std::string("pad: page ") + next.id);
}

// The tabs must not be empty, since Neighbour divides by their number. TurnTab checks that first.
std::string NextTab(const std::vector<std::string>& tabs, const std::string& current, int step) {
  const auto index = static_cast<std::size_t>(std::ranges::find(tabs, current) - tabs.begin());
  return tabs[Neighbour(index, tabs.size(), step)];
}

// For the settings and the extra page this only notes the wanted tab, and leaves the current one
// as it is. The controls page has its port changed at once. Other pages ignore the press.
void TurnTab(App& app, int step) {
  if (app.page == Page::kSettings && !app.settings_tabs.empty()) {
    app.settings_tab_wanted = NextTab(app.settings_tabs, app.settings_tab, step);
    Log("pad: tab " + app.settings_tab_wanted);
  } else if (app.page == Page::kExtra && !app.extra_tabs.empty()) {
    app.extra_tab_wanted = NextTab(app.extra_tabs, app.extra_tab, step);
    Log("pad: extra tab " + app.extra_tab_wanted);
  } else if (app.page == Page::kControls) {
    // Adding kPortCount keeps the sum from going below 0: port 0 with a step of -1 becomes the
    // last port.
    app.controls.port = (app.controls.port + step + engine::controls::kPortCount) % engine::controls::kPortCount;
    Log("pad: controller tab " + std::to_string(app.controls.port + 1));
  }
}

struct Item {
  bool clicked = false;
  bool lit = false;
  ImVec2 start;
  ImVec2 end;
};

// The invisible button takes the clicks and the focus, and the looks are painted over its
// rectangle. Only draw list calls follow it, so it is still ImGui's last item when the callers ask
// for IsItemFocused.
Item DrawItem(const char* id, bool is_current, float scale, float height) {
  Item item;
  item.start = ImGui::GetCursorScreenPos();
  const float width = ImGui::GetContentRegionAvail().x;
  item.end = {item.start.x + width, item.start.y + height};
  item.clicked = ImGui::InvisibleButton(id, {width, height});
  item.lit = ItemIsLit();

  ImDrawList& list = *ImGui::GetWindowDrawList();
  const float rounding = 8 * scale;
  if (is_current || item.lit) {
    list.AddRectFilled(item.start, item.end, ImGui::GetColorU32(is_current ? kCurrentItem : kLitItem), rounding);
  }
  if (is_current) {
    list.AddRectFilled({item.start.x, item.start.y + 9 * scale}, {item.start.x + 3.5F * scale, item.end.y - 9 * scale},
                       ImGui::GetColorU32(kAccentHover), 2 * scale);
  }
  if (ItemHasCursor()) {
    list.AddRect(item.start, item.end, ImGui::GetColorU32(kAccentHover), rounding, 0, 2 * scale);
  }
  return item;
}

void DrawLabel(const WindowState& window, const Item& item, const ImVec4& colour, const char* text) {
  ImFont& font = *window.fonts.nav;
  // Centres the text: an item from 100 to 138 with a font of 18 gives 110, which leaves 10 above
  // and below.
  const float y = (item.start.y + item.end.y - font.FontSize) / 2;
  ImGui::GetWindowDrawList()->AddText(&font, font.FontSize, {item.start.x + kLabelStart * window.scale, y},
                                      ImGui::GetColorU32(colour), text);
}

void DrawPageItem(App& app, const PageName& name, float height) {
  const float s = app.scale;
  const bool is_current = app.page == name.page;
  const Item item = DrawItem(name.id, is_current, s, height);
  if (item.clicked) {
    app.ShowPage(name.page);
    // With a controller a press also leads on into the page. A mouse click only shows it.
    app.enter_page = app.controller_mode;
  }
  // While a popup is open the wish stays set, and is carried out once the popup has gone. This has
  // to come before another item is submitted, as it acts on the last one.
  if (is_current && app.focus_nav && !AnyPopupOpen()) {
    pad::FocusLastItem();
    ImGui::SetScrollHereY(0.5F);
    app.focus_nav = false;
  }
  // Gathers over all items of the column. DrawNavigation clears it before the first.
  app.nav_focused |= ImGui::IsItemFocused();

  const ImVec4& icon = is_current ? kAccentHover : item.lit ? kLitIcon : kFaint;
  const ImVec2 corner(item.start.x + 14 * s, (item.start.y + item.end.y - kIconSize * s) / 2);
  DrawPageIcon(*ImGui::GetWindowDrawList(), name.page, corner, kIconSize * s, ImGui::GetColorU32(icon));
  DrawLabel(app, item, is_current ? kText : item.lit ? kLitText : kDim, Tr(name.label));
}

void DrawQuitItem(App& app, float height) {
  const Item item = DrawItem("quit", false, app.scale, height);
  // The |= keeps a wish that the Start button has already left here.
  app.menu_wanted |= item.clicked;
  app.nav_focused |= ImGui::IsItemFocused();
  DrawLabel(app, item, item.lit ? kText : kDim, "Quit...");
}

float Width(const App& app) {
  ImFont& font = *app.fonts.nav;
  float widest = kLeastWidth * app.scale;
  for (const PageName& name : PagesOf(app.info)) {
    const float label = font.CalcTextSizeA(font.FontSize, FLT_MAX, 0, Tr(name.label)).x;
    // Of the 79, 45 lie before the label and 20 are the window's padding, so 14 remain to its
    // right. The scrollbar's width is always counted, so the labels have room when it appears.
    widest = std::max(widest, label + 79 * app.scale + ImGui::GetStyle().ScrollbarSize);
  }
  return widest;
}

} // namespace

// Acts the same when the wanted page is already the current one: a capture and the keyboard test
// end then too.
void App::ShowPage(Page wanted) {
  page = wanted;
  // The next key or button is meant for what the player sees now.
  controls.ClearCapture();
  controls.keyboard_test = false;
}

void TakeShortcuts(App& app) {
  // A press sets the countdown to 2, the next call makes it 1, and the one after that reaches 0
  // and enters the page. It runs before the return below, so a step once begun isn't held up by
  // it.
  if (app.enter_page_countdown > 0 && --app.enter_page_countdown == 0) app.enter_page = true;
  // While one of these is in use, the buttons and arrows belong to it and must not turn pages
  // behind it.
  if (app.keyboard.open || app.browser.open || app.controls.capturing || ImGui::IsAnyItemActive() || AnyPopupOpen()) {
    return;
  }
  // ImGui may not find the way to the right into a page, since its items are seldom level with those of the column.
  const pad::Input& input = app.pad_input;
  const bool right = input.Pressed(pad::Btn::Right) || ImGui::IsKeyPressed(ImGuiKey_RightArrow, false);
  // Stands before the check for controller mode, because the arrow key of a keyboard enters a page
  // too.
  if (right && app.nav_focused) app.enter_page_countdown = kFramesToPage - 1;
  if (!app.controller_mode) return;
  if (const int page = Direction(input, pad::Btn::RB, pad::Btn::LB)) {
    TurnPage(app, page);
  } else if (const int tab = Direction(input, pad::Btn::RT, pad::Btn::LT)) {
    TurnTab(app, tab);
  }
  app.menu_wanted |= input.Pressed(pad::Btn::Start);
  // B brings the focus back from the page to the current page's item in the column.
  app.focus_nav |= input.Pressed(pad::Btn::B);
}

void DrawNavigation(App& app, float height) {
  const float s = app.scale;
  ImGui::PushStyleVar(ImGuiStyleVar_WindowPadding, Scaled(10, 12, s));
  ImGui::BeginChild("##nav", {Width(app), height}, ImGuiChildFlags_Border | ImGuiChildFlags_AlwaysUseWindowPadding,
                    ImGuiWindowFlags_NavFlattened);
  ImGui::PopStyleVar();
  ImGui::PushStyleVar(ImGuiStyleVar_ItemSpacing, {0, 2 * s});
  // In a low window the items are less high, so that all pages stay in sight.
  const std::size_t items = PagesOf(app.info).size() + (app.controller_mode ? 1 : 0);
  // The height left for one item after its spacing. With a scale of 1, 300 of height and nine
  // items this is 31.3, and the item gets 31. Below 24 the items shrink no further.
  const float share = ImGui::GetContentRegionAvail().y / static_cast<float>(items) - 2 * s;
  const float item_height = std::floor(std::clamp(share, 24 * s, (app.controller_mode ? 38 : 44) * s));
  // While the focus is on a page, the items can't take it: a controller's steps to the left would end here, and the
  // keyboard's steps down from the last item of the page.
  const bool moves_down = ImGui::GetCurrentContext()->NavMoveDir == ImGuiDir_Down;
  // Reads nav_focused as the last drawing left it, so it must come before the reset below. A
  // pending focus_nav lifts the ban, or the item couldn't take the focus it is about to be given.
  ImGui::PushItemFlag(ImGuiItemFlags_NoNav, (app.controller_mode || moves_down) && !app.nav_focused && !app.focus_nav);
  app.nav_focused = false;
  for (const PageName& name : PagesOf(app.info)) DrawPageItem(app, name, item_height);
  if (app.controller_mode) DrawQuitItem(app, item_height);
  ImGui::PopItemFlag();
  ImGui::PopStyleVar();
  ImGui::EndChild();
}

} // namespace launcher
