/*
 * Draws a window with two answers and tells whether the save that a question is about is still the
 * same. AskAboutSlot stores the slots' key, the open slot and its name in `asked_about` before it
 * opens the popup; SlotIsAsAsked gathers the three again and compares. A caller can hand that
 * result to Ask as `holds`: once it is false, the window closes and even a click on yes returns
 * false.
 */
#include "launcher/pages/question.h"

#include "engine/i18n/i18n.h"
#include "launcher/look/areas.h"
#include "launcher/look/widgets.h"

namespace launcher {
namespace {

App::SlotSubject OpenSubject(const App& app) {
  const engine::memcard::slots::Slot* const slot = app.OpenSlot();
  return {app.slots_key, app.open_slot, slot != nullptr ? slot->name : ""};
}

} // namespace

void AskAboutSlot(App& app, const char* id) {
  app.asked_about = OpenSubject(app);
  ImGui::OpenPopup(id);
}

bool SlotIsAsAsked(const App& app) { return app.asked_about == OpenSubject(app); }

void BeginWindowTexts(const WindowState& window) {
  constexpr float kWidth = 520;
  BeginArea("##texts", {kWidth * window.scale, 0}, ImGuiChildFlags_AutoResizeY);
}

void EndWindowTexts() { EndArea(); }

bool Ask(const WindowState& window, const Question& question) {
  if (!BeginModal(Lbl(engine::i18n::Tr(question.title), question.id), window.prompt_bar_height)) return false;
  BeginWindowTexts(window);
  WrappedText(kText, question.text);
  for (const std::string& note : question.notes) WrappedText(kDim, note);
  ImGui::Spacing();
  const bool yes = ImGui::Button(TrLbl(question.yes).c_str());
  ImGui::SameLine();
  const bool no = ImGui::Button(TrLbl(question.no).c_str());
  // Applies to the button drawn just before, so the focus begins on the answer that changes
  // nothing.
  ImGui::SetItemDefaultFocus();
  EndWindowTexts();
  if (yes || no || !question.holds || window.script_close || window.BackPressed()) ImGui::CloseCurrentPopup();
  ImGui::EndPopup();
  return yes && question.holds;
}

} // namespace launcher
