/*
 * Draws the parts of the windows with Dear ImGui. A `Window` opens a modal and, in it, an area for
 * texts that scrolls when the screen is too low. `Buttons` ends that area, so what is drawn
 * afterwards stays in sight, and the destructor closes what is still open. Plain text can't take
 * the focus, so `Row` puts an empty selectable under it.
 */
#include "launcher/mod_services/ui.h"

#include "launcher/look/widgets.h"

#include <algorithm>

namespace launcher::modupd {
namespace {

constexpr float kWidth = 640;

} // namespace

bool Ui::BackPressed() const { return cancelled_window == WindowBeingDrawn(); }

void Ui::Heading(const std::string& text) const { WrappedText(heading_font, kText, text); }

void Ui::Note(const std::string& text) const { WrappedText(kDim, text); }

bool Ui::Primary(const std::string& label) const {
  const bool pressed = PrimaryButton(label.c_str());
  // Applies to the item drawn last, so it must follow the button.
  ImGui::SetItemDefaultFocus();
  return pressed;
}

bool Ui::Button(const std::string& label) const { return ButtonRow(true).Button(label); }

void Ui::Row(const ImVec4& colour, const std::string& text) const {
  const ImVec2 start = ImGui::GetCursorPos();
  const float height = WrappedHeight(text, ImGui::GetContentRegionAvail().x);
  // The height in the window tells rows apart that share the label "##row".
  ImGui::PushID(static_cast<int>(start.y));
  ImGui::Selectable("##row", false, ImGuiSelectableFlags_None, {0, height});
  ImGui::PopID();
  // Goes back so that the text lies on the selectable and not below it.
  ImGui::SetCursorPos(start);
  WrappedText(colour, text);
}

void Ui::LongText(const char* id, const std::string& text, int most_lines) const {
  const float line = ImGui::GetTextLineHeightWithSpacing();
  ImGui::SetNextWindowSizeConstraints({0, line}, {FLT_MAX, line * static_cast<float>(most_lines)});
  BeginArea(id, {}, ImGuiChildFlags_Border | ImGuiChildFlags_AutoResizeY);
  Row(kText, text);
  EndArea();
}

Window::Window(const Ui& ui, const std::string& title, const std::string& id)
    : open_(BeginModal(Lbl(title, id), ui.prompt_bar)) {
  if (!open_) return;
  const float width = kWidth * ui.scale;
  // Leaves space for the title and the buttons. With 1080 of height, a bar of 40 and rows of 27,
  // the texts get 1080 - 40 - 135 = 905.
  const float room = ImGui::GetMainViewport()->WorkSize.y - ui.prompt_bar - 5 * ImGui::GetFrameHeightWithSpacing();
  ImGui::SetNextWindowSizeConstraints({width, 0}, {width, std::max(room, 100.0F)});
  BeginArea("##texts", {width, 0}, ImGuiChildFlags_AutoResizeY);
  // This item lets controllers scroll texts that are too long for the screen.
  if (ImGui::GetScrollMaxY() > 0) ImGui::Selectable("##start", false, ImGuiSelectableFlags_None, {0, 1});
}

Window::~Window() {
  // ImGui wants `EndPopup` only for a popup that did open.
  if (!open_) return;
  Buttons();
  ImGui::EndPopup();
}

void Window::Buttons() {
  // Makes a second call harmless, such as the destructor's: the area may be ended just once.
  if (!in_texts_) return;
  in_texts_ = false;
  EndArea();
  ImGui::Spacing();
}

} // namespace launcher::modupd
