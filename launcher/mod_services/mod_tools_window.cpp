// The window that shows what came of checking or packing a mod.
#include "base/text.h"
#include "engine/i18n/i18n.h"
#include "engine/mods/games.h"
#include "launcher/look/widgets.h"
#include "launcher/mod_services/mod_tools.h"
#include "launcher/mod_services/ui.h"

#include <algorithm>

namespace launcher::modtools {

using base::Fmt;
using engine::i18n::Tr;
using engine::i18n::TrLater;
using engine::modcheck::Category;
using engine::modcheck::Finding;
using engine::modcheck::Report;
using engine::modcheck::Severity;

namespace {

constexpr char kId[] = "modtool";

// The player's possible answers about a mod that was checked before it is used.
struct Answers {
  const char* yes;
  const char* yes_anyway; // although there are problems
  const char* no;
};

constexpr Answers kMayGoOn{TrLater("Switch it on"), TrLater("Switch it on anyway"), TrLater("Keep it off")};
constexpr Answers kMayStayOn{TrLater("Leave it on"), TrLater("Leave it on anyway"), TrLater("Switch it off")};
constexpr Answers kMayBeUsed{TrLater("Use it"), TrLater("Use it anyway"), TrLater("Leave it out")};

const ImVec4& ColourOf(Severity severity) {
  switch (severity) {
  case Severity::problem:
    return kBad;
  case Severity::warning:
    return kWarn;
  case Severity::note:
    break;
  }
  return kDim;
}

// Draws the findings of one kind by file. Those in one file keep their order.
void DrawGroup(const modupd::Ui& ui, const Report& report, Category category, Severity severity, const char* title) {
  std::vector<const Finding*> group;
  for (const Finding& finding : report.findings) {
    if (finding.category == category && finding.severity == severity) group.push_back(&finding);
  }
  if (group.empty()) return;
  std::ranges::stable_sort(group, {}, [](const Finding* finding) { return finding->path; });
  ui.Heading(Tr(title));
  for (const Finding* const finding : group) {
    const std::string line = finding->line > 0 ? Fmt(Tr(" line %d"), finding->line) : "";
    ui.Row(ColourOf(severity), (finding->path.empty() ? Tr("the mod") : finding->path) + line + ": " + finding->text);
  }
}

void DrawFindings(const modupd::Ui& ui, const Report& report) {
  if (report.findings.empty() && report.permissions.empty()) return ui.Note(Tr("No findings at all."));
  ImGui::SetNextWindowSizeConstraints({0, 40 * ui.scale}, {FLT_MAX, 360 * ui.scale});
  BeginArea("##findings", {}, ImGuiChildFlags_Border | ImGuiChildFlags_AutoResizeY);
  DrawGroup(ui, report, Category::safety, Severity::problem, TrLater("Safety problems"));
  DrawGroup(ui, report, Category::safety, Severity::warning, TrLater("Safety warnings"));
  DrawGroup(ui, report, Category::safety, Severity::note, TrLater("Safety notes"));
  DrawGroup(ui, report, Category::checks, Severity::problem, TrLater("Problems"));
  DrawGroup(ui, report, Category::checks, Severity::warning, TrLater("Warnings"));
  DrawGroup(ui, report, Category::checks, Severity::note, TrLater("Notes"));
  if (!report.permissions.empty()) ui.Heading(Tr("What this mod can do"));
  for (const engine::modcheck::Permission& permission : report.permissions) ui.Row(kDim, "- " + permission.text);
  EndArea();
}

void DrawPacked(const modupd::Ui& ui, const Result& result) {
  const engine::modcheck::PackResult& pack = result.pack;
  if (result.saved) {
    WrappedText(kGood,
                Fmt(Tr("Packed. The zip is at %s (%s)."), result.task.zip.c_str(), HumanBytes(pack.size).c_str()));
    ui.Note(Fmt(Tr("SHA-256: %s. %d files in it, %d left out as junk."), pack.sha256.c_str(),
                static_cast<int>(pack.files.size()), static_cast<int>(pack.left_out.size())));
    const std::string update_file = pack.update_file.filename().string();
    if (!result.update_file_error.empty()) {
      WrappedText(kBad, Fmt(Tr("The update file %s could not be written next to the zip (%s)."), update_file.c_str(),
                            result.update_file_error.c_str()));
    } else if (!update_file.empty()) {
      ui.Note(Fmt(Tr("The update file %s was written next to the zip."), update_file.c_str()));
    }
    ui.Note(Tr("To sign an update file with your own key, use zorv_mod_pack on the command line (see the sharing "
               "guide)."));
  } else {
    WrappedText(kBad, result.save_error.empty()
                          ? Tr("Nothing was packed. The mod has to be fixed first:")
                          : Fmt(Tr("The zip was made but could not be saved there (%s)."), result.save_error.c_str()));
    if (!pack.reason.empty()) WrappedText(kText, pack.reason);
  }
  if (!pack.refused.empty()) ui.Heading(Tr("Left out of the zip, because it is the game's own data or yours"));
  for (const engine::modcheck::Refusal& refusal : pack.refused) {
    WrappedText(kText, refusal.path + ": " + refusal.reason);
  }
  for (const std::string& note : pack.notes) ui.Note(note);
}

std::string DeepNote(const Result& result) {
  if (result.report.loader_ran) {
    const auto said = std::ranges::count(result.report.findings, "game-loader", &engine::modcheck::Finding::code);
    if (said == 0) {
      return Tr(
          "Checked against your disc: the game's own loader read the mod and found nothing wrong (table and field "
          "names, number ranges).");
    }
    return Fmt(Tr("Checked against your disc: the game's own loader read the mod. Its remarks (%d) are below."),
               static_cast<int>(said));
  }
  if (!result.task.disc.empty()) {
    return Fmt(Tr("The disc could not be used for the deeper check (%s). The other checks ran."),
               result.disc_note.c_str());
  }
  return Tr(
      "Not checked against a disc: choose your disc on the Disc page and check again to test table and field names "
      "and number ranges.");
}

void DrawResult(const modupd::Ui& ui, const Result& result) {
  const Report& report = result.report;
  const bool packing = result.task.kind == Kind::kPack;
  if (packing) {
    DrawPacked(ui, result);
  } else {
    const bool has_warnings = result.report.Count(Severity::warning) > 0;
    WrappedText(result.report.Count(Severity::problem) > 0 ? kBad : has_warnings ? kWarn : kGood, Verdict(report));
  }
  ui.Note(DeepNote(result));
  if (!report.games.empty()) {
    ui.Note(Fmt(Tr("Works with: %s"), engine::mods::SupportText(report.games, false).c_str()));
  }
  DrawFindings(ui, report);
  if (report.findings.empty() && !packing) {
    ui.Note(Tr("This lowers the risk; it cannot prove a mod is harmless. Only use mods from people you trust."));
  }
}

} // namespace

void Tools::Draw(const modupd::Ui& ui) {
  if (window_open_) ui.open_by_itself(kId);
  const Task& task = result_.task;
  const bool packing = task.kind == Kind::kPack;
  modupd::Window window(ui, Fmt(packing ? Tr("Pack: %s") : Tr("Check: %s"), task.name.c_str()), kId);
  if (!window) return;

  const engine::modcheck::Report& report = result_.report;
  const std::string tag = report.has_manifest ? engine::mods::GameTag(report.manifest) : "";
  ui.Heading(task.name + (task.version.empty() ? "" : " " + task.version) + (tag.empty() ? "" : "  [" + tag + "]"));
  const Use use = AsksAboutUse() ? UseOfPending(task.id).value_or(Use::kSwitchOn) : Use::kSwitchOn;
  if (use == Use::kIsOn) {
    WrappedText(kText,
                Tr("It is on, and its files are new or have changed, so it was checked before the game starts."));
  } else if (use == Use::kPlaythrough) {
    WrappedText(kText,
                Tr("It is off, but your playthrough was set up with it and goes on with it. Its files are new or "
                   "have changed, so it was checked before the game starts."));
  }
  if (result_.failure.empty()) {
    DrawResult(ui, result_);
  } else {
    WrappedText(kBad, result_.failure);
  }
  window.Buttons();
  if (window_open_) DrawButtons(ui, use);
  if (!window_open_) ImGui::CloseCurrentPopup();
}

void Tools::DrawButtons(const modupd::Ui& ui, Use use) {
  const bool has_problems = result_.report.Count(Severity::problem) > 0;
  const Answers& answers = use == Use::kIsOn ? kMayStayOn : use == Use::kPlaythrough ? kMayBeUsed : kMayGoOn;
  bool may_be_used = false;
  bool close = false;
  if (!AsksAboutUse()) {
    close = ui.Primary(TrLbl("Close"));
  } else if (has_problems) { // each answer keeps its place, whichever is the main one
    may_be_used = ui.Button(TrLbl(answers.yes_anyway));
    SameLineIfFits(ButtonWidth(Tr(answers.no)));
    close = ui.Primary(TrLbl(answers.no));
  } else {
    may_be_used = ui.Primary(TrLbl(answers.yes));
    close = ui.Button(TrLbl(answers.no));
  }
  if (ui.Button(TrLbl("Copy the report"))) {
    const bool packed = result_.task.kind == Kind::kPack;
    ImGui::SetClipboardText((packed ? result_.pack.Format() : result_.report.Format()).c_str());
  }
  if (result_.saved && ui.Button(TrLbl("Show the zip"))) {
    host_.show_in_system(std::filesystem::path(result_.task.zip).parent_path());
  }
  if (close || may_be_used) return Close(may_be_used);
  if (!ui.BackPressed() && !ui.close_requested) return;
  if (use != Use::kSwitchOn) return GiveUpPlay();
  Close(false);
}

} // namespace launcher::modtools
