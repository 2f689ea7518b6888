// Acts on the player's answers to the questions about updates.
#include "base/text.h"
#include "engine/i18n/i18n.h"
#include "launcher/mod_services/updates.h"

#include <algorithm>

namespace launcher::modupd {
using base::Fmt;
using engine::i18n::Text;
using engine::i18n::Tr;
using engine::modcheck::KeyFingerprint;
using engine::modupdate::TrustVerdict;

namespace {

std::string KeyChange(const TrustVerdict& trust) {
  const bool announced = trust.kind == TrustVerdict::planned_change;
  return "changed from " + (trust.old_key.empty() ? "an unknown one" : KeyFingerprint(trust.old_key)) + " to " +
         KeyFingerprint(trust.new_key) + (announced ? " (announced by the old key)" : " (confirmed by the player)");
}

} // namespace

void Updates::SaveChoices() const {
  if (!desk_.read_only) engine::modupdate::SaveChoices(Folders(), choices_);
}

void Updates::RequestCheck() {
  if (job_.Running()) {
    check_next_ = downloading_ && !errand_.asked; // the player has given up that download
    if (!downloading_) ShowProgress();            // the check at the start is the player's now
    return;
  }
  errand_ = {.asked = true};
  if (choices_.asked) return StartCheck();
  desk_.questions.insert(Question::kCheck);
}

void Updates::AnswerCheck(bool yes, bool always) {
  choices_.asked = true;
  choices_.always = always;
  SaveChoices();
  const bool was_asked = desk_.questions.erase(Question::kCheck) != 0;
  desk_.Log(std::string("answer: ") + (!yes ? "no" : always ? "always" : "yes"));
  if (was_asked && yes) StartCheck();
}

void Updates::Skip(const Item item) { // a copy, since `GoOn` may replace the list that the item is in
  choices_.skip[item.id] = item.offer.file.version;
  SaveChoices();
  desk_.Log("skip " + item.id + " " + item.offer.file.version);
  if (errand_.of_list) GoOn(Missed(item.Label(), Tr("skipped")));
}

void Updates::ConfirmKey(Item& item) {
  item.key_confirmed = true;
  desk_.Log("new signing key of " + item.id + " confirmed by the player: " + KeyFingerprint(item.offer.trust.new_key));
}

void Updates::DropDownload() {
  if (download_) DropStaged(download_->staged);
  download_.reset();
  desk_.questions.erase(Question::kInstall);
  desk_.questions.erase(Question::kRefused);
}

// Ends a question that the player closes or leaves with its last button.
void Updates::Dismiss(Question question) {
  desk_.questions.erase(question);
  if (question == Question::kOffers) {
    job_.Stop();
    GoOn(Missed(errand_.name, Tr("Cancelled.")), true);
  } else if (question == Question::kInstall || question == Question::kRefused) {
    const std::string missed = Missed(download_->item.Label(), Tr("Cancelled."));
    DropDownload();
    GoOn(missed);
  }
}

void Updates::KeepCurrent() {
  const Item item = download_->item;
  DropDownload();
  const std::string kept = Fmt(Tr("Kept %s %s: the update was not installed, so your saves can still use it."),
                               item.name.c_str(), item.version.c_str());
  if (!errand_.of_list) desk_.notice(kept);
  desk_.Log("kept the current version of " + item.id + " (playthroughs use it)");
  GoOn(kept);
}

void Updates::FinishInstall() {
  if (Text why; !desk_.take_mods(why)) return desk_.failure(why); // the question stays
  const Download download = *std::exchange(download_, std::nullopt);
  desk_.questions.erase(Question::kInstall);
  const Item& item = download.item;
  const engine::modcheck::UpdateFile& file = item.offer.file;
  desk_.reload_mods();
  const engine::mods::ModList lists_before = *desk_.mod_list;
  if (desk_.FindMod(item.id) == nullptr) {
    // The mod may have been on before it was deleted. The new one mustn't be, whenever the launcher is killed.
    for (engine::mods::ModList::Profile& profile : desk_.mod_list->profiles) TurnOff(profile, item.id);
    desk_.save_mod_list();
  }
  const engine::modupdate::InstallResult result = engine::modupdate::Install(
      Folders(), download.staged, item.id, item.is_new ? std::nullopt : std::optional(item.version), file.public_key);
  if (!result.ok) {
    *desk_.mod_list = lists_before;
    desk_.save_mod_list();
    const Text failure("Couldn't install %s: %s. Nothing was changed.", item.name, result.error);
    if (!errand_.of_list) desk_.failure(failure);
    GiveUpPlay();
    desk_.Log("install failed: " + result.error.English());
    DropStaged(download.staged);
    desk_.reload_mods(); // another launcher may have changed it
    return GoOn(failure.Words());
  }

  desk_.tools.Accept(item.id, download.remarks);
  const engine::modupdate::PreviousInfo& kept = result.kept;
  const TrustVerdict& trust = item.offer.trust;
  if (!trust.new_key.empty()) desk_.Log("signing key of " + item.id + " " + KeyChange(trust));
  desk_.Log("installed " + item.id + " " + file.version +
            (kept.exists ? " (version " + kept.version + " kept for roll back)" : ""));
  desk_.notice(kept.exists
                   ? Fmt(Tr("%s is now version %s. The old version (%s) is kept: use \"Roll back\" to go back to it."),
                         item.name.c_str(), file.version.c_str(), kept.version.c_str())
                   : Fmt(Tr("%s %s is installed. It is switched off until you turn it on."), item.name.c_str(),
                         file.version.c_str()));
  if (result.key_lost) {
    desk_.failure(Text("The author's key of %s couldn't be saved to %s, so its next update can't be compared with it.",
                       item.name, Folders().Keys()));
  }
  desk_.reload_mods();
  std::erase_if(items_, [&](const Item& offered) { return offered.id == item.id; }); // it is no news any more
  GoOn("");
}

// However the fetching of a mod ended, the player's errand goes on here. Tell the player first why the mod isn't
// installed, unless it is one of a list.
void Updates::GoOn(const std::string& missed, bool ends_list) {
  desk_.questions.erase(Question::kOffers);
  const Errand errand = std::exchange(errand_, {});
  if (errand.then) errand.then(missed, ends_list);
}

void Updates::AskRollBack(const std::string& id) {
  return_ = {.id = id, .kept = Previous(id)};
  if (return_.kept.exists) return_.playthroughs = engine::modupdate::PlaythroughsUsing(desk_.save_places(), id);
  desk_.questions.insert(Question::kRollBack);
}

void Updates::RollBack() {
  Text error;
  if (!desk_.read_only && !desk_.take_mods(error)) return desk_.failure(error); // the question stays
  desk_.questions.erase(Question::kRollBack);
  const engine::mods::ModFolder* const mod = desk_.FindMod(return_.id);
  if (mod == nullptr) return;
  if (desk_.read_only) return desk_.failure(Text("Test run on the player's own files: nothing is changed."));
  const std::string name = mod->manifest.name;
  if (!engine::modupdate::RollBack(Folders(), return_.id, return_.kept.version, error)) {
    desk_.reload_mods();
    return desk_.failure(
        Text("Couldn't bring back %s %s: %s. Nothing was changed.", name, return_.kept.version, error));
  }
  desk_.notice(Text("%s is back to version %s.", name, return_.kept.version));
  desk_.Log("rolled back " + return_.id + " to " + return_.kept.version);
  desk_.reload_mods();
}

} // namespace launcher::modupd
