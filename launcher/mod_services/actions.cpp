// What comes of the player's answers to the mod updater's questions.
#include "base/text.h"
#include "engine/i18n/i18n.h"
#include "launcher/mod_services/mod_updater.h"

#include <algorithm>

namespace launcher::modupd {

using base::Fmt;
using engine::i18n::Tr;
using engine::modcheck::KeyFingerprint;
using engine::modupdate::TrustVerdict;

void Updater::Init(const Host& host) {
  host_ = host;
  std::error_code unused;
  if (!host_.read_only) std::filesystem::remove_all(Folders().Temp(), unused); // downloads that nobody installed
  choices_ = engine::modupdate::LoadChoices(Folders());
}

void Updater::SaveChoices() const {
  if (!host_.read_only) engine::modupdate::SaveChoices(Folders(), choices_);
}

bool Updater::WaitPending() const { return job_.Running(); }

void Updater::OnStart() {
  if (!choices_.always) return;
  player_asked_ = false;
  StartCheck();
}

void Updater::RequestCheck(bool by_player) {
  if (job_.Running()) return;
  player_asked_ = by_player;
  if (choices_.asked) return StartCheck();
  check_after_answer_ = true;
  wanted_.insert(Question::kCheck);
}

void Updater::AnswerCheck(bool yes, bool always) {
  choices_.asked = true;
  choices_.always = always;
  SaveChoices();
  wanted_.erase(Question::kCheck);
  Log(std::string("answer: ") + (!yes ? "no" : always ? "always" : "yes"));
  if (std::exchange(check_after_answer_, false) && yes) StartCheck();
}

void Updater::Skip(const Item& item) {
  choices_.skip[item.id] = item.offer.file.version;
  SaveChoices();
  Log("skip " + item.id + " " + item.offer.file.version);
}

void Updater::ConfirmKey(Item& item) {
  item.key_confirmed = true;
  Log("new signing key of " + item.id + " confirmed by the player: " + KeyFingerprint(item.offer.trust.new_key));
}

void Updater::DropDownload() {
  if (download_) DropStaged(download_->staged);
  download_.reset();
  wanted_.erase(Question::kInstall);
  wanted_.erase(Question::kRefused);
}

void Updater::KeepCurrent() {
  const Item item = download_->item;
  DropDownload();
  host_.notice(Fmt(Tr("Kept %s %s: the update was not installed, so your saves can still use it."), item.name.c_str(),
                   item.version.c_str()));
  Log("kept the current version of " + item.id + " (playthroughs use it)");
}

void Updater::FinishInstall() {
  const Download download = *std::exchange(download_, std::nullopt);
  wanted_.erase(Question::kInstall);
  const Item& item = download.item;
  const engine::modcheck::UpdateFile& file = item.offer.file;
  const engine::modupdate::InstallResult result =
      engine::modupdate::Install(Folders(), download.staged, item.id, item.folder, file.public_key);
  if (!result.ok) {
    const std::string why = result.error.substr(0, result.error.find_last_not_of('.') + 1);
    host_.failure(
        Fmt(result.untouched ? Tr("Couldn't install %s: %s. Nothing was changed.") : Tr("Couldn't install %s: %s."),
            item.name.c_str(), why.c_str()));
    Log("install failed: " + result.error);
    return DropStaged(download.staged);
  }

  const TrustVerdict& trust = item.offer.trust;
  if (!trust.new_key.empty()) {
    const bool announced = trust.kind == TrustVerdict::planned_change;
    Log("signing key of " + item.id + " changed from " +
        (trust.old_key.empty() ? "an unknown one" : KeyFingerprint(trust.old_key)) + " to " +
        KeyFingerprint(trust.new_key) + (announced ? " (announced by the old key)" : " (confirmed by the player)"));
  }
  Log("installed " + item.id + " " + file.version +
      (result.kept_previous ? " (version " + item.version + " kept for roll back)" : ""));
  host_.notice(result.kept_previous
                   ? Fmt(Tr("%s is now version %s. The old version (%s) is kept: use \"Roll back\" to go back to it."),
                         item.name.c_str(), file.version.c_str(), item.version.c_str())
                   : Fmt(Tr("%s %s is installed. It is switched off until you turn it on."), item.name.c_str(),
                         file.version.c_str()));
  if (result.key_lost) {
    host_.failure(
        Fmt(Tr("The author's key of %s couldn't be saved to %s, so its next update can't be compared with it."),
            item.name.c_str(), Folders().Keys().c_str()));
  }
  host_.reload_mods();
  std::erase_if(items_, [&](const Item& offered) { return offered.id == item.id; }); // it is no news any more
  if (importing_) return NextImportDownload();
  if (!turn_on_after_.empty()) BeginTurnOn(std::exchange(turn_on_after_, ""));
}

PreviousInfo Updater::Previous(const std::string& id) const { return engine::modupdate::Previous(Folders(), id); }

void Updater::AskRollBack(const std::string& id) {
  return_ = {.id = id, .kept = Previous(id)};
  if (return_.kept.exists) return_.playthroughs = engine::modupdate::PlaythroughsUsing(host_.slots(), id);
  wanted_.insert(Question::kRollBack);
}

void Updater::RollBack() {
  wanted_.erase(Question::kRollBack);
  const engine::mods::ModFolder* const mod = FindMod(return_.id);
  if (mod == nullptr) return;
  if (host_.read_only) return host_.failure(Tr("Test run on the player's own files: nothing is changed."));
  const std::string name = mod->manifest.name;
  std::string error;
  if (!engine::modupdate::RollBack(Folders(), return_.id, mod->folder, error)) return host_.failure(error);
  host_.notice(Fmt(Tr("%s is back to version %s."), name.c_str(), return_.kept.version.c_str()));
  Log("rolled back " + return_.id + " to " + return_.kept.version);
  host_.reload_mods();
}

void Updater::BeginTurnOn(const std::string& id) {
  const engine::mods::ModFolder* const mod = FindMod(id);
  if (mod == nullptr) return;
  std::vector<std::string> on_ids;
  for (const auto& [other, on] : host_.mod_list->Active().entries) {
    if (on) on_ids.push_back(other);
  }
  engine::mods::Requirements requirements =
      engine::mods::ResolveRequirements(*mod, *host_.mods, on_ids, host_.target());
  if (requirements.needed.empty() && requirements.missing.empty() && requirements.problems.empty()) {
    return TurnOnNow(host_.mod_list->active, id, {});
  }
  needs_ = {.id = id, .name = mod->manifest.name};
  for (const engine::mods::ModFolder* const needed : requirements.needed) {
    needs_.also_turn_on.push_back(needed->manifest.id);
  }
  needs_.missing = std::move(requirements.missing);
  needs_.problems = std::move(requirements.problems);
  wanted_.insert(Question::kNeeds);
}

void Updater::CheckAndTurnOn(const std::string& id) {
  host_.before_on(id, [this, id](bool may_go_on) {
    if (may_go_on) BeginTurnOn(id);
  });
}

void Updater::TurnOnWithNeeds() {
  wanted_.erase(Question::kNeeds);
  CheckNeeded(needs_, host_.mod_list->active, 0);
}

// All go on together, or none does.
void Updater::CheckNeeded(const Needs& needs, const std::string& profile, std::size_t next) {
  if (next == needs.also_turn_on.size()) return TurnOnNow(profile, needs.id, needs.also_turn_on);
  host_.before_on(needs.also_turn_on[next], [this, needs, profile, next](bool may_go_on) {
    if (may_go_on) return CheckNeeded(needs, profile, next + 1);
    host_.notice(
        Fmt(Tr("%s stays off: it needs %s, which was kept off."), needs.id.c_str(), needs.also_turn_on[next].c_str()));
  });
}

void Updater::TurnOnNow(const std::string& profile_name, const std::string& id,
                        const std::vector<std::string>& also_turn_on) {
  engine::mods::ModList::Profile& profile = host_.mod_list->Named(profile_name);
  for (auto& [other, on] : profile.entries) {
    on = on || base::SameIgnoringCase(other, id) || engine::mods::ContainsId(also_turn_on, other);
  }
  engine::mods::OrderResult order;
  const bool moved = SortProfile(profile, *host_.mods, &order);
  host_.save_mod_list();

  const int count = static_cast<int>(also_turn_on.size());
  std::string text = count == 0 ? Fmt(Tr("Turned on %s."), id.c_str())
                                : Fmt(Tr("Turned on %s and the %d mod(s) it needs."), id.c_str(), count);
  if (moved) text += std::string(" ") + Tr("The list was put in a working order.");
  if (!order.stuck.empty()) {
    text += std::string(" ") + Tr("Some mods each want to come after the other, so their order is yours to decide.");
  }
  host_.notice(text);
  Log("turned on " + id + (count == 0 ? "" : " + " + std::to_string(count) + " required"));
}

void Updater::FetchNeeded(const engine::mods::Requirements::Missing& missing) {
  wanted_.erase(Question::kNeeds);
  turn_on_after_ = needs_.id;
  importing_ = false;
  StartFetchNew(missing.id, missing.link);
}

void Updater::SortList(bool report) {
  engine::mods::OrderResult order;
  const bool moved = SortProfile(host_.mod_list->Active(), *host_.mods, &order);
  if (moved) host_.save_mod_list();
  if (!report) return;
  host_.notice(moved ? Tr("The mod list was put in a working order (requirements first, then \"after\" / \"before\", "
                          "then priority).")
                     : Tr("The mod list already is in a working order."));
  if (!order.stuck.empty()) {
    host_.notice(Tr("Some mods each want to come after the other; their order is yours to decide."));
  }
}

} // namespace launcher::modupd
