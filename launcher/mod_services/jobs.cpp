// What the mod updater does in the background: it asks authors' servers for newer versions and fetches one of them.
#include "base/text.h"
#include "engine/i18n/i18n.h"
#include "launcher/mod_services/mod_updater.h"

#include <algorithm>

namespace launcher::modupd {

using base::Fmt;
using engine::i18n::Text;
using engine::i18n::Tr;
using engine::modupdate::HostOf;
using engine::modupdate::TrustVerdict;

bool Updater::Item::CanBeSkipped() const {
  return offer.error.empty() && offer.newer && offer.trust.kind != TrustVerdict::refused;
}

bool Updater::Item::CanBeDownloaded() const {
  return CanBeSkipped() && (offer.trust.kind != TrustVerdict::different_key || key_confirmed);
}

std::string Updater::Item::WhyNothing() const {
  const std::string label = Label();
  if (!offer.error.empty()) return Fmt(Tr("%s: %s"), label.c_str(), offer.error.c_str());
  if (!offer.newer) return Fmt(Tr("%s %s: you have the newest version."), label.c_str(), version.c_str());
  if (offer.trust.kind == TrustVerdict::refused) return Fmt(Tr("%s: %s"), label.c_str(), offer.trust.text.c_str());
  return {};
}

Updater::Item Updater::ItemOf(const engine::mods::ModFolder& mod) {
  const engine::mods::Manifest& manifest = mod.manifest;
  return {.id = manifest.id,
          .name = manifest.name,
          .version = manifest.version,
          .folder = mod.folder,
          .author_key = manifest.author_key,
          .updates = manifest.updates};
}

void Updater::StartCheck() {
  if (job_.Running()) return;
  std::vector<Item> items;
  for (const engine::mods::ModFolder& mod : *host_.mods) {
    if (!mod.texture_pack && !mod.manifest.updates.empty()) items.push_back(ItemOf(mod));
  }
  Log("checking " + std::to_string(items.size()) + " mod(s) for updates (the player said yes)");
  StartAsking(std::move(items));
}

void Updater::StartFetchNew(const std::string& id, const std::string& updates) {
  const engine::mods::ModFolder* const mod = FindMod(id);
  Item item = mod != nullptr ? ItemOf(*mod) : Item{.id = id, .name = id, .is_new = true};
  const auto listed = std::ranges::find(import_plan_.rows, id, [](const auto& row) { return row.mod.id; });
  if (item.is_new && listed != import_plan_.rows.end() && !listed->mod.name.empty()) item.name = listed->mod.name;
  item.updates = updates;
  Log("asking " + HostOf(updates) + " for " + id + " (the player said yes)");
  errand_.name = item.name;
  StartAsking({std::move(item)}); // in place of a check that nobody asked for
}

void Updater::StartAsking(std::vector<Item> items) {
  items_.clear();
  downloading_ = check_next_ = false;
  if (errand_.asked && !items.empty()) ShowProgress();
  job_.Start([this, items = std::move(items)](const StopFlag& stop) -> JobEnd<Outcome> {
    const engine::modupdate::KeyStore keys = engine::modupdate::LoadKeys(Folders());
    Outcome outcome;
    for (const Item& item : items) {
      Log("asking " + HostOf(item.updates) + " about " + item.id);
      outcome.items.push_back(item);
      outcome.items.back().offer =
          engine::modupdate::FetchOffer(item.updates, item.id, item.version, item.folder, item.author_key, keys,
                                        host_.rules, [&] { return stop.load(); });
      if (stop) return JobStopped{};
    }
    return outcome;
  });
}

// From now on the player waits for what comes of the job.
void Updater::ShowProgress() {
  errand_.asked = true;
  wanted_.insert(Question::kOffers);
}

void Updater::StartDownload(const Item& item) {
  if (job_.Running() || !item.CanBeDownloaded()) return;
  if (host_.read_only) {
    return host_.failure(Text("Test run on the player's own files: nothing is downloaded or installed."));
  }
  DropDownload();
  const engine::modcheck::UpdateFile& file = item.offer.file;
  Log("downloading " + item.id + " " + file.version + " from " + HostOf(file.url));
  downloading_ = true;
  done_bytes_ = 0;
  total_bytes_ = file.size;
  errand_.name = item.name;
  ShowProgress();
  engine::modupdate::Update update = {
      .old_folder = item.folder, .installed = *host_.mods, .list = host_.mod_list->Active(), .rules = host_.rules};
  job_.Start([this, item, save_places = host_.save_places(), disc = tools_.DiscPath(),
              update = std::move(update)](const StopFlag& stop) {
    return Outcome{.download = FetchDownload(item, save_places, disc, update, stop)};
  });
}

Updater::Download Updater::FetchDownload(const Item& item, const std::vector<SavePlace>& save_places,
                                         const std::string& disc, engine::modupdate::Update update,
                                         const StopFlag& stop) {
  Download download{.item = item};
  download.staged =
      engine::modupdate::Download(Folders(), item.offer, host_.rules, [&](std::uint64_t done, std::uint64_t) {
        done_bytes_ = done;
        return !stop;
      });
  if (!download.staged.ok) {
    DropStaged(download.staged);
    return download;
  }
  download.remarks = modtools::RemarksIn(download.staged.report);
  if (!item.is_new) {
    update.new_folder = download.staged.mod;
    download.playthroughs = engine::modupdate::PlaythroughsUsing(save_places, item.id);
    std::string unused;
    tools_.WithDisc(
        download.playthroughs.empty() ? "" : disc, stop, unused, [&](const engine::mods::LoadOptions* load) {
          if (load != nullptr) update.disc = load->disc;
          download.change = engine::modupdate::Analyse(update, download.playthroughs, [&] { return stop.load(); });
        });
  }
  return download;
}

bool Updater::Download::ConcernsSaves() const {
  using engine::modupdate::Playthrough;
  return change.affects_saves && std::ranges::any_of(playthroughs, [](const Playthrough& playthrough) {
           return playthrough.answer != Playthrough::kGoesOn;
         });
}

void Updater::Poll() {
  job_.Take([this](Outcome outcome) { TakeOutcome(std::move(outcome)); },
            [this](const engine::i18n::Text& text) {
              const std::string sentence = text.Words();
              Log("failed: " + text.English());
              if (!errand_.from_list) host_.failure(text);
              GiveUpPlay();
              std::error_code unused;
              if (std::exchange(downloading_, false)) std::filesystem::remove_all(Folders().Temp(), unused);
              GoOn(Fmt(Tr("%s: %s"), errand_.name.c_str(), sentence.c_str()));
            },
            [this] { GoOn(Fmt(Tr("%s: %s"), errand_.name.c_str(), Tr("Cancelled."))); });
  if (!job_.Running() && std::exchange(check_next_, false)) RequestCheck(true);
  UseScriptAnswers();
}

void Updater::TakeOutcome(Outcome outcome) {
  downloading_ = false;
  if (!outcome.download) {
    items_ = std::move(outcome.items);
    return TakeOffers();
  }
  download_ = std::move(outcome.download);
  const engine::modupdate::Staged& staged = download_->staged;
  Log(staged.ok ? "download checked: ok (" + staged.scan + ")" : "download refused: " + staged.error);
  wanted_.erase(Question::kOffers);
  if (!errand_.asked) return DropDownload(); // the player has closed the window
  if (!staged.ok) GiveUpPlay();
  if (staged.ok || !errand_.from_list) {
    wanted_.insert(staged.ok ? Question::kInstall : Question::kRefused);
    return;
  }
  const std::string why = Fmt(Tr("%s: %s"), download_->item.Label().c_str(), Tr(staged.error.c_str()));
  DropDownload();
  GoOn(why);
}

// What the player asked for is always shown, the check at the start only when it found something. Of a list, only what
// can be installed is a question.
void Updater::TakeOffers() {
  const std::string nothing = items_.empty() ? "" : items_.front().WhyNothing();
  if (!nothing.empty()) {
    if (errand_.from_list) return GoOn(nothing);
    GiveUpPlay();
  }
  const auto is_news = [this](const Item& item) {
    const auto skipped = choices_.skip.find(item.id);
    return item.offer.error.empty() && item.offer.newer &&
           (skipped == choices_.skip.end() || skipped->second != item.offer.file.version);
  };
  if (!items_.empty() && (errand_.asked || std::ranges::any_of(items_, is_news))) {
    wanted_.insert(Question::kOffers);
    return;
  }
  wanted_.erase(Question::kOffers);
  host_.notice(Text("All your mods with an update link are up to date, or nothing could be checked."));
}

bool Updater::Offers(const std::string& id, std::string& version, std::string* text) const {
  const engine::mods::ModFolder* const mod = FindMod(id);
  const auto item = std::ranges::find_if(items_, [&](const Item& known) {
    const bool is_for_mod = mod != nullptr && mod->folder == known.folder && mod->manifest.version == known.version;
    return is_for_mod && known.offer.error.empty() && known.offer.newer;
  });
  if (item == items_.end()) return false;
  version = item->offer.file.version;
  if (text != nullptr && item->offer.trust.kind == TrustVerdict::refused) *text = item->offer.trust.text;
  return true;
}

} // namespace launcher::modupd
