// The list of save slots, as the launcher knows it.
#include "base/folders.h"
#include "base/stamp.h"
#include "base/text.h"
#include "launcher/app.h"
#include "launcher/sys/text.h"

namespace launcher {
namespace {

namespace fs = std::filesystem;
namespace store = engine::memcard::slots;

constexpr std::uint64_t kPause = 2000; // milliseconds between two looks that nobody asked for

// Returns a text that changes whenever a file in the folder does.
std::string StampOf(const fs::path& folder) {
  std::string stamp;
  for (const fs::directory_entry& entry : base::ListFolder(folder)) {
    stamp += entry.path().string() + " " + base::StampOf(entry.path()) + "\n";
  }
  return stamp;
}

// Returns a text that changes with the files that a slot's row is made of, or nothing if these aren't known.
std::string StampOfSlot(const App& app, const fs::path& root) {
  if (!app.info.saves.card_folder_of) return {};
  return StampOf(app.info.saves.card_folder_of(root, kGamesCard)) + StampOf(root / "playthroughs" / kGamesCard);
}

// Makes the rows of all slots. Only saves that have changed are read, since deciphering one takes its time. Returns
// whether the active one has changed since the last look.
bool ReadRows(App& app, const fs::path& folder) {
  bool active_changed = false;
  std::map<std::string, App::KnownRow> before = std::exchange(app.known_rows, {});
  app.slot_rows.clear();
  for (const store::Slot& slot : app.slots.slots) {
    const fs::path root = store::RootOf(folder, slot.id);
    const bool is_new = !before.contains(slot.id);
    App::KnownRow& known = app.known_rows[slot.id] = std::move(before[slot.id]);
    std::string stamp = StampOfSlot(app, root); // first: a change during the reading shows at the next look
    const bool changed = stamp != known.stamp;
    app.open_summary_stale |= changed;
    active_changed |= changed && !is_new && slot.id == app.slots.Active().id;
    if (app.info.saves.save_row_of && (stamp.empty() || changed)) {
      known = {std::move(stamp), app.info.saves.save_row_of(root)};
    }
    app.slot_rows.push_back(known.row);
  }
  return active_changed;
}

} // namespace

bool App::UseSavesOfDisc() {
  if (NamesDisc().empty() || background.verdict.edition == slots_key || !edit.changes.empty()) return false;
  slots_key = background.verdict.edition;
  if (info.saves.use_saves_of) info.saves.use_saves_of(slots_key);
  Set(SlotListState{});
  OpenSlotIs("");
  Set(TradeState{});
  Set(MonsState{});
  // The saves that were found for the import panel were checked for the other edition.
  import_job.Drop();
  Set(ImportState{});
  if (!edit_slot.empty()) EditClose();
  LookAtSlots(true);
  return true;
}

void App::LookAtSlots(bool force) {
  if (info.saves.saves_root.empty()) return;
  const std::uint64_t now = SDL_GetTicks();
  if (!force && slots_looked_at != 0 && now - slots_looked_at < kPause) return;
  slots_looked_at = std::max<std::uint64_t>(now, 1);

  const fs::path folder = SavesFolder();
  std::string message;
  store::Index found = store::Load(folder, &message);
  if (!message.empty() && message != slots_message) Log("saves: " + message);
  slots_message = message;
  const std::string named = info.saves.named_slot ? info.saves.named_slot(folder) : "";
  slot_named = !named.empty();
  if (slot_named) found.active = named;
  bool active_changed = !slots.slots.empty() && slots.Active().id != found.Active().id;
  slots = std::move(found);

  active_changed |= ReadRows(*this, folder);
  if (!open_slot_chosen) {
    open_slot_chosen = true;
    OpenSlotIs(slots.Active().id);
  } else if (!open_slot.empty() && OpenSlot() == nullptr) {
    OpenSlotIs("");
  }
  open_summary_stale |= force;
  if (active_changed) ActiveSaveChanged();
}

void OpenSaveState::OpenSlotIs(const std::string& id) {
  if (id != open_slot) *this = {.open_slot = id};
}

void OpenSaveState::OpenOrCloseSlot(const std::string& id) {
  OpenSlotIs(id != open_slot ? id : "");
  open_box.Show();
}

const store::Slot* App::OpenSlot() const { return open_slot.empty() ? nullptr : slots.Find(open_slot); }

void App::SaveChanged(const std::string& id) {
  const std::string changed = id; // which may be that of the list that is read anew
  known_rows.erase(changed);
  LookAtSlots(true);
  backups_looked_at = 0;
  if (changed == slots.Active().id) ActiveSaveChanged();
}

void App::ActiveSaveChanged() {
  if (info.saves.forget_active_save) info.saves.forget_active_save();
  backups_looked_at = 0;
  RereadSave();
}

} // namespace launcher
