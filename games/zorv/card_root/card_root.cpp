#include "games/zorv/card_root/card_root.h"

#include "base/environment.h"
#include "base/files.h"
#include "base/text.h"
#include "engine/saveslots/slots.h"
#include "games/zorv/card_root/exports.h"
#include "platform/user_folder.h"

#include <cstdlib>
#include <mutex>
#include <optional>
#include <set>
#include <string_view>

namespace zorv {
namespace {

namespace fs = std::filesystem;
namespace slots = engine::memcard::slots;
using base::Environment;

struct Found {
  fs::path root;
  std::string name;
  bool slots = true;
  std::string missing_save;
  std::string save_list;
};

// All threads share these, under the lock.
std::mutex sLock;
std::optional<Found> sFound;
bool sTessiv = false;
std::string sRootText; // the game's kept answers
std::string sNameText;

thread_local bool tOverride = false;
thread_local fs::path tRoot;

// The slot whose name or id the player gave. Collects the names on the way.
const slots::Slot* FindByName(const slots::Index& index, const std::string& name, std::string& names) {
  const std::string wanted = slots::CleanName(name);
  for (const slots::Slot& slot : index.slots) {
    names += (names.empty() ? "\"" : ", \"") + slot.name + "\"";
    if (base::SameIgnoringCase(wanted, slot.name) || base::SameIgnoringCase(wanted, slot.id)) return &slot;
  }
  return nullptr;
}

Found Search() {
  Found found;
  const std::string card_folder = Environment("ZORV_CARD_DIR"), save_name = Environment("ZORV_SAVE_NAME");
  if (!card_folder.empty()) {
    found.root = base::WithoutTrailingSeparators(card_folder);
    found.slots = false;
    return found;
  }
  const fs::path folder = SaveDataFolder(sTessiv);
  const slots::Index index = slots::Load(folder);
  const slots::Slot* slot = save_name.empty() ? nullptr : FindByName(index, save_name, found.save_list);
  if (!slot) {
    found.missing_save = save_name;
    slot = &index.Active();
  }
  found.root = slots::RootOf(folder, slot->id);
  found.name = slot->name;
  return found;
}

// Hold the lock while you call this and use its result.
const Found& LookUp() {
  if (!sFound) sFound = Search();
  return *sFound;
}

// The game keeps the pointers that it gets, so no text is ever given up.
const char* ForGame(const std::string& text) {
  static std::set<std::string> texts;
  return texts.insert(text).first->c_str();
}

} // namespace

fs::path SaveDataFolder(bool tessiv) {
  const fs::path folder = PortUser_Folder("Vorling ZORV");
  return tessiv ? folder / "tessiv" : folder;
}

fs::path CardRoot() {
  if (tOverride) return tRoot;
  const std::lock_guard lock(sLock);
  return LookUp().root;
}

std::string ActiveSaveName() {
  const std::lock_guard lock(sLock);
  return LookUp().name;
}

bool SaveSlotsInUse() {
  const std::lock_guard lock(sLock);
  return LookUp().slots;
}

std::string MissingSave(std::string& saves) {
  const std::lock_guard lock(sLock);
  saves = LookUp().save_list;
  return LookUp().missing_save;
}

std::string NamedSlot(const fs::path& save_folder) {
  const std::string name = Environment("ZORV_SAVE_NAME");
  if (name.empty()) return {};
  const slots::Index index = slots::Load(save_folder);
  std::string names;
  const slots::Slot* const slot = FindByName(index, name, names);
  return slot ? slot->id : "";
}

void NameSlot(const std::string& name) {
  const std::lock_guard lock(sLock);
  // Only a variable that is there gets another value: that moves nothing under a thread that reads the environment.
  if (!Environment("ZORV_SAVE_NAME").empty()) setenv("ZORV_SAVE_NAME", name.c_str(), 1);
  sFound.reset();
}

bool UsingTessivSaves() {
  const std::lock_guard lock(sLock);
  return sTessiv;
}

void UseTessivSaves(bool on) {
  const std::lock_guard lock(sLock);
  if (on == sTessiv) return;
  sTessiv = on;
  sFound.reset();
  sRootText.clear();
  sNameText.clear();
}

void ForgetActiveSave() {
  const std::lock_guard lock(sLock);
  sFound.reset();
}

CardRootScope::CardRootScope(fs::path folder) : previous_(std::move(tRoot)), overridden_(tOverride) {
  tRoot = std::move(folder);
  tOverride = true;
}

CardRootScope::~CardRootScope() {
  tRoot = std::move(previous_);
  tOverride = overridden_;
}

} // namespace zorv

using namespace zorv;

const char* PortZORV_SaveChoiceProblem() {
  std::string saves;
  const std::string name = MissingSave(saves);
  if (name.empty()) return nullptr;
  const std::lock_guard lock(sLock);
  return ForGame("There is no save named \"" + name + "\" (--save). The saves here: " +
                 (saves.empty() ? "none" : saves) + ".\n\nThe names are the ones on the launcher's Save page.");
}

void PortZORV_UseTessivSaves(int on) { UseTessivSaves(on != 0); }

// The calling thread may be looking at another slot for a moment, which must not become the game's card.
const char* PortZORV_CardRootUtf8() {
  const std::lock_guard lock(sLock);
  if (sRootText.empty()) sRootText = LookUp().root.string();
  return ForGame(sRootText);
}

const char* PortZORV_CardSaveName() {
  const std::lock_guard lock(sLock);
  if (sNameText.empty()) sNameText = LookUp().slots ? LookUp().name : "ZORV_CARD_DIR";
  return ForGame(sNameText);
}
