// Draws three windows in front of the pages: the one about presets, the launcher's menu, and the one with a path that
// the system couldn't open.
#include "engine/i18n/i18n.h"
#include "launcher/app.h"
#include "launcher/look/areas.h"
#include "launcher/look/widgets.h"

namespace launcher {
namespace {

using engine::i18n::Tr;
using engine::i18n::TrLater;
using engine::settings::Preset;

// Draws three modal windows and carries out what the player picks in them. The one about presets
// compares both in a scrolling area above a fixed row of buttons, and hands a click to the
// settings' own question before a preset is taken over. The one with a path is open for as long as
// not_opened_path holds text. The menu opens on a one-time request and acts on its buttons only
// after its popup has ended.
constexpr float kTextWidth = 560;

// Takes the text untranslated: callers mark it with TrLater, and it is translated here in each
// frame.
void Point(const char* text) {
  ImGui::Bullet();
  WrappedText(kText, Tr(text));
}

void DrawOriginal(const WindowState& window) {
  WrappedText(window.fonts.heading, kText, Tr("Original"));
  WrappedText(kText, Tr("Exactly the GameCube game: same speed, same rules, same random numbers."));
  ImGui::Spacing();
  WrappedText(kWarn, Tr("Not available in Original:"));
  Point(TrLater("The New Game setup screen"));
  Point(TrLater("Randomizer"));
  Point(TrLater("Challenge runs: Iron Trainer rules, level caps, no items in battle"));
  Point(TrLater("Gen 4 Vorling, Gen 4 rules, Fairy type, shiny odds"));
  Point(TrLater("Speed-ups: fast-forward, faster text, faster loading and saving"));
  Point(TrLater("Widescreen, a sharper picture, photo mode, HD texture packs"));
  ImGui::Spacing();
  WrappedText(kDim, Tr("Allowed in Original too: button remapping, volumes, full screen and the speedrun timer."));
  WrappedText(kDim, Tr("Online battles and online trading work in Original too; trading in a Faithful save only "
                       "receives Vorling the GameCube game could have."));
}

void DrawEnhanced(const WindowState& window) {
  WrappedText(window.fonts.heading, kText, Tr("Enhanced (recommended for most players)"));
  WrappedText(kText, Tr("The GameCube game plus the PC port's improvements:"));
  ImGui::Spacing();
  Point(TrLater("A sharper picture that fills your window, widescreen, even frame pacing"));
  Point(TrLater("Shorter waits: faster text, loading and saving, and a fast-forward key"));
  Point(TrLater(
      "TMs listed with their move, your controller's own button pictures, photo mode, a pause when the window is in "
      "the background"));
  ImGui::Spacing();
  WrappedText(kText, Tr("The New Game setup lets you choose randomizer, challenge runs, Gen 4 Vorling, Gen 4 rules, "
                        "Fairy type, shiny odds and more for each new save."));
  ImGui::Spacing();
  WrappedText(kDim, Tr("The game's own rules stay as they were until you choose otherwise."));
  WrappedText(kDim, Tr("Online battles and online trading are available here too."));
}

void DrawComparison(const App& app) {
  // Both columns get the same width, whatever their texts need.
  constexpr ImGuiTableFlags kColumns =
      ImGuiTableFlags_SizingStretchSame | ImGuiTableFlags_BordersInnerV | ImGuiTableFlags_PadOuterX;
  // EndTable belongs only to a BeginTable that returned true, so it stays within the branch.
  if (ImGui::BeginTable("##presets", 2, kColumns)) {
    ImGui::TableNextColumn();
    DrawOriginal(app);
    ImGui::TableNextColumn();
    DrawEnhanced(app);
    ImGui::EndTable();
  }
  ImGui::Spacing();
  WrappedText(kDim, Tr("You can change this any time on the Preset page. Each save remembers how it was started: when "
                       "it differs from your choice, the game asks at Continue whether to keep it or switch."));
  if (!app.preset_pending) return; // the player only wants to know
  WrappedText(kDim, app.settings.preset == Preset::kEnhanced
                        ? Tr("If you close this window without choosing, Enhanced is used and you are asked again next "
                             "time.")
                        : Tr("If you close this window without choosing, your settings stay as they are and you are "
                             "asked again next time."));
}

// The buttons below have one row: up and down are free to move the texts.
void ScrollWithKeys() {
  const auto pressed = [](ImGuiKey key, ImGuiKey button) {
    return ImGui::IsKeyPressed(key) || ImGui::IsKeyPressed(button);
  };
  // The difference of two bools is 1 for down, -1 for up, and 0 for neither or both.
  const int step =
      pressed(ImGuiKey_DownArrow, ImGuiKey_GamepadDpadDown) - pressed(ImGuiKey_UpArrow, ImGuiKey_GamepadDpadUp);
  // Moves the current ImGui window by four lines per press, so this has to run between BeginArea
  // and EndArea. A held key repeats, as IsKeyPressed does by default.
  if (step != 0) ImGui::SetScrollY(ImGui::GetScrollY() + static_cast<float>(4 * step) * ImGui::GetTextLineHeight());
}

// Returns true once the player has decided, or wants no other preset.
bool DrawPresetButtons(App& app) {
  const std::string close_label = TrLbl("Close");
  const float height = 52 * app.scale;
  const float close_width = ButtonWidth(close_label) + height / 2;
  const float room = ImGui::GetContentRegionAvail().x - close_width;
  // The three buttons and the two gaps fill the row exactly. With 928 available, 128 for Close and
  // gaps of 8, the room is 800 and each large button gets 392: 392 + 8 + 392 + 8 + 128 = 928.
  const ImVec2 size(room / 2 - ImGui::GetStyle().ItemSpacing.x, height);
  std::optional<Preset> clicked;
  if (ImGui::Button(Lbl(Tr("Play Original"), "welcome-original").c_str(), size)) clicked = Preset::kOriginal;
  ImGui::SameLine();
  if (PrimaryButton(Lbl(Tr("Play Enhanced"), "welcome-enhanced").c_str(), size)) clicked = Preset::kEnhanced;
  // Gives the focus to the button just drawn, Play Enhanced.
  ImGui::SetItemDefaultFocus();
  ImGui::SameLine();
  const bool closed = ImGui::Button(close_label.c_str(), {close_width, height});

  // Called in each frame, with or without a click. Only the preset it returns is taken over, so a
  // click alone neither changes the settings nor closes the window.
  const std::optional<Preset> chosen = engine::settings_ui::AskBeforeSwitch(app.settings, clicked, app.options);
  if (chosen) app.ChoosePreset(*chosen);
  return chosen || closed;
}

} // namespace

void App::DrawWelcome() {
  // While the game's data is being asked for, show_welcome stays set and the window opens in a
  // later frame.
  if (show_welcome && !ask_data && !ImGui::IsPopupOpen("###datafirst")) {
    ImGui::OpenPopup("###welcome");
    show_welcome = false;
  }
  if (!BeginModal(Lbl(Tr("How do you want to play?"), "welcome"), prompt_bar_height, {960 * scale, 680 * scale}))
    return;
  // The buttons stay in sight, however long the texts are.
  const float buttons = 52 * scale + ImGui::GetStyle().ItemSpacing.y;
  BeginArea("##texts", {0, -buttons});
  DrawComparison(*this);
  // Inside the area, so that its texts are scrolled and not the window around them.
  ScrollWithKeys();
  EndArea();
  // DrawPresetButtons comes first because || skips what follows a true value: behind the others,
  // the buttons would be missing in a frame that closes the window.
  if (DrawPresetButtons(*this) || script_close || BackPressed()) {
    ImGui::CloseCurrentPopup();
  }
  ImGui::EndPopup();
}

void App::DrawNotOpened() {
  // The path is both the content and the request: as long as it isn't empty, the window is wanted.
  if (not_opened_path.empty()) return;
  if (!ImGui::IsPopupOpen("###notopened")) ImGui::OpenPopup("###notopened");
  if (!BeginModal(Lbl(Tr("Couldn't open it"), "notopened"), prompt_bar_height)) return;
  WrappedText(kText, Tr("Your system didn't open this by itself. It is here:"), kTextWidth * scale);
  WrappedText(kText, not_opened_path, kTextWidth * scale);
  ImGui::Spacing();
  // Copying leaves the window open, so the path can still be read.
  if (ImGui::Button(TrLbl("Copy the path").c_str())) SDL_SetClipboardText(not_opened_path.c_str());
  ImGui::SameLine();
  const bool ok = ImGui::Button(TrLbl("OK").c_str());
  ImGui::SetItemDefaultFocus();
  if (ok || script_close || BackPressed()) {
    // Has to be cleared along with closing, or the next frame would open the popup again.
    not_opened_path.clear();
    ImGui::CloseCurrentPopup();
  }
  ImGui::EndPopup();
}

void App::DrawLauncherMenu() {
  // Taken and cleared in one step, so that a closed menu doesn't come back by itself.
  if (std::exchange(menu_wanted, false)) ImGui::OpenPopup("###menu");
  if (!BeginModal("###menu", prompt_bar_height)) return;
  WrappedText(fonts.heading, kText, "Launcher");
  ImGui::Spacing();
  const ImVec2 size(320 * scale, 0);
  const bool back = ImGui::Button("Back to the launcher", size);
  ImGui::SetItemDefaultFocus();
  // The button is greyed out while there is a reason not to play, the game already runs, or a
  // start is pending.
  ImGui::BeginDisabled(!play_refusal.empty() || game_running || play_pending);
  const bool play = ImGui::Button("Play", size);
  ImGui::EndDisabled();
  const bool leave = ImGui::Button("Quit the launcher", size);
  // Each button closes the menu; "Back to the launcher" does nothing more.
  if (back || play || leave || BackPressed()) ImGui::CloseCurrentPopup();
  ImGui::EndPopup();
  // Done after EndPopup, so that whatever these calls begin doesn't become part of the closing
  // menu.
  if (play) Play(false);
  if (leave) AskToQuit();
}

} // namespace launcher
