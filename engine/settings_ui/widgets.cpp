/*
 * Draws the small pieces that the settings pages share: headings, tables, remarks and buttons for
 * a choice. Fonts and colours go onto ImGui's stacks, so each push needs its pop before the frame
 * ends. Sizes are reckoned in font sizes, which lets the layout follow the size of the text.
 */
#include "engine/i18n/i18n.h"
#include "engine/settings_ui/internal.h"

#include <algorithm>

namespace engine::settings_ui {

// The untranslated text is the widget's identity, which so stays the same in each language.
std::string TrLbl(const char* text) { return Lbl(i18n::Tr(text), text); }

std::string InputName(controls::GcInput input) { return i18n::Tr(std::string(controls::GcInputName(input))); }

bool SameAs(const settings::Registry& registry, std::size_t i, const settings::Value& a, const settings::Value& b) {
  return registry.TextOf(i, a) == registry.TextOf(i, b);
}

void Heading(const Options& options, const std::string& text) {
  PushHeadingFont(options);
  WrappedText(ImGui::GetStyleColorVec4(ImGuiCol_Text), text);
  ImGui::PopFont();
}

// The caller has to call ImGui::PopFont(). Without a heading font the current one is pushed again,
// so that there is always something to pop.
void PushHeadingFont(const Options& options) {
  ImGui::PushFont(options.heading_font != nullptr ? options.heading_font : ImGui::GetFont());
}

bool BeginRows(const char* id, int columns) {
  return ImGui::BeginTable(id, columns,
                           ImGuiTableFlags_RowBg | ImGuiTableFlags_BordersInnerH | ImGuiTableFlags_PadOuterX);
}

bool BeginSettingRows(const char* id) {
  const float width = ImGui::GetContentRegionAvail().x / ImGui::GetFontSize(); // in font sizes
  // Too narrow for two columns. This also keeps the divisor below above zero.
  if (width < 38) return BeginRows(id, 1);
  if (!BeginRows(id, 2)) return false;
  constexpr float kLongestChoice = 17; // in any language, with its list's arrow and the cell's padding
  // Gives the control's column at least 17 font sizes. At a width of 38 this is 51 / 21 = 2.43,
  // and 2.43 of 5.43 shares of 38 are 17. From about 53.4 on, 1.4 is the larger.
  const float control = std::max(1.4F, 3.0F * kLongestChoice / (width - kLongestChoice));
  ImGui::TableSetupColumn("setting", ImGuiTableColumnFlags_WidthStretch, 3.0F);
  ImGui::TableSetupColumn("control", ImGuiTableColumnFlags_WidthStretch, control);
  return true;
}

void Remark(const Options& options, const std::string& text) {
  SameLineIfFits(14 * ImGui::GetFontSize());
  WrappedText(options.dim_rgba, text);
}

bool ChoiceButton(const std::string& label, const std::string& id, bool selected, const Options& options) {
  if (selected) {
    ImGui::PushStyleColor(ImGuiCol_Button, WithAlpha(options.accent_rgba, 0.55F));
    ImGui::PushStyleColor(ImGuiCol_ButtonHovered, WithAlpha(options.accent_rgba, 0.70F));
    ImGui::PushStyleColor(ImGuiCol_ButtonActive, WithAlpha(options.accent_rgba, 0.85F));
  }
  const bool clicked = ImGui::Button(Lbl(label, id).c_str());
  if (selected) ImGui::PopStyleColor(3);
  return clicked;
}

ImVec4 WithAlpha(ImVec4 color, float alpha) {
  color.w = alpha;
  return color;
}

} // namespace engine::settings_ui
