// The actions on the list of saves: choose, make, rename, copy and delete.
#include "base/text.h"
#include "launcher/app.h"
#include "launcher/sys/text.h"

#include <algorithm>
#include <cstdlib>
#include <optional>

namespace launcher {
namespace {

namespace fs = std::filesystem;
namespace store = engine::memcard::slots;

// Looks for saves once more before a change. Returns false if they must not be changed.
bool MayChange(App& app) {
  Text why;
  if (!app.TakeSaves(why)) return app.SlotDone(false, why);
  app.LookAtSlots(true);
  return true;
}

// Returns the open slot if it may be changed. Otherwise tells the player why not.
std::optional<store::Slot> OpenSlotToChange(App& app) {
  if (!MayChange(app)) return {};
  if (const store::Slot* const slot = app.OpenSlot()) return *slot;
  app.SlotDone(false, Text("Open a save first (click its row)."));
  return {};
}

std::string NameOf(const SlotListState& list, const std::string& id, const std::string& otherwise) {
  const store::Slot* const slot = list.slots.Find(id);
  return slot != nullptr ? slot->name : otherwise;
}

// Stops the jobs that read saves: nothing may read one while its folder is moved away. The next look at the saves
// starts them again.
void StopReaders(App& app, bool also_active) {
  app.summary_job.Drop();
  app.open_summary_stale = true;
  if (also_active) app.StopWorker();
}

Text TellDeleted(const App& app, const store::Slot& slot, bool was_active, bool had_files) {
  const Text bin = app.BinName();
  const std::string& loaded = app.slots.Active().name;
  if (slot.id == store::kMain.id) {
    if (!had_files) return Text("\"%s\" was empty already: there was nothing to delete.", slot.name);
    return Text("\"%s\" is empty now: its save, setup and backups went to %s.", slot.name, bin);
  }
  return was_active ? Text("Deleted \"%s\" (it is in %s as \"%s\"). \"%s\" is the save the game loads now.", slot.name,
                           bin, slot.id, loaded)
                    : Text("Deleted \"%s\" (it is in %s as \"%s\"). \"%s\" is the save the game loads, as before.",
                           slot.name, bin, slot.id, loaded);
}

} // namespace

bool App::SlotDone(bool ok, const Text& text) {
  slot_message.Say(ok, text);
  Log("saves: " + text.English());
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
  if (slot == nullptr) return SlotDone(false, Text("There is no such save."));
  if (slots.Active().id == id) return true;
  if (Text why; !TakeSaves(why)) return SlotDone(false, why);
  const std::string name = slot->name;
  std::string error;
  if (!MakeActive(id, error)) return SlotDone(false, error);
  LookAtSlots(true);
  return SlotDone(true, Text("\"%s\" is the save the game loads now.", name));
}

Text App::UseNewSlot(const std::string& id) {
  std::string error;
  const bool used = MakeActive(id, error);
  LookAtSlots(true);
  OpenSlotIs(id);
  if (used) return {};
  return Text("\"%s\" was added to your saves, but the game still loads \"%s\": %s", NameOf(*this, id, id),
              slots.Active().name, error);
}

bool App::NewSlot(const std::string& name) {
  if (!MayChange(*this)) return false;
  std::string id, error;
  if (!store::Create(SavesFolder(), name.empty() ? store::NextName(slots) : name, id, error)) {
    return SlotDone(false, error);
  }
  if (const Text problem = UseNewSlot(id); !problem.empty()) return SlotDone(true, problem);
  return SlotDone(true,
                  Text("Made \"%s\": an empty save. The game offers New Game when it starts.", slots.Active().name));
}

bool App::RenameSlot(const std::string& name) {
  const std::optional<store::Slot> slot = OpenSlotToChange(*this);
  if (!slot) return false;
  std::string error;
  if (!store::Rename(SavesFolder(), slot->id, name, error)) return SlotDone(false, error);
  if (slot_named && slot->id == slots.Active().id) info.saves.name_slot(store::CleanName(name));
  LookAtSlots(true);
  return SlotDone(true, Text("\"%s\" is called \"%s\" now.", slot->name, NameOf(*this, slot->id, name)));
}

bool App::DuplicateSlot() {
  const std::optional<store::Slot> slot = OpenSlotToChange(*this);
  if (!slot) return false;
  std::string copy, error;
  if (!store::Duplicate(SavesFolder(), slot->id, copy, error)) return SlotDone(false, error);
  LookAtSlots(true);
  return SlotDone(true, Text("Made \"%s\": a copy of \"%s\" (without its backups). \"%s\" is still the one the game "
                             "loads.",
                             NameOf(*this, copy, copy), slot->name, slots.Active().name));
}

bool App::DeleteSlot() {
  const std::optional<store::Slot> slot = OpenSlotToChange(*this);
  if (!slot) return false;
  const bool was_active = slots.Active().id == slot->id;
  StopReaders(*this, was_active);
  std::string error;
  Text not_binned;
  bool had_files = false;
  const auto bin = [&](const std::vector<fs::path>& folders, std::string& reason) {
    had_files = true;
    if (BinTogether(folders, not_binned)) return true;
    reason = not_binned.English();
    return false;
  };
  const bool deleted = store::Delete(SavesFolder(), slot->id, bin, error);
  if (deleted && was_active && slot_named && slot->id != store::kMain.id) info.saves.name_slot("");
  LookAtSlots(true);
  // The reading was stopped for the deletion, and the look begins it again only when files have gone.
  if (was_active && slots.Active().id == slot->id) ActiveSaveChanged();
  backups_looked_at = 0;
  if (deleted) return SlotDone(true, TellDeleted(*this, *slot, was_active, had_files));
  return SlotDone(false, not_binned.empty() ? error : not_binned);
}

void OpenSaveState::CopyCode(const std::string& code) {
  const bool copied = SDL_SetClipboardText(code.c_str());
  code_message.Say(copied, copied ? Text("Copied %s: paste it to your friend.", code)
                                  : Text("The code could not be copied: %s", SDL_GetError()));
}

} // namespace launcher
