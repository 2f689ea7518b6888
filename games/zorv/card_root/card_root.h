// Which memory card the game and the launcher work on: the folder that ZORV_CARD_DIR names, else the save that
// ZORV_SAVE_NAME names, else the active save slot.
#pragma once

#include <filesystem>
#include <string>

namespace zorv {

// Where the saves of the game lie, or those of the game Tessiv, which is derived from it.
std::filesystem::path SaveDataFolder(bool tessiv);

// The answers are looked up once and kept until `ForgetActiveSave` or a change by `UseTessivSaves`.
std::filesystem::path CardRoot();
std::string ActiveSaveName(); // empty when ZORV_CARD_DIR decides
bool SaveSlotsInUse();        // false when ZORV_CARD_DIR decides

// Gives the value of ZORV_SAVE_NAME when no save bears that name, and the names that there are in `saves`. Else empty.
std::string MissingSave(std::string& saves);

// The id of the slot in a save folder that ZORV_SAVE_NAME names; empty when it names none.
std::string NamedSlot(const std::filesystem::path& save_folder);
// Changes ZORV_SAVE_NAME where it is set, also for the programs that are started from now on. Empty: no save is named.
void NameSlot(const std::string& name);

bool UsingTessivSaves();
void UseTessivSaves(bool on);
void ForgetActiveSave();

// Makes a folder the card root of this thread alone, for as long as the scope lives. Scopes nest.
class CardRootScope {
public:
  explicit CardRootScope(std::filesystem::path folder);
  ~CardRootScope();
  CardRootScope(const CardRootScope&) = delete;
  CardRootScope& operator=(const CardRootScope&) = delete;

private:
  std::filesystem::path previous_;
  bool overridden_;
};

} // namespace zorv
