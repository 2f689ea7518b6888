// The mod updater, as the rest of the launcher sees it. Its four parts stand at the end of the class, each with a
// header of its own, and share a `Desk`.
#pragma once

#include "launcher/mod_services/mod_switch.h"
#include "launcher/mod_services/play_check.h"
#include "launcher/mod_services/shared_lists.h"

namespace launcher::modupd {

class Updater {
public:
  explicit Updater(modtools::Tools& tools) : desk_(tools) {}

  void Init(const ModHost& host);
  void OnStart() { updates_.OnStart(); }
  bool WaitPending() const { return updates_.Working(); } // until the result of a job is there
  void Poll();
  void EndWork() { updates_.EndWork(); }
  void Draw(const Ui& ui);
  void DoStep(const std::string& name, const std::string& argument, bool& ok);
  bool HasWindow() const { return !desk_.questions.empty(); } // that the player has yet to read, or waits in front of

  void RequestCheck() { updates_.RequestCheck(); }
  // Tells whether there is an update of the mod. `text` gets the reason when it can't be trusted.
  bool Offers(const std::string& id, std::string& version, std::string* text) const {
    return updates_.Offers(id, version, text);
  }
  PreviousInfo Previous(const std::string& id) const { return updates_.Previous(id); }
  void AskRollBack(const std::string& id) { updates_.AskRollBack(id); }

  // Checks a mod and turns it on in the list that is active now, with what it needs.
  void BeginTurnOn(const std::string& id) { switch_.Begin(id); }
  // True while a mod that is to go on, or that the next game will use, waits for its check, its download or an answer.
  bool TurnsOn() const;
  // Tells whether each mod that the game will use was checked as it is now. If not, starts the checks; `TurnsOn` is
  // true until they are done.
  bool ReadyToPlay() { return !TurnsOn() && play_check_.CheckTheRest(); }

  void SortList();
  void StartExport() { lists_.StartExport(); }
  void StartImport() { lists_.StartImport(); }

private:
  void UseScriptAnswers();

  Desk desk_;
  Updates updates_{desk_};
  ModSwitch switch_{desk_, updates_};
  SharedLists lists_{desk_, updates_};
  PlayCheck play_check_{desk_};
  std::map<Question, std::string> script_answers_; // each waits for its question
};

} // namespace launcher::modupd
