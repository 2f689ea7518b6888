// The windows about new versions: whether to look for them, what is new and how the download goes, and going back.
#include "base/text.h"
#include "engine/i18n/i18n.h"
#include "launcher/app.h"
#include "launcher/look/widgets.h"
#include "launcher/sys/text.h"

#include <algorithm>

namespace launcher {
namespace {

using engine::i18n::Tr;
using engine::i18n::TrLater;
using engine::update::Manifest;

// Draws three modal windows: the question whether to check for updates, the offer with its
// download and result, and the switch to another installed version. App::DrawUpdateWindows goes
// through them in each frame; a request flag in App opens a window, and the window then draws
// itself until it is closed. The offer's window picks its content from the state of the update
// job, so it turns from offer to progress to result without being opened again. Buttons only call
// App or set its fields, and the next frame shows what came of it.
constexpr float kWidth = 560;
constexpr float kMostNotesHeight = 220;
constexpr float kMostNotesLines = 12;
constexpr float kLeastNotesLines = 2.75F;
// Roughly the height of an offer without its notes.
constexpr float kOfferHeight = 290;
constexpr float kNewFolderOfferHeight = 500;

// A copy of the job's state, for one frame of the window.
struct Offer {
  UpdateState state;
  Manifest manifest;
  Text message;
};

// Draws a text with a fixed width: a window that takes its size from its texts has to know where those wrap.
void Paragraph(const WindowState& window, const ImVec4& colour, const std::string& text) {
  WrappedText(colour, text, kWidth * window.scale);
}

void Heading(const WindowState& window, const std::string& text) {
  // Pushed before the paragraph is laid out, so that it wraps by the heading's letter widths. Each
  // push needs its pop, or the font stays for what is drawn later.
  ImGui::PushFont(window.fonts.heading);
  Paragraph(window, kText, text);
  ImGui::PopFont();
}

// Begins a window. Returns false while it is closed.
bool BeginWindow(const WindowState& window, const char* title, const char* id) {
  // After true the caller has to end with ImGui::EndPopup, and after false it must not.
  if (!BeginModal(Lbl(Tr(title), id), window.prompt_bar_height)) return false;
  // A script's wish closes the popup, but this frame is still drawn to its end, so the caller's
  // EndPopup still has its counterpart.
  if (window.script_close) ImGui::CloseCurrentPopup();
  return true;
}

// ---- The question of the first start

void DrawFirstQuestion(App& app) {
  const bool others_first = app.show_welcome || app.ask_data;
  // The flag is cleared only once OpenByItself agrees. Until then the question stays pending and
  // is tried again in the next frame.
  if (app.ask_updates && !others_first && app.OpenByItself("ask")) app.ask_updates = false;
  if (!BeginWindow(app, TrLater("Updates"), "ask")) return;
  Heading(app, Tr("Check for updates when the launcher starts?"));
  Paragraph(app, kText,
            base::Fmt(Tr("If you say yes, the launcher looks for a newer version of %s each time it starts. It only "
                         "looks: when there is one, it shows what's new and asks you before downloading anything. "
                         "If you say no, it never goes online by itself."),
                      app.info.name.c_str()));
  Paragraph(app, kDim,
            Tr("You can change this any time on the Disc page (\"Version and updates\"), where \"Check now\" also "
               "works."));
  ImGui::Spacing();
  const bool yes = PrimaryButton(TrLbl("Yes, check at start").c_str());
  // Applies to the item drawn just before, so it has to stay right behind the button that gets the
  // focus.
  ImGui::SetItemDefaultFocus();
  ImGui::SameLine();
  const bool no = ImGui::Button(TrLbl("No").c_str());
  // Only a button counts as an answer; going back closes the window without one.
  if (yes || no) app.AnswerUpdateQuestion(yes);
  if (yes || no || app.BackPressed()) ImGui::CloseCurrentPopup(); // unanswered, it comes again at the next start
  ImGui::EndPopup();
}

// ---- The offer, the download and its result

void DrawDownload(App& app, const Offer& offer) {
  // Read once, so that the bar and the numbers on it agree within the frame.
  const std::uint64_t done = app.update_progress.done, total = app.update_progress.total;
  Heading(app, base::Fmt(Tr("Updating to version %s"), offer.manifest.version.c_str()));
  Paragraph(app, kText, offer.message.Words());
  // The total can still be 0; the bar then stands at its start instead of dividing by zero.
  const float fraction = total > 0 ? static_cast<float>(done) / static_cast<float>(total) : 0;
  ImGui::ProgressBar(fraction, {kWidth * app.scale, 0},
                     base::Fmt(Tr("%s of %s"), HumanBytes(done).c_str(), HumanBytes(total).c_str()).c_str());
  // Only asks the job to stop. The window stays open and shows whichever state the job ends in.
  if (ImGui::Button(TrLbl("Cancel").c_str())) app.update_job.Stop();
}

// Draws the notes in a scrolling box. `other_height` is what the rest of the window needs at scale
// 1; it is scaled here.
void DrawNotes(const App& app, const Manifest& manifest, float other_height) {
  if (manifest.notes.empty() && manifest.history.empty()) return;
  ImGui::Spacing();
  ImGui::TextUnformatted(Tr("What's new:"));
  // In a low window the notes give way, so that the heading and the buttons are seen together.
  const float room = ImGui::GetMainViewport()->WorkSize.y - app.prompt_bar_height - other_height * app.scale;
  const float line = ImGui::GetTextLineHeightWithSpacing();
  // With lines of 20 and a scale of 1 the limits are 55 and min(240, 220) = 220, so a room of 390
  // gives 220 and a room of 30 gives 55. std::clamp needs the lower limit to be no greater than
  // the upper one, which holds while a line is no higher than 80 times the scale.
  const float height =
      std::clamp(room, kLeastNotesLines * line, std::min(kMostNotesLines * line, kMostNotesHeight * app.scale));
  ImGui::BeginChild("##notes", {kWidth * app.scale, height}, ImGuiChildFlags_Border);
  WrappedText(kText, NotesSince(manifest, app.NewestInstalled()));
  ImGui::EndChild();
}

// Suggests a folder for a copy that lies in no player's folder, and nothing for any other copy.
std::filesystem::path NewFolder(const VersionsState& versions) {
  if (versions.layout.ok || versions.layout.mac || versions.layout.suggested_folder.empty()) return {};
  // A folder the player has chosen goes before the suggested one.
  return versions.update_folder.empty() ? versions.layout.suggested_folder
                                        : std::filesystem::path(versions.update_folder);
}

// Opens the folder browser. Its answer arrives later through the callback and lands in
// update_folder, which NewFolder prefers from then on, so the next frame of the offer names the
// new place.
void ChooseFolder(App& app) {
  app.BrowseFor({.mode = pad::FileBrowser::Mode::Folder, .title = Tr("Choose another folder...")},
                [&app](const std::string& folder) {
                  // The new one lies inside the chosen one.
                  app.update_folder = engine::update::SuggestPlayerFolder(std::filesystem::path(folder) / "x").string();
                });
}

// Tells where the update goes, and why it can't go there if that is so. An empty `new_folder`
// means that none is suggested; without a usable layout the refusal is then shown, and DrawOffer
// disables its main button.
void DrawPlace(App& app, const Manifest& manifest, const std::filesystem::path& new_folder) {
  if (app.layout.mac) {
    Paragraph(app, kDim,
              Tr("The new app waits beside the one you have and is put in place when you restart; the version you have "
                 "is kept for \"Go back\". Your saves, settings and mods are not touched."));
  } else if (app.layout.ok) {
    Paragraph(app, kDim,
              Tr("Installed next to the version you have, which stays for \"Go back\". Your saves, settings and mods "
                 "are not touched."));
  }
  if (!new_folder.empty()) {
    Paragraph(app, kWarn, Tr("This copy isn't in the player's folder layout, so it can't update itself in place."));
    Paragraph(app, kText,
              base::Fmt(Tr("Update now downloads version %s and sets it up in a NEW folder: %s. Nothing is copied "
                           "from this folder and nothing in it is changed. Your saves, settings and mods stay where "
                           "they are (they are not kept in the game folder). Afterwards open the launcher in the new "
                           "folder. Before you delete this old folder, check that nothing of yours is in it."),
                        manifest.version.c_str(), new_folder.c_str()));
    if (ButtonRow().Button(Lbl(Tr("Choose another folder..."), "Choose another folder"))) ChooseFolder(app);
  } else if (!app.layout.ok) {
    Paragraph(app, kWarn, app.layout.refusal);
  }
  // Looks at the folder that will hold the game: the new one if there is one, otherwise the one
  // the launcher runs from.
  const std::string service = engine::update::SyncedFolderName(new_folder.empty() ? sys::ProgramFolder() : new_folder);
  if (service.empty()) return;
  Paragraph(app, kWarn,
            base::Fmt(Tr("Tip: this folder is inside %s. Keep the game outside synced folders (for example in "
                         "C:\\\\Games): a sync can lock or move files while the game runs."),
                      service.c_str()));
}

void DrawOffer(App& app, const Manifest& manifest) {
  const std::string installed = app.NewestInstalled(), size = HumanBytes(manifest.size);
  // Worked out once per frame; the height of the notes, the texts, the button's state and the kind
  // of install all follow from this one value.
  const std::filesystem::path new_folder = NewFolder(app);
  Heading(app, base::Fmt(Tr("Version %s is available"), manifest.version.c_str()));
  Paragraph(app, kDim,
            manifest.date.empty() ? base::Fmt(Tr("You have version %s. Download: %s."), installed.c_str(), size.c_str())
                                  : base::Fmt(Tr("You have version %s. Published %s. Download: %s."), installed.c_str(),
                                              manifest.date.c_str(), size.c_str()));
  // The texts about a new folder take more height, so the notes get less.
  DrawNotes(app, manifest, new_folder.empty() ? kOfferHeight : kNewFolderOfferHeight);
  if (manifest.version == app.skipped_version) Paragraph(app, kDim, Tr("You chose to skip this version earlier."));
  DrawPlace(app, manifest, new_folder);
  ImGui::Spacing();
  // Without a usable layout there must be a new folder to install into, and a running game blocks
  // the update in both cases.
  ImGui::BeginDisabled((!app.layout.ok && new_folder.empty()) || app.game_running);
  // The argument says whether to set up a new folder instead of updating in place.
  if (PrimaryButton(TrLbl("Update now").c_str())) app.StartUpdateInstall(!new_folder.empty());
  ImGui::EndDisabled();
  ImGui::SameLine();
  const bool not_now = ImGui::Button(TrLbl("Not now").c_str());
  ImGui::SetItemDefaultFocus(); // the next key may be meant for what was there before the window
  if (not_now || app.BackPressed()) {
    Log("updates: not now");
    ImGui::CloseCurrentPopup();
  }
  ImGui::SameLine();
  if (ImGui::Button(TrLbl("Skip this version").c_str())) {
    app.SkipUpdate();
    ImGui::CloseCurrentPopup();
  }
}

// Handles each state other than installing and offered, so a failed check ends up here as well as
// a finished install.
void DrawResult(App& app, const Offer& offer) {
  const bool installed = offer.state == UpdateState::kInstalled;
  if (installed || !offer.manifest.version.empty()) { // otherwise the check failed, and found nothing to install
    Heading(app, installed ? Tr("Update installed") : Tr("The update was not installed"));
  }
  Paragraph(app, offer.state == UpdateState::kFailed ? kWarn : kText, offer.message.Words());
  ImGui::Spacing();
  // An install into a new folder gets no restart button: this copy's layout is still not usable,
  // and the player opens the launcher over there.
  if (installed && app.layout.ok && !app.game_running) {
    if (PrimaryButton(TrLbl("Restart now").c_str())) {
      ImGui::CloseCurrentPopup();
      app.RestartLauncher();
    }
    ImGui::SameLine();
  }
  if (ImGui::Button(TrLbl(installed ? "Later" : "OK").c_str()) || app.BackPressed()) ImGui::CloseCurrentPopup();
}

void DrawOfferWindow(App& app) {
  // Like the first question, the request is kept until the window may open.
  if (app.open_offer && app.OpenByItself("offer")) app.open_offer = false;
  if (!BeginWindow(app, TrLater("Update"), "offer")) return;
  // Copied before any button is drawn, so that a click which changes the job's state or manifest
  // can't mix two states within one frame.
  const Offer offer{app.update_state, app.update_manifest, app.update_message};
  if (offer.state == UpdateState::kInstalling) {
    DrawDownload(app, offer);
  } else if (offer.state == UpdateState::kOffered) {
    DrawOffer(app, offer.manifest);
  } else {
    DrawResult(app, offer);
  }
  // Has to come before EndPopup: ImGui stacks a popup on the one in which it is begun, and the
  // browser belongs on top of the offer.
  app.DrawBrowser(); // in which another folder is chosen
  ImGui::EndPopup();
}

// ---- Going back

void DrawGoBack(App& app) {
  // Reads the request and clears it in one step, so the popup is opened once per click. ImGui
  // takes only the part after ### for the ID, so the translated title in front of it doesn't
  // matter.
  if (std::exchange(app.open_go_back, false)) ImGui::OpenPopup("###back");
  if (!BeginWindow(app, TrLater("Version"), "back")) return;
  const std::string other = app.FolderVersionOf(app.layout.previous), current = app.FolderVersionOf(app.layout.current);
  Heading(app, base::Fmt(Tr("Start version %s next time?"), other.c_str()));
  Paragraph(app, kText,
            base::Fmt(Tr("Version %s starts the next time you open %s. Version %s stays installed, so you can "
                         "switch back the same way. Your saves, settings and mods stay as they are."),
                      other.c_str(), app.info.name.c_str(), current.c_str()));
  ImGui::Spacing();
  if (ImGui::Button(Lbl(base::Fmt(Tr("Use version %s"), other.c_str()), "usever").c_str())) {
    std::string error;
    // A failure is left in restart_message, which the Disc page shows, as this window closes
    // either way.
    if (!app.GoBackVersion(error)) app.restart_message = Text("That didn't work: %s.", error);
    ImGui::CloseCurrentPopup();
  }
  ImGui::SameLine();
  if (ImGui::Button(TrLbl("Cancel").c_str()) || app.BackPressed()) ImGui::CloseCurrentPopup();
  ImGui::EndPopup();
}

} // namespace

// Without an update source none of the windows is drawn, and requests stay as they are.
void App::DrawUpdateWindows() {
  if (!info.updates.Available()) return;
  DrawFirstQuestion(*this);
  DrawOfferWindow(*this);
  DrawGoBack(*this);
}

} // namespace launcher
