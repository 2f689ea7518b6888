// The steps of launcher scripts that work the Save page.
#include "base/text.h"
#include "launcher/script/steps.h"
#include "launcher/sys/text.h"

#include <cstdlib>

namespace launcher::script_steps {
namespace {

using base::AsciiLower;
using engine::memcard::slots::Slot;

int Number(const std::string& text) { return std::atoi(text.c_str()); }

// Shows the page and looks for saves. Returns false in a run that has no list of them.
bool ShowSlots(App& app) {
  app.ShowPage(Page::kSave);
  app.LookAtSlots(true);
  if (!app.info.saves.saves_root.empty()) return true;
  Log("saves: this run has one memory card folder only (no list of saves)");
  return false;
}

// Most steps are an action of the Save page on the list of saves.
template <auto kAction>
void OnSlots(App& app, const std::string& argument) {
  if (ShowSlots(app)) kAction(app, argument);
}

bool HasOpenSlot(const App& app, const char* step) {
  if (app.OpenSlot() != nullptr) return true;
  Log(std::string(step) + ": no save is open (openslot:<n> first)");
  return false;
}

const Slot* FindSlot(const App& app, const std::string& argument) {
  const Slot* const slot = app.SlotByArg(argument);
  if (slot == nullptr) Log("no such save: " + argument);
  return slot;
}

// ---- Slots and backups

void ChooseSlot(App& app, const std::string& argument) {
  if (const Slot* const slot = FindSlot(app, argument)) app.ChooseSlot(std::string(slot->id));
}

void OpenSlot(App& app, const std::string& argument) {
  if (AsciiLower(argument) == "none") return app.OpenSlotIs("");
  const Slot* const slot = FindSlot(app, argument);
  if (slot == nullptr) return;
  app.OpenOrCloseSlot(slot->id);
  Log("saves: " + (app.open_slot.empty() ? "closed the open save" : "opened \"" + slot->name + "\"") +
      "; the game loads \"" + app.slots.Active().name + "\"");
}

void ShowBackups(App& app, const std::string& argument) {
  if (HasOpenSlot(app, "showbackups")) app.backups_shown = AsciiLower(argument) != "off";
}

void ChooseBackup(App& app, const std::string& argument) {
  app.ShowPage(Page::kSave);
  if (!app.info.saves.saves_root.empty()) {
    app.LookAtSlots(true);
    if (!HasOpenSlot(app, "backup")) return;
    app.backups_shown = true;
  }
  app.LookAtBackups(true);
  int number = 0;
  for (const engine::memcard::backups::Backup& backup : app.backups) {
    for (const engine::memcard::backups::File& file : backup.files) {
      if (++number != Number(argument)) continue;
      app.backup_choice = App::BackupKey(backup, file);
      return Log("backup " + std::to_string(number) + ": " + app.backup_choice);
    }
  }
  Log("no such backup: " + argument);
}

void RestoreBackup(App& app, const std::string& /*argument*/) {
  app.ShowPage(Page::kSave);
  app.RestoreBackup();
  Log(app.backup_message.English());
}

// ---- The open save's windows

void CopyCode(App& app, const std::string& /*argument*/) {
  app.ShowPage(Page::kSave);
  SaveSummary summary;
  if (!app.OpenSummary(summary) || summary.randomizer_code.empty()) {
    return Log("copycode: this save has no code to copy");
  }
  app.CopyCode(summary.randomizer_code);
  char* const text = SDL_GetClipboardText();
  Log(std::string("clipboard: ") + text);
  SDL_free(text);
}

void ChangeLooks(App& app, const std::string& argument) {
  app.ShowPage(Page::kSave);
  const std::string looks = AsciiLower(argument);
  if (looks == "close") {
    app.script_close = true;
    return;
  }
  app.looks_open = true;
  app.looks_pending = looks;
}

void ShowSpoilers(App& app, const std::string& argument) {
  app.ShowPage(Page::kSave);
  (AsciiLower(argument) == "close" ? app.script_close : app.spoilers_open) = true;
}

// ---- Imports

void ConfirmImport(App& app, const std::string& argument) {
  app.ImportConfirm(argument.empty() ? -1 : Number(argument) - 1);
}

// ---- Trades and creatures

void ChooseTradeFile(App& app, const std::string& file) {
  if (HasOpenSlot(app, "trade")) app.TradePick(app.open_slot, file);
}

void ChooseTrade(App& app, const std::string& argument) {
  const Pair rows(argument, ',');
  if (!rows.complete || !app.trade_loaded) return Log("trade: tradepick:<yours>,<theirs> after tradefile");
  app.trade_yours = Number(rows.key) - 1;
  app.trade_theirs = Number(rows.value) - 1;
}

template <MonsMode kMode>
void ChooseMonsFile(App& app, const std::string& file) {
  if (HasOpenSlot(app, "mons")) app.MonsPick(app.open_slot, kMode, file);
}

void TickMons(App& app, const std::string& argument) {
  if (!app.mons_loaded) return Log("mons: monspick after monsfile");
  const std::size_t count = app.mons.rows.size();
  app.mons_ticked.assign(count, 0);
  if (AsciiLower(argument) == "all") {
    for (std::size_t i = 0; i < count; ++i) app.mons_ticked[i] = app.mons.rows[i].problem.empty() ? 1 : 0;
    return;
  }
  for (const std::string& number : Split(argument, ',')) {
    const auto row = static_cast<std::size_t>(std::max(Number(number), 0));
    if (row > 0 && row <= count) app.mons_ticked[row - 1] = 1;
  }
}

// ---- The save editor

void OpenEditor(App& app, const std::string& argument) {
  if (!ShowSlots(app)) return;
  const Slot* const slot = FindSlot(app, argument);
  if (slot != nullptr) app.EditOpen(*slot);
}

template <auto kAction>
void InEditor(App& app, const std::string& argument) {
  if (app.edit_slot.empty()) return Log("edit: no save is open for editing (editopen:<n> first)");
  app.ShowPage(Page::kSave);
  kAction(app, argument);
}

void SetValue(App& app, const std::string& argument) {
  const Pair change(argument);
  if (!change.complete) return;
  app.EditSet(change.key, change.value);
  if (app.edit_message.empty()) Log("edit: ok");
}

void ShowConfirmation(App& app, const std::string& /*argument*/) {
  app.edit_confirm_wanted = true;
  app.edit_understood = false;
}

constexpr Step kSteps[] = {
    {"slot", OnSlots<ChooseSlot>},
    {"openslot", OnSlots<OpenSlot>},
    {"newslot", OnSlots<[](App& app, const std::string& name) { app.NewSlot(name); }>},
    {"renameslot", OnSlots<[](App& app, const std::string& name) { app.RenameSlot(name); }>},
    {"dupslot", OnSlots<[](App& app, const std::string&) { app.DuplicateSlot(); }>},
    {"deleteslot", OnSlots<[](App& app, const std::string&) { app.DeleteSlot(); }>},
    {"exportslot", OnSlots<[](App& app, const std::string& file) { app.ExportSlot(app.open_slot, file); }>},
    {"showbackups", OnSlots<ShowBackups>},
    {"backup", ChooseBackup},
    {"restorebackup", RestoreBackup},
    {"copycode", CopyCode},
    {"savelooks", ChangeLooks},
    {"spoilers", ShowSpoilers},
    {"importslot", OnSlots<[](App& app, const std::string& file) { app.ImportSlot(file); }>},
    {"importfind", OnSlots<[](App& app, const std::string&) { app.ImportFind(); }>},
    {"importpick", OnSlots<[](App& app, const std::string& file) { app.ImportPick(file); }>},
    {"importconfirm", OnSlots<ConfirmImport>},
    {"importcancel", OnSlots<[](App& app, const std::string&) { app.ImportClose(); }>},
    {"tradefile", OnSlots<ChooseTradeFile>},
    {"tradepick", OnSlots<ChooseTrade>},
    {"tradeconfirm", OnSlots<[](App& app, const std::string&) { app.TradeConfirm(); }>},
    {"monsfile", OnSlots<ChooseMonsFile<MonsMode::kSibling>>},
    {"modsfile", OnSlots<ChooseMonsFile<MonsMode::kModded>>},
    {"monspick", OnSlots<TickMons>},
    {"monsconfirm", OnSlots<[](App& app, const std::string&) { app.MonsConfirm(); }>},
    {"editopen", OpenEditor},
    {"editset", InEditor<SetValue>},
    {"edittab", InEditor<[](App& app, const std::string& tab) { app.edit.tab = Number(tab); }>},
    {"editsave", InEditor<ShowConfirmation>},
    {"editconfirm", InEditor<[](App& app, const std::string&) { app.EditSaveNow(); }>},
    {"editrevert", InEditor<[](App& app, const std::string&) { app.EditRevert(); }>},
    {"editclose", InEditor<[](App& app, const std::string&) { app.EditClose(); }>},
};

} // namespace

std::span<const Step> StepsForSaves() { return kSteps; }

} // namespace launcher::script_steps
