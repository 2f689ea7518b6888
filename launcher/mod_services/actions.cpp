// What comes of the player's answers to the mod updater's questions.
#include "base/text.h"
#include "engine/i18n/i18n.h"
#include "engine/mods/games.h"
#include "launcher/mod_services/mod_updater.h"
#include "platform/claim/folder_claim.h"

#include <algorithm>

namespace launcher::modupd {
namespace {

// Switches off the entries with this id, whatever its case. An entry that was off stays off, and
// an id that isn't in the list changes nothing. Only the list in memory changes, so the caller has
// to save it.
void TurnOff(engine::mods::ModList::Profile& profile, const std::string& id) {
  for (auto& [other, on] : profile.entries) on = on && !base::SameIgnoringCase(other, id);
}

} // namespace

using base::Fmt;
using engine::i18n::Text;
using engine::i18n::Tr;
using engine::modcheck::KeyFingerprint;
using engine::modupdate::TrustVerdict;

void Updater::Init(const Host& host) {
  host_ = host;
  if (!host_.read_only) {
    // Comes before FinishBrokenOff, so that the folders handed over there already name the
    // temporary folder that this launcher has claimed. A read-only host does neither and only
    // reads the choices.
    FindTempFolder();
    engine::modupdate::FinishBrokenOff(Folders());
  }
  choices_ = engine::modupdate::LoadChoices(Folders());
}

// Downloads that nobody installed go, but not those of another launcher that is open.
void Updater::FindTempFolder() {
  // The first round tries the name that is already set. Each claim that fails sets the next name,
  // tmp-2, then tmp-3, and Folders() is asked again with it. Nothing is deleted before a claim has
  // succeeded.
  for (int number = 2; !PortFolderClaim_Take(Folders().Temp().c_str()); ++number) {
    temp_folder_ = "tmp-" + std::to_string(number);
  }
  std::error_code unused;
  std::filesystem::remove_all(Folders().Temp(), unused);
}

void Updater::SaveChoices() const {
  // In a read-only run the choices still count, but only until the launcher ends.
  if (!host_.read_only) engine::modupdate::SaveChoices(Folders(), choices_);
}

bool Updater::WaitPending() const { return job_.Running(); }

void Updater::OnStart() {
  if (choices_.always) StartCheck();
}

// Starts a check now, after the first question, or not at all if a job is running. Once the player
// has answered that question, even with no, a later request starts without asking.
void Updater::RequestCheck(bool by_player) {
  if (job_.Running()) {
    // Dismiss stops the job and empties errand_, so a download that still runs for nobody is one
    // the player gave up. His wish for a check is then noted in check_next_, as the job can't take
    // it on.
    const bool was_given_up = downloading_ && !errand_.asked;
    check_next_ = by_player && was_given_up;
    if (by_player && !downloading_) ShowProgress(); // the check at the start is the player's now
    return;
  }
  errand_ = {.asked = by_player};
  if (choices_.asked) return StartCheck();
  // The request is only remembered here; AnswerCheck starts the check if the answer is yes.
  check_after_answer_ = true;
  wanted_.insert(Question::kCheck);
}

void Updater::AnswerCheck(bool yes, bool always) {
  choices_.asked = true;
  choices_.always = always;
  SaveChoices();
  wanted_.erase(Question::kCheck);
  Log(std::string("answer: ") + (!yes ? "no" : always ? "always" : "yes"));
  // The exchange clears the flag after a no as well, so that a refused check doesn't start with
  // some later answer. If no check was waiting, the answer only changes the choices.
  if (std::exchange(check_after_answer_, false) && yes) StartCheck();
}

// Remembers one version for each mod, so skipping a later one replaces the earlier entry. Only an
// errand for a list goes on from here, with the mod noted as missed.
void Updater::Skip(const Item item) { // its list may go
  choices_.skip[item.id] = item.offer.file.version;
  SaveChoices();
  Log("skip " + item.id + " " + item.offer.file.version);
  if (errand_.from_list) GoOn(Fmt(Tr("%s: %s"), item.Label().c_str(), Tr("skipped")));
}

void Updater::ConfirmKey(Item& item) {
  item.key_confirmed = true;
  Log("new signing key of " + item.id + " confirmed by the player: " + KeyFingerprint(item.offer.trust.new_key));
}

// Also works when there is no download. Both questions go with it, because Dismiss and KeepCurrent
// read download_ without looking whether it is there.
void Updater::DropDownload() {
  if (download_) DropStaged(download_->staged);
  download_.reset();
  wanted_.erase(Question::kInstall);
  wanted_.erase(Question::kRefused);
}

// What it means when the player closes a question or leaves it with its last button.
void Updater::Dismiss(Question question) {
  wanted_.erase(question);
  if (question == Question::kOffers) {
    // Leaving the offers ends the whole errand, including a wish to turn a mod on after its
    // installation. A list goes through EndList instead.
    job_.Stop();
    if (errand_.from_list) return EndList();
    errand_ = {};
  } else if (question == Question::kInstall || question == Question::kRefused) {
    // Copied first, because DropDownload destroys the item that the name comes from.
    const std::string name = download_->item.Label();
    DropDownload();
    GoOn(Fmt(Tr("%s: %s"), name.c_str(), Tr("Cancelled.")));
  }
}

// Needs a download, and copies its item before dropping it. The text handed to GoOn isn't empty,
// so a mod that was waiting for this one isn't turned on.
void Updater::KeepCurrent() {
  const Item item = download_->item;
  DropDownload();
  const std::string kept = Fmt(Tr("Kept %s %s: the update was not installed, so your saves can still use it."),
                               item.name.c_str(), item.version.c_str());
  if (!errand_.from_list) host_.notice(kept);
  Log("kept the current version of " + item.id + " (playthroughs use it)");
  GoOn(kept);
}

// A mod of that id may have been on before it was deleted. The new one mustn't be, whenever the launcher is killed.
// Gives the lists as they were, if it was deleted.
std::optional<engine::mods::ModList> Updater::ForgetIfDeleted(const std::string& id) {
  host_.reload_mods();
  // A mod that is still there after the reload is being updated, so its ticks stay. The empty
  // result tells FinishInstall that there are no lists to put back.
  if (FindMod(id) != nullptr) return std::nullopt;
  engine::mods::ModList before = *host_.mod_list;
  for (engine::mods::ModList::Profile& profile : host_.mod_list->profiles) TurnOff(profile, id);
  host_.save_mod_list();
  return before;
}

// Installs the staged download and then lets the errand go on. The steps before Install can be
// undone: if it fails, the lists are put back and the staged files dropped.
void Updater::FinishInstall() {
  if (Text why; host_.mods_locked(why)) return host_.failure(why); // the question stays
  // Moved out, so that download_ is empty when GoOn fetches the next mod of a list, while `item`
  // and `file` below still refer to something that lives until the end of this method.
  const Download download = *std::exchange(download_, std::nullopt);
  wanted_.erase(Question::kInstall);
  const Item& item = download.item;
  const engine::modcheck::UpdateFile& file = item.offer.file;
  std::optional<engine::mods::ModList> lists_before = ForgetIfDeleted(item.id);
  const engine::modupdate::InstallResult result = engine::modupdate::Install(
      Folders(), download.staged, item.id, item.is_new ? std::nullopt : std::optional(item.version), file.public_key);
  if (!result.ok) {
    if (lists_before) {
      *host_.mod_list = *std::move(lists_before);
      host_.save_mod_list();
    }
    const Text failure("Couldn't install %s: %s. Nothing was changed.", item.name, result.error);
    if (!errand_.from_list) host_.failure(failure);
    // Must come before GoOn, which empties errand_ and with it the wish that GiveUpPlay looks for.
    GiveUpPlay();
    Log("install failed: " + result.error.English());
    DropStaged(download.staged);
    host_.reload_mods(); // another launcher may have changed it
    return GoOn(failure.Words());
  }

  tools_.Accept(item.id, download.remarks);
  const engine::modupdate::PreviousInfo& kept = result.kept;
  const TrustVerdict& trust = item.offer.trust;
  if (!trust.new_key.empty()) {
    const bool announced = trust.kind == TrustVerdict::planned_change;
    Log("signing key of " + item.id + " changed from " +
        (trust.old_key.empty() ? "an unknown one" : KeyFingerprint(trust.old_key)) + " to " +
        KeyFingerprint(trust.new_key) + (announced ? " (announced by the old key)" : " (confirmed by the player)"));
  }
  Log("installed " + item.id + " " + file.version +
      (kept.exists ? " (version " + kept.version + " kept for roll back)" : ""));
  host_.notice(kept.exists
                   ? Fmt(Tr("%s is now version %s. The old version (%s) is kept: use \"Roll back\" to go back to it."),
                         item.name.c_str(), file.version.c_str(), kept.version.c_str())
                   : Fmt(Tr("%s %s is installed. It is switched off until you turn it on."), item.name.c_str(),
                         file.version.c_str()));
  // The installation stands even so; the player is only told what the next update will lack.
  if (result.key_lost) {
    host_.failure(Text("The author's key of %s couldn't be saved to %s, so its next update can't be compared with it.",
                       item.name, Folders().Keys()));
  }
  host_.reload_mods();
  std::erase_if(items_, [&](const Item& offered) { return offered.id == item.id; }); // it is no news any more
  // An empty text means installed: a list fetches its next mod, and a single errand turns on the
  // mod that was waiting, if there is one.
  GoOn("");
}

// However the fetching of a mod ended, the player's errand goes on here. `missed` tells why the mod isn't installed; it
// is empty for one that is. For a list the window at its end says it, otherwise the caller has.
void Updater::GoOn(const std::string& missed) {
  wanted_.erase(Question::kOffers);
  if (errand_.from_list) {
    if (!missed.empty()) errand_.missed.push_back(missed);
    return FetchNextOfList();
  }
  // Emptied before TurnOn, as TurnsOn counts a wish in errand_ as still waiting and would hold up
  // the game.
  const Errand errand = std::exchange(errand_, {});
  if (missed.empty() && errand.turn_on) TurnOn(*errand.turn_on);
}

// The player learns why a mod that he wants on can't be had, before any game starts without it.
void Updater::GiveUpPlay() const {
  if (errand_.turn_on) host_.give_up_play();
}

PreviousInfo Updater::Previous(const std::string& id) const { return engine::modupdate::Previous(Folders(), id); }

void Updater::AskRollBack(const std::string& id) {
  return_ = {.id = id, .kept = Previous(id)};
  // The playthroughs matter only if there is a version to go back to. The question is put in
  // either case, with kept.exists telling which it is.
  if (return_.kept.exists) return_.playthroughs = engine::modupdate::PlaythroughsUsing(host_.save_places(), id);
  wanted_.insert(Question::kRollBack);
}

void Updater::RollBack() {
  Text error;
  // A read-only run skips the lock, since it changes nothing and ends with its own message below.
  if (!host_.read_only && host_.mods_locked(error)) return host_.failure(error); // the question stays
  wanted_.erase(Question::kRollBack);
  const engine::mods::ModFolder* const mod = FindMod(return_.id);
  if (mod == nullptr) return;
  if (host_.read_only) return host_.failure(Text("Test run on the player's own files: nothing is changed."));
  // A copy, because reload_mods may replace the folders that `mod` points into, and the name is
  // needed after it.
  const std::string name = mod->manifest.name;
  if (!engine::modupdate::RollBack(Folders(), return_.id, return_.kept.version, error)) {
    host_.reload_mods();
    return host_.failure(
        Text("Couldn't bring back %s %s: %s. Nothing was changed.", name, return_.kept.version, error));
  }
  host_.notice(Text("%s is back to version %s.", name, return_.kept.version));
  Log("rolled back " + return_.id + " to " + return_.kept.version);
  host_.reload_mods();
}

void Updater::BeginTurnOn(const std::string& id) {
  // Pressing again while the player's answer about this mod is awaited doesn't start a second
  // check.
  if (tools_.IsPending(id, modtools::Tools::Pending::kToGoOn)) return;
  // The wish keeps the profile that is active now. If the player switches to another one before
  // the check ends, the mod still goes on where he asked for it.
  tools_.BeforeOn(id, [this, wish = Wish{id, host_.mod_list->active}](bool may_go_on) {
    if (may_go_on) TurnOn(wish);
  });
}

bool Updater::IsOn(const std::string& id, const std::string& profile) const {
  const engine::mods::ModList::Profile* const list = host_.mod_list->Find(profile);
  return list != nullptr && std::ranges::any_of(list->entries, [&](const auto& entry) {
           return entry.second && base::SameIgnoringCase(entry.first, id);
         });
}

// A mod can be on its way to being turned on in three places: in a check, in the question about
// its needs, or in a fetch that is to end with it. ReadyToPlay holds the game back for each.
bool Updater::TurnsOn() const { return tools_.HasPending() || wanted_.contains(Question::kNeeds) || errand_.turn_on; }

// Those that are on, and those with which the playthrough goes on whatever the list says.
std::vector<std::string> Updater::UncheckedMods() const {
  const std::vector<std::string> in_playthrough = host_.playthrough_mods();
  const std::string target = host_.target();
  std::vector<engine::mods::Message> unused;
  std::vector<std::string> unchecked;
  // Looks at the folder itself and not at host_.mods, which may be older than the files.
  for (const engine::mods::ModFolder& mod : engine::mods::FindMods(host_.mods_folder, unused)) {
    const std::string& id = mod.manifest.id;
    // A playthrough's mod that was refused stays in the playthrough, so without left_out_ it would
    // be listed again at every call and the game would never start. A mod that is on in the list
    // counts even if it was left out.
    const bool is_used = IsOn(id, host_.mod_list->active) ||
                         (engine::mods::ContainsId(in_playthrough, id) && !engine::mods::ContainsId(left_out_, id));
    if (!is_used || mod.texture_pack || !engine::mods::SupportsGame(mod.manifest, target)) continue;
    if (!tools_.WasChecked(mod)) unchecked.push_back(id);
  }
  return unchecked;
}

void Updater::CheckBeforePlay(const std::string& id) {
  using Use = modtools::Tools::Use;
  // Worked out anew at each call, as the player may change the list while the check runs. Being on
  // in the list goes before being in the playthrough.
  const auto use = [this, id]() -> std::optional<Use> {
    if (IsOn(id, host_.mod_list->active)) return Use::kIsOn;
    if (engine::mods::ContainsId(host_.playthrough_mods(), id)) return Use::kPlaythrough;
    return std::nullopt;
  };
  tools_.BeforePlay(id, use, [this, id, use](bool may_be_used) {
    const std::optional<Use> used = use();
    // If the mod is no longer used by now, a refusal has nothing left to change.
    if (may_be_used || !used) return;
    left_out_.push_back(id);
    // A mod that only the playthrough uses has no tick to take away; left_out_ alone tells of it.
    if (used != Use::kIsOn) return;
    TurnOff(host_.mod_list->Active(), id);
    host_.save_mod_list();
  });
}

// Meant to be called until it returns true. The first call starts the checks, those that follow
// return false while one is pending, and the call after the last answer finds nothing unchecked
// and lets the game start.
bool Updater::ReadyToPlay() {
  if (TurnsOn() || host_.read_only) return !TurnsOn(); // a list that can't be changed is used as it is
  const std::vector<std::string> unchecked = UncheckedMods();
  if (!unchecked.empty()) host_.reload_mods(); // their folders may have changed since
  for (const std::string& id : unchecked) CheckBeforePlay(id);
  if (TurnsOn()) return false;
  left_out_.clear(); // the next game asks anew
  return true;
}

// The mod is checked already.
void Updater::TurnOn(const Wish& wish) {
  const engine::mods::ModFolder* const mod = FindMod(wish.id);
  const engine::mods::ModList::Profile* const list = host_.mod_list->Find(wish.profile);
  if (mod == nullptr || list == nullptr) return; // removed since
  // Taken from the profile of the wish, which needn't be the active one.
  std::vector<std::string> on_ids;
  for (const auto& [other, on] : list->entries) {
    if (on) on_ids.push_back(other);
  }
  engine::mods::Requirements requirements =
      engine::mods::ResolveRequirements(*mod, *host_.mods, on_ids, host_.target());
  // Only a mod without needs or problems goes on at once. Otherwise needs_ is filled from scratch
  // and the player decides.
  if (requirements.needed.empty() && requirements.missing.empty() && requirements.problems.empty()) {
    return TurnOnNow(wish, {});
  }
  needs_ = {.wish = wish, .name = mod->manifest.name};
  for (const engine::mods::ModFolder* const needed : requirements.needed) {
    needs_.also_turn_on.push_back(needed->manifest.id);
  }
  needs_.missing = std::move(requirements.missing);
  needs_.problems = std::move(requirements.problems);
  wanted_.insert(Question::kNeeds);
}

void Updater::TurnOnWithNeeds() {
  wanted_.erase(Question::kNeeds);
  CheckNeeded(needs_, 0);
}

// All go on together, or none does.
void Updater::CheckNeeded(const Needs& needs, std::size_t next) {
  // Checks one mod after the other. With two needed mods it runs with `next` 0, 1 and 2, and only
  // the last call changes the list. A refusal at 0 or 1 ends the chain before anything is ticked.
  if (next == needs.also_turn_on.size()) return TurnOnNow(needs.wish, needs.also_turn_on);
  tools_.BeforeOn(needs.also_turn_on[next], [this, needs, next](bool may_go_on) {
    if (may_go_on) return CheckNeeded(needs, next + 1);
    host_.notice(Text("%s stays off: it needs %s, which was kept off.", needs.wish.id, needs.also_turn_on[next]));
  });
}

void Updater::TurnOnNow(const Wish& wish, const std::vector<std::string>& also_turn_on) {
  if (host_.mod_list->Find(wish.profile) == nullptr) return;
  const std::string& id = wish.id;
  engine::mods::ModList::Profile& profile = host_.mod_list->Named(wish.profile);
  for (auto& [other, on] : profile.entries) {
    // Ticks only entries that the profile already has, and leaves on what was on. The sorting
    // comes after it, so that it sees the new ticks, and one save covers both.
    on = on || base::SameIgnoringCase(other, id) || engine::mods::ContainsId(also_turn_on, other);
  }
  engine::mods::OrderResult order;
  const bool moved = SortProfile(profile, *host_.mods, &order);
  host_.save_mod_list();

  const int count = static_cast<int>(also_turn_on.size());
  std::vector<Text> told = {count == 0 ? Text("Turned on %s.", id)
                                       : Text("Turned on %s and the %d mod(s) it needs.", id, count)};
  if (moved) told.push_back(Text("The list was put in a working order."));
  if (!order.stuck.empty()) {
    told.push_back(Text("Some mods each want to come after the other, so their order is yours to decide."));
  }
  (count == 0 ? host_.aside : host_.notice)(Text::Joined(std::move(told), " ")); // the tick is the answer
  Log("turned on " + id + (count == 0 ? "" : " + " + std::to_string(count) + " required"));
}

void Updater::FetchNeeded(const engine::mods::Requirements::Missing& missing) {
  wanted_.erase(Question::kNeeds);
  // The wish is for the mod that needs the missing one, not for the one being fetched. If A needs
  // B, B is installed switched off, then GoOn calls TurnOn for A, which looks at the needs again
  // and now can offer to turn on B too.
  errand_ = {.asked = true, .turn_on = needs_.wish};
  StartFetchNew(missing.id, missing.link);
}

// Saves only if something moved. Without `report` it says nothing, not even about mods whose order
// can't be settled.
void Updater::SortList(bool report) {
  engine::mods::OrderResult order;
  const bool moved = SortProfile(host_.mod_list->Active(), *host_.mods, &order);
  if (moved) host_.save_mod_list();
  if (!report) return;
  host_.notice(moved ? Text("The mod list was put in a working order (requirements first, then \"after\" / \"before\", "
                            "then priority).")
                     : Text("The mod list already is in a working order."));
  if (!order.stuck.empty()) {
    host_.notice(Text("Some mods each want to come after the other; their order is yours to decide."));
  }
}

} // namespace launcher::modupd
