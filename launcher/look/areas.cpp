#include "launcher/look/areas.h"

#include <algorithm>
#include <cmath>

namespace launcher {
namespace {

constexpr float kLinesPerStep = 4;
constexpr float kLeastLines = 10;

// The focus jumps only to items in sight, so on its way down it would miss a window that begins with texts.
bool PassesBy(const ImGuiContext& context, const ImGuiWindow& window) {
  return context.NavId != 0 && context.NavWindow == window.ParentWindow && context.NavMoveDir == ImGuiDir_Down &&
         context.NavScoringRect.Max.y <= window.Pos.y && context.NavMoveResultOther.Window != &window;
}

// Scrolls the window before the focus leaves it at its last item up or down.
void ScrollBeforeLeaving() {
  const ImGuiContext& context = *ImGui::GetCurrentContext();
  const ImGuiWindow& window = *context.CurrentWindow;
  const bool leaves = context.NavWindow == &window && context.NavMoveResultLocal.ID == 0;
  if (!context.NavMoveScoringItems || !(leaves || PassesBy(context, window))) return;
  const int direction = context.NavMoveDir == ImGuiDir_Down ? 1 : context.NavMoveDir == ImGuiDir_Up ? -1 : 0;
  const float step = kLinesPerStep * ImGui::GetTextLineHeight() * static_cast<float>(direction);
  const float target = std::clamp(window.Scroll.y + step, 0.0F, window.ScrollMax.y);
  if (std::abs(target - window.Scroll.y) < 1) return; // it scrolls by whole pixels
  ImGui::SetScrollY(target);
  ImGui::NavMoveRequestCancel();
}

} // namespace

void BeginArea(const char* id, const ImVec2& size, ImGuiChildFlags flags) {
  ImGui::PushStyleColor(ImGuiCol_ChildBg, 0); // or a page that lets the background through would be darker here
  ImGui::BeginChild(id, size, flags, ImGuiWindowFlags_NavFlattened);
  ImGui::PopStyleColor();
  if (ImGui::IsWindowAppearing()) ImGui::SetScrollY(0);
}

void EndArea() {
  ScrollBeforeLeaving();
  ImGui::EndChild();
}

TabArea::TabArea() : scrolls_(ImGui::GetContentRegionAvail().y >= kLeastLines * ImGui::GetTextLineHeight()) {
  if (scrolls_) BeginArea("##scroll");
}

TabArea::~TabArea() {
  if (scrolls_) EndArea();
}

Panel::Panel(float scale) : padding_(16 * scale, 14 * scale) {
  ImGuiWindow& window = *ImGui::GetCurrentWindow();
  work_rect_ = window.WorkRect;
  content_rect_ = window.ContentRegionRect;
  place_ = {ImGui::GetCursorScreenPos(), work_rect_.Max};
  layers_.Split(window.DrawList, 2);
  layers_.SetCurrentChannel(window.DrawList, 1);
  ImGui::SetCursorScreenPos({place_.Min.x + padding_.x, place_.Min.y + padding_.y});
  ImGui::BeginGroup();
  window.WorkRect.Max.x -= padding_.x;
  window.ContentRegionRect.Max.x -= padding_.x;
}

Panel::~Panel() {
  ImGui::EndGroup();
  ImGuiWindow& window = *ImGui::GetCurrentWindow();
  window.WorkRect = work_rect_;
  window.ContentRegionRect = content_rect_;
  place_.Max.y = ImGui::GetItemRectMax().y + padding_.y;

  ImDrawList* const list = window.DrawList;
  const float rounding = ImGui::GetStyle().ChildRounding;
  layers_.SetCurrentChannel(list, 0);
  list->AddRectFilled(place_.Min, place_.Max, ImGui::GetColorU32(kPanelHigh), rounding);
  list->AddRect(place_.Min, place_.Max, ImGui::GetColorU32(ImGuiCol_Border), rounding);
  layers_.Merge(list);
  ImGui::SetCursorScreenPos(place_.Min);
  ImGui::Dummy(place_.GetSize());
}

} // namespace launcher
