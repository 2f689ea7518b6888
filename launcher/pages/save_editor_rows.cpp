// The rows of the save editor. Whatever the player changes in a frame is left for the page as one key and value.
#include "base/text.h"
#include "engine/i18n/i18n.h"
#include "launcher/look/areas.h"
#include "launcher/look/widgets.h"
#include "launcher/pages/save_pages.h"

#include <algorithm>
#include <charconv>
#include <optional>

namespace launcher {
namespace {

using EditRow = GameInfo::Saves::EditRow;
using Change = std::optional<std::string>; // the new value

constexpr float kLabelWidth = 150;

std::int64_t NumberIn(const std::string& text) {
  std::int64_t number = 0;
  std::from_chars(text.data(), text.data() + text.size(), number);
  return number;
}

class RowDrawer {
public:
  RowDrawer(App& app, const EditRow& row) : app_(app), row_(row), s_(app.scale) {}

  Change Draw() {
    switch (row_.kind) {
    case EditRow::kInfo:
      Label();
      WrappedText(kText, row_.value);
      return {};
    case EditRow::kNumber:
      return DrawNumber();
    case EditRow::kText:
      return DrawField(220, 0);
    case EditRow::kChoice:
      return DrawChoice();
    case EditRow::kToggle:
      return DrawToggle();
    case EditRow::kButton:
      if (!row_.label.empty()) Label();
      return IfPressed(ImGui::Button(Lbl(row_.value, "btn").c_str()));
    case EditRow::kPick:
      return IfPressed(ImGui::Selectable(
          Lbl(row_.label.empty() ? row_.value : row_.label + "  " + row_.value, "pick").c_str(), row_.picked));
    }
    return {};
  }

private:
  static Change IfPressed(bool pressed) { return pressed ? Change("1") : Change(); }

  void Label() const {
    const float start = ImGui::GetCursorPosX();
    ImGui::AlignTextToFramePadding();
    WrappedText(kDim, row_.label, (kLabelWidth - 6) * s_);
    ImGui::SameLine();
    ImGui::SetCursorPosX(start + kLabelWidth * s_);
  }

  // Keeps what the player types until the editor has another value.
  Change DrawField(float width, ImGuiInputTextFlags flags) const {
    Label();
    std::string& typed = app_.edit_typed[row_.key];
    const auto [seen, is_new] = app_.edit_seen.try_emplace(row_.key, row_.value);
    if (is_new || seen->second != row_.value) typed = seen->second = row_.value;
    ImGui::SetNextItemWidth(std::min(width * s_, ImGui::GetContentRegionAvail().x));
    const bool entered = pad::InputText("##field", &typed, flags | ImGuiInputTextFlags_EnterReturnsTrue);
    const bool done = entered || ImGui::IsItemDeactivatedAfterEdit();
    return done && typed != row_.value ? Change(typed) : Change();
  }

  Change DrawNumber() const {
    Change change = DrawField(110, ImGuiInputTextFlags_CharsDecimal);
    const std::int64_t number = NumberIn(row_.value);
    ImGui::SameLine();
    if (ImGui::Button("-##dec") && number > row_.min) change = std::to_string(number - 1);
    ImGui::SameLine();
    if (ImGui::Button("+##inc") && number < row_.max) change = std::to_string(number + 1);
    return change;
  }

  Change DrawChoice() const {
    Label();
    if (ImGui::Button(Lbl(row_.value, "choice").c_str(), {std::min(240 * s_, ImGui::GetContentRegionAvail().x), 0})) {
      app_.edit_choice_key = row_.key;
      app_.edit_filter.clear();
      ImGui::OpenPopup("###editchoice");
    }
    if (app_.edit_choice_key != row_.key) return {};
    ImGui::SetNextWindowSize({420 * s_, 420 * s_}, ImGuiCond_Appearing);
    if (!ImGui::BeginPopup("###editchoice")) return {};
    const Change change = DrawChoices();
    if (change || app_.BackPressed()) ImGui::CloseCurrentPopup();
    ImGui::EndPopup();
    return change;
  }

  Change DrawChoices() const {
    if (ImGui::IsWindowAppearing()) ImGui::SetKeyboardFocusHere();
    ImGui::SetNextItemWidth(-1);
    pad::InputText("##filter", &app_.edit_filter, 0);
    ImGui::Separator();
    BeginArea("##choices");
    const std::string needle = base::AsciiLower(app_.edit_filter);
    Change change;
    for (const auto& [value, label] : row_.choices) {
      if (base::AsciiLower(label).find(needle) == std::string::npos) continue;
      if (ImGui::Selectable(Lbl(label, value).c_str(), label == row_.value)) change = value;
    }
    EndArea();
    return change;
  }

  Change DrawToggle() const {
    bool on = row_.value == "1";
    const bool fits = ImGui::CalcTextSize(row_.label.c_str()).x <= (kLabelWidth - 12) * s_;
    if (fits) Label();
    if (!ImGui::Checkbox(fits ? "##toggle" : Lbl(row_.label, "toggle").c_str(), &on)) return {};
    return on ? "1" : "0";
  }

  App& app_;
  const EditRow& row_;
  const float s_;
};

void DrawWarningFrame(ImVec2 start, float scale) {
  const ImVec2 end = ImGui::GetItemRectMax();
  ImGui::GetWindowDrawList()->AddRect({start.x - 3 * scale, start.y - scale}, {end.x + 3 * scale, end.y + scale},
                                      ImGui::GetColorU32(kWarn), 3 * scale);
}

} // namespace

void DrawEditSection(App& app, const GameInfo::Saves::EditSection& section, std::size_t index, bool locked) {
  ImGui::PushID(static_cast<int>(index));
  WrappedText(app.fonts.heading, kText, section.title);
  if (!section.note.empty()) WrappedText(kDim, section.note);
  for (const EditRow& row : section.rows) {
    ImGui::PushID(row.key.c_str());
    const ImVec2 start = ImGui::GetCursorScreenPos();
    ImGui::BeginDisabled(locked || row.read_only);
    const Change change = RowDrawer(app, row).Draw();
    ImGui::EndDisabled();
    if (row.warn) DrawWarningFrame(start, app.scale);
    if (!row.note.empty()) WrappedText(kDim, row.note);
    ImGui::PopID();
    if (!change || !app.edit_key.empty()) continue;
    app.edit_key = row.key;
    app.edit_value = *change;
  }
  ImGui::Spacing();
  ImGui::PopID();
}

} // namespace launcher
