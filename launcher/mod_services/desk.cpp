#include "launcher/mod_services/desk.h"

#include "base/text.h"
#include "engine/i18n/i18n.h"
#include "engine/mods/games.h"

namespace launcher::modupd {

void TurnOff(engine::mods::ModList::Profile& profile, const std::string& id) {
  for (auto& [other, on] : profile.entries) on = on && !base::SameIgnoringCase(other, id);
}

std::string Missed(const std::string& mod, const std::string& why) {
  return base::Fmt(engine::i18n::Tr("%s: %s"), mod.c_str(), why.c_str());
}

std::string TagText(const std::vector<std::string>& games) {
  const std::string tag = engine::mods::GameTag(games);
  return tag.empty() ? "" : " [" + tag + "]";
}

} // namespace launcher::modupd
