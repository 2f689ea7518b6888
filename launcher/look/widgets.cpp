#include "launcher/look/widgets.h"

#include "base/text.h"
#include "engine/i18n/i18n.h"

#include <imgui_internal.h>

#include <algorithm>
#include <cmath>

namespace launcher {
namespace {

constexpr std::uint64_t kKilobyte = 1 << 10, kMegabyte = 1 << 20, kGigabyte = 1 << 30;

float TextWidth(const std::string& text) { return ImGui::CalcTextSize(text.c_str(), nullptr, false).x; }

void DropLastCharacter(std::string& text) {
  const auto is_continuation = [](char c) { return (static_cast<unsigned char>(c) & 0xC0) == 0x80; };
  while (text.size() > 1 && is_continuation(text.back())) text.pop_back();
  text.pop_back();
}

} // namespace

std::string TrLbl(const char* text) { return Lbl(engine::i18n::Tr(text), text); }
std::string Lbl(const engine::i18n::Text& text) { return Lbl(text.Words(), text.English()); }

std::string HumanBytes(std::uint64_t bytes) {
  const auto in = [&](std::uint64_t unit) { return static_cast<double>(bytes) / static_cast<double>(unit); };
  if (bytes >= kGigabyte) return base::Fmt("%.1f GB", in(kGigabyte));
  if (bytes >= kMegabyte) return base::Fmt("%.1f MB", in(kMegabyte));
  return std::to_string((bytes + kKilobyte - 1) / kKilobyte) + " KB";
}

ImVec2 Scaled(float x, float y, float scale) { return {std::floor(x * scale), std::floor(y * scale)}; }

bool PrimaryButton(const char* label, const ImVec2& size) {
  ImGui::PushStyleColor(ImGuiCol_Text, IM_COL32_WHITE);
  ImGui::PushStyleColor(ImGuiCol_Button, kAccent);
  ImGui::PushStyleColor(ImGuiCol_ButtonHovered, kAccentHover);
  ImGui::PushStyleColor(ImGuiCol_ButtonActive, kAccentActive);
  const bool pressed = ImGui::Button(label, size);
  ImGui::PopStyleColor(4);
  return pressed;
}

bool SmallButton(const char* label) {
  const ImVec2& padding = ImGui::GetStyle().FramePadding;
  ImGui::PushStyleVar(ImGuiStyleVar_FramePadding, Scaled(padding.x, padding.y, 0.5F));
  const bool pressed = ButtonRow().Button(label);
  ImGui::PopStyleVar();
  return pressed;
}

void WrappedText(ImFont* font, const ImVec4& colour, const std::string& text) {
  ImGui::PushFont(font);
  WrappedText(colour, text);
  ImGui::PopFont();
}

void WrappedText(ImFont* font, const ImVec4& colour, const engine::i18n::Text& text) {
  WrappedText(font, colour, text.Words());
}

void WrappedText(const ImVec4& colour, const engine::i18n::Text& text, float width) {
  WrappedText(colour, text.Words(), width);
}

std::string Shortened(const std::string& text, float room) {
  if (TextWidth(text) <= room) return text;
  std::string start = text;
  while (start.size() > 1 && TextWidth(start + "...") > room) DropLastCharacter(start);
  return start + "...";
}

void ShortText(const ImVec4& colour, const std::string& text, float room) {
  const std::string shown = Shortened(text, room);
  ImGui::PushStyleColor(ImGuiCol_Text, colour);
  ImGui::TextUnformatted(shown.c_str());
  ImGui::PopStyleColor();
  if (shown != text) Explain(text);
}

void PathField(std::string path, float width) {
  ImGui::SetNextItemWidth(width);
  ImGui::PushItemFlag(ImGuiItemFlags_NoNav, true); // there is nothing to type
  ImGui::InputText("##path", path.data(), path.size() + 1, ImGuiInputTextFlags_ReadOnly);
  ImGui::PopItemFlag();
  if (TextWidth(path) > ImGui::GetItemRectSize().x) Explain(path);
}

void Gap(float height) { ImGui::Dummy({0, height}); }

void FixedColumn(const std::string& label, float width, ImGuiTableColumnFlags flags) {
  ImGui::TableSetupColumn(label.c_str(), flags | ImGuiTableColumnFlags_WidthFixed, std::max(width, LabelWidth(label)));
}

void DrawTableHeaders() {
  ImGui::TableNextRow(ImGuiTableRowFlags_Headers);
  for (int i = 0; i < ImGui::TableGetColumnCount(); ++i) {
    if (!ImGui::TableSetColumnIndex(i)) continue;
    const char* const name = ImGui::TableGetColumnName(i);
    const std::string text(name, ImGui::FindRenderedTextEnd(name));
    const bool stretches = (ImGui::TableGetColumnFlags(i) & ImGuiTableColumnFlags_WidthStretch) != 0;
    WrappedText(kText, text, stretches ? 0 : FLT_MAX);
    // Without this, a column that fits its contents would be as wide as its cells, and could cut its heading.
    if (!stretches) ImGui::GetCurrentTable()->Columns[i].ContentMaxXHeadersIdeal = ImGui::GetItemRectMax().x;
  }
}

bool ItemHasCursor() { return ImGui::IsItemFocused() && !ImGui::GetCurrentContext()->NavDisableHighlight; }

bool ItemIsLit() { return ImGui::IsItemHovered() || ItemHasCursor(); }

void Explain(const std::string& text) {
  // Of the mouse and the cursor, the one that has moved last counts: only one text is shown at a time.
  const bool is_chosen = ItemHasCursor() && ImGui::GetCurrentContext()->NavDisableMouseHover;
  if (text.empty() || !(ImGui::IsItemHovered(ImGuiHoveredFlags_AllowWhenDisabled) || is_chosen)) return;
  // The text stands above the item, so that it doesn't cover the answer to a button, which stands below.
  const ImRect& item = ImGui::GetCurrentContext()->LastItemData.Rect;
  const bool is_right = item.GetCenter().x > ImGui::GetMainViewport()->GetCenter().x;
  const ImGuiStyle& style = ImGui::GetStyle();
  ImGui::SetNextWindowPos({is_right ? item.Max.x : item.Min.x, item.Min.y - style.ItemSpacing.y / 2}, ImGuiCond_Always,
                          {is_right ? 1.0F : 0.0F, 1});
  ImGui::PushStyleVar(ImGuiStyleVar_WindowPadding, style.FramePadding);
  ImGui::PushStyleVar(ImGuiStyleVar_WindowRounding, style.PopupRounding);
  if (ImGui::BeginTooltip()) {
    WrappedText(kText, text, 24 * ImGui::GetFontSize());
    ImGui::EndTooltip();
  }
  ImGui::PopStyleVar(2);
}

bool BeginModal(const std::string& title, float prompt_bar, const ImVec2& size) {
  const ImGuiViewport& viewport = *ImGui::GetMainViewport();
  const ImVec2 room(viewport.WorkSize.x, viewport.WorkSize.y - prompt_bar);
  const ImVec2 largest(room.x - ImGui::GetFontSize(), room.y - ImGui::GetFontSize());
  ImGui::SetNextWindowPos({viewport.WorkPos.x + room.x / 2, viewport.WorkPos.y + room.y / 2}, ImGuiCond_Always,
                          {0.5F, 0.5F});
  ImGuiWindowFlags flags = ImGuiWindowFlags_NoSavedSettings | ImGuiWindowFlags_NoMove | ImGuiWindowFlags_NoResize;
  if (title.starts_with("##")) flags |= ImGuiWindowFlags_NoTitleBar;
  if (size.x > 0) {
    ImGui::SetNextWindowSize({std::min(size.x, largest.x), std::min(size.y, largest.y)});
  } else {
    ImGui::SetNextWindowSizeConstraints({}, largest);
    flags |= ImGuiWindowFlags_AlwaysAutoResize;
  }
  ImGui::PushStyleVar(ImGuiStyleVar_WindowRounding, ImGui::GetStyle().PopupRounding); // as of other popups
  const bool open = ImGui::BeginPopupModal(title.c_str(), nullptr, flags);
  ImGui::PopStyleVar();
  return open;
}

bool AnyPopupOpen() { return ImGui::IsPopupOpen("", ImGuiPopupFlags_AnyPopup); }

ImGuiID FrontWindow() {
  const ImVector<ImGuiPopupData>& open = ImGui::GetCurrentContext()->OpenPopupStack;
  return open.empty() ? 0 : open.back().PopupId;
}

ImGuiID WindowBeingDrawn() {
  const ImVector<ImGuiPopupData>& begun = ImGui::GetCurrentContext()->BeginPopupStack;
  return begun.empty() ? 0 : begun.back().PopupId;
}

} // namespace launcher
