// The box below the open save: what it holds, and all that can be done with it.
#include "base/text.h"
#include "engine/i18n/i18n.h"
#include "launcher/look/areas.h"
#include "launcher/look/widgets.h"
#include "launcher/pages/save_pages.h"

namespace launcher {
namespace {

using base::Fmt;
using engine::i18n::Tr;
using engine::memcard::slots::RootOf;
using engine::memcard::slots::Slot;

void DrawSummary(App& app, const Slot& slot, bool ready, const SaveSummary& summary) {
  if (!ready) {
    WrappedText(kBusy, Tr("Reading the memory card..."));
  } else if (summary.state == SaveSummary::kRead) {
    app.DrawSaveContents(summary);
  } else if (summary.state == SaveSummary::kNone) {
    WrappedText(kText, Tr("No save yet: the game offers New Game."));
    WrappedText(kDim, Fmt(Tr("Folder: %s"), RootOf(app.SavesFolder(), slot.id).c_str()));
  } else {
    WrappedText(kWarn, summary.message);
    if (!summary.card.empty()) WrappedText(kDim, Fmt(Tr("Memory card: %s"), summary.card.c_str()));
  }
}

// Draws the buttons that the game offers for a save that can be read.
void DrawGameButtons(App& app, ButtonRow& row, const Slot& slot) {
  const GameInfo::Saves& saves = app.info.saves;
  if (saves.sibling_import_open && row.Button(saves.sibling_import_label + "...")) {
    app.Set(MonsState{.mons_slot = slot.id, .mons_mode = MonsMode::kSibling});
    app.other_save.Show();
  }
  if (saves.mod_extract_open && row.Button(saves.mod_extract_title + "...")) {
    app.Set(MonsState{.mons_slot = slot.id, .mons_mode = MonsMode::kModded});
    app.other_save.Show();
  }
  if (saves.edit_open) {
    if (row.Button(TrLbl("Edit save..."))) app.EditOpen(slot);
    Explain(Tr("Change Vorling, the trainer and the bag of this save, while the game is closed. A backup is made "
               "first."));
  }
  if (saves.trade_open && row.Button(saves.trade_label + "...")) {
    app.Set(TradeState{.trade_slot = slot.id});
    app.other_save.Show();
  }
}

void ChooseExport(App& app, const std::string& slot) {
  app.BrowseFor({.mode = pad::FileBrowser::Mode::SaveFile,
                 .title = {},
                 .filters = {{Tr("GameCube save files"), {"gci"}}},
                 .start = sys::KnownFolder(sys::Folder::Documents, false) / app.info.saves.save_file_name},
                ForTheseSlots(app, [&app, slot](const std::string& path) { app.ExportSlot(slot, path); }));
}

void DrawButtons(App& app, const Slot& slot, bool readable, bool locked, bool& duplicate) {
  ButtonRow row;
  ImGui::BeginDisabled(locked);
  if (row.Button(TrLbl("Rename..."))) {
    app.slot_name = slot.name;
    app.slot_question = SlotQuestion::kRename;
  }
  if (readable) {
    duplicate |= row.Button(TrLbl("Duplicate"));
    DrawGameButtons(app, row, slot);
  }
  ImGui::EndDisabled();
  if (readable && row.Button(TrLbl("Export..."))) ChooseExport(app, slot.id);
  ImGui::BeginDisabled(locked);
  if (row.Button(TrLbl("Delete..."))) app.slot_question = SlotQuestion::kDelete;
  ImGui::EndDisabled();
}

} // namespace

std::function<void(const std::string&)> ForTheseSlots(App& app, std::function<void(const std::string&)> action) {
  return [&app, edition = app.slots_key, action = std::move(action)](const std::string& path) {
    if (app.slots_key == edition) return action(path);
    app.SlotDone(false, Text("There is no such save."));
  };
}

void App::DrawSlotBox(const Slot& slot, bool locked, bool& duplicate) {
  const Panel panel(scale);
  ImGui::PushID("openbox");
  WrappedText(fonts.heading, kText, slot.name);
  SaveSummary summary;
  const bool ready = OpenSummary(summary);
  if (!ready) open_box.StayNew();
  const bool readable = ready && summary.state == SaveSummary::kRead;
  WrappedText(kDim, slot.id == slots.Active().id ? Tr("The game loads this save.")
                                                 : Tr("The game does not load this save (its circle is not ticked)."));
  DrawSummary(*this, slot, ready, summary);
  if (readable || !backups.empty()) {
    ImGui::Spacing();
    DrawBackups(true);
  }
  Gap(4 * scale);
  DrawButtons(*this, slot, readable, locked, duplicate);
  if (trade_slot == slot.id) DrawTrade(slot, locked);
  if (mons_slot == slot.id) DrawMons(slot, locked);
  ImGui::PopID();
}

} // namespace launcher
