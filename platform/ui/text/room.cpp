#include "platform/ui/text/room.h"

#include "platform/ui/text/double_click.h"
#include "platform/ui/text/wrapped_text.h"

#include <imgui_internal.h>

#include <utility>

namespace platform::ui {
namespace {

// Breaks the label into lines that fit. `frame` is what the widget needs beside its text.
std::string Fitted(std::string_view label, float frame) {
  const std::string_view text = label.substr(0, label.find("##"));
  return BreakLines(text, ImGui::GetContentRegionAvail().x - frame) + std::string(label.substr(text.size()));
}

float BoxWidth() { return ImGui::GetFrameHeight() + ImGui::GetStyle().ItemInnerSpacing.x; }

} // namespace

float LabelWidth(const std::string& label) { return ImGui::CalcTextSize(label.c_str(), nullptr, true).x; }

float ButtonWidth(const std::string& label) { return LabelWidth(label) + 2 * ImGui::GetStyle().FramePadding.x; }

void SameLineIfFits(float width, float gap) {
  if (gap < 0) gap = ImGui::GetStyle().ItemSpacing.x;
  const float right_edge = ImGui::GetCurrentWindow()->WorkRect.Max.x; // in a table, this is the column's edge
  if (ImGui::GetItemRectMax().x + gap + width <= right_edge) ImGui::SameLine(0, gap);
}

bool CheckBox(const std::string& label, bool& on) { return ImGui::Checkbox(Fitted(label, BoxWidth()).c_str(), &on); }

bool RadioButton(const std::string& label, bool on) {
  return ImGui::RadioButton(Fitted(label, BoxWidth()).c_str(), on);
}

bool ButtonRow::Button(const std::string& label) {
  if (!std::exchange(is_first_, false)) SameLineIfFits(ButtonWidth(label));
  return ImGui::Button(Fitted(label, ButtonWidth("")).c_str()) && !EndsDoubleClick();
}

} // namespace platform::ui
