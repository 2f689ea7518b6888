// The parts of a page that hold others. Controllers and the keyboard reach everything in them.
#pragma once

#include "launcher/look/style.h"

#include <imgui_internal.h>

namespace launcher {

// A child window that scrolls, and opens at its top. Without a size it fills the rest of the room. The focus moves in
// and out as if it weren't there, but only once there is nothing more to see in that direction.
void BeginArea(const char* id, const ImVec2& size = {}, ImGuiChildFlags flags = 0);
void EndArea();

// The part of a page below its tabs. It scrolls by itself, unless the window is so low that the whole page has to.
class TabArea {
public:
  TabArea();
  ~TabArea();
  TabArea(const TabArea&) = delete;
  TabArea& operator=(const TabArea&) = delete;

private:
  bool scrolls_;
};

// Puts a raised panel behind all that is drawn during its lifetime. It is no child window, since controllers can't
// reach what a child window has below the page's lower edge.
class Panel {
public:
  explicit Panel(float scale);
  ~Panel();
  Panel(const Panel&) = delete;
  Panel& operator=(const Panel&) = delete;

private:
  ImVec2 padding_;
  ImRect place_; // as high as the rest of the page
  ImRect work_rect_;
  ImRect content_rect_;
  ImDrawListSplitter layers_;
};

} // namespace launcher
