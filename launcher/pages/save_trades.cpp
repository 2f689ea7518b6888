// The parts of the open save's box that bring in creatures of other saves. Many of their texts are the game's.
#include "base/text.h"
#include "launcher/look/widgets.h"
#include "launcher/pages/save_pages.h"

#include <algorithm>

namespace launcher {
namespace {

using engine::memcard::slots::Slot;
using Saves = GameInfo::Saves;

// Draws a section's buttons, one to choose the other save and one to close the section. Returns whether to close it.
bool DrawFileButtons(App& app, bool locked, const std::string& choose, const pad::FileFilter& files,
                     const std::function<void(const std::string&)>& done) {
  ButtonRow row;
  ImGui::BeginDisabled(locked);
  if (row.Button(choose)) {
    app.BrowseFor(
        {.mode = pad::FileBrowser::Mode::OpenFile, .title = {}, .filters = {files, {"All files", {}}}, .start = {}},
        ForTheseSlots(app, [&app, done](const std::string& path) {
          done(path);
          app.other_save.Show();
        }));
  }
  ImGui::EndDisabled();
  return row.Button("Close");
}

// ---- Trades

std::string TextOf(const Saves::TradeMon& mon, std::size_t number) {
  std::string text =
      base::Fmt("#%zu  %s  Lv %s  %s", number, mon.species.c_str(), mon.level.c_str(), mon.nickname.c_str());
  if (mon.item != "-") text += "  holds " + mon.item;
  return text;
}

void DrawSide(const char* label, const std::string& side, const std::vector<Saves::TradeMon>& mons, int& chosen,
              float scale) {
  WrappedText(kDim, std::string(label) + ": " + side);
  ImGui::PushID(label);
  for (std::size_t i = 0; i < mons.size(); ++i) {
    const std::string& problem = mons[i].problem;
    if (problem == "empty") continue;
    const int index = static_cast<int>(i);
    ImGui::BeginDisabled(!problem.empty());
    if (ImGui::Selectable(Lbl(TextOf(mons[i], i + 1), std::to_string(i)).c_str(), chosen == index)) chosen = index;
    ImGui::EndDisabled();
    if (problem.empty()) continue;
    ImGui::Indent(24 * scale);
    WrappedText(kWarn, problem);
    ImGui::Unindent(24 * scale);
  }
  ImGui::PopID();
}

void DrawTradeView(App& app, bool locked) {
  WrappedText(kDim, "GBA save: " + app.trade_file.string());
  DrawSide("Your save", app.trade.your_side, app.trade.yours, app.trade_yours, app.scale);
  ImGui::Spacing();
  DrawSide("GBA party", app.trade.their_side, app.trade.theirs, app.trade_theirs, app.scale);
  for (const std::string& note : app.trade.notes) WrappedText(kDim, note);
  ImGui::BeginDisabled(locked);
  if (PrimaryButton("Trade these two")) app.TradeConfirm();
  ImGui::EndDisabled();
}

// ---- Copies

// The game's texts for the kind of save that the creatures come from.
struct MonsTexts {
  const std::string &title, &text, &choose, &source, &stays, &confirm;
};

MonsTexts TextsOf(const App& app) {
  const Saves& saves = app.info.saves;
  if (app.mons_mode == MonsMode::kModded) {
    return {saves.mod_extract_title,  saves.mod_extract_text,  saves.mod_extract_choose,
            saves.mod_extract_source, saves.mod_extract_stays, saves.mod_extract_confirm};
  }
  return {saves.sibling_import_label,  saves.sibling_import_text,  saves.sibling_import_choose,
          saves.sibling_import_source, saves.sibling_import_stays, saves.sibling_import_confirm};
}

void DrawMon(App& app, std::size_t i) {
  const Saves::MonRow& row = app.mons.rows[i];
  const float indent = 28 * app.scale;
  bool ticked = app.mons_ticked[i] != 0;
  const std::string text = base::Fmt("%s   %s  Lv %s  %s", row.where.Words().c_str(), row.species.Words().c_str(),
                                     row.level.c_str(), row.nickname.c_str());
  ImGui::BeginDisabled(!row.problem.empty());
  if (ImGui::Checkbox(Lbl(text, std::to_string(i)).c_str(), &ticked)) app.mons_ticked[i] = ticked ? 1 : 0;
  ImGui::EndDisabled();
  ImGui::Indent(indent);
  if (!row.problem.empty()) WrappedText(kWarn, TextsOf(app).stays + " " + row.problem.Words());
  for (const Text& loss : row.losses) WrappedText(kDim, "Loses: " + loss.Words());
  ImGui::Unindent(indent);
}

void DrawMonsView(App& app, bool locked) {
  const MonsTexts texts = TextsOf(app);
  WrappedText(kDim, texts.source + " " + app.mons.owner + ": " + app.mons_file.string());
  if (app.mons.rows.empty()) WrappedText(kDim, "There are no Vorling in that save.");
  for (std::size_t i = 0; i < app.mons.rows.size(); ++i) DrawMon(app, i);
  for (const Text& note : app.mons.notes) WrappedText(kDim, note);
  const auto ticked = std::ranges::count_if(app.mons_ticked, [](char tick) { return tick != 0; });
  WrappedText(kText,
              base::Fmt("Room in this save's PC boxes: %d.  Ticked: %d.", app.mons.room, static_cast<int>(ticked)));
  ImGui::BeginDisabled(locked || ticked == 0);
  if (PrimaryButton(texts.confirm.c_str())) app.MonsConfirm();
  ImGui::EndDisabled();
}

} // namespace

void App::DrawTrade(const Slot& slot, bool locked) {
  ImGui::PushID("trade");
  ImGui::BeginGroup();
  ImGui::Spacing();
  ImGui::Separator();
  WrappedText(fonts.heading, kText, info.saves.trade_label);
  WrappedText(kDim, info.saves.trade_text);
  if (DrawFileButtons(*this, locked, "Choose a GBA save...", {"Game Boy Advance saves", {"sav", "srm", "sa1"}},
                      [this, id = slot.id](const std::string& path) { TradePick(id, path); })) {
    Set(TradeState{});
  }
  if (!trade_error.empty()) WrappedText(kBad, trade_error);
  if (trade_loaded) DrawTradeView(*this, locked);
  ImGui::EndGroup();
  other_save.ScrollIfNew();
  ImGui::PopID();
}

void App::DrawMons(const Slot& slot, bool locked) {
  const MonsTexts texts = TextsOf(*this);
  ImGui::PushID("mons");
  ImGui::BeginGroup();
  ImGui::Spacing();
  ImGui::Separator();
  WrappedText(fonts.heading, kText, texts.title);
  WrappedText(kDim, texts.text);
  if (DrawFileButtons(*this, locked, texts.choose, {"GameCube saves and memory cards", {"gci", "raw", "gcp", "mcd"}},
                      [this, id = slot.id, mode = mons_mode](const std::string& path) { MonsPick(id, mode, path); })) {
    Set(MonsState{});
  }
  if (!mons_error.empty()) WrappedText(kBad, mons_error);
  if (mons_loaded) DrawMonsView(*this, locked);
  ImGui::EndGroup();
  other_save.ScrollIfNew();
  ImGui::PopID();
}

} // namespace launcher
