// The window that saves a play session for the developers, when the game stopped or froze and made no report.
#include "base/text.h"
#include "engine/i18n/i18n.h"
#include "launcher/look/areas.h"
#include "launcher/look/widgets.h"
#include "launcher/pages/reports.h"
#include "launcher/sys/text.h"

#include <algorithm>

namespace launcher {
namespace {

using base::Fmt;
using engine::i18n::Tr;
using engine::i18n::TrLater;
using reports::Session;

constexpr float kWidth = 900;

// Tests in order: a session without a recording counts as never having begun, whatever
// `ended_normally` and `very_short` say. The other parts wrap around the text so far, so a very
// short session that was closed normally and has two reports reads "very short; closed normally, 2
// reports".
std::string EndingText(const Session& session) {
  std::string text = session.recording.empty() ? Tr("the game didn't start playing")
                     : session.ended_normally
                         ? Tr("closed normally")
                         : Tr("not closed normally (stopped, crashed or killed; or still running)");
  if (session.very_short && !session.recording.empty()) text = Fmt(Tr("very short; %s"), text.c_str());
  const auto count = static_cast<int>(session.reports.size());
  if (count == 0) return text;
  return Fmt(count == 1 ? Tr("%s, %d report") : Tr("%s, %d reports"), text.c_str(), count);
}

void DrawSessionTable(SessionState& state) {
  constexpr ImGuiTableFlags kFlags = ImGuiTableFlags_RowBg | ImGuiTableFlags_BordersOuter | ImGuiTableFlags_PadOuterX;
  if (!ImGui::BeginTable("##sessions", 4, kFlags)) return;
  for (const char* const column : {TrLater("Started"), TrLater("Played"), TrLater("Size")}) {
    ImGui::TableSetupColumn(Tr(column), ImGuiTableColumnFlags_WidthFixed);
  }
  ImGui::TableSetupColumn(Tr("How it ended"), ImGuiTableColumnFlags_WidthStretch);
  DrawTableHeaders();
  for (std::size_t i = 0; i < state.sessions.size(); ++i) {
    const Session& session = state.sessions[i];
    // The index keeps the rows' ids apart even when two sessions show the same start time, which
    // is the Selectable's label.
    ImGui::PushID(static_cast<int>(i));
    ImGui::TableNextRow();
    ImGui::TableSetColumnIndex(3); // first, since its lines decide how high the row is
    WrappedText(kDim, EndingText(session));
    const float height = ImGui::GetItemRectSize().y;
    ImGui::TableSetColumnIndex(0);
    // Takes the height measured from the last column, so that the highlight and the click reach
    // over all wrapped lines of the row and not just the first.
    if (ImGui::Selectable(session.started.c_str(), i == state.chosen_session, ImGuiSelectableFlags_SpanAllColumns,
                          {0, height})) {
      state.chosen_session = i;
      // The message told about saving the session chosen before, so it must not stand under
      // another one.
      state.session_message = {};
    }
    ImGui::TableNextColumn();
    ImGui::TextUnformatted(reports::DurationText(session.seconds).c_str());
    ImGui::TableNextColumn();
    const std::uint64_t bytes = session.log_bytes + session.recording_bytes + session.cards_bytes;
    ImGui::TextUnformatted(reports::SizeText(bytes).c_str());
    ImGui::PopID();
  }
  ImGui::EndTable();
}

void DrawSessions(SessionState& state) {
  constexpr float kMostRows = 6.6F, kHeaderRows = 1.6F; // half a row tells that there are more
  // Three sessions get 3 + 1.6 = 4.6 rows of height. Five reach the limit of 6.6, and with more
  // the list keeps that height.
  const float rows = std::min(kMostRows, static_cast<float>(state.sessions.size()) + kHeaderRows);
  BeginArea("##sessionlist", {0, rows * ImGui::GetFrameHeightWithSpacing()});
  DrawSessionTable(state);
  EndArea();
}

// Brings the choice and the bundle in line with the list. The list must not be empty, since index
// 0 is the fallback; DrawTexts checks that before it gets here.
void FollowChoice(ReportsState& state) {
  // The list may have become shorter since the choice was made.
  if (state.chosen_session >= state.sessions.size()) state.chosen_session = 0;
  const std::string key = state.sessions[state.chosen_session].name + (state.export_options.hide_user_name ? "+" : "-");
  // The exchange stores the new key and hands back the old one, so the bundle is put together when
  // the session or the tick for the user name changes and not on each frame. Ticking it turns a
  // key that ends in "-" into one that ends in "+", for example.
  if (std::exchange(state.bundle_key, key) == key) return;
  state.session_bundle = reports::BundleFor(state.sessions, state.chosen_session,
                                            state.info.settings_folder / "settings.ini", state.info.mod_list_file);
}

void DrawContents(const App& app) {
  WrappedText(app.fonts.heading, kText,
              Fmt(Tr("What's inside (%s)"), reports::SizeText(app.session_bundle.bytes).c_str()));
  std::vector<FileRow> files;
  for (const reports::BundleFile& file : app.session_bundle.files) {
    // A file without a source has no size to show, so it gets a word in the size column.
    files.push_back({file.name, file.source.empty() ? Tr("small") : reports::SizeText(file.bytes), file.what});
  }
  DrawFiles("##sessionfiles", files);
}

void DrawChosenSession(App& app) {
  // Must come before the lines below: it makes the index valid for the lookup and the bundle fit
  // the session whose note and contents are drawn. A change of the tick further down reaches the
  // bundle on the next frame.
  FollowChoice(app);
  const Session& session = app.sessions[app.chosen_session];
  ImGui::Spacing();
  DrawHideName(app, Tr("Your %s appears in folder names in the log, the recording and the settings (%s). With this on, "
                       "the saved copy says %%USERNAME%% instead."));
  if (!app.session_bundle.note.empty()) WrappedText(kWarn, app.session_bundle.note);
  if (!session.reports.empty()) {
    WrappedText(kText, Tr("A report was made during this session: it is included (without a crash dump; to add that, "
                          "use Export on the report in the list)."));
  }
  ImGui::Spacing();
  DrawContents(app);
}

void DrawTexts(App& app) {
  WrappedText(kDim,
              Tr("For when the game stopped, froze or was closed and no report was made. This makes one .zip file "
                 "of a play session: what the game program wrote about itself (its log), your button presses, "
                 "your memory card at the start and after each save, and your settings and mod list. Nothing is "
                 "sent: you save the file and give it to the developer yourself."));
  // Handled before the list is tested and drawn, so no reference to a session is held while the
  // list may change.
  if (ImGui::Button(TrLbl("Look again").c_str())) app.LookAtSessions();
  ImGui::Spacing();
  if (!app.sessions.empty()) {
    DrawSessions(app);
    return DrawChosenSession(app);
  }
  WrappedText(kText, Tr("No play sessions yet."));
  WrappedText(kDim, Tr("A session is kept each time you play the game (the newest few are kept), so the time you play "
                       "next can be saved here."));
}

void ChooseTarget(App& app) {
  const Session& session = app.sessions[app.chosen_session];
  app.session_message = {};
  // The callback takes a copy of the name instead of the reference to the session, so it still
  // knows which one to save if the list has changed by the time a path is chosen.
  ChooseZip(app, reports::SessionExportName(session), [&app, name = session.name](const std::string& path) {
    app.SaveSession(name, path);
    Log(app.session_message.English());
  });
}

// Draws the buttons, with the last one's result above them. Returns true when the player closes the window.
bool DrawButtons(App& app) {
  app.session_message.Draw();
  ButtonRow row;
  // Without sessions the button isn't even drawn, and ChooseTarget can rely on a chosen session.
  if (!app.sessions.empty() && row.Button(TrLbl("Save..."))) ChooseTarget(app);
  return row.Button(TrLbl("Close"));
}

// Must add up to what DrawButtons draws: a row of buttons and a gap, and with a message its
// wrapped height and another gap. With buttons 20 high, gaps of 4 and a message of 30 that makes
// 58, without the message 24. Change both together, or the buttons slide out of sight or leave a
// hole.
float ButtonsHeight(const SessionState& state) {
  const float message = WrappedHeight(state.session_message.Words(), ImGui::GetContentRegionAvail().x);
  const float gap = ImGui::GetStyle().ItemSpacing.y;
  return ImGui::GetFrameHeight() + gap + (state.session_message.empty() ? 0 : message + gap);
}

} // namespace

void App::DrawSessionWindow() {
  // The flag is set but the popup isn't open yet: this is the frame in which the window opens, so
  // the list is read afresh and an old message is dropped once, not on each frame.
  if (session_window && !ImGui::IsPopupOpen("###session")) {
    LookAtSessions();
    session_message = {};
    ImGui::OpenPopup("###session");
  }
  const ImGuiViewport& viewport = *ImGui::GetMainViewport();
  session_window = BeginModal(Lbl(Tr("Save a play session"), "session"), prompt_bar_height,
                              {kWidth * scale, viewport.WorkSize.y - 60 * scale});
  if (!session_window) return;
  BeginArea("##session", {0, -ButtonsHeight(*this)}); // the buttons stay in sight
  DrawTexts(*this);
  EndArea();
  const bool close = DrawButtons(*this);
  DrawBrowser();
  if (close || script_close || BackPressed()) {
    // Has to happen before EndPopup, as it closes the popup being drawn. The flag must fall too,
    // or the test at the top would open the window again on the next frame.
    ImGui::CloseCurrentPopup();
    session_window = false;
  }
  ImGui::EndPopup();
}

} // namespace launcher
