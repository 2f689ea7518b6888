// The windows in which the mod updater asks the player, one at a time.
#include "base/text.h"
#include "engine/i18n/i18n.h"
#include "engine/mods/games.h"
#include "launcher/look/widgets.h"
#include "launcher/mod_services/mod_updater.h"
#include "launcher/mod_services/ui.h"

#include <algorithm>

namespace launcher::modupd {

using base::Fmt;
using engine::i18n::Tr;
using engine::i18n::TrLater;
using engine::modupdate::HostOf;
using engine::modupdate::ImportRow;
using engine::modupdate::UrlAllowed;

namespace {

// The tag brings its own leading blank and brackets, so it can be put straight after a name: tag
// "X" gives " [X]". Without a tag the result is empty and leaves no stray blank.
std::string TagText(const std::vector<std::string>& games) {
  const std::string tag = engine::mods::GameTag(games);
  return tag.empty() ? "" : " [" + tag + "]";
}

std::string NameWithTag(const engine::mods::Manifest& manifest) { return manifest.name + TagText(manifest.game); }

} // namespace

// A mod without a name is shown by its id. The tag comes from the offered file, not from an
// installed manifest, so it also works for a mod that isn't there yet.
std::string Updater::Item::Label() const { return (name.empty() ? id : name) + TagText(offer.file.games); }

// Goes through all the windows at every drawing, but only the question that stands first in
// `wanted_` has its window opened and filled. The others wait until it is gone. If the next
// question has a later row, its window opens in the same pass; with an earlier row, it opens at
// the next call.
void Updater::Draw(const Ui& ui) {
  struct Row {
    Question question;
    const char* id;
    const char* title;
    void (Updater::*draw)(const Ui&, Window&);
  };
  // The titles are only marked for translation here and translated at each drawing, because the
  // table is a constant and can't hold text that depends on the chosen language.
  static constexpr Row kRows[] = {
      {Question::kCheck, "modupq", TrLater("Check for mod updates?"), &Updater::DrawCheck},
      {Question::kOffers, "modupr", TrLater("Mod updates"), &Updater::DrawOffers},
      {Question::kInstall, "modupi", TrLater("Install this update?"), &Updater::DrawInstall},
      {Question::kRefused, "modupf", TrLater("The update was not installed"), &Updater::DrawRefused},
      {Question::kRollBack, "modupb", TrLater("Go back to the earlier version?"), &Updater::DrawRollBack},
      {Question::kNeeds, "modupn", TrLater("This mod needs other mods"), &Updater::DrawNeeds},
      {Question::kList, "modupl", TrLater("Mod list from a file"), &Updater::DrawList},
  };
  for (const Row& row : kRows) {
    // This is a lambda and not a stored bool because `Dismiss` and the draw methods can change
    // `wanted_` between the uses below. The check for empty has to come first, as `begin()` of an
    // empty container mustn't be dereferenced.
    const auto is_asked = [&] { return !wanted_.empty() && *wanted_.begin() == row.question; };
    if (is_asked()) ui.open_by_itself(row.id);
    Window window(ui, Tr(row.title), row.id);
    if (!window) continue;
    // Closing from outside counts as dismissing the question. The next line then finds it no
    // longer asked and doesn't draw its content once more.
    if (ui.close_requested && is_asked()) Dismiss(row.question);
    if (is_asked()) (this->*row.draw)(ui, window);
    // ImGui closes the popup that is being drawn, so this has to happen while `window` is still
    // alive. Without it, the window would stay open with nothing in it after its question was
    // answered.
    if (!is_asked()) ImGui::CloseCurrentPopup();
  }
}

void Updater::DrawCheck(const Ui& ui, Window& window) {
  ui.Heading(Tr("Ask the mods' authors for newer versions?"));
  WrappedText(kText,
              Tr("This contacts the web addresses that your mods name as their \"update link\" (only https:// "
                 "ones), and nothing else. It only asks whether a newer version exists. Nothing is downloaded or "
                 "installed without another yes from you, and every update is scanned and shown to you first."));
  // Collected so that the player sees who would be contacted before agreeing. Hosts are compared,
  // not whole links, so several mods at one place appear as one name.
  std::vector<std::string> hosts;
  for (const engine::mods::ModFolder& mod : *host_.mods) {
    const std::string host = HostOf(mod.manifest.updates);
    if (!host.empty() && std::ranges::find(hosts, host) == hosts.end()) hosts.push_back(host);
  }
  ui.Note(hosts.empty() ? Tr("None of your mods has an update link yet.")
                        : Fmt(Tr("Right now: %s."), base::Join(hosts, ", ").c_str()));
  window.Buttons();
  // The first argument is the yes to this check, the second the wish to have it at every start.
  // Only the middle button sets both.
  if (ui.Primary(TrLbl("Yes, check now"))) AnswerCheck(true, false);
  if (ui.Button(TrLbl("Yes, and always check when the launcher starts"))) AnswerCheck(true, true);
  if (ui.Button(TrLbl("No")) || ui.BackPressed()) AnswerCheck(false, false);
}

void Updater::DrawRollBack(const Ui& ui, Window& window) {
  const engine::mods::ModFolder* const mod = FindMod(return_.id);
  // Covers a mod that has vanished as well as one without a kept version. It also protects the
  // uses of `mod` further down.
  if (mod == nullptr || !return_.kept.exists) {
    WrappedText(kText, Tr("There is no earlier version of this mod to go back to."));
    window.Buttons();
    if (ui.Primary("OK") || ui.BackPressed()) Dismiss(Question::kRollBack);
    return;
  }
  ui.Heading(NameWithTag(mod->manifest));
  const std::string date = return_.kept.date.empty() ? "" : Fmt(Tr(" (from %s)"), return_.kept.date.c_str());
  WrappedText(kText,
              Fmt(Tr("You have version %s. The launcher kept version %s%s. Going back swaps them: the version you "
                     "have now is kept, so you can go forward again."),
                  mod->manifest.version.c_str(), return_.kept.version.c_str(), date.c_str()));
  std::vector<std::string> saves;
  for (const engine::modupdate::Playthrough& playthrough : return_.playthroughs) {
    const std::string& version = playthrough.version;
    // A save that doesn't know its version is listed by its place alone, without empty brackets.
    saves.push_back(playthrough.place + (version.empty() ? "" : Fmt(Tr(" (version %s)"), version.c_str())));
  }
  if (!saves.empty()) {
    ui.Note(Fmt(Tr("Saves started with this mod: %s. The game checks each one against the mod's version when you "
                   "CONTINUE."),
                base::Join(saves, ", ").c_str()));
  }
  const engine::i18n::Text holder = host_.who_has_mods();
  if (!holder.empty()) WrappedText(kWarn, holder);
  window.Buttons();
  // The button stays visible but can't be pressed while something else has the mods in use; the
  // warning above says why. Cancel lies outside the disabled part and always works.
  ImGui::BeginDisabled(!holder.empty());
  const bool agreed = ui.Primary(TrLbl("Go back"));
  ImGui::EndDisabled();
  if (agreed) return RollBack();
  if (ui.Button(TrLbl("Cancel")) || ui.BackPressed()) Dismiss(Question::kRollBack);
}

void Updater::DrawNeeds(const Ui& ui, Window& window) {
  ui.Heading(needs_.name);
  if (!needs_.also_turn_on.empty()) {
    WrappedText(kText, Tr("These mods are in your mods folder but switched off. They will be turned on too:"));
  }
  for (const std::string& id : needs_.also_turn_on) {
    const engine::mods::ModFolder* const mod = FindMod(id);
    // If the mod can't be found, its bare id is shown, so that nothing that would be turned on
    // goes unmentioned.
    ui.Note("  " + (mod == nullptr ? id : mod->manifest.name + " " + mod->manifest.version));
  }
  // A click is only remembered in the loop and acted on after it, so every row is still drawn. The
  // pointer leads into `needs_.missing`, which mustn't change before it is used.
  const engine::mods::Requirements::Missing* chosen = nullptr;
  for (const engine::mods::Requirements::Missing& missing : needs_.missing) {
    if (DrawMissing(ui, missing)) chosen = &missing;
  }
  for (const std::string& problem : needs_.problems) WrappedText(kBad, problem);
  window.Buttons();
  if (chosen != nullptr) return FetchNeeded(*chosen);
  // Turning on is possible only when all the needs can be met. Until then, what is left are the
  // download buttons above and Cancel.
  ImGui::BeginDisabled(!needs_.CanBeMet());
  const bool agreed = ui.Primary(needs_.also_turn_on.empty() ? TrLbl("Turn it on") : TrLbl("Turn them all on"));
  ImGui::EndDisabled();
  if (agreed) return TurnOnWithNeeds();
  if (ui.Button(TrLbl("Cancel")) || ui.BackPressed()) Dismiss(Question::kNeeds);
}

// True when the player wants to download it.
bool Updater::DrawMissing(const Ui& ui, const engine::mods::Requirements::Missing& missing) const {
  // Id "core", operator ">=" and version "1.2" give "core >= 1.2". Without an operator any version
  // will do, and only the id is shown.
  const std::string need = missing.id + (missing.op.empty() ? "" : " " + missing.op + " " + missing.version);
  const engine::mods::ModFolder* const user = FindMod(missing.needed_by);
  // Both sides of the choice are existing strings, so the reference binds to one of them and not
  // to a temporary. If the mod that has the need can't be found, its id stands in for the name.
  const std::string& user_name = user == nullptr ? missing.needed_by : user->manifest.name;
  // An empty `found_version` means that the mod isn't there at all; otherwise it is there in a
  // version that doesn't fit.
  WrappedText(
      kWarn, missing.found_version.empty()
                 ? Fmt(Tr("Missing: %s (needed by %s). It isn't in your mods folder."), need.c_str(), user_name.c_str())
                 : Fmt(Tr("Too old: you have %s %s, but %s is needed."), missing.id.c_str(),
                       missing.found_version.c_str(), need.c_str()));
  std::string why;
  if (missing.link.empty()) {
    ui.Note(Tr("The mod names no place to get it. Look for it where you got this mod."));
  } else if (UrlAllowed(missing.link, why)) {
    // The id is passed along because two missing mods from the same host would otherwise have
    // buttons with the same text, which ImGui couldn't tell apart.
    return ImGui::Button(Lbl(Fmt(Tr("Download from %s..."), HostOf(missing.link).c_str()), missing.id).c_str());
  } else {
    ui.Note(Fmt(Tr("The mod's link can't be used: %s."), why.c_str()));
  }
  return false;
}

void Updater::DrawList(const Ui& ui, Window& window) {
  ui.Heading(Tr("These mods, in this order"));
  ui.Note(
      Tr("Nothing has been changed or run yet. Applying only turns on the mods you already have and puts them in this "
         "order."));
  if (!import_plan_.note.empty()) WrappedText(kWarn, import_plan_.note);
  int number = 0;
  for (const ImportRow& row : import_plan_.rows) {
    const engine::mods::ModFolder* const mod = FindMod(row.mod.id);
    // The games are read from the installed mod, as the row isn't asked for them. A missing mod
    // therefore appears without a tag.
    const std::string label =
        (row.mod.name.empty() ? row.mod.id : row.mod.name) + (mod == nullptr ? "" : TagText(mod->manifest.game));
    const char* const version = row.mod.version.c_str();
    // Counted before the states are told apart, so the numbers give the place in the list whether
    // or not the mod is there.
    ++number;
    if (row.state == ImportRow::present) {
      WrappedText(kGood, Fmt(Tr("%d. %s %s: you have it"), number, label.c_str(), version));
    } else if (row.state == ImportRow::other_version) {
      // Version 1.2 in the list and 1.0 installed give "3. Road: the list has version 1.2, you
      // have 1.0", followed by the remark about a link if the row has one.
      WrappedText(kWarn, Fmt(Tr("%d. %s: the list has version %s, you have %s%s"), number, label.c_str(), version,
                             row.installed_version.c_str(), row.link.empty() ? "" : Tr(" (an update link is known)")));
    } else {
      const std::string link =
          row.link.empty() ? "" : Fmt(Tr(" (can be downloaded from %s, after your yes)"), HostOf(row.link).c_str());
      WrappedText(kBad, Fmt(Tr("%d. %s %s: missing%s"), number, label.c_str(), version, link.c_str()));
    }
  }
  // What earlier downloads for this list missed is told here, in the list's own window, because
  // such failures open none of their own.
  if (!import_missed_.empty()) ui.Heading(Tr("Not everything was downloaded:"));
  for (const std::string& missed : import_missed_) WrappedText(kWarn, missed);
  window.Buttons();
  const int count = static_cast<int>(DownloadableRows().size());
  // Applying is possible even with mods missing. It returns before `BeginDisabled`, so no disabled
  // part is left open.
  if (ui.Primary(TrLbl("Apply the order"))) return ApplyList();
  ImGui::BeginDisabled(count == 0);
  // The text changes with the count, while the second argument stays the same and gives the button
  // a fixed name. With a count of 0 it is shown but disabled.
  const bool download = ui.Button(Lbl(Fmt(Tr("Download %d..."), count), "download"));
  ImGui::EndDisabled();
  if (download) return DownloadList();
  if (ui.Button(TrLbl("Close")) || ui.BackPressed()) Dismiss(Question::kList);
}

} // namespace launcher::modupd
