// Reviews the mod list as it is now, for what the Mods page tells about each mod.
#include "base/text.h"
#include "engine/i18n/i18n.h"
#include "engine/mods/games.h"
#include "engine/mods/load.h"
#include "engine/mods/order.h"
#include "launcher/app.h"

namespace launcher {
namespace {

using base::Fmt;
using engine::i18n::Tr;
using engine::mods::ModFolder;
using Missing = engine::mods::Requirements::Missing;

std::string TellMissing(const Missing& missing) {
  if (missing.found_version.empty()) return Fmt(Tr("Needs \"%s\", which isn't installed."), missing.id.c_str());
  return Fmt(Tr("Needs \"%s\" in version %s %s; you have %s."), missing.id.c_str(), missing.op.c_str(),
             missing.version.c_str(), missing.found_version.c_str());
}

// Says what a mod that is off lacks, or nothing when it can be used.
std::string TellNeeds(const App& app, const ModFolder& mod, const std::vector<std::string>& on_ids) {
  const auto requirements = engine::mods::ResolveRequirements(mod, app.mod_folders, on_ids, app.review_target);
  std::vector<std::string> needs;
  for (const Missing& missing : requirements.missing) needs.push_back(TellMissing(missing));
  needs.insert(needs.end(), requirements.problems.begin(), requirements.problems.end());
  if (!engine::mods::SupportsGame(mod.manifest, app.review_target)) {
    needs.push_back(engine::mods::NotForTargetText(mod.manifest, app.review_target));
  }
  return base::Join(needs, " ");
}

std::string TellApplies(const engine::mods::AppliesVerdict& verdict) {
  const char* const effective = Tr(engine::mods::AppliesName(verdict.effective));
  if (verdict.declared != verdict.effective) {
    return Fmt(Tr("Applies: %s (it says %s, but %s)"), effective, Tr(engine::mods::AppliesName(verdict.declared)),
               verdict.why.c_str());
  }
  const bool at_new_game = verdict.effective == engine::mods::Applies::NewPlaythrough;
  return Fmt(at_new_game ? Tr("Applies: %s (chosen at New Game)") : Tr("Applies: %s"), effective);
}

// Reads the mods' folders. Do that only when they may have changed: there can be hundreds.
void ReadFolders(App& app) {
  for (const ModFolder& mod : app.mod_folders) {
    const std::string& id = mod.manifest.id;
    const engine::mods::AppliesVerdict verdict = engine::mods::CheckApplies(mod, app.info.looks_or_sound, nullptr);
    app.review_applies[id] = TellApplies(verdict);
    if (verdict.effective == engine::mods::Applies::NewPlaythrough) app.review_at_new_game.insert(id);
    if (mod.texture_pack) continue;
    app.review_support[id] = engine::mods::SupportText(engine::mods::SupportOf(mod.folder, mod.manifest), true);
  }
}

} // namespace

std::string App::TellBegunOtherwise(const std::string& mod, bool is_on) const {
  const auto known = known_rows.find(slots.Active().id);
  if (known == known_rows.end() || !known->second.row.keeps_mods || !review_at_new_game.contains(mod) ||
      engine::mods::ContainsId(known->second.row.mods, mod) == is_on) {
    return "";
  }
  return Fmt(is_on ? Tr("\"%s\" was begun without it, so it changes nothing there.")
                   : Tr("\"%s\" was begun with it, so it stays in use there."),
             slots.Active().name.c_str());
}

void App::RebuildReview() {
  review_target = ModTarget();
  const engine::mods::ModList::Profile& profile = mods.Active();
  review = engine::mods::ReviewList(profile, mod_folders, review_target);
  if (review_applies.empty()) ReadFolders(*this);

  std::vector<std::string> on_ids;
  for (const auto& [id, is_on] : profile.entries) {
    if (is_on) on_ids.push_back(id);
  }
  review_needs.clear();
  review_previous.clear();
  for (const engine::mods::ReviewRow& row : review) {
    if (row.folder == nullptr) continue;
    review_previous[row.id] = mod_updater.Previous(row.folder->manifest.id);
    if (row.on) continue;
    if (std::string needs = TellNeeds(*this, *row.folder, on_ids); !needs.empty()) review_needs[row.id] = needs;
  }
  mod_row_heights.clear();
  review_dirty = false;
}

} // namespace launcher
