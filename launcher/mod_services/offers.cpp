// The mod updater's windows about an update: what is offered, what was downloaded, and what that means for saves.
#include "base/text.h"
#include "engine/i18n/i18n.h"
#include "launcher/look/widgets.h"
#include "launcher/mod_services/mod_updater.h"
#include "launcher/mod_services/ui.h"

#include <algorithm>

namespace launcher::modupd {

using base::Fmt;
using engine::i18n::Tr;
using engine::i18n::TrLater;
using engine::modcheck::KeyFingerprint;
using engine::modupdate::HostOf;
using engine::modupdate::PermissionText;
using engine::modupdate::Playthrough;
using engine::modupdate::TrustVerdict;

namespace {

// Kinds that leave the switch by `break` end at `kGood`. A new kind therefore needs a case of its
// own, or it would be shown in the colour of a key that is in order.
const ImVec4& ColourOf(TrustVerdict::Kind kind) {
  switch (kind) {
  case TrustVerdict::refused:
    return kBad;
  case TrustVerdict::first_use:
  case TrustVerdict::different_key:
    return kWarn;
  case TrustVerdict::same_key:
  case TrustVerdict::planned_change:
    break;
  }
  return kGood;
}

// `added` are those that the installed version doesn't have; `new_text` tells of one.
void DrawPermissions(const Ui& ui, const std::vector<std::string>& codes, const std::vector<std::string>& added,
                     const char* new_text) {
  // Goes through `codes` alone: a code that stands only in `added` gets no line here.
  for (const std::string& code : codes) {
    if (std::ranges::find(added, code) != added.end()) {
      WrappedText(kBad, Fmt(Tr(new_text), PermissionText(code).c_str()));
    } else {
      ui.Note("  " + PermissionText(code));
    }
  }
  if (codes.empty()) ui.Note(Tr("  nothing beyond changing a few files"));
}

// Starts with a line break so that several results can simply be joined after a sentence. Place
// "Slot 2", title "Rome", version "1.2" and kept numbers give "- Slot 2 (Rome, version 1.2, keeps
// its saved numbers)" on a line of its own; without a version that piece is left out.
std::string Describe(const Playthrough& playthrough) {
  std::string text = "\n  - " + playthrough.place + " (" + playthrough.title;
  if (!playthrough.version.empty()) text += Fmt(Tr(", version %s"), playthrough.version.c_str());
  if (playthrough.keeps_numbers) text += std::string(", ") + Tr("keeps its saved numbers");
  return text + ")";
}

} // namespace

void Updater::DrawOffers(const Ui& ui, Window& window) {
  // The same window serves for the progress of a job. While one runs the offers aren't drawn, so
  // their buttons can't start a second one from here.
  if (job_.Running()) return DrawProgress(ui, window);
  ui.Heading(Tr("Mod updates"));
  for (std::size_t i = 0; i < items_.size(); ++i) {
    // The offers have buttons with the same labels; the index keeps their ImGui ids apart.
    ImGui::PushID(static_cast<int>(i));
    ImGui::Separator();
    DrawOffer(ui, items_[i]);
    ImGui::PopID();
  }
  // An update that is refused for its key still counts as news here, since only the error and
  // `newer` are looked at. With no items at all the note appears as well.
  const bool has_news =
      std::ranges::any_of(items_, [](const Item& item) { return item.offer.error.empty() && item.offer.newer; });
  if (!has_news) ui.Note(Tr("Nothing to install."));
  ImGui::Spacing();
  ui.Note(
      Tr("These checks lower the risk; they cannot prove a mod harmless. Only install mods from people you trust."));
  window.Buttons();
  if (ui.Button(TrLbl("Close")) || ui.BackPressed()) Dismiss(Question::kOffers);
}

void Updater::DrawProgress(const Ui& ui, Window& window) {
  ui.Heading(downloading_ ? Tr("Downloading and checking...") : Tr("Asking..."));
  if (!errand_.name.empty()) ui.Note(errand_.name);
  if (downloading_) {
    // Read once, so that the bar and the text below it show the same amount even if the job goes
    // on meanwhile.
    const std::uint64_t done = done_bytes_;
    // A total of 0 gives an empty bar instead of a division by zero; 5 MB of 20 MB give 0.25.
    const float part = total_bytes_ == 0 ? 0 : static_cast<float>(done) / static_cast<float>(total_bytes_);
    ImGui::ProgressBar(part, {-FLT_MIN, 0}, (HumanBytes(done) + " / " + HumanBytes(total_bytes_)).c_str());
    ui.Note(Tr("The download is checked against the signed update file, scanned, and only then shown to you."));
  }
  window.Buttons();
  // Back stops a mere question to the server, but not a download: that takes the button, so a
  // stray press doesn't throw away what was fetched.
  if (ui.Button(TrLbl("Cancel")) || (!downloading_ && ui.BackPressed())) job_.Stop();
  if (errand_.from_list && ui.Button(TrLbl("Close"))) Dismiss(Question::kOffers); // not only this mod
}

// Goes from the least to the most that the player may do: only a reason when there is nothing to
// install, only the news when the key is refused, and otherwise buttons. The key button and the
// download button exclude each other, so a key that needs a confirmation gets it before any
// download can start from here.
void Updater::DrawOffer(const Ui& ui, Item& item) {
  const engine::modupdate::Offer& offer = item.offer;
  if (!offer.error.empty() || !offer.newer) {
    return WrappedText(offer.error.empty() ? kDim : kWarn, item.WhyNothing());
  }
  DrawNews(ui, item);
  if (offer.trust.kind == TrustVerdict::refused) return;
  if (!item.CanBeDownloaded()) {
    // Not the primary button: one press of the controller mustn't trust a key.
    if (ButtonRow().Button(TrLbl("I checked this fingerprint with the author: trust the new key"))) ConfirmKey(item);
  } else if (ui.Primary(TrLbl("Download and check"))) {
    StartDownload(item);
  }
  if (ui.Button(TrLbl("Skip this version"))) Skip(item);
}

void Updater::DrawNews(const Ui& ui, const Item& item) const {
  const engine::modupdate::Offer& offer = item.offer;
  const engine::modcheck::UpdateFile& file = offer.file;
  const std::string label = item.Label();
  // A mod labelled "Maps" gives "Maps 1.3 (not installed yet)" when it is new, and "Maps: 1.2 to
  // 1.3" when 1.2 is installed.
  ui.Heading(item.is_new ? Fmt(Tr("%s %s (not installed yet)"), label.c_str(), file.version.c_str())
                         : Fmt(Tr("%s: %s to %s"), label.c_str(), item.version.c_str(), file.version.c_str()));
  ui.Note(Fmt(Tr("From %s. Download: %s."), HostOf(file.url).c_str(), HumanBytes(file.size).c_str()));
  if (!file.notes.empty()) {
    WrappedText(kText, Tr("What's new:"));
    ui.LongText("##notes", file.notes, 7);
  }
  // A new mod has no installed version to compare with, so none of its permissions is marked as
  // new and the warning below stays away.
  const std::vector<std::string> added = item.is_new ? std::vector<std::string>{} : offer.added_permissions;
  WrappedText(kText, Tr("What this mod may do (permissions):"));
  DrawPermissions(ui, file.permissions, added, TrLater("  NEW in this update: %s"));
  if (!added.empty()) {
    WrappedText(kWarn, Fmt(Tr("This update asks for something the version you have did not: %s. Only go on if you are "
                              "happy with that."),
                           base::Join(engine::modupdate::PermissionTexts(added), "; ").c_str()));
  }
  const TrustVerdict& trust = offer.trust;
  WrappedText(ColourOf(trust.kind), trust.text);
  if (trust.kind == TrustVerdict::different_key) {
    // The old key may not be known. The word then stands in its place, as a fingerprint of nothing
    // would look like a real one to a player who compares the two.
    const std::string old_key = trust.old_key.empty() ? Tr("unknown") : KeyFingerprint(trust.old_key);
    WrappedText(kBad,
                Fmt(Tr("Key you had: %s    New key: %s"), old_key.c_str(), KeyFingerprint(trust.new_key).c_str()));
  }
}

// Needs `download_` to be set, as does `DrawRefused`. The references into it aren't read after
// `KeepCurrent`, `FinishInstall` or `Dismiss`, so keep those calls last on their paths.
void Updater::DrawInstall(const Ui& ui, Window& window) {
  const Download& download = *download_;
  const Item& item = download.item;
  const engine::modupdate::Staged& staged = download.staged;
  ui.Heading(item.Label() + " " + item.offer.file.version);
  WrappedText(kGood, Tr("The download matches the signed update file (size and fingerprint) and passed the safety scan "
                        "and the checker."));
  ui.Note(Fmt(Tr("Virus scan: %s."), staged.scan.c_str()));
  if (!staged.report_text.empty()) {
    WrappedText(kText, Tr("The checker has remarks (none of them stops the install):"));
    ui.LongText("##findings", staged.report_text, 8);
  }
  WrappedText(kText, Tr("Permissions (as the scan found them in the files):"));
  DrawPermissions(ui, staged.permissions, item.is_new ? std::vector<std::string>{} : item.offer.added_permissions,
                  TrLater("  NEW: %s"));

  // Three cases: saves that the update gets in the way of are listed in full; a change of game
  // data that harms none of them gets one calming line, worded by whether any playthrough uses the
  // mod; and without such a change nothing is said about saves.
  const bool concerns_saves = download.ConcernsSaves();
  if (concerns_saves) {
    DrawSaves(ui, download);
  } else if (download.change.affects_saves) {
    ui.Note(download.playthroughs.empty()
                ? Tr("It changes game data, but none of your saves was started with this mod.")
                : Tr("It changes game data, but your saves that use this mod can still be continued."));
  }
  // Asked in each frame, so the install button comes back by itself once nobody holds the mods any
  // more.
  const engine::i18n::Text holder = host_.who_has_mods();
  if (!holder.empty()) WrappedText(kWarn, holder);
  window.Buttons();
  // When saves are concerned, keeping the version is the primary button and installing a plain
  // one, so a single press of the controller can't choose the risk. It stands before
  // `BeginDisabled` and thus works while the mods are held.
  if (concerns_saves && ui.Primary(TrLbl("Keep my current version"))) return KeepCurrent();
  ImGui::BeginDisabled(!holder.empty());
  // The result is kept until after `EndDisabled`: a return from between the two calls would leave
  // ImGui's disabled state open.
  const bool agreed =
      concerns_saves ? ui.Button(TrLbl("Install anyway (the old version is kept)")) : ui.Primary(TrLbl("Install"));
  ImGui::EndDisabled();
  if (agreed) return FinishInstall();
  if (ui.Button(TrLbl("Cancel")) || ui.BackPressed()) Dismiss(Question::kInstall);
}

// Lists the saves that would be refused before those that would only ask, then what exactly
// changes.
void Updater::DrawSaves(const Ui& ui, const Download& download) const {
  ImGui::Separator();
  ui.Heading(Tr("Your saves use this mod"));
  DrawPlaythroughs(download, Playthrough::kRefuses,
                   Tr("If you install it, the game will refuse to CONTINUE those saves (it never loads a save whose "
                      "rows moved), until you roll back to the old version. Your save files are not touched either "
                      "way."));
  DrawPlaythroughs(download, Playthrough::kAsks,
                   Tr("If you install it, CONTINUE on those saves asks you first, because the mod is no longer the "
                      "version they started with. Your save files are not touched either way."));
  for (const std::string& text : download.change.texts) WrappedText(kWarn, "  " + text);
  // Looks at all the playthroughs, also at those that neither group above has named.
  if (std::ranges::any_of(download.playthroughs, &Playthrough::keeps_numbers)) {
    WrappedText(kWarn, Tr("Some of these saves keep numbers this mod's scripts saved (streaks, points). A new version "
                          "reads them as they are: if it counts them another way, a streak or a point total can come "
                          "out wrong. Keep the current version for those saves unless the notes say the numbers carry "
                          "over."));
  }
}

// Those of one answer, if any, and what they have to expect.
void Updater::DrawPlaythroughs(const Download& download, Playthrough::Answer answer, const char* prospect) const {
  // Collects first and writes after, so a group without playthroughs leaves no heading and no
  // prospect behind. With two matches, `saves` holds two lines, each with its own line break in
  // front, which is why the format has no space before the last %s.
  std::string saves;
  for (const Playthrough& playthrough : download.playthroughs) {
    if (playthrough.answer == answer) saves += Describe(playthrough);
  }
  if (saves.empty()) return;
  WrappedText(kWarn, Fmt(Tr("This update changes what a playthrough depends on. Playthroughs that were started with "
                            "%s:%s"),
                         download.item.name.c_str(), saves.c_str()));
  WrappedText(kWarn, prospect);
}

void Updater::DrawRefused(const Ui& ui, Window& window) {
  // The staged result of a failed download is still kept in `download_`; its error is the reason
  // shown here.
  const engine::modupdate::Staged& staged = download_->staged;
  WrappedText(kBad, staged.error);
  if (!staged.report_text.empty()) ui.LongText("##failfindings", staged.report_text, 14);
  ui.Note(Tr("Nothing was changed: the version you have stays as it is."));
  window.Buttons();
  if (ui.Primary("OK") || ui.BackPressed()) Dismiss(Question::kRefused);
}

} // namespace launcher::modupd
