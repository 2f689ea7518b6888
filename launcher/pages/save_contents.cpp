// Draws the content of one save: its trainer, party and playthrough, with the windows that change its looks and show
// its spoilers.
#include "base/text.h"
#include "engine/i18n/i18n.h"
#include "launcher/look/widgets.h"
#include "launcher/pages/question.h"
#include "launcher/sys/text.h"

#include <algorithm>

namespace launcher {
namespace {

using base::Fmt;
using engine::i18n::Tr;
using engine::i18n::TrLater;

void DrawNotes(const std::vector<Text>& notes) {
  for (const Text& note : notes) WrappedText(kDim, note);
}

void DrawPairs(const char* id, const std::vector<Fact>& pairs) {
  if (pairs.empty() || !ImGui::BeginTable(id, 2, ImGuiTableFlags_PadOuterX)) return;
  ImGui::TableSetupColumn("##what", ImGuiTableColumnFlags_WidthFixed);
  ImGui::TableSetupColumn("##value", ImGuiTableColumnFlags_WidthStretch);
  for (const auto& [label, value] : pairs) {
    ImGui::TableNextColumn();
    ImGui::TextColored(kDim, "%s", Tr(label).c_str());
    ImGui::TableNextColumn();
    WrappedText(kText, value);
  }
  ImGui::EndTable();
}

// Measures how wide a column of the party has to be so that none of its words is cut.
float LongestWord(const SaveSummary& summary, std::size_t column, const std::string& label) {
  float longest = ImGui::GetFontSize();
  const auto measure = [&](std::string_view text) {
    for (const std::string& word : Split(text, ' ')) longest = std::max(longest, LabelWidth(word));
  };
  measure(engine::i18n::PlainOf(label));
  for (const std::vector<Text>& row : summary.party) {
    if (column < row.size()) measure(row[column].Words());
  }
  return std::min(longest, 6 * ImGui::GetFontSize()); // Japanese has no blanks
}

void DrawParty(const SaveSummary& summary) {
  if (summary.party.empty()) return WrappedText(kDim, Tr("No Vorling in the party yet."));
  constexpr ImGuiTableFlags kFlags = ImGuiTableFlags_RowBg | ImGuiTableFlags_BordersInnerH | ImGuiTableFlags_PadOuterX;
  const std::size_t columns = summary.party_columns.size();
  if (columns == 0 || !ImGui::BeginTable("##party", static_cast<int>(columns), kFlags)) return;
  for (std::size_t i = 0; i < columns; ++i) {
    const std::string& title = summary.party_columns[i];
    const std::string label = title.empty() ? "##notes" : TrLbl(title.c_str());
    ImGui::TableSetupColumn(label.c_str(), ImGuiTableColumnFlags_WidthStretch, LongestWord(summary, i, label));
  }
  DrawTableHeaders();
  for (const std::vector<Text>& row : summary.party) {
    ImGui::TableNextRow();
    for (std::size_t i = 0; i < std::min(row.size(), columns); ++i) {
      ImGui::TableNextColumn();
      WrappedText(kText, row[i]);
    }
  }
  ImGui::EndTable();
}

// ---- Looks

void ChangeLooks(App& app, const SaveSummary& summary, const Fact& looks) {
  Text error;
  if (app.TakeSaves(error) && app.info.set_looks(summary.setup_file, looks.first, error)) {
    app.looks_message.Say(true, Text("Looks changed to %s. They show the next time the game starts.", looks.second));
    Log("looks: changed to " + looks.first);
    return app.SaveChanged(app.open_slot.empty() ? app.slots.Active().id : app.open_slot);
  }
  app.looks_message.Say(false, Text("The looks could not be changed: %s", error));
  Log("looks: not changed: " + error.English());
}

void DrawLooksWindow(App& app, const SaveSummary& summary) {
  if (std::exchange(app.looks_open, false)) AskAboutSlot(app, "###looks");
  if (!BeginModal(Lbl(Tr("Change looks"), "looks"), app.prompt_bar_height)) return;
  BeginWindowTexts(app);
  WrappedText(kText, Tr("Which models does this playthrough show?"));
  WrappedText(kDim, Tr("Pictures only: how a Vorling looks, never how it battles. Vorling you pinned in the game keep "
                       "their pin."));
  ImGui::Spacing();
  const Fact* chosen = nullptr;
  for (const Fact& looks : summary.looks_choices) {
    const auto& [id, label] = looks;
    const std::string text = id == summary.looks ? Fmt(Tr("%s (now)"), label.Words().c_str()) : label.Words();
    const bool pressed = ImGui::Button(Lbl(text, "looks_" + id).c_str(), {-1, 0});
    if (pressed || app.looks_pending == id) chosen = &looks;
  }
  ImGui::Spacing();
  const bool cancelled = ImGui::Button(Lbl(Tr("Cancel"), "Cancel looks").c_str());
  EndWindowTexts();
  const bool holds = SlotIsAsAsked(app);
  if (chosen != nullptr || cancelled || !holds || app.script_close || app.BackPressed()) {
    app.looks_pending.clear();
    ImGui::CloseCurrentPopup();
  }
  ImGui::EndPopup();
  if (chosen != nullptr && holds) ChangeLooks(app, summary, *chosen);
}

void DrawLooks(App& app, const SaveSummary& summary) {
  if (summary.looks_choices.empty() || !app.info.set_looks) return;
  if (ImGui::Button(TrLbl("Change looks...").c_str())) app.looks_open = true;
  WrappedText(kDim, !app.looks_message.empty()
                        ? app.looks_message.Words()
                        : Tr("Looks only change the pictures of this playthrough, never how battles work. A change "
                             "shows the next time the game starts."));
  app.looks_message.ScrollIfNew();
  DrawLooksWindow(app, summary);
}

// ---- The randomizer's code

void DrawCode(OpenSaveState& open, const SaveSummary& summary) {
  if (summary.randomizer_code.empty()) return;
  ButtonRow row;
  if (row.Button(TrLbl("Copy code"))) open.CopyCode(summary.randomizer_code);
  if (!summary.spoiler_file.empty() && row.Button(TrLbl("Show spoilers..."))) open.spoilers_open = true;
  WrappedText(kDim, !open.code_message.empty()
                        ? open.code_message.Words()
                        : Tr("Give the code to a friend: on the New Game setup screen they choose \"Use a friend's "
                             "code\" and get the same changes."));
  open.code_message.ScrollIfNew();
}

void DrawSpoilersWindow(App& app, const SaveSummary& summary) {
  if (summary.spoiler_file.empty()) return;
  if (std::exchange(app.spoilers_open, false)) AskAboutSlot(app, "###spoilers");
  const Question question{
      .id = "spoilers",
      .title = TrLater("Show spoilers?"),
      .text = Tr("This shows everything the randomizer changed in this playthrough."),
      .notes = {Tr("Which Vorling, trainers and items are where: it spoils the surprises.")},
      .yes = TrLater("Show them"),
      .holds = SlotIsAsAsked(app),
  };
  if (!Ask(app, question)) return;
  Log("spoilers: " + summary.spoiler_file.string());
  app.OpenInSystem(summary.spoiler_file);
}

void DrawPlaythrough(App& app, const SaveSummary& summary) {
  if (summary.setup.empty() && summary.setup_notes.empty()) return;
  ImGui::Spacing();
  WrappedText(app.fonts.heading, kText, Tr("Playthrough"));
  DrawPairs("##setup", summary.setup);
  DrawNotes(summary.setup_notes);
  DrawLooks(app, summary);
  DrawCode(app, summary);
  DrawSpoilersWindow(app, summary);
}

} // namespace

void App::DrawSaveContents(const SaveSummary& summary) {
  if (!summary.picture.empty()) {
    DrawThumbnail(summary.picture, 150 * scale, ImGui::GetContentRegionAvail().x);
    Gap(4 * scale);
  }
  DrawPairs("##facts", summary.facts);
  ImGui::Spacing();
  WrappedText(fonts.heading, kText, Tr("Party"));
  ImGui::PushStyleVar(ImGuiStyleVar_CellPadding, Scaled(5, 8, scale)); // its many columns need the room
  DrawParty(summary);
  ImGui::PopStyleVar();
  DrawNotes(summary.notes);
  DrawPlaythrough(*this, summary);
  ImGui::Spacing();
  WrappedText(kDim, Fmt(Tr("Memory card: %s"), summary.card.c_str()));
}

} // namespace launcher
