// What the player does with the list of saves: choosing, making, renaming, copying and deleting.
#include "base/files.h"
#include "base/text.h"
#include "engine/i18n/i18n.h"
#include "launcher/app.h"
#include "launcher/data_folder/data_folder.h"
#include "launcher/sys/text.h"

#include <algorithm>
#include <cstdlib>
#include <optional>

namespace launcher {
namespace {

namespace fs = std::filesystem;
namespace store = engine::memcard::slots;
using base::Fmt;
using engine::i18n::Tr;

constexpr int kMostOfOneName = 999; // in the bin

// Looks at what there is now, unless the saves must not be changed.
bool MayChange(App& app) {
  std::string why;
  if (app.SlotsLocked(why)) return app.SlotDone(false, why);
  app.LookAtSlots(true);
  return true;
}

// The open slot, if it may be changed. Otherwise the player has been told why not.
std::optional<store::Slot> OpenSlotToChange(App& app) {
  if (!MayChange(app)) return {};
  if (const store::Slot* const slot = app.OpenSlot()) return *slot;
  app.SlotDone(false, Tr("Open a save first (click its row)."));
  return {};
}

std::string NameOf(const SlotListState& list, const std::string& id, const std::string& otherwise) {
  const store::Slot* const slot = list.slots.Find(id);
  return slot != nullptr ? slot->name : otherwise;
}

// Nothing may read a save while its folder is moved away. What is stopped here half way starts again with the next
// look at the saves.
void StopReaders(App& app, bool also_active) {
  app.summary_job.Drop();
  app.open_summary_stale = true;
  if (!also_active) return;
  Background& work = app.background;
  const bool busy = work.busy || work.preparing || work.shaders_pending;
  app.StopWorker();
  work.verdict_ready &= !busy;
}

std::string TellDeleted(const App& app, const store::Slot& slot, bool was_active) {
  const fs::path& bin = app.info.saves.save_bin_folder;
  const std::string where = bin.empty() ? SysWord(sys::RecycleBinName()) : bin.string();
  if (slot.id == store::kMain.id) {
    return Fmt(Tr("\"%s\" is empty now: its save, setup and backups went to %s."), slot.name.c_str(), where.c_str());
  }
  return Fmt(was_active ? Tr("Deleted \"%s\" (it is in %s). \"%s\" is the save the game loads now.")
                        : Tr("Deleted \"%s\" (it is in %s). \"%s\" is the save the game loads, as before."),
             slot.name.c_str(), where.c_str(), app.slots.Active().name.c_str());
}

} // namespace

// What the player chooses here counts more than what was named at the start.
bool PlayerFilesState::MakeActive(const std::string& id, std::string& error) {
  if (!store::SetActive(SavesFolder(), id, error)) return false;
  if (info.saves.name_slot) info.saves.name_slot("");
  return true;
}

bool App::SlotDone(bool ok, const std::string& text) {
  slot_message_ok = ok;
  slot_message = text;
  Answered(Answer::kSlots);
  Log("saves: " + text);
  return ok;
}

const store::Slot* SlotListState::SlotByArg(const std::string& argument) const {
  const int number = std::atoi(argument.c_str());
  const auto& all = slots.slots;
  if (number > 0) {
    const auto index = static_cast<std::size_t>(number) - 1;
    return index < all.size() ? &all[index] : nullptr;
  }
  const auto slot =
      std::ranges::find_if(all, [&](const store::Slot& each) { return base::SameIgnoringCase(each.name, argument); });
  return slot != all.end() ? &*slot : nullptr;
}

bool App::ChooseSlot(const std::string& id) {
  LookAtSlots(true);
  const store::Slot* const slot = slots.Find(id);
  if (slot == nullptr) return SlotDone(false, Tr("There is no such save."));
  if (slots.Active().id == id) return true;
  std::string error;
  if (SlotsLocked(error)) return SlotDone(false, error);
  const std::string name = slot->name;
  if (!MakeActive(id, error)) return SlotDone(false, error);
  LookAtSlots(true);
  return SlotDone(true, Fmt(Tr("\"%s\" is the save the game loads now."), name.c_str()));
}

bool App::NewSlot(const std::string& name) {
  if (!MayChange(*this)) return false;
  const fs::path folder = SavesFolder();
  std::string id, error;
  const bool made =
      store::Create(folder, name.empty() ? store::NextName(slots) : name, id, error) && MakeActive(id, error);
  LookAtSlots(true);
  if (!made) return SlotDone(false, error);
  OpenSlotIs(slots.Active().id);
  return SlotDone(true, Fmt(Tr("Made \"%s\": an empty save. The game offers New Game when it starts."),
                            slots.Active().name.c_str()));
}

bool App::RenameSlot(const std::string& name) {
  const std::optional<store::Slot> slot = OpenSlotToChange(*this);
  if (!slot) return false;
  std::string error;
  if (!store::Rename(SavesFolder(), slot->id, name, error)) return SlotDone(false, error);
  if (slot_named && slot->id == slots.Active().id) info.saves.name_slot(store::CleanName(name));
  LookAtSlots(true);
  return SlotDone(true,
                  Fmt(Tr("\"%s\" is called \"%s\" now."), slot->name.c_str(), NameOf(*this, slot->id, name).c_str()));
}

bool App::DuplicateSlot() {
  const std::optional<store::Slot> slot = OpenSlotToChange(*this);
  if (!slot) return false;
  std::string copy, error;
  if (!store::Duplicate(SavesFolder(), slot->id, copy, error)) return SlotDone(false, error);
  LookAtSlots(true);
  return SlotDone(true, Fmt(Tr("Made \"%s\": a copy of \"%s\" (without its backups). \"%s\" is still the one the game "
                               "loads."),
                            NameOf(*this, copy, copy).c_str(), slot->name.c_str(), slots.Active().name.c_str()));
}

bool App::DeleteSlot() {
  const std::optional<store::Slot> slot = OpenSlotToChange(*this);
  if (!slot) return false;
  const bool was_active = slots.Active().id == slot->id;
  StopReaders(*this, was_active);
  std::string error;
  const bool deleted = store::Delete(
      SavesFolder(), slot->id,
      [this](const fs::path& folder, std::string& reason) { return BinFolder(folder, reason); }, error);
  if (deleted && was_active && slot_named && slot->id != store::kMain.id) info.saves.name_slot("");
  LookAtSlots(true);
  // The look itself only notices when another one has become active.
  if (was_active && slots.Active().id == slot->id) ActiveSaveChanged();
  backups_looked_at = 0;
  return SlotDone(deleted, deleted ? TellDeleted(*this, *slot, was_active) : error);
}

bool PlayerFilesState::BinFolder(const fs::path& folder, std::string& error, sys::OtherDisk other_disk) const {
  const fs::path& bin = info.saves.save_bin_folder;
  if (bin.empty()) {
    if (!sys::ToRecycleBin(folder, error, other_disk)) return false;
    Log(std::string("saves: to ") + sys::RecycleBinName() + ": " + folder.string());
    return true;
  }
  std::error_code problem;
  fs::create_directories(bin, problem);
  fs::path target;
  std::string reason;
  for (int number = 1; number <= kMostOfOneName; ++number) {
    target = bin / Fmt("%s_%d", folder.filename().c_str(), number);
    problem = other_disk == sys::OtherDisk::kCopy ? datafolder::MoveToFreeName(folder, target, reason)
                                                  : base::RenameToFreeName(folder, target);
    if (problem != std::errc::file_exists) break;
  }
  if (problem) {
    error = Fmt(Tr("Can't move %s away (%s)."), folder.c_str(),
                reason.empty() ? problem.message().c_str() : reason.c_str());
    return false;
  }
  Log("saves: moved " + folder.string() + " to " + target.string());
  return true;
}

void OpenSaveState::CopyCode(const std::string& code) {
  code_message = SDL_SetClipboardText(code.c_str()) ? Fmt(Tr("Copied %s: paste it to your friend."), code.c_str())
                                                    : Fmt(Tr("The code could not be copied: %s"), SDL_GetError());
}

} // namespace launcher
