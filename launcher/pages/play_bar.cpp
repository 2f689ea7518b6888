// The Play bar below every page: what the game will start with, and the button that starts it.
#include "base/text.h"
#include "engine/i18n/i18n.h"
#include "launcher/frame.h"
#include "launcher/look/widgets.h"

#include <algorithm>
#include <cmath>
#include <span>

namespace launcher {
namespace {

using base::Fmt;
using engine::i18n::LanguageName;
using engine::i18n::Tr;
using engine::i18n::TrLater;

// Draws the bar with rows on the left that tell what the game starts with, the Play button and its
// check box on the right, and a status line below when there is something to say.
// App::DrawBottomBar lays it out and hands each row a Bar with the shared columns. PlayBarHeight
// works out the height beforehand, so it has to count the same rows, by the same Has functions, as
// are drawn later. The rows come before DrawPlayButton, which sets play_refusal, so they see the
// last frame's value and the status line the new one. DrawStartQuestion is a separate popup that
// can start the game in spite of a doubtful verdict.
constexpr float kPlayHeight = 56;
constexpr float kRowGap = 5;
constexpr float kCheckBoxGap = 14; // below the button's glow
constexpr float kPaddingX = 18, kPaddingY = 12;
constexpr float kRounding = 12;
constexpr ImVec4 kPlayDisabled = Rgb(43, 35, 66);
// DrawBottomBar measures these to place the column of values, so a label given to Bar::Begin
// belongs in here too.
constexpr const char* kRowLabels[] = {TrLater("DISC"), TrLater("PRESET"), TrLater("MODS"), TrLater("LANGUAGE"),
                                      TrLater("SAVE")};
// Also the order in the drop-down list.
constexpr const char* kLanguageIds[] = {"us", "ge", "fr", "it", "sp", "jp"}; // as the game's setting has them

// Measures in the given font, on one line without wrapping, whichever font is current.
float WidthIn(ImFont* font, const char* text) { return font->CalcTextSizeA(font->FontSize, FLT_MAX, 0, text).x; }

// Both are needed: DrawLanguageRow calls the languages function and DrawLanguages looks up the
// setting, neither with a check of its own.
bool HasLanguages(const App& app) {
  return app.info.extra.languages != nullptr &&
         app.settings.Find(app.info.extra.language_setting) != engine::settings::npos;
}

// Low windows need their room for the page, and the header tells the preset too.
bool HasPreset(const App& app) {
  // The limit grows with the scale: at 1.5 the window's work area must be 1050 high.
  return !app.controller_mode && ImGui::GetMainViewport()->WorkSize.y >= 700 * app.scale;
}

bool HasSlots(const App& app) { return !app.info.saves.saves_root.empty(); }

// ---- Status line

struct Status {
  // When empty, no line is drawn and PlayBarHeight keeps no room for one.
  std::string text;
  ImVec4 colour;
};

std::string ShaderProgress(const Background& background) {
  const std::uint64_t total = background.shader_progress.total;
  // Capped, so that the share never passes 100%. A total of 0 counts as 0%, without a division.
  const std::uint64_t done = std::min<std::uint64_t>(background.shader_progress.done, total);
  return Fmt(Tr("Getting the game ready for your PC (once, about a minute): %d%%"),
             static_cast<int>(total > 0 ? done * 100 / total : 0));
}

// Returns the most urgent message, or one without text.
Status CurrentStatus(const App& app) {
  // The order is the urgency: errors first, then the work on the disc, then a waiting start, a
  // running game, and last the reason why Play is disabled. The first that applies hides the
  // others.
  const Background& background = app.background;
  if (!app.disc_error.empty()) return {app.disc_error.Words(), kBad};
  if (!app.play_error.empty()) return {app.play_error.Words(), kBad};
  if (!app.settings_error.empty()) return {app.settings_error.Words(), kBad};
  if (!app.info.stand_in_folder.empty()) return {app.DataFolderProblem().Words(), kBad};
  if (background.phase == DiscPhase::kShaders && background.shader_reported) return {ShaderProgress(background), kBusy};
  // Once Play has been pressed this message has to give way, as it tells what pressing Play would
  // do.
  if (background.phase == DiscPhase::kPictures && !app.play_pending) {
    return {Tr("Drawing pictures from your disc (once, about a minute). Play stops this and finishes it another time."),
            kBusy};
  }
  if (app.play_pending && app.mod_updater.TurnsOn()) return {Tr("The game starts once your mods are checked."), kBusy};
  if (app.game_running) {
    return {Tr("The game is running. Settings changed now are used the next time it starts."), kGood};
  }
  // The refusal is empty when the game can be started, and then no line appears.
  if (app.controller_mode) return {app.play_refusal, kWarn};
  return {};
}

// ---- Rows

// Returns the first `count` lines. The last of them ends in "..." when more follow.
std::string FirstLines(const std::string& lines, int count, float room) {
  // For "a\nb\nc" and a count of 2, the first line is kept as it is and the call for the rest
  // gives "b...". Text with no more lines than the count comes back unchanged, which Hint uses to
  // see whether anything was cut. The count must be at least 1.
  const std::size_t end = lines.find('\n');
  if (end == lines.npos) return lines;
  if (count == 1) return Shortened(lines.substr(0, end) + "...", room);
  return lines.substr(0, end + 1) + FirstLines(lines.substr(end + 1), count - 1, room);
}

struct Bar {
  App& app;
  float values; // where they begin, from a row's start
  float end;    // where texts must end, on the screen

  // Measured from the cursor, so it shrinks as a row fills up. It never falls below 60 times the
  // scale, even where the cursor is already near the end or past it.
  float Room() const { return std::max(end - ImGui::GetCursorScreenPos().x, 60 * app.scale); }

  // The label goes straight to the draw list and makes no item, so the row's first item is its
  // value, at the same x in every row. The alignment at the end gives plain text the height of a
  // framed widget, which PlayBarHeight counts for each row.
  void Begin(const char* label) const {
    const ImVec2 start = ImGui::GetCursorScreenPos();
    ImFont& font = *app.fonts.small;
    const float y = start.y + (ImGui::GetFrameHeight() - font.FontSize) / 2 + app.scale; // on the values' base line
    ImGui::GetWindowDrawList()->AddText(&font, font.FontSize, {start.x, y}, ImGui::GetColorU32(kFaint), Tr(label));
    ImGui::SetCursorScreenPos({start.x + values, start.y});
    ImGui::AlignTextToFramePadding();
  }
  void Value(const ImVec4& colour, const std::string& text) const { ShortText(colour, text, Room()); }
  // Draws a hint. One that is too long for the row takes several small lines, and is cut when those aren't enough.
  void Hint(const std::string& text, int max_lines = 2, float reserve = 0) const {
    // The reserve is width kept free for something that follows on the same row, such as the
    // button after the language hint.
    const float room = std::max(Room() - reserve, 60 * app.scale);
    if (ImGui::CalcTextSize(text.c_str()).x <= room) return ImGui::TextColored(kDim, "%s", text.c_str());
    ImFont& font = *app.fonts.small;
    // The small font must be current while the lines are measured, as they are drawn with it. It
    // is popped before GetFrameHeight is asked below, since that depends on the current font and
    // has to give the row's height.
    ImGui::PushFont(&font);
    const std::string whole = platform::ui::BreakLines(text, room);
    const std::string lines = FirstLines(whole, max_lines, room);
    const ImVec2 size = ImGui::CalcTextSize(lines.c_str());
    ImGui::PopFont();
    const ImVec2 start = ImGui::GetCursorScreenPos();
    ImGui::GetWindowDrawList()->AddText(&font, font.FontSize,
                                        {start.x, start.y + (ImGui::GetFrameHeight() - size.y) / 2},
                                        ImGui::GetColorU32(kDim), lines.c_str());
    // Takes up the width of the lines but only the height of one row, so a hint of several lines
    // doesn't push the rows below down.
    ImGui::Dummy({size.x, ImGui::GetFrameHeight()});
    if (lines != whole) Explain(text);
  }
};

void DrawDiscRow(const Bar& bar) {
  bar.Begin(TrLater("DISC"));
  const std::string disc = bar.app.settings.Text("system.disc_path");
  if (disc.empty()) return bar.Value(kWarn, Tr("none chosen"));

  const char* word = Tr("checking...");
  ImVec4 colour = kBusy;
  std::string edition;
  // Without a verdict the row keeps the "checking..." set above.
  if (const DiscVerdict* const verdict = bar.app.Verdict()) {
    const DiscVerdict::Type type = verdict->type;
    word = type == DiscVerdict::kUnusable   ? Tr("can't be used")
           : type == DiscVerdict::kDoubtful ? Tr("changed or damaged")
                                            : Tr("OK##disc");
    colour = type == DiscVerdict::kUnusable ? kBad : type == DiscVerdict::kDoubtful ? kWarn : kGood;
    // With an edition X the verdict reads " (X, can't be used)", and without one " (can't be
    // used)".
    if (!verdict->edition.empty()) edition = verdict->edition + ", ";
  }
  // A long name is shortened, so that the verdict stays readable.
  const std::string verdict = " (" + edition + word + ")";
  const std::string name = std::filesystem::path(disc).filename().string();
  // The verdict is measured first, and the name gets what is left.
  const float room = bar.Room() - ImGui::CalcTextSize(verdict.c_str()).x;
  bar.Value(colour, Shortened(name, room) + verdict);
}

void DrawPresetRow(const Bar& bar) {
  const engine::settings::Registry& settings = bar.app.settings;
  bar.Begin("PRESET");
  if (settings.is_original) return bar.Value(kText, Tr("Original: the game exactly as on the GameCube"));
  // Not reached for the original preset. One and several settings have a whole sentence each, so
  // that both can be translated as they stand.
  const std::size_t count = settings.NotOriginal().size();
  bar.Value(kText, Fmt(count == 1 ? Tr("%s: %zu setting different from the GameCube game")
                                  : Tr("%s: %zu settings different from the GameCube game"),
                       engine::settings_ui::PresetName(settings.preset).Words().c_str(), count));
}

void DrawModsRow(const Bar& bar) {
  App& app = bar.app;
  // The rows counted below come from the review, so it has to be brought up to date first. It is
  // rebuilt only when marked as dirty or made for another target, not in every frame.
  if (app.review_dirty || app.review_target != app.ModTarget()) app.RebuildReview();
  int on = 0;
  int unused = 0;
  for (const engine::mods::ReviewRow& row : app.review) {
    // A mod that is switched on counts as on only with a folder and without problems, otherwise as
    // not used. Those switched off count nowhere: three switched on, one of them with a problem,
    // give 2 on and 1 not used.
    if (row.on) ++(row.folder != nullptr && row.problems.empty() ? on : unused);
  }
  bar.Begin("MODS");
  const char* const list = app.mods.active.c_str();
  bar.Value(kText, on == 0 && unused == 0 ? Tr("none on")
                   : unused == 0          ? Fmt(Tr("%d on (list \"%s\")"), on, list)
                   : on == 0              ? Fmt(Tr("none on, %d not used (list \"%s\")"), unused, list)
                                          : Fmt(Tr("%d on, %d not used (list \"%s\")"), on, unused, list));
}

// Draws the drop-down list of languages. Returns the chosen one.
std::string DrawLanguages(const Bar& bar) {
  App& app = bar.app;
  const std::string& key = app.info.extra.language_setting;
  // Read before the list is drawn, so a choice made in this frame is returned from the next one
  // on.
  const std::string value = app.settings.ValueText(app.settings.Find(key));
  const bool known = std::ranges::find(kLanguageIds, value) != std::end(kLanguageIds);
  // Only a starting value: the loop widens it until the longest name fits, along with the padding
  // and the arrow.
  float width = bar.Room() >= 600 * app.scale ? 170 * app.scale : 0; // a short row needs its room for the hint
  for (const char* id : kLanguageIds) {
    width = std::max(width, ImGui::CalcTextSize(LanguageName(id)).x + 2 * ImGui::GetStyle().FramePadding.x +
                                ImGui::GetFrameHeight() + 8 * app.scale);
  }
  ImGui::SetNextItemWidth(width);
  // A value that isn't among the known ids is shown as it is. A closed list returns here, because
  // EndCombo may only follow a BeginCombo that returned true.
  if (!ImGui::BeginCombo("##language", known ? LanguageName(value.c_str()) : value.c_str())) return value;
  for (const char* id : kLanguageIds) {
    if (!ImGui::Selectable(Lbl(LanguageName(id), id).c_str(), value == id)) continue;
    app.settings.SetEnum(key, id);
    app.SaveSettingsIfChanged();
    // Makes DrawLanguageRow offer a start in place of its hint, already in this frame.
    app.language_changed = true;
  }
  ImGui::EndCombo();
  return value;
}

// A narrow row has room for the start button alone, so the words before it and the second button
// are left out.
void OfferNewLanguage(const Bar& bar) {
  App& app = bar.app;
  const bool is_roomy = bar.Room() >= 400 * app.scale;
  if (is_roomy) {
    ImGui::TextColored(kDim, "%s", Tr("Use it:"));
    ImGui::SameLine();
  }
  ImGui::BeginDisabled(app.game_running || app.play_pending);
  const bool start = ImGui::Button(TrLbl("Start the game now").c_str());
  ImGui::EndDisabled();
  if (app.game_running) {
    Explain(Tr("The game is running: close it (or use Restart now in its SETTINGS) and start it again."));
  }
  if (is_roomy) ImGui::SameLine();
  // The test for room comes first, so that in a narrow row the button isn't even submitted.
  const bool later = is_roomy && ImGui::Button(TrLbl("Next start").c_str());
  // Either answer ends the offer, and the hint is back in the next frame. "Next start" does
  // nothing else, as the setting was saved when the language was chosen.
  if (start || later) app.language_changed = false;
  if (start) app.Play(false);
}

void DrawLanguageRow(const Bar& bar) {
  App& app = bar.app;
  bar.Begin(TrLater("LANGUAGE"));
  const std::string language = DrawLanguages(bar);
  ImGui::SameLine();
  // When the game can't be started, the row shows its hint instead of the offer. The flag stays
  // set, so the offer comes once the refusal is gone.
  if (app.language_changed && app.play_refusal.empty()) return OfferNewLanguage(bar);

  const std::vector<Labelled> available = app.info.extra.languages();
  // An empty list means that only "us" has texts. Otherwise the language must be among the listed
  // ids.
  const bool has_texts = available.empty()
                             ? language == "us"
                             : std::ranges::find(available, language, &Labelled::first) != available.end();
  if (has_texts) return bar.Hint(Tr("Takes effect the next time the game starts."));
  constexpr int kLines = 3; // the rows above and below are plain text, and leave room for that
  if (!app.info.extra.makes_languages) {
    return bar.Hint(Tr("The game's own text stays English; menus added by this port are translated."), kLines);
  }
  const char* const hint = Tr("Game text needs the European disc pack; menus added by this port are translated.");
  if (available.size() > 1) return bar.Hint(hint, kLines);

  const std::string button = TrLbl("Extra assets");
  const float width = ButtonWidth(button) + ImGui::GetStyle().ItemSpacing.x;
  // The hint keeps at least 220 times the scale beside the button, or the button is left out.
  if (bar.Room() < width + 220 * app.scale) return bar.Hint(hint, kLines); // the navigation leads there too
  // The button's width is passed as the reserve, so the hint ends before the place where the
  // button goes.
  bar.Hint(hint, kLines, width);
  ImGui::SameLine();
  if (ImGui::Button(button.c_str())) app.ShowLanguagePacks();
}

void DrawSaveRow(const Bar& bar) {
  const App& app = bar.app;
  bar.Begin("SAVE");
  const engine::memcard::slots::Slot& active = app.slots.Active();
  bar.Value(kText, active.name);
  // The two lists are matched by their index, so the loop stops at the end of the shorter one. If
  // the active slot isn't found in that range, the row shows only its name.
  const std::size_t count = std::min(app.slots.slots.size(), app.slot_rows.size());
  for (std::size_t i = 0; i < count; ++i) {
    if (app.slots.slots[i].id != active.id) continue;
    const GameInfo::SaveRow& row = app.slot_rows[i];
    std::string text = row.trainer.empty() ? Tr("empty") : row.trainer.Words();
    // Progress is added only for a save that could be read.
    if (row.state == GameInfo::SaveRow::kReadable && !row.progress.empty()) text += ", " + row.progress.Words();
    ImGui::SameLine();
    return bar.Hint(text);
  }
}

// ---- Play

// Returns the width of the Play button, which the check box below it has to fit into.
float PlayWidth(const WindowState& window) {
  ImFont* const font = window.fonts.play;
  const float check_box = ImGui::GetFrameHeight() + ImGui::GetStyle().ItemInnerSpacing.x +
                          ImGui::CalcTextSize(Tr("Keep this window open")).x;
  float width = std::max(220 * window.scale, check_box);
  // "Preparing..." is never shown, but keeps the width steady.
  for (const char* label : {TrLater("Play"), TrLater("Running..."), TrLater("Starting..."), TrLater("Preparing...")}) {
    // Has to agree with DrawPlayLabel, which draws a triangle of 0.62 times the font's size and a
    // gap of 12. Of the 68 that leaves 56, or 28 on each side of the longest label.
    width = std::max(width, WidthIn(font, Tr(label)) + 0.62F * font->FontSize + 68 * window.scale);
  }
  return width;
}

void DrawPlayLabel(const App& app, ImVec2 start, ImVec2 end, const ImVec4& colour) {
  ImFont* const font = app.fonts.play;
  // Each of these texts must be in PlayWidth's list, or a long translation could be wider than the
  // button. A running game goes before a pending start.
  const char* const text = Tr(app.game_running ? "Running..." : app.play_pending ? "Starting..." : "Play");
  const float triangle = 0.62F * font->FontSize;
  const float gap = 12 * app.scale;
  // Triangle, gap and text are centred together, as one piece.
  const float x = (start.x + end.x - triangle - gap - WidthIn(font, text)) / 2;
  const float y = (start.y + end.y) / 2;
  ImDrawList& list = *ImGui::GetWindowDrawList();
  const float half = 0.55F * triangle;
  list.AddTriangleFilled({x, y - half}, {x + triangle, y}, {x, y + half}, ImGui::GetColorU32(colour));
  list.AddText(font, font->FontSize, {x + triangle + gap, y - font->FontSize / 2}, ImGui::GetColorU32(colour), text);
}

// Draws a white sheen that fades out downwards.
void DrawSheen(ImDrawList& list, ImVec2 start, ImVec2 end, float rounding) {
  // Remembers where the new vertices begin, so that only those of the sheen are changed and not
  // what was drawn before.
  const int first = list.VtxBuffer.Size;
  list.AddRectFilled(start, end, IM_COL32_WHITE, rounding);
  for (ImDrawVert& corner : std::span(list.VtxBuffer.Data, static_cast<std::size_t>(list.VtxBuffer.Size))
                                .subspan(static_cast<std::size_t>(first))) {
    // Goes from 1 at the top to 0 at the bottom. The clamp is for the smoothed edge, whose
    // vertices lie slightly outside the rectangle.
    const float height = std::clamp((end.y - corner.pos.y) / (end.y - start.y), 0.0F, 1.0F);
    // Scales the vertex's own alpha, so the edge's transparent vertices stay transparent. A full
    // 255 becomes 30 at the top and 15 halfway down.
    const auto alpha = static_cast<ImU32>(static_cast<float>(corner.col >> IM_COL32_A_SHIFT) * height * 0.12F);
    corner.col = (corner.col & ~IM_COL32_A_MASK) | alpha << IM_COL32_A_SHIFT;
  }
}

void DrawPlayBody(const App& app, ImVec2 start, ImVec2 end, bool enabled) {
  const float s = app.scale;
  ImDrawList& list = *ImGui::GetWindowDrawList();
  const float rounding = kRounding * s;
  if (!enabled) {
    list.AddRectFilled(start, end, ImGui::GetColorU32(kPlayDisabled), rounding);
    return DrawPlayLabel(app, start, end, kFaint);
  }
  // From the largest to the smallest: the faint layers lie over each other, so the glow gets
  // stronger towards the button. It is drawn before the fill, which covers its middle.
  for (const float grown : {9 * s, 6 * s, 3 * s}) { // a glow
    list.AddRectFilled({start.x - grown, start.y - grown + 2 * s}, {end.x + grown, end.y + grown + 2 * s},
                       ImGui::GetColorU32(Faded(kAccent, 0.07F)), rounding + grown);
  }
  // Asks about the invisible button of DrawPlayButton, which is still ImGui's last item. Being
  // held down goes before being lit.
  const ImVec4& fill = ImGui::IsItemActive() ? kAccentActive : ItemIsLit() ? kAccentHover : kAccent;
  list.AddRectFilled(start, end, ImGui::GetColorU32(fill), rounding);
  DrawSheen(list, start, end, rounding);
  if (ItemHasCursor()) list.AddRect(start, end, ImGui::GetColorU32(kText), rounding, 0, 2 * s);
  DrawPlayLabel(app, start, end, {1, 1, 1, 1});
}

void DrawPlayButton(App& app, ImVec2 start, ImVec2 size) {
  std::string refusal;
  // While the game runs the disc isn't asked about, so no refusal arises.
  const bool playable = !app.game_running && app.DiscPlayable(refusal);
  const bool enabled = playable && !app.play_pending;
  // Written anew in each frame. A pending start disables the button too, but leaves no refusal, as
  // nothing is wrong then.
  app.play_refusal = playable || app.game_running ? std::string() : refusal;

  ImGui::SetCursorScreenPos(start);
  ImGui::BeginDisabled(!enabled);
  const bool pressed = ImGui::InvisibleButton("##play", size);
  ImGui::EndDisabled();
  app.play_button_id = ImGui::GetItemID();
  DrawPlayBody(app, start, {start.x + size.x, start.y + size.y}, enabled);
  Explain(app.play_refusal);
  // Starting comes after the button has been drawn and explained, so this frame still shows the
  // state in which it was pressed.
  if (pressed) app.Play(false);
}

// Returns the height of the button and the check box together.
float StackHeight(const App& app) { return (kPlayHeight + kCheckBoxGap) * app.scale + ImGui::GetFrameHeight(); }

void DrawKeepOpen(App& app) {
  bool keep = app.settings.Bool("system.launcher_stays_open");
  // The box changes only the local copy, and the setting is written when the player has clicked.
  if (ImGui::Checkbox(TrLbl("Keep this window open").c_str(), &keep)) {
    app.settings.SetBool("system.launcher_stays_open", keep);
  }
}

} // namespace

float PlayBarHeight(const App& app) {
  // Disc and mods always have a row, and each condition that holds adds one. They must be the
  // conditions by which DrawBottomBar draws the rows.
  const int rows = 2 + HasPreset(app) + HasLanguages(app) + HasSlots(app);
  const float row = ImGui::GetFrameHeight() + kRowGap * app.scale;
  // The last row has no gap below it. With a scale of 1 and frames of 28, five rows take 5 * 33 -
  // 5 = 160, more than the 98 of button and check box, so the bar is 184 high with its padding.
  // Two rows take only 61, and there the button decides.
  const float height =
      std::max(static_cast<float>(rows) * row - kRowGap * app.scale, StackHeight(app)) + 2 * kPaddingY * app.scale;
  const std::string status = CurrentStatus(app).text;
  if (status.empty()) return height;
  // The width that the text will have inside the bar. It is measured from the surrounding window,
  // so this function has to be called before the bar's child window begins.
  const float width = ImGui::GetContentRegionAvail().x - 2 * kPaddingX * app.scale;
  return height + WrappedHeight(status, width) + kRowGap * app.scale;
}

void App::DrawBottomBar() {
  const float s = scale;
  const float height = PlayBarHeight(*this);
  ImGui::PushStyleVar(ImGuiStyleVar_WindowPadding, Scaled(kPaddingX, kPaddingY, s));
  ImGui::PushStyleVar(ImGuiStyleVar_ItemSpacing, Scaled(10, kRowGap, s));
  // The bar can't be scrolled, so whatever goes beyond the height worked out above would be cut
  // off.
  ImGui::BeginChild("##bottom", {0, height}, ImGuiChildFlags_Border | ImGuiChildFlags_AlwaysUseWindowPadding,
                    ImGuiWindowFlags_NavFlattened | ImGuiWindowFlags_NoScrollbar | ImGuiWindowFlags_NoScrollWithMouse);

  const ImVec2 start = ImGui::GetCursorScreenPos();
  const ImVec2 play(PlayWidth(*this), kPlayHeight * s);
  const float play_x = start.x + ImGui::GetContentRegionAvail().x - play.x;
  float labels = 62 * s;
  for (const char* label : kRowLabels) {
    // A hidden row must not widen the column. The string_view makes this a comparison of the
    // texts, where two plain pointers would be compared by address.
    const bool is_shown = HasPreset(*this) || label != std::string_view("PRESET");
    if (is_shown) labels = std::max(labels, WidthIn(fonts.small, Tr(label)) + 14 * s);
  }
  // Texts end 28 before the button, so that they don't touch it or its glow.
  const Bar bar{*this, labels, play_x - 28 * s};
  ImGui::BeginGroup();
  DrawDiscRow(bar);
  if (HasPreset(*this)) DrawPresetRow(bar);
  DrawModsRow(bar);
  if (HasLanguages(*this)) DrawLanguageRow(bar);
  if (HasSlots(*this)) DrawSaveRow(bar);
  ImGui::EndGroup();

  const float rows_end = ImGui::GetCursorScreenPos().y;
  // The check box stands below the button: beside it, it would take the texts' room. It shares a line with one of the
  // rows, so that a controller gets from there to it and back.
  const float button = play.y + kCheckBoxGap * s;
  const float row = ImGui::GetFrameHeightWithSpacing();
  const float middle = (rows_end - start.y - StackHeight(*this)) / 2;
  // Centres the button and the check box beside the rows, then moves them up until the check box
  // starts level with a row. With a scale of 1, rows of 33 and five of them, the middle is 33.5
  // and the check box would be at 103.5; rounded down to three rows it is at 99, and the button at
  // 29. The max keeps the button from rising above the first row.
  const float play_y = start.y + std::max(0.0F, std::floor((middle + button) / row) * row - button);
  ImGui::SetCursorScreenPos({play_x, play_y + button});
  DrawKeepOpen(*this);
  DrawPlayButton(*this, {play_x, play_y}, play);

  // Asked again after the button was drawn, so that a refusal found in this frame is the one
  // shown.
  if (const Status status = CurrentStatus(*this); !status.text.empty()) {
    // Below whichever reaches further down, the check box or the rows.
    ImGui::SetCursorScreenPos({start.x, std::max(play_y + StackHeight(*this) + kRowGap * s, rows_end)});
    WrappedText(status.colour, status.text);
  }
  ImGui::EndChild();
  ImGui::PopStyleVar(2);
}

void DrawStartQuestion(App& app) {
  // The exchange clears the request, so the popup is opened once for each. ImGui takes the ID from
  // the ### on, so the title before it can be translated freely.
  if (std::exchange(app.confirm_play, false)) ImGui::OpenPopup("###startanyway");
  if (!BeginModal(Lbl(Tr("Start anyway?"), "startanyway"), app.prompt_bar_height)) return;
  const DiscVerdict* const verdict = app.Verdict(); // null once the disc that the player was asked about is gone
  const std::string message = verdict != nullptr ? verdict->message.Words() : "";
  WrappedText(kText, message, 560 * app.scale);
  ImGui::Spacing();
  const bool start = ImGui::Button(TrLbl("Start anyway").c_str());
  ImGui::SameLine();
  const bool stop = ImGui::Button(TrLbl("Don't start").c_str());
  // Applies to the button just drawn, so the focus starts on the answer that doesn't start the
  // game.
  ImGui::SetItemDefaultFocus();
  // A verdict that has gone closes the question too, as there is no message left to ask about.
  if (start || stop || verdict == nullptr || app.BackPressed()) ImGui::CloseCurrentPopup();
  ImGui::EndPopup();
  // The true tells Play that the player has already agreed; the other buttons pass false. It is
  // called after the popup has been ended.
  if (start) app.Play(true);
}

} // namespace launcher
