// The pieces that `App::Frame` puts together.
#pragma once

#include "launcher/app.h"

namespace launcher {

// pages/navigation.cpp
void TakeShortcuts(App& app); // of controllers: other pages and tabs, the menu, the focus
void DrawNavigation(App& app, float height);

// pages/page_icons.cpp: a line drawing in a square
void DrawPageIcon(ImDrawList& list, Page page, ImVec2 corner, float size, ImU32 colour);

// pages/prompt_bar.cpp: what the controller's buttons do now
void DrawPromptBar(const App& app);

// pages/play_bar.cpp
float PlayBarHeight(const App& app);
void DrawStartQuestion(App& app); // before a doubtful disc is played

// pages/version.cpp: on the Disc page
void DrawVersion(App& app);

} // namespace launcher
