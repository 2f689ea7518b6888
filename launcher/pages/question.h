// Questions before something that can't be undone at once, all of one shape.
#pragma once

#include "engine/i18n/i18n.h"
#include "launcher/app.h"

namespace launcher {

struct Question {
  const char* id;    // the window opens with `ImGui::OpenPopup` of "###" and this
  const char* title; // in English, as the buttons' texts
  std::string text;
  std::vector<std::string> notes;
  const char* yes;
  const char* no = engine::i18n::TrLater("Cancel");
  bool holds = true; // false closes it: what it is about has changed
};

// Draws the window while it is open. Returns true once the player has agreed.
bool Ask(const WindowState& window, const Question& question);

// Opens a question about the open save. A disc of the other edition may come in while it is open, whose slots bear the
// same ids, and another launcher may change the list: then the question must close unanswered.
void AskAboutSlot(App& app, const char* id);
bool SlotIsAsAsked(const App& app);

// Wrap the content of a window that sizes itself in these two, so that its texts have a width to wrap at.
void BeginWindowTexts(const WindowState& window);
void EndWindowTexts();

} // namespace launcher
