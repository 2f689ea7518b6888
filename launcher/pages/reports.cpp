// The Reports page: the problem reports that the game made, one of them in full, and its export.
#include "launcher/pages/reports.h"

#include "base/text.h"
#include "engine/i18n/i18n.h"
#include "launcher/look/areas.h"
#include "launcher/look/widgets.h"
#include "launcher/pages/question.h"
#include "launcher/sys/text.h"

#include <algorithm>

namespace launcher {
namespace {

using base::Fmt;
using engine::i18n::Tr;
using engine::i18n::TrLater;
using reports::Report;

constexpr float kLeastListWidth = 300;
constexpr float kLeastReportWidth = 400; // with less room beside the list, the report stands below it
constexpr float kLeastHeight = 200;      // of the list; the page scrolls where there is less room
constexpr float kListShare = 0.38F;

const ImVec4& ColourOf(Report::Kind kind) {
  switch (kind) {
  case Report::F10:
    return kBusy;
  case Report::Stuck:
    return kWarn;
  case Report::Crash:
  case Report::Stopped:
    break;
  }
  // Crashes and stops break out of the switch to end here, as would a value that it doesn't name.
  return kBad;
}

void DrawButtons(App& app) {
  ButtonRow row;
  if (row.Button(TrLbl("Open folder"))) {
    // With an error code the call reports failure there instead of throwing. It makes missing
    // parent folders too, and a folder that exists is no error.
    std::error_code error; // shows when it is opened
    std::filesystem::create_directories(app.info.reports_folder, error);
    app.OpenInSystem(app.info.reports_folder);
  }
  if (row.Button(TrLbl("Look again"))) app.LookAtReports(true);
  // Without a folder for logs or recordings there is no session to save, so neither the button nor
  // its window is drawn.
  if (app.info.logs_folder.empty() && app.info.recordings_folder.empty()) return;
  if (row.Button(TrLbl("Save my last play session..."))) {
    // The fields not named here take their defaults, so the window doesn't start from an earlier
    // choice.
    app.Set(SessionState{.session_window = true});
  }
  Explain(Tr("The game stopped or froze and made no report? This saves the last time you played as one file to give to "
             "the developer."));
  // Called on each frame, since the window opens itself once the flag is set. The page draws these
  // buttons before it tests for an empty list, so the window works without any reports too.
  app.DrawSessionWindow();
}

void DrawNoReports(const App& app) {
  {
    const Panel panel(app.scale);
    WrappedText(app.fonts.heading, kText, Tr("No reports yet"));
    WrappedText(kDim, Tr("If something looks wrong while you play, press F10 in the game window. The game then saves a "
                         "report: a picture of the game, your recent button presses and what the game program wrote "
                         "about itself, so a developer can see and replay that moment."));
    WrappedText(kDim, Tr("If the game crashes or stops responding, it makes a report by itself. Reports appear here."));
  }
  // DrawReport shows this message otherwise, but it isn't reached when the list is empty, as after
  // the last report was deleted.
  app.report_message.Draw();
}

// ---- The list

void DrawRow(App& app, const Report& report) {
  const float s = app.scale;
  const float line = ImGui::GetTextLineHeight();
  // Taken before the Selectable moves the cursor on. The texts are painted from this corner onto
  // the draw list, over the Selectable, and take no room in the layout themselves.
  const ImVec2 corner = ImGui::GetCursorScreenPos();
  const float width = ImGui::GetContentRegionAvail().x;
  const bool is_chosen = report.name == app.chosen_report;

  ImGui::PushID(report.name.c_str());
  // The height holds two lines with small gaps: with a line of 16 and scale 1 the row is 38 high,
  // and the texts start at 2 and 20 and end at 36. The offsets below must change along with it.
  // The label is the same in each row, so the id comes from the report's name pushed above.
  const bool clicked = ImGui::Selectable("##r", is_chosen, 0, {0, 2 * line + 6 * s});
  // The cursor of a controller chooses as it goes through the list.
  if (clicked || (!is_chosen && ItemHasCursor())) {
    app.chosen_report = report.name;
    app.report_message = {};
  }
  Explain(report.where);
  ImGui::PopID();

  ImDrawList& list = *ImGui::GetWindowDrawList();
  const char* const kind = reports::KindName(report.kind);
  const float right = corner.x + width - 6 * s;
  list.AddText({corner.x + 6 * s, corner.y + 2 * s}, ImGui::GetColorU32(kText), report.when.c_str());
  list.AddText({right - ImGui::CalcTextSize(kind).x, corner.y + 2 * s}, ImGui::GetColorU32(ColourOf(report.kind)),
               kind);
  const std::string size = "  -  " + reports::SizeText(report.bytes);
  const std::string where = report.where.empty() ? Tr("moment unknown") : report.where;
  // The size's width and both margins of 6 are taken off first, so that a long place is cut but
  // the size after it stays whole.
  const std::string place = Shortened(where, width - 12 * s - ImGui::CalcTextSize(size.c_str()).x) + size;
  list.AddText({corner.x + 6 * s, corner.y + 4 * s + line}, ImGui::GetColorU32(kDim), place.c_str());
}

// Measures how wide the list has to be so that a report's time and kind fit on one line.
float LeastListWidth(const App& app) {
  constexpr float kAroundTexts = 104; // paddings, the scroll bar, and a gap between the two
  float width = kLeastListWidth * app.scale;
  for (const Report& report : app.reports) {
    width = std::max(width, LabelWidth(report.when + reports::KindName(report.kind)) + kAroundTexts * app.scale);
  }
  return width;
}

void DrawList(App& app, const ImVec2& size) {
  BeginArea("##reportlist", size, ImGuiChildFlags_Border);
  for (const Report& report : app.reports) DrawRow(app, report);
  EndArea();
}

// ---- The chosen report

void DrawExportChoices(App& app, const Report& report, bool has_dump) {
  WrappedText(kDim, Tr("Makes one .zip file of this report, with a name and in a place you choose, to send to a "
                       "developer yourself. The report here stays as it is."));
  DrawHideName(app, Tr("Your %s appears in folder names in the log, the settings and the report's info (%s). With this "
                       "on, the exported copy says %%USERNAME%% instead."));
  ImGui::BeginDisabled(!has_dump);
  // Works on a copy, so that a report without a dump shows an empty box while the player's choice
  // is kept for the next report that has one.
  bool include = has_dump && app.export_options.include_crash_dump;
  if (CheckBox(TrLbl("Include the crash dump"), include)) {
    app.export_options.include_crash_dump = include;
  }
  ImGui::EndDisabled();
  WrappedText(kDim, has_dump ? Tr("A crash dump is a snapshot of the game program's memory when it crashed. It helps a "
                                  "lot in finding the cause, but it may contain bits of whatever was in memory (your "
                                  "user name too), so it is left out unless you tick this.")
                             : Tr("This report has no crash dump (only crashes, stops and hangs make one)."));
  WrappedText(kDim, Tr("Always included: the picture of the game (the screenshot shows only the game window), the "
                       "recording of your button presses, the log, your settings and mod list."));
  ImGui::Spacing();
  ButtonRow row;
  if (row.Button(TrLbl("Export..."))) {
    app.report_message = {};
    // Copies the name, since `report` refers into a list that may have been read again by the time
    // a path is chosen.
    ChooseZip(app, reports::ExportName(report), [&app, name = report.name](const std::string& path) {
      app.ExportReport(name, path);
      Log(app.report_message.English());
    });
  }
  // The text after "###" must match the id that AskToDelete passes to Ask, or the question won't
  // appear.
  if (row.Button(TrLbl("Delete..."))) ImGui::OpenPopup("###deletereport");
}

// Asks before a report is deleted. Returns true once it is gone.
bool AskToDelete(App& app, const Report& report) {
  const std::string text =
      Fmt(Tr("Delete the report of %s (%s)?"), report.when.c_str(), reports::KindName(report.kind));
  if (!Ask(app,
           {.id = "deletereport",
            .title = TrLater("Delete this report?"),
            .text = text,
            .notes = {Tr("Its folder and the zip file next to it are deleted for good. Copies you exported stay.")},
            .yes = TrLater("Delete it"),
            .no = TrLater("Keep it")})) {
    return false;
  }
  app.DeleteReport();
  return true;
}

// Keeps the texture of one report and loads it again when another name is shown. The name is
// stored before loading, so a picture that can't be read isn't tried again on each frame. A report
// without a picture replaces the old texture with one made from an empty image, so the former
// report's picture doesn't stay.
void DrawPicture(App& app, const Report& report, bool has_picture) {
  constexpr float kMostWidth = 360, kMostHeight = 300;
  if (app.report_picture_of != report.name) {
    app.report_picture_of = report.name;
    const icon::Image image = has_picture ? LoadPng(report.folder / "screenshot.png") : icon::Image{};
    app.report_picture = MakeTexture(app.renderer, image);
    app.report_picture_size = {image.width, image.height};
  }
  if (app.report_picture == nullptr) return;
  const ImVec2 size(static_cast<float>(app.report_picture_size.x), static_cast<float>(app.report_picture_size.y));
  const float width = std::min(kMostWidth * app.scale, ImGui::GetContentRegionAvail().x);
  // The height follows from the picture's shape up to the limit: 640 by 480 shown 360 wide is 360
  // * 480 / 640 = 270 high, below the 300 allowed at scale 1.
  ImGui::Image(app.report_picture.get(), {width, std::min(kMostHeight * app.scale, width * size.y / size.x)});
  ImGui::Spacing();
}

void DrawReport(App& app, const Report& report) {
  const bool has_dump = std::ranges::any_of(report.files, &reports::File::crash_dump);
  const bool has_picture = std::ranges::any_of(
      report.files, [](const auto& file) { return base::SameIgnoringCase(file.name, "screenshot.png"); });

  WrappedText(app.fonts.heading, ColourOf(report.kind), reports::KindName(report.kind));
  ImGui::SameLine();
  WrappedText(kText, report.when);
  WrappedText(kDim, reports::KindExplained(report.kind));
  if (!report.what.empty()) WrappedText(kText, Fmt(Tr("What happened: %s"), report.what.c_str()));
  if (!report.where.empty()) WrappedText(kText, Fmt(Tr("Where in the game: %s"), report.where.c_str()));
  ImGui::Spacing();
  WrappedText(app.fonts.heading, kText, Tr("Export"));
  {
    const Panel panel(app.scale);
    DrawExportChoices(app, report, has_dump);
    // Stands inside the panel, where the delete button opened the popup, because ImGui looks for a
    // popup under the id stack it was opened with.
    if (AskToDelete(app, report)) return; // the report was in the list that has been read again
    app.report_message.Draw();
  }
  Gap(6 * app.scale);
  DrawPicture(app, report, has_picture);

  WrappedText(app.fonts.heading, kText, Tr("What's inside"));
  std::vector<FileRow> files;
  for (const reports::File& file : report.files) files.push_back({file.name, reports::SizeText(file.bytes), file.what});
  DrawFiles("##files", files);
  // TreeNode returns true while it is unfolded, and TreePop may be called just then, which is why
  // a folded one leaves here.
  if (report.info.empty() || !ImGui::TreeNode(TrLbl("The report's info.txt").c_str())) return;
  // ImGui wants a buffer it could write to, so it gets a copy and the report stays const. The size
  // has one more for the ending zero, which std::string keeps behind its text.
  std::string info = report.info;
  ImGui::InputTextMultiline("##info", info.data(), info.size() + 1, {-1, 220 * app.scale},
                            ImGuiInputTextFlags_ReadOnly);
  ImGui::TreePop();
}

void DrawChosen(App& app) {
  // The choice is kept as a name and not as an index or pointer, so it outlives a new reading of
  // the list. If the name is gone, the hint appears instead of a report.
  const auto chosen = std::ranges::find(app.reports, app.chosen_report, &Report::name);
  if (chosen == app.reports.end()) return WrappedText(kDim, Tr("Choose a report on the left."));
  DrawReport(app, *chosen);
}

} // namespace

// `explanation` is a format with two places for text: first the system's words for the user name,
// then the example of a home folder. A percent sign meant to be seen must be doubled in it. The
// tick lives in the state that the Reports page and the session window share, so setting it in one
// sets it in the other.
void DrawHideName(ReportsState& state, const char* explanation) {
  const std::string words = SysWord(sys::UserNameWords()).Words();
  // The second argument is the id, built from untranslated words, so it doesn't change with the
  // translation of the label.
  const std::string label = Lbl(Fmt(Tr("Hide my %s"), words.c_str()), std::string("Hide my ") + sys::UserNameWords());
  CheckBox(label, state.export_options.hide_user_name);
  WrappedText(kDim, Fmt(explanation, words.c_str(), sys::HomeFolderExample()));
}

void DrawFiles(const char* id, const std::vector<FileRow>& files) {
  constexpr ImGuiTableFlags kRows = ImGuiTableFlags_RowBg | ImGuiTableFlags_BordersInnerH | ImGuiTableFlags_PadOuterX;
  if (!ImGui::BeginTable(id, 3, kRows)) return;
  ImGui::TableSetupColumn(Tr("File"), ImGuiTableColumnFlags_WidthFixed);
  ImGui::TableSetupColumn(Tr("Size"), ImGuiTableColumnFlags_WidthFixed);
  ImGui::TableSetupColumn(Tr("What it is"), ImGuiTableColumnFlags_WidthStretch);
  DrawTableHeaders();
  for (const FileRow& file : files) {
    // After the third column this goes on to the first one of a new row, so each file must fill
    // exactly three cells.
    ImGui::TableNextColumn();
    ImGui::TextUnformatted(file.name.c_str());
    ImGui::TableNextColumn();
    ImGui::TextUnformatted(file.size.c_str());
    ImGui::TableNextColumn();
    WrappedText(kDim, file.what);
  }
  ImGui::EndTable();
}

// Offers `name` in the Documents folder as the place to save. `done` gets the path, so it must not
// hold references to things that may be gone by then.
void ChooseZip(App& app, const std::string& name, std::function<void(const std::string& path)> done) {
  app.BrowseFor({.mode = pad::FileBrowser::Mode::SaveFile,
                 .title = {},
                 .filters = {{Tr("Zip files"), {"zip"}}},
                 .start = sys::KnownFolder(sys::Folder::Documents, false) / name},
                std::move(done));
}

void App::DrawReportsPage() {
  PageTitle(Tr("Reports"),
            Tr("Reports help find problems in the game. They stay on this PC, in their folder: nothing is ever sent "
               "anywhere. To share one, export it and send the file yourself."));
  // Runs before anything on the page takes a reference to a report, as the list may change here.
  // The button "Look again" does the same with true, and is also handled before the list is drawn.
  LookAtReports(false);
  DrawButtons(*this);
  Gap(4 * scale);
  if (reports.empty()) return DrawNoReports(*this);

  const ImVec2 room = ImGui::GetContentRegionAvail();
  const float height = std::max(room.y, kLeastHeight * scale);
  // With a room of 1200 at scale 1, the share gives 456 and leaves 744, enough for both side by
  // side. With 650 the share is just 247, so the list takes at least 300; at most 350 are left,
  // less than 400, and the report goes below.
  const float list_width = std::max(kListShare * room.x, LeastListWidth(*this));
  if (room.x - list_width < kLeastReportWidth * scale) {
    // Below each other, the list is as high as its reports need, two lines each and two to spare,
    // but for three at most: 8 lines for three or more, 4 for one. The rest can be scrolled to.
    const auto rows = static_cast<float>(std::min<std::size_t>(reports.size(), 3));
    DrawList(*this, {0, (2 * rows + 2) * ImGui::GetTextLineHeightWithSpacing()});
    return DrawChosen(*this);
  }
  // The list comes before the report, so that a click in it already shows the new choice in the
  // same frame.
  DrawList(*this, {list_width, height});
  ImGui::SameLine(0, 12 * scale);
  BeginArea("##report", {0, height});
  DrawChosen(*this);
  EndArea();
}

} // namespace launcher
