// The Mods page: the mod lists, and for each mod of the active one what it does, what keeps it from being used, and its
// place.
#include "base/text.h"
#include "engine/i18n/i18n.h"
#include "engine/mods/games.h"
#include "launcher/app.h"
#include "launcher/look/areas.h"
#include "launcher/look/widgets.h"
#include "launcher/pages/question.h"
#include "platform/ui/text/double_click.h"

#include <algorithm>

namespace launcher {
namespace {

using base::Fmt;
using engine::i18n::Tr;
using engine::mods::ModFolder;
using engine::mods::ReviewRow;

// ---- The lists

void UseList(App& app, const std::string& name) {
  app.mods.active = name;
  app.mods.Active(); // makes a new one
  engine::mods::AddNewMods(app.mods, app.mod_folders);
  app.SaveMods();
}

void DrawListChoice(App& app) {
  ImGui::AlignTextToFramePadding();
  ImGui::TextUnformatted(Tr("Mod list:"));
  ImGui::SameLine();
  ImGui::SetNextItemWidth(220 * app.scale);
  if (!ImGui::BeginCombo("##profile", app.mods.active.c_str())) return;
  std::string chosen = app.mods.active;
  for (const engine::mods::ModList::Profile& profile : app.mods.profiles) {
    const bool active = profile.name == app.mods.active;
    if (ImGui::Selectable(profile.name.c_str(), active)) chosen = profile.name;
    if (active) ImGui::SetItemDefaultFocus();
  }
  ImGui::EndCombo();
  if (chosen != app.mods.active) UseList(app, chosen);
}

bool IsNewListName(const engine::mods::ModList& mods, const std::string& name) {
  return !name.empty() && name.find_first_of("#;=[]") == name.npos && name.front() != ' ' && name.back() != ' ' &&
         std::ranges::none_of(mods.profiles, [&](const auto& profile) { return profile.name == name; });
}

void DrawNewList(App& app) {
  if (!BeginModal(Lbl(Tr("New mod list"), "newmodlist"), app.prompt_bar_height)) return;
  BeginWindowTexts(app);
  WrappedText(kText, Tr("A name for the new list (for example \"randomizer run\"):"));
  ImGui::SetNextItemWidth(320 * app.scale);
  if (ImGui::IsWindowAppearing()) ImGui::SetKeyboardFocusHere();
  const bool entered = pad::InputText("##name", &app.new_list_name, ImGuiInputTextFlags_EnterReturnsTrue);
  ImGui::Spacing();
  const bool valid = IsNewListName(app.mods, app.new_list_name);
  ImGui::BeginDisabled(!valid);
  const bool make = (PrimaryButton(TrLbl("Make it").c_str()) || entered) && valid;
  ImGui::EndDisabled();
  ImGui::SameLine();
  const bool cancelled = ImGui::Button(TrLbl("Cancel").c_str());
  EndWindowTexts();
  if (make) UseList(app, app.new_list_name);
  if (make || cancelled || app.script_close || app.BackPressed()) ImGui::CloseCurrentPopup();
  ImGui::EndPopup();
}

void DrawTools(App& app) {
  DrawListChoice(app);
  ButtonRow folder(true);
  if (folder.Button(TrLbl("New list..."))) {
    app.new_list_name.clear();
    ImGui::OpenPopup("###newmodlist");
  }
  if (folder.Button(TrLbl("Open the mods folder"))) {
    std::error_code error; // shows when the folder doesn't open
    std::filesystem::create_directories(app.info.mods_folder, error);
    app.OpenInSystem(app.info.mods_folder);
  }
  if (folder.Button(TrLbl("Look again"))) {
    app.ReloadMods();
    if (!app.mod_load_messages.empty()) app.mod_answers.Show();
  }

  ButtonRow list;
  if (list.Button(TrLbl("Check for mod updates"))) app.mod_updater.RequestCheck();
  if (list.Button(TrLbl("Put in working order"))) app.mod_updater.SortList();
  if (list.Button(TrLbl("Save this list to a file..."))) app.mod_updater.StartExport();
  if (list.Button(TrLbl("Use a list from a file..."))) app.mod_updater.StartImport();
  DrawNewList(app);
}

// ---- The mods of the active list

// Draws a button that is less high than others, since a row of the table can have several.
bool LowButton(const WindowState& window, const std::string& label, bool beside_last = false) {
  ImGui::PushStyleVar(ImGuiStyleVar_FramePadding, {10 * window.scale, 3 * window.scale});
  const bool pressed = ButtonRow(beside_last).Button(label);
  ImGui::PopStyleVar();
  return pressed;
}

class ModTable {
public:
  explicit ModTable(App& app) : app_(app), profile_(app.mods.Active()), target_(app.ModTarget()) {}

  void Draw() {
    constexpr ImGuiTableFlags kFlags =
        ImGuiTableFlags_RowBg | ImGuiTableFlags_BordersInnerH | ImGuiTableFlags_PadOuterX;
    const std::pair room(ImGui::GetContentRegionAvail().x, app_.scale);
    if (std::exchange(app_.mod_rows_room, room) != room) app_.mod_row_heights.clear();
    if (!ImGui::BeginTable("##mods", 4, kFlags)) return;
    const float arrows = 2 * ImGui::GetFrameHeight() + ImGui::GetStyle().ItemInnerSpacing.x;
    FixedColumn(TrLbl("On##column"), ImGui::GetFrameHeight());
    ImGui::TableSetupColumn(TrLbl("Mod").c_str(), ImGuiTableColumnFlags_WidthStretch, 3);
    ImGui::TableSetupColumn(TrLbl("Version, made by").c_str(), ImGuiTableColumnFlags_WidthStretch, 1.5F);
    FixedColumn(TrLbl("Order"), arrows);
    DrawTableHeaders();
    DrawRows();
    ImGui::EndTable();
  }

  // Does what the player chose. Call this once the whole list is drawn, since it changes the list.
  void Act() {
    if (step_ != 0 && engine::mods::MoveMod(profile_, moved_, step_)) {
      // The mod stays where it is on the screen, so that the next press moves it again.
      const float passed = app_.mod_row_heights[step_ > 0 ? moved_ + 1 : moved_ - 1];
      ImGui::SetScrollY(ImGui::GetScrollY() + static_cast<float>(step_) * passed);
      app_.SaveMods();
    }
    if (!ticked_.empty()) app_.mod_updater.BeginTurnOn(ticked_);
  }

private:
  // There can be hundreds of mods, so this draws only the visible rows and those within half a page of them, where a
  // controller's focus finds the next one. It leaves room for the others.
  void DrawRows() {
    std::vector<float>& heights = app_.mod_row_heights;
    heights.resize(app_.review.size());
    const float page = ImGui::GetWindowHeight();
    const float first = ImGui::GetWindowPos().y - page / 2;
    const float last = first + 2 * page;
    const float padding = ImGui::GetStyle().CellPadding.y;
    float* drawn = nullptr; // the height of the row above
    float above = 0;
    for (std::size_t i = 0; i < app_.review.size(); ++i) {
      ImGui::TableNextRow();
      ImGui::TableNextColumn();
      const float top = ImGui::GetCursorScreenPos().y;
      if (drawn != nullptr) *drawn = top - above;
      const bool known = heights[i] > 0;
      const bool visible = top + heights[i] >= first && top <= last;
      drawn = known && !visible ? nullptr : &heights[i];
      above = top;
      if (drawn != nullptr) {
        DrawRow(i);
      } else {
        ImGui::Dummy({0, heights[i] - 2 * padding});
      }
    }
    if (drawn != nullptr) *drawn = ImGui::GetCurrentTable()->RowPosY2 + padding - above;
  }

  // Call this in the first column of a new row.
  void DrawRow(std::size_t i) {
    const ReviewRow& row = app_.review[i];
    ImGui::PushID(row.id.c_str()); // the focus goes with a mod that is moved
    DrawSwitch(i);
    ImGui::TableNextColumn();
    DrawName(row);
    if (row.folder != nullptr) {
      DrawMod(row, *row.folder);
    } else {
      WrappedText(kWarn, Tr("Not in the mods folder any more (left in the list; it isn't used)."));
    }
    ImGui::TableNextColumn();
    if (row.folder != nullptr) DrawVersion(row, *row.folder);
    ImGui::TableNextColumn();
    DrawArrows(i);
    ImGui::PopID();
  }

  void DrawSwitch(std::size_t i) {
    auto& [id, is_on] = profile_.entries[i];
    bool on = is_on;
    if (!ImGui::Checkbox("##on", &on) || platform::ui::EndsDoubleClick()) return; // its first half has switched the mod
    if (on && app_.review[i].folder != nullptr) {
      ticked_ = id; // it is checked first
      return;
    }
    is_on = on;
    app_.SaveMods();
  }

  void DrawName(const ReviewRow& row) const {
    const ModFolder* const mod = row.folder;
    ImGui::AlignTextToFramePadding();
    ImGui::PushFont(app_.fonts.nav);
    ImGui::TextUnformatted(mod != nullptr && !mod->manifest.name.empty() ? mod->manifest.name.c_str() : row.id.c_str());
    ImGui::PopFont();
    if (mod == nullptr || mod->texture_pack) return;
    const std::string tag = engine::mods::GameTag(mod->manifest);
    if (tag.empty()) return;
    const std::string shown = "[" + tag + "]";
    SameLineIfFits(ImGui::CalcTextSize(shown.c_str()).x, ImGui::GetStyle().ItemSpacing.x);
    ImGui::TextColored(kDim, "%s", shown.c_str());
  }

  void DrawMod(const ReviewRow& row, const ModFolder& mod) {
    const engine::mods::Manifest& manifest = mod.manifest;
    if (app_.mod_tools.UseOfPending(row.id)) WrappedText(kBusy, Tr("It is being checked before it is used."));
    if (!manifest.description.empty()) WrappedText(kDim, manifest.description);
    if (manifest.scripts) DrawScripts(row.id);
    if (const auto applies = app_.review_applies.find(manifest.id); applies != app_.review_applies.end()) {
      WrappedText(kDim, applies->second);
    }
    if (const std::string otherwise = app_.TellBegunOtherwise(manifest.id, row.on); !otherwise.empty()) {
      WrappedText(kWarn, otherwise);
    }
    if (!engine::mods::SupportsGame(manifest, target_)) {
      WrappedText(kWarn,
                  engine::mods::NotForTargetText(manifest, target_) + " " + Tr("It won't be used with this disc."));
    }
    if (const auto support = app_.review_support.find(manifest.id);
        support != app_.review_support.end() && !support->second.empty()) {
      WrappedText(kDim, Fmt(Tr("Works with: %s"), support->second.c_str()));
    }
    DrawReview(row);
    if (!mod.texture_pack) DrawModTools(manifest.id);
    if (const auto needs = app_.review_needs.find(row.id); !row.on && needs != app_.review_needs.end()) {
      WrappedText(kDim, Tr("Can't be used yet. ") + needs->second);
    }
  }

  void DrawScripts(const std::string& id) {
    bool allowed = !profile_.no_scripts.contains(id);
    ImGui::AlignTextToFramePadding();
    WrappedText(allowed ? kWarn : kDim, Tr("Runs scripts (Luau)"));
    SameLineIfFits(ButtonWidth(Tr("Allow")) + ImGui::GetFrameHeight());
    if (CheckBox(TrLbl("Allow"), allowed)) {
      if (allowed) {
        profile_.no_scripts.erase(id);
      } else {
        profile_.no_scripts.insert(id);
      }
      app_.SaveMods();
    }
    WrappedText(kDim, allowed ? Tr("Its scripts run in a locked box: they cannot touch your files, but they can change "
                                   "how the game plays. Untick Allow to skip them; the rest of the mod stays.")
                              : Tr("Its scripts are skipped. The rest of the mod (files, data) is still used."));
  }

  static void DrawReview(const ReviewRow& row) {
    for (const std::string& problem : row.problems) {
      if (row.on && !row.for_other_game) WrappedText(kBad, Tr("Not used: ") + problem);
    }
    for (const std::string& warning : row.warnings) WrappedText(kWarn, warning);
    for (const std::string& hint : row.hints) {
      if (row.on) WrappedText(kDim, hint);
    }
  }

  void DrawModTools(const std::string& id) const {
    ImGui::BeginDisabled(app_.mod_tools.Busy());
    if (LowButton(app_, TrLbl("Check this mod"))) app_.mod_tools.StartCheck(id);
    if (LowButton(app_, TrLbl("Pack for sharing..."), true)) app_.mod_tools.StartPack(id);
    ImGui::EndDisabled();
  }

  void DrawVersion(const ReviewRow& row, const ModFolder& mod) const {
    const engine::mods::Manifest& manifest = mod.manifest;
    ImGui::AlignTextToFramePadding();
    WrappedText(kText, manifest.version);
    if (!manifest.author.empty()) WrappedText(kDim, manifest.author);
    std::string version, note;
    if (app_.mod_updater.Offers(manifest.id, version, &note)) {
      WrappedText(kGood, Fmt(Tr("Update %s found"), version.c_str()));
      if (!note.empty()) WrappedText(kDim, Tr("It can't be installed from here (see \"Check for mod updates\")."));
    }
    const auto previous = app_.review_previous.find(row.id);
    if (previous == app_.review_previous.end() || !previous->second.exists) return;
    const std::string back = Fmt(Tr("Roll back to %s"), previous->second.version.c_str());
    if (LowButton(app_, Lbl(back, "rb"))) app_.mod_updater.AskRollBack(manifest.id);
  }

  void DrawArrows(std::size_t i) {
    const auto arrow = [&](const char* id, ImGuiDir direction, bool possible, int step) {
      ImGui::BeginDisabled(!possible);
      if (ImGui::ArrowButton(id, direction)) {
        moved_ = i;
        step_ = step;
      }
      ImGui::EndDisabled();
    };
    arrow("##up", ImGuiDir_Up, i > 0, -1);
    ImGui::SameLine(0, ImGui::GetStyle().ItemInnerSpacing.x);
    arrow("##down", ImGuiDir_Down, i + 1 < profile_.entries.size(), 1);
  }

  App& app_;
  engine::mods::ModList::Profile& profile_;
  const std::string target_;
  std::string ticked_;
  std::size_t moved_ = 0;
  int step_ = 0; // 0: none was moved
};

void DrawNoMods(const App& app) {
  const Panel panel(app.scale);
  WrappedText(kText, Tr("No mods yet."));
  WrappedText(kDim, Fmt(Tr("To add a mod, unpack it into its own folder inside the mods folder (\"Open the mods "
                           "folder\"), then click \"Look again\". Mods: %s"),
                        app.info.mods_folder.c_str()));
}

void DrawMessages(const App& app) {
  ImGui::BeginGroup();
  if (!app.mods_error.empty()) WrappedText(kBad, app.mods_error);
  for (const App::ModMessage& message : app.mod_messages) WrappedText(message.ok ? kGood : kBad, message.text);
  for (const engine::mods::Notice& message : app.mod_load_messages) {
    WrappedText(message.level != engine::mods::Message::Note ? kWarn : kDim, message.text);
  }
  ImGui::EndGroup();
  app.mod_answers.ScrollIfNew();
}

} // namespace

void App::DrawModsPage() {
  PageTitle(Tr("Mods"),
            Tr("The game uses the mods that are switched on here, but a playthrough keeps those with which it was "
               "begun. Mods change the game's files on top of your disc; the disc itself is never changed. Further "
               "down the list wins when two mods change the same thing."));
  DrawTools(*this);
  ImGui::Spacing();
  if (review_dirty || review_target != ModTarget()) RebuildReview();
  if (mods.Active().entries.empty()) {
    DrawNoMods(*this);
  } else {
    ModTable table(*this);
    table.Draw();
    table.Act();
  }
  DrawMessages(*this);
  ImGui::Spacing();
  WrappedText(kDim, Tr("The game checks the mods again when it starts (what they need, what they clash with) and tells "
                       "you about any problem."));
}

} // namespace launcher
