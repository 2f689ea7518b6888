// The parts of a page that hold others. Controllers and the keyboard get to everything in them.
#pragma once

#include "launcher/look/style.h"

#include <imgui_internal.h>

namespace launcher {

// A child window that scrolls, and opens at its top. Without a size it fills the rest of the room. The focus moves in
// and out as if it weren't there, but only once there is nothing more to see in that direction.
void BeginArea(const char* id, const ImVec2& size = {}, ImGuiChildFlags flags = 0);
void EndArea();

// What stands below a page's tabs. It scrolls by itself, unless the window is so low that the whole page has to.
class TabArea {
public:
  TabArea();
  ~TabArea();
  TabArea(const TabArea&) = delete;
  TabArea& operator=(const TabArea&) = delete;

private:
  bool scrolls_;
};

// Raises what is drawn while it lives above the page. It is no child window: those hide what is below the page's lower
// edge from controllers.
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
