#include "launcher/mod_services/play_check.h"

#include "engine/mods/games.h"

namespace launcher::modupd {

using Use = modtools::Tools::Use;

bool PlayCheck::CheckTheRest() {
  if (desk_.read_only) return true; // a list that can't be changed is used as it is
  const std::vector<std::string> unchecked = UncheckedMods();
  if (!unchecked.empty()) desk_.reload_mods(); // their folders may have changed since
  for (const std::string& id : unchecked) Check(id);
  if (desk_.tools.HasPending()) return false;
  left_out_.clear(); // the next game asks anew
  return true;
}

// Looks at the mods that are on, and at those with which the playthrough goes on whatever the list says.
std::vector<std::string> PlayCheck::UncheckedMods() const {
  const std::string target = desk_.target();
  std::vector<engine::mods::Message> unused;
  std::vector<std::string> unchecked;
  for (const engine::mods::ModFolder& mod : engine::mods::FindMods(desk_.mods_folder, unused)) {
    const std::string& id = mod.manifest.id;
    const std::optional<Use> use = desk_.tools.UseInNextGame(id);
    const bool is_used = use == Use::kIsOn || (use && !engine::mods::ContainsId(left_out_, id));
    if (!is_used || mod.texture_pack || !engine::mods::SupportsGame(mod.manifest, target)) continue;
    if (!desk_.tools.WasChecked(mod)) unchecked.push_back(id);
  }
  return unchecked;
}

void PlayCheck::Check(const std::string& id) {
  desk_.tools.BeforePlay(id, [this, id](bool may_be_used) {
    const std::optional<Use> use = desk_.tools.UseInNextGame(id);
    if (may_be_used || !use) return;
    left_out_.push_back(id);
    if (use != Use::kIsOn) return;
    TurnOff(desk_.mod_list->Active(), id);
    desk_.save_mod_list();
  });
}

} // namespace launcher::modupd
