// Turns mods on, with what they need.
#pragma once

#include "engine/mods/order.h"
#include "launcher/mod_services/updates.h"

namespace launcher::modupd {

class ModSwitch {
public:
  ModSwitch(Desk& desk, Updates& updates) : desk_(desk), updates_(updates) {}

  // Checks a mod and turns it on in the list that is active now, with what it needs.
  void Begin(const std::string& id);
  void Answer(const std::string& word); // of a script
  void Draw(const Ui& ui, Window& window);

private:
  // A mod that the player wants on, and the list that was active then.
  struct Wish {
    std::string id;
    std::string profile;
    bool is_checked = false;
  };

  // The mods that a wish needs, and the problems in its way.
  struct Needs {
    Wish wish;
    std::string name;
    std::vector<std::string> also_turn_on; // ids
    std::vector<engine::mods::Requirements::Missing> missing;
    std::vector<std::string> problems;

    bool CanBeMet() const { return missing.empty() && problems.empty(); }
  };

  void TurnOn(const Wish& wish);
  void TurnOnWithNeeds();
  void CheckNeeded(const Needs& needs, std::size_t next);
  void TurnOnNow(const Wish& wish, const std::vector<std::string>& also_turn_on);
  void Fetch(const engine::mods::Requirements::Missing& missing);
  bool DrawMissing(const Ui& ui, const engine::mods::Requirements::Missing& missing) const;

  Desk& desk_;
  Updates& updates_;
  Needs needs_;
};

} // namespace launcher::modupd
