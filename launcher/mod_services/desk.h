// The things that all parts of the mod updater work with: the launcher's functions, the mod tools, and the questions to
// the player.
#pragma once

#include "launcher/mod_services/mod_tools.h"

#include <set>

namespace launcher::modupd {

struct Ui;
class Window;
using engine::modupdate::SavePlace;

enum class Question : std::int32_t { kCheck, kOffers, kInstall, kRefused, kRollBack, kNeeds, kList };

struct Desk : ModHost {
  explicit Desk(modtools::Tools& mod_tools) : tools(mod_tools) {}

  void Log(const std::string& text) const { log("modupdates: " + text); }

  modtools::Tools& tools;
  std::set<Question> questions; // that wait for the player; the first one is open
};

void TurnOff(engine::mods::ModList::Profile& profile, const std::string& id);
std::string Missed(const std::string& mod, const std::string& why); // tells why it isn't installed
std::string TagText(const std::vector<std::string>& games);         // " [ZORV]", or nothing

} // namespace launcher::modupd
