/*
 * Runs the jobs that ask for updates and download them, and decides what the player sees of their
 * results. Asking fills `items_` by way of `StartAsking` and `TakeOffers`; a download fills
 * `download_` by way of `StartDownload`, `FetchDownload` and `TakeOutcome`, and then waits there
 * for an answer. Both kinds share `job_`, and `downloading_` tells them apart. The job's work runs
 * apart from the UI and hands back an `Outcome`, which `Poll` takes over, so `Poll` has to be
 * called again and again. `errand_` says who is waiting, and so whether an end opens a window,
 * gives a notice or goes on with a list.
 */
#include "launcher/mod_services/updates.h"

#include "base/text.h"
#include "engine/i18n/i18n.h"
#include "platform/claim/folder_claim.h"

#include <algorithm>

namespace launcher::modupd {

using base::Fmt;
using engine::i18n::Text;
using engine::i18n::Tr;
using engine::modupdate::HostOf;
using engine::modupdate::TrustVerdict;

namespace {

// The item holds what the job needs to know about the mod, so the job doesn't have to look into
// the mod list. The offer and the two flags keep their defaults until a job or the player sets
// them.
Updates::Item ItemOf(const engine::mods::ModFolder& mod) {
  const engine::mods::Manifest& manifest = mod.manifest;
  return {.id = manifest.id,
          .name = manifest.name,
          .version = manifest.version,
          .folder = mod.folder,
          .author_key = manifest.author_key,
          .updates = manifest.updates};
}

} // namespace

std::string Updates::Item::Label() const { return (name.empty() ? id : name) + TagText(offer.file.games); }

bool Updates::Item::CanBeSkipped() const { return IsNews() && offer.trust.kind != TrustVerdict::refused; }

// The key matters only for an offer that is news and not refused. A different key blocks the
// download until `key_confirmed` is set; every other remaining verdict lets it through at once.
bool Updates::Item::CanBeDownloaded() const {
  return CanBeSkipped() && (offer.trust.kind != TrustVerdict::different_key || key_confirmed);
}

// The order matters: after a failed request `newer` says nothing, so the error comes first. The
// end is reached in just the cases where `CanBeSkipped` is true, which includes a different key
// that still awaits the player's word.
std::string Updates::Item::WhyNothing() const {
  const std::string label = Label();
  if (!offer.error.empty()) return Missed(label, offer.error);
  if (!offer.newer) return Fmt(Tr("%s %s: you have the newest version."), label.c_str(), version.c_str());
  if (offer.trust.kind == TrustVerdict::refused) return Missed(label, offer.trust.text);
  return {};
}

void Updates::Init() {
  if (!desk_.read_only) {
    // The folder has to be settled first, because `Folders()` passes its name on to the work that
    // is finished next. A read-only run does neither and only loads the choices.
    FindTempFolder();
    engine::modupdate::FinishBrokenOff(Folders());
  }
  choices_ = engine::modupdate::LoadChoices(Folders());
}

// Finds a folder for downloads that no other open launcher uses, and removes what was never installed from it.
void Updates::FindTempFolder() {
  // `Folders()` is built anew for each try, so it picks up the name set in the body. If "tmp" and
  // "tmp-2" are taken, the tries are "tmp", "tmp-2" and "tmp-3".
  for (int number = 2; !PortFolderClaim_Take(Folders().Temp().c_str()); ++number) {
    temp_folder_ = "tmp-" + std::to_string(number);
  }
  std::error_code unused;
  // Only the claim above makes it right to empty the folder: before it, another launcher's
  // download could be lying there. A failure goes into the error code and is ignored.
  std::filesystem::remove_all(Folders().Temp(), unused);
}

void Updates::StartCheck() {
  if (job_.Running()) return;
  std::vector<Item> items;
  for (const engine::mods::ModFolder& mod : *desk_.mods) {
    if (!mod.texture_pack && !mod.manifest.updates.empty()) items.push_back(ItemOf(mod));
  }
  desk_.Log("checking " + std::to_string(items.size()) + " mod(s) for updates (the player said yes)");
  StartAsking(std::move(items));
}

void Updates::Fetch(const std::string& id, const std::string& updates, Errand errand) {
  const engine::mods::ModFolder* const mod = desk_.FindMod(id);
  // An unknown mod gets an empty version, folder and author key, and the name that the errand
  // brought. That name has to be read before `errand` is moved away below.
  Item item = mod != nullptr ? ItemOf(*mod) : Item{.id = id, .name = errand.name, .is_new = true};
  item.updates = updates;
  desk_.Log("asking " + HostOf(updates) + " for " + id + " (the player said yes)");
  errand_ = std::move(errand);
  errand_.asked = true;
  errand_.name = item.name;
  StartAsking({std::move(item)}); // in place of a check that nobody asked for
}

void Updates::StartAsking(std::vector<Item> items) {
  items_.clear();
  downloading_ = check_next_ = false;
  // With nothing to ask about, no progress window opens. The job still runs, and its empty result
  // ends as a notice in `TakeOffers`.
  if (errand_.asked && !items.empty()) ShowProgress();
  job_.Start([this, items = std::move(items)](const StopFlag& stop) -> JobEnd<Outcome> {
    const engine::modupdate::KeyStore keys = engine::modupdate::LoadKeys(Folders());
    Outcome outcome;
    for (const Item& item : items) {
      desk_.Log("asking " + HostOf(item.updates) + " about " + item.id);
      outcome.items.push_back(item);
      outcome.items.back().offer =
          engine::modupdate::FetchOffer(item.updates, item.id, item.version, item.folder, item.author_key, keys,
                                        desk_.rules, [&] { return stop.load(); });
      // A stop throws away the offers gathered so far, so a half-finished check is never shown as
      // a whole one.
      if (stop) return JobStopped{};
    }
    return outcome;
  });
}

// Shows the player what the running job does, and later its result.
void Updates::ShowProgress() {
  errand_.asked = true;
  desk_.questions.insert(Question::kOffers);
}

void Updates::StartDownload(const Item& item) {
  if (job_.Running() || !item.CanBeDownloaded()) return;
  if (desk_.read_only) {
    return desk_.failure(Text("Test run on the player's own files: nothing is downloaded or installed."));
  }
  DropDownload();
  const engine::modcheck::UpdateFile& file = item.offer.file;
  desk_.Log("downloading " + item.id + " " + file.version + " from " + HostOf(file.url));
  downloading_ = true;
  // Both counters are set before the job starts, because its thread writes `done_bytes_` from then
  // on.
  done_bytes_ = 0;
  total_bytes_ = file.size;
  errand_.name = item.name;
  ShowProgress();
  engine::modupdate::Update update = {
      .old_folder = item.folder, .installed = *desk_.mods, .list = desk_.mod_list->Active(), .rules = desk_.rules};
  // The save places and the disc path are fetched here, on the calling thread, and the job gets
  // its own copies.
  job_.Start([this, item, save_places = desk_.save_places(), disc = desk_.disc_path(),
              update = std::move(update)](const StopFlag& stop) {
    return Outcome{.download = FetchDownload(item, save_places, disc, update, stop)};
  });
}

Updates::Download Updates::FetchDownload(const Item& item, const std::vector<SavePlace>& save_places,
                                         const std::string& disc, engine::modupdate::Update update,
                                         const StopFlag& stop) {
  Download download{.item = item};
  download.staged =
      engine::modupdate::Download(Folders(), item.offer, desk_.rules, [&](std::uint64_t done, std::uint64_t) {
        done_bytes_ = done;
        // Returning false breaks the download off, so a stop takes effect while the data is still
        // coming in.
        return !stop;
      });
  if (!download.staged.ok) {
    DropStaged(download.staged);
    return download;
  }
  download.remarks = modtools::RemarksIn(download.staged.report);
  // No playthrough can depend on a mod that was never installed, so a new one skips the analysis
  // and keeps an empty change.
  if (!item.is_new) {
    update.new_folder = download.staged.mod;
    download.playthroughs = engine::modupdate::PlaythroughsUsing(save_places, item.id);
    std::string unused;
    desk_.tools.WithDisc(
        download.playthroughs.empty() ? "" : disc, stop, unused, [&](const engine::mods::LoadOptions* load) {
          // `load` can be null. The analysis runs all the same, only without the disc.
          if (load != nullptr) update.disc = load->disc;
          download.change = engine::modupdate::Analyse(update, download.playthroughs, [&] { return stop.load(); });
        });
  }
  return download;
}

// Both parts are needed. A change of game data with one playthrough that asks and one that goes on
// gives true; if both go on, it gives false and `DrawInstall` shows only a note.
bool Updates::Download::ConcernsSaves() const {
  using engine::modupdate::Playthrough;
  return change.affects_saves && std::ranges::any_of(playthroughs, [](const Playthrough& playthrough) {
           return playthrough.answer != Playthrough::kGoesOn;
         });
}

void Updates::Poll() {
  job_.Take([this](Outcome outcome) { TakeOutcome(std::move(outcome)); },
            [this](const engine::i18n::Text& text) {
              desk_.Log("failed: " + text.English());
              if (!errand_.of_list) desk_.failure(text);
              // This has to come before `GoOn`, which ends the errand that `GiveUpPlay` looks at.
              GiveUpPlay();
              std::error_code unused;
              // `exchange` reads the flag and clears it in one step. The folder is emptied only
              // after a download, since asking puts nothing there.
              if (std::exchange(downloading_, false)) std::filesystem::remove_all(Folders().Temp(), unused);
              GoOn(Missed(errand_.name, text.Words()));
            },
            [this] { GoOn(Missed(errand_.name, Tr("Cancelled."))); });
  // A check that had to wait for the job is asked for once, as soon as nothing runs any more.
  if (!job_.Running() && std::exchange(check_next_, false)) RequestCheck();
}

void Updates::TakeOutcome(Outcome outcome) {
  downloading_ = false;
  if (!outcome.download) {
    items_ = std::move(outcome.items);
    return TakeOffers();
  }
  download_ = std::move(outcome.download);
  const engine::modupdate::Staged& staged = download_->staged;
  desk_.Log(staged.ok ? "download checked: ok (" + staged.scan + ")" : "download refused: " + staged.error);
  desk_.questions.erase(Question::kOffers);
  if (!errand_.asked) return DropDownload(); // the player has closed the window
  if (!staged.ok) GiveUpPlay();
  // A good download always leads to a question. A failed one gets its own window only outside a
  // list; in a list, the reason goes to `GoOn`.
  if (staged.ok || !errand_.of_list) {
    desk_.questions.insert(staged.ok ? Question::kInstall : Question::kRefused);
    return;
  }
  // The reason is put together first, because `DropDownload` does away with the download that it
  // is read from.
  const std::string why = Missed(download_->item.Label(), Tr(staged.error.c_str()));
  DropDownload();
  GoOn(why);
}

// Shows the result of a check that the player asked for, and of the one at the start if it found something. A mod of a
// list is shown only if it can be installed.
void Updates::TakeOffers() {
  // A job from `Fetch` has exactly one item, so the front one is the mod that the errand waits
  // for.
  const std::string nothing = items_.empty() ? "" : items_.front().WhyNothing();
  if (!nothing.empty()) {
    if (errand_.of_list) return GoOn(nothing);
    GiveUpPlay();
  }
  const auto is_news = [this](const Item& item) {
    const auto skipped = choices_.skip.find(item.id);
    // A skip holds for one version only. After skipping 1.2 the mod stays quiet while 1.2 is
    // offered, and counts as news again with 1.3. If the player asked, the window opens below
    // regardless of skips.
    return item.IsNews() && (skipped == choices_.skip.end() || skipped->second != item.offer.file.version);
  };
  if (!items_.empty() && (errand_.asked || std::ranges::any_of(items_, is_news))) {
    desk_.questions.insert(Question::kOffers);
    return;
  }
  desk_.questions.erase(Question::kOffers);
  desk_.notice(Text("All your mods with an update link are up to date, or nothing could be checked."));
}

bool Updates::Offers(const std::string& id, std::string& version, std::string* text) const {
  const engine::mods::ModFolder* const mod = desk_.FindMod(id);
  const auto item = std::ranges::find_if(items_, [&](const Item& known) {
    // The folder and version must still be those that the job saw. After an install or a way back
    // the old item no longer matches, so a stale offer isn't reported.
    const bool is_for_mod = mod != nullptr && mod->folder == known.folder && mod->manifest.version == known.version;
    return is_for_mod && known.IsNews();
  });
  if (item == items_.end()) return false;
  version = item->offer.file.version;
  // `text` is written only for a refused offer and otherwise left as it was, so the caller should
  // start with an empty one. `version` is likewise set only when the result is true.
  if (text != nullptr && item->offer.trust.kind == TrustVerdict::refused) *text = item->offer.trust.text;
  return true;
}

} // namespace launcher::modupd
