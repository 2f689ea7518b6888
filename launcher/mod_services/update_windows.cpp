// The windows about updates: what is offered, what was downloaded, what that means for saves, and the way back.
#include "base/text.h"
#include "engine/i18n/i18n.h"
#include "launcher/look/widgets.h"
#include "launcher/mod_services/ui.h"
#include "launcher/mod_services/updates.h"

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

// Maps a verdict to the colour its text is drawn in. The two kinds that need no caution leave the
// switch by `break`, so every path returns a colour. There is no `default`, so a compiler that
// checks enum switches can point out a kind that is added later; unhandled, such a kind would be
// drawn as good.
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
  for (const std::string& code : codes) {
    // The loop goes over `codes`, so a code that is only in `added` isn't drawn at all. With codes
    // {a, b} and added {b}, a becomes a plain note and b a red line.
    if (std::ranges::find(added, code) != added.end()) {
      // `new_text` is translated here, so callers pass it untranslated through `TrLater`. It needs
      // exactly one %s, which takes the permission's text.
      WrappedText(kBad, Fmt(Tr(new_text), PermissionText(code).c_str()));
    } else {
      ui.Note("  " + PermissionText(code));
    }
  }
  // Without this line, a mod that asks for nothing would leave the caller's heading with nothing
  // below it.
  if (codes.empty()) ui.Note(Tr("  nothing beyond changing a few files"));
}

// Each entry begins with its own line break, so the caller can simply string them together. Place
// "Slot 1", title "Road", version "1.2" and saved numbers give "\n  - Slot 1 (Road, version 1.2,
// keeps its saved numbers)". An empty version is left out together with its comma.
std::string Describe(const Playthrough& playthrough) {
  std::string text = "\n  - " + playthrough.place + " (" + playthrough.title;
  if (!playthrough.version.empty()) text += Fmt(Tr(", version %s"), playthrough.version.c_str());
  if (playthrough.keeps_numbers) text += std::string(", ") + Tr("keeps its saved numbers");
  return text + ")";
}

// Draws the playthroughs of one answer, if any, and what becomes of them.
void DrawPlaythroughs(const Updates::Download& download, Playthrough::Answer answer, const char* prospect) {
  std::string saves;
  for (const Playthrough& playthrough : download.playthroughs) {
    if (playthrough.answer == answer) saves += Describe(playthrough);
  }
  // With no playthrough of this answer, neither the list nor the prospect is drawn. `DrawSaves`
  // can therefore call this for each answer without looking first.
  if (saves.empty()) return;
  WrappedText(kWarn, Fmt(Tr("This update changes what a playthrough depends on. Playthroughs that were started with "
                            "%s:%s"),
                         download.item.name.c_str(), saves.c_str()));
  WrappedText(kWarn, prospect);
}

// `DrawInstall` calls this only if `ConcernsSaves` holds, so at least one playthrough refuses or
// asks, and the heading is true.
void DrawSaves(const Ui& ui, const Updates::Download& download) {
  ImGui::Separator();
  ui.Heading(Tr("Your saves use this mod"));
  // The playthroughs are sorted by what the game will do with them, because each answer has its
  // own prospect. Those that simply go on appear in neither list.
  DrawPlaythroughs(download, Playthrough::kRefuses,
                   Tr("If you install it, the game will refuse to CONTINUE those saves (it never loads a save whose "
                      "rows moved), until you roll back to the old version. Your save files are not touched either "
                      "way."));
  DrawPlaythroughs(download, Playthrough::kAsks,
                   Tr("If you install it, CONTINUE on those saves asks you first, because the mod is no longer the "
                      "version they started with. Your save files are not touched either way."));
  for (const std::string& text : download.change.texts) WrappedText(kWarn, "  " + text);
  // This looks at all the playthroughs, also at those that go on without a question: a changed way
  // of counting can spoil their numbers too.
  if (std::ranges::any_of(download.playthroughs, &Playthrough::keeps_numbers)) {
    WrappedText(kWarn, Tr("Some of these saves keep numbers this mod's scripts saved (streaks, points). A new version "
                          "reads them as they are: if it counts them another way, a streak or a point total can come "
                          "out wrong. Keep the current version for those saves unless the notes say the numbers carry "
                          "over."));
  }
}

void DrawNews(const Ui& ui, const Updates::Item& item) {
  const engine::modupdate::Offer& offer = item.offer;
  const engine::modcheck::UpdateFile& file = offer.file;
  const std::string label = item.Label();
  // An installed mod shows both versions, as in "Road: 1.0 to 1.1". A new one has no old version
  // to name, so it gets "Road 1.1 (not installed yet)".
  ui.Heading(item.is_new ? Fmt(Tr("%s %s (not installed yet)"), label.c_str(), file.version.c_str())
                         : Fmt(Tr("%s: %s to %s"), label.c_str(), item.version.c_str(), file.version.c_str()));
  ui.Note(Fmt(Tr("From %s. Download: %s."), HostOf(file.url).c_str(), HumanBytes(file.size).c_str()));
  if (!file.notes.empty()) {
    WrappedText(kText, Tr("What's new:"));
    ui.LongText("##notes", file.notes, 7);
  }
  // For a mod that isn't installed there is nothing to compare with, so no permission is marked as
  // new and the warning below is left out.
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
  // Only here does the player need both fingerprints, to compare them with what the author says.
  // `DrawOffer` holds the download back until that is confirmed.
  if (trust.kind == TrustVerdict::different_key) {
    // The old key can be missing, and then the word "unknown" stands in place of a fingerprint.
    const std::string old_key = trust.old_key.empty() ? Tr("unknown") : KeyFingerprint(trust.old_key);
    WrappedText(kBad,
                Fmt(Tr("Key you had: %s    New key: %s"), old_key.c_str(), KeyFingerprint(trust.new_key).c_str()));
  }
}

} // namespace

void Updates::DrawCheck(const Ui& ui, Window& window) {
  ui.Heading(Tr("Ask the mods' authors for newer versions?"));
  WrappedText(kText,
              Tr("This contacts the web addresses that your mods name as their \"update link\" (only https:// "
                 "ones), and nothing else. It only asks whether a newer version exists. Nothing is downloaded or "
                 "installed without another yes from you, and every update is scanned and shown to you first."));
  std::vector<std::string> hosts;
  for (const engine::mods::ModFolder& mod : *desk_.mods) {
    const std::string host = HostOf(mod.manifest.updates);
    // Mods whose link gives no host are passed over, and each host is named once, in the order of
    // the mods. Two mods on one host and a third on another give two names.
    if (!host.empty() && std::ranges::find(hosts, host) == hosts.end()) hosts.push_back(host);
  }
  ui.Note(hosts.empty() ? Tr("None of your mods has an update link yet.")
                        : Fmt(Tr("Right now: %s."), base::Join(hosts, ", ").c_str()));
  window.Buttons();
  if (ui.Primary(TrLbl("Yes, check now"))) AnswerCheck(true, false);
  if (ui.Button(TrLbl("Yes, and always check when the launcher starts"))) AnswerCheck(true, true);
  // The back button counts as No, so leaving the window never gives consent to go online.
  if (ui.Button(TrLbl("No")) || ui.BackPressed()) AnswerCheck(false, false);
}

void Updates::DrawRollBack(const Ui& ui, Window& window) {
  const engine::mods::ModFolder* const mod = desk_.FindMod(return_.id);
  // `return_` was filled when the question was asked, but the mod is looked up again at each
  // drawing and may be gone by now. Everything below uses `mod` without another check.
  if (mod == nullptr || !return_.kept.exists) {
    WrappedText(kText, Tr("There is no earlier version of this mod to go back to."));
    window.Buttons();
    if (ui.Primary("OK") || ui.BackPressed()) Dismiss(Question::kRollBack);
    return;
  }
  ui.Heading(mod->manifest.name + TagText(mod->manifest.game));
  const std::string date = return_.kept.date.empty() ? "" : Fmt(Tr(" (from %s)"), return_.kept.date.c_str());
  WrappedText(kText,
              Fmt(Tr("You have version %s. The launcher kept version %s%s. Going back swaps them: the version you "
                     "have now is kept, so you can go forward again."),
                  mod->manifest.version.c_str(), return_.kept.version.c_str(), date.c_str()));
  std::vector<std::string> saves;
  for (const engine::modupdate::Playthrough& playthrough : return_.playthroughs) {
    const std::string& version = playthrough.version;
    saves.push_back(playthrough.place + (version.empty() ? "" : Fmt(Tr(" (version %s)"), version.c_str())));
  }
  if (!saves.empty()) {
    ui.Note(Fmt(Tr("Saves started with this mod: %s. The game checks each one against the mod's version when you "
                   "CONTINUE."),
                base::Join(saves, ", ").c_str()));
  }
  // A text here says who has the mods in use. As long as it isn't empty it is shown as a warning,
  // and the button for going back is disabled.
  const engine::i18n::Text holder = desk_.who_has_mods();
  if (!holder.empty()) WrappedText(kWarn, holder);
  window.Buttons();
  ImGui::BeginDisabled(!holder.empty());
  // The click is kept and acted on only after `EndDisabled`. Returning between the two calls would
  // leave ImGui's disabled stack unbalanced.
  const bool agreed = ui.Primary(TrLbl("Go back"));
  ImGui::EndDisabled();
  if (agreed) return RollBack();
  if (ui.Button(TrLbl("Cancel")) || ui.BackPressed()) Dismiss(Question::kRollBack);
}

void Updates::DrawOffers(const Ui& ui, Window& window) {
  // One window serves both stages: while a job runs it shows the progress, and `items_` is drawn
  // only when none is running.
  if (job_.Running()) return DrawProgress(ui, window);
  ui.Heading(Tr("Mod updates"));
  for (std::size_t i = 0; i < items_.size(); ++i) {
    // Every offer has buttons with the same labels. The index on ImGui's ID stack keeps them
    // apart; without it, a click couldn't be told from one on another mod's button.
    ImGui::PushID(static_cast<int>(i));
    ImGui::Separator();
    DrawOffer(ui, items_[i]);
    ImGui::PopID();
  }
  // This is also true of an empty list, so the window always says something.
  if (std::ranges::none_of(items_, &Item::IsNews)) ui.Note(Tr("Nothing to install."));
  ImGui::Spacing();
  ui.Note(
      Tr("These checks lower the risk; they cannot prove a mod harmless. Only install mods from people you trust."));
  window.Buttons();
  if (ui.Button(TrLbl("Close")) || ui.BackPressed()) Dismiss(Question::kOffers);
}

void Updates::DrawProgress(const Ui& ui, Window& window) {
  ui.Heading(downloading_ ? Tr("Downloading and checking...") : Tr("Asking..."));
  if (!errand_.name.empty()) ui.Note(errand_.name);
  if (downloading_) {
    // The job's thread writes this counter. It is read once, so that the bar and the text beside
    // it show the same number.
    const std::uint64_t done = done_bytes_;
    // A total of 0 would mean dividing by zero, so the bar stays empty then. 5 MB of 20 MB give
    // 0.25.
    const float part = total_bytes_ == 0 ? 0 : static_cast<float>(done) / static_cast<float>(total_bytes_);
    ImGui::ProgressBar(part, {-FLT_MIN, 0}, (HumanBytes(done) + " / " + HumanBytes(total_bytes_)).c_str());
    ui.Note(Tr("The download is checked against the signed update file, scanned, and only then shown to you."));
  }
  window.Buttons();
  // The back button stops a mere question about updates, but not a download, which takes the
  // Cancel button. `Stop` only asks the job to end; `Poll` deals with the end when it comes.
  if (ui.Button(TrLbl("Cancel")) || (!downloading_ && ui.BackPressed())) job_.Stop();
  if (errand_.of_list && ui.Button(TrLbl("Close"))) Dismiss(Question::kOffers); // not only this mod
}

void Updates::DrawOffer(const Ui& ui, Item& item) {
  const engine::modupdate::Offer& offer = item.offer;
  // A mod without news gets one line and no buttons: dim if it is simply up to date, as a warning
  // if asking failed.
  if (!item.IsNews()) {
    return WrappedText(offer.error.empty() ? kDim : kWarn, item.WhyNothing());
  }
  DrawNews(ui, item);
  // `DrawNews` has already shown the reason for the refusal. Returning here leaves the mod without
  // any button that could get it or skip it.
  if (offer.trust.kind == TrustVerdict::refused) return;
  // The offer is news and not refused, so the only thing that can still forbid the download is a
  // different key that the player hasn't confirmed. Once `key_confirmed` is set, the next drawing
  // takes the other branch.
  if (!item.CanBeDownloaded()) {
    // Not the primary button: one press of the controller mustn't trust a key.
    if (ButtonRow().Button(TrLbl("I checked this fingerprint with the author: trust the new key"))) ConfirmKey(item);
  } else if (ui.Primary(TrLbl("Download and check"))) {
    StartDownload(item);
  }
  if (ui.Button(TrLbl("Skip this version"))) Skip(item);
}

void Updates::DrawInstall(const Ui& ui, Window& window) {
  // `download_` must hold a value here, and its staging must have succeeded. `TakeOutcome` asks
  // `kInstall` only in that case, and the green text below relies on it.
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
  // The permissions come from the staged files and not from the offer, so the player sees what the
  // scan found before agreeing.
  DrawPermissions(ui, staged.permissions, item.is_new ? std::vector<std::string>{} : item.offer.added_permissions,
                  TrLater("  NEW: %s"));

  const bool concerns_saves = download.ConcernsSaves();
  if (concerns_saves) {
    DrawSaves(ui, download);
  } else if (download.change.affects_saves) {
    ui.Note(download.playthroughs.empty()
                ? Tr("It changes game data, but none of your saves was started with this mod.")
                : Tr("It changes game data, but your saves that use this mod can still be continued."));
  }
  const engine::i18n::Text holder = desk_.who_has_mods();
  if (!holder.empty()) WrappedText(kWarn, holder);
  window.Buttons();
  // If saves are at stake, the main button keeps the current version and installing becomes a
  // plain one, so a quick press doesn't choose the risky way. This button stands before
  // `BeginDisabled`, so it works even while something else has the mods in use.
  if (concerns_saves && ui.Primary(TrLbl("Keep my current version"))) return KeepCurrent();
  ImGui::BeginDisabled(!holder.empty());
  const bool agreed =
      concerns_saves ? ui.Button(TrLbl("Install anyway (the old version is kept)")) : ui.Primary(TrLbl("Install"));
  ImGui::EndDisabled();
  if (agreed) return FinishInstall();
  if (ui.Button(TrLbl("Cancel")) || ui.BackPressed()) Dismiss(Question::kInstall);
}

void Updates::DrawRefused(const Ui& ui, Window& window) {
  // This too needs a value in `download_`. `TakeOutcome` leads here when the staging failed for a
  // single mod; a failure in a list goes to `GoOn` instead.
  const engine::modupdate::Staged& staged = download_->staged;
  WrappedText(kBad, staged.error);
  if (!staged.report_text.empty()) ui.LongText("##failfindings", staged.report_text, 14);
  ui.Note(Tr("Nothing was changed: the version you have stays as it is."));
  window.Buttons();
  if (ui.Primary("OK") || ui.BackPressed()) Dismiss(Question::kRefused);
}

} // namespace launcher::modupd
