/*
 * Hands the launcher's calls to the updater's parts and shows the one window that the questions on
 * the shared desk call for. Parts put questions on the desk and take them off; `Draw` looks only
 * at the first, so the others wait their turn. `Poll` moves the updates on before it tries the
 * stored script answers, so an answer can meet a question that came up in the same call.
 */
#include "launcher/mod_services/mod_updater.h"

#include "engine/i18n/i18n.h"
#include "launcher/mod_services/ui.h"

namespace launcher::modupd {

using engine::i18n::Text;
using engine::i18n::TrLater;

void Updater::Init(const ModHost& host) {
  // Assigns only the desk's base part, so the desk stays the one object to which the parts hold
  // references.
  static_cast<ModHost&>(desk_) = host;
  updates_.Init();
}

void Updater::Poll() {
  updates_.Poll();
  UseScriptAnswers();
}

bool Updater::TurnsOn() const {
  return desk_.tools.HasPending() || desk_.questions.contains(Question::kNeeds) || updates_.FetchesNeeded();
}

void Updater::Draw(const Ui& ui) {
  const auto draw = [&](Question question, const char* id, const char* title, auto& part, auto draw_texts) {
    // Evaluated anew at each use, because `Dismiss` or the part's own drawing can take the
    // question away; the popup then closes in the same frame. `HasWindow` must come first, as
    // `begin()` of an empty container can't be read.
    const auto is_asked = [&] { return HasWindow() && *desk_.questions.begin() == question; };
    if (is_asked()) ui.open_by_itself(id);
    Window window(ui, engine::i18n::Tr(title), id);
    if (!window) return;
    if (ui.close_requested && is_asked()) updates_.Dismiss(question);
    if (is_asked()) (part.*draw_texts)(ui, window);
    if (!is_asked()) ImGui::CloseCurrentPopup();
  };
  draw(Question::kCheck, "modupq", TrLater("Check for mod updates?"), updates_, &Updates::DrawCheck);
  draw(Question::kOffers, "modupr", TrLater("Mod updates"), updates_, &Updates::DrawOffers);
  draw(Question::kInstall, "modupi", TrLater("Install this update?"), updates_, &Updates::DrawInstall);
  draw(Question::kRefused, "modupf", TrLater("The update was not installed"), updates_, &Updates::DrawRefused);
  draw(Question::kRollBack, "modupb", TrLater("Go back to the earlier version?"), updates_, &Updates::DrawRollBack);
  draw(Question::kNeeds, "modupn", TrLater("Turn this mod on?"), switch_, &ModSwitch::Draw);
  draw(Question::kList, "modupl", TrLater("Mod list from a file"), lists_, &SharedLists::Draw);
}

void Updater::SortList() {
  engine::mods::OrderResult order;
  const bool moved = SortProfile(desk_.mod_list->Active(), *desk_.mods, &order);
  if (moved) desk_.save_mod_list();
  desk_.notice(moved ? Text("The mod list was put in a working order (requirements first, then \"after\" / \"before\", "
                            "then priority).")
                     : Text("The mod list already is in a working order."));
  if (!order.stuck.empty()) {
    desk_.notice(Text("Some mods each want to come after the other; their order is yours to decide."));
  }
}

} // namespace launcher::modupd
