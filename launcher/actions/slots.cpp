// The list of save slots, as the launcher knows it.
#include "launcher/app.h"
#include "launcher/sys/text.h"

namespace launcher {
namespace {

constexpr std::uint64_t kPause = 2000; // milliseconds between two looks that nobody asked for

} // namespace

std::filesystem::path App::SavesFolder() {
  return info.saves.saves_folder_of ? info.saves.saves_folder_of(slots_key) : info.saves.saves_root;
}

void App::UseEdition(const std::string& edition) {
  if (info.saves.use_saves_of) info.saves.use_saves_of(edition);
  if (edition == slots_key) return;
  slots_key = edition;
  slots = {};
  OpenSlotIs("");
  open_slot_chosen = false;
  slot_message.clear();
  trade_slot.clear();
  mons_slot.clear();
  // They were checked for the other game.
  ImportClose();
  import_job.Drop();
  import_offers.clear();
  import_scanned = false;
  LookAtSlots(true);
}

void App::LookAtSlots(bool force) {
  if (info.saves.saves_root.empty()) return;
  const std::uint64_t now = SDL_GetTicks();
  if (!force && slots_looked_at != 0 && now - slots_looked_at < kPause) return;
  slots_looked_at = std::max<std::uint64_t>(now, 1);

  const std::filesystem::path folder = SavesFolder();
  std::string message;
  engine::memcard::slots::Index found = engine::memcard::slots::Load(folder, &message);
  if (!message.empty() && message != slots_message) Log("saves: " + message);
  slots_message = message;
  const std::string named = info.saves.named_slot ? info.saves.named_slot(folder) : "";
  slot_named = !named.empty();
  if (slot_named) found.active = named;
  const bool active_changed = !slots.slots.empty() && slots.Active().id != found.Active().id;
  slots = std::move(found);

  slot_rows.clear();
  for (const engine::memcard::slots::Slot& slot : slots.slots) {
    slot_rows.push_back(info.saves.save_row_of ? info.saves.save_row_of(engine::memcard::slots::RootOf(folder, slot.id))
                                               : GameInfo::SaveRow{});
  }
  if (!open_slot_chosen) {
    open_slot_chosen = true;
    OpenSlotIs(slots.Active().id);
  } else if (!open_slot.empty() && OpenSlot() == nullptr) {
    OpenSlotIs("");
  }
  open_summary_stale |= force;
  if (active_changed) ActiveSaveChanged();
}

void App::OpenSlotIs(const std::string& id) {
  if (id == open_slot) return;
  open_slot = id;
  backups.clear();
  backups_shown = false;
  backups_looked_at = 0;
  backup_choice.clear();
  backup_message.clear();
  code_message.clear();
  looks_message.clear();
}

const engine::memcard::slots::Slot* App::OpenSlot() const {
  return open_slot.empty() ? nullptr : slots.Find(open_slot);
}

void App::SaveChanged(const std::string& id) {
  LookAtSlots(true);
  backups_looked_at = 0;
  if (id == slots.Active().id) ActiveSaveChanged();
}

void App::ActiveSaveChanged() {
  if (info.saves.forget_active_save) info.saves.forget_active_save();
  backups_looked_at = 0;
  RereadSave();
}

} // namespace launcher
