// Pieces for the windows of the mod updater and the mod tools.
#pragma once

#include "launcher/look/areas.h"

#include <functional>
#include <optional>
#include <string>

namespace launcher::modupd {

// One frame's view of the launcher.
struct Ui {
  float scale = 1;
  float prompt_bar = 0; // its height
  ImFont* heading_font = nullptr;
  std::optional<ImGuiID> cancelled_window;
  bool close_requested = false; // by a script
  // Opens a window that nobody has just asked for, or leaves it closed in this frame.
  std::function<void(const std::string& id)> open_by_itself;

  bool BackPressed() const; // for the window that is being drawn
  void Heading(const std::string& text) const;
  void Note(const std::string& text) const;
  // Buttons stand in a row as long as there is room.
  bool Primary(const std::string& label) const;
  bool Button(const std::string& label) const;
  // Draws a text that the focus stops at, so that controllers can scroll to it.
  void Row(const ImVec4& colour, const std::string& text) const;
  // Draws a text in a frame, which scrolls when the text has more than `most_lines`.
  void LongText(const char* id, const std::string& text, int most_lines) const;
};

// A window in front of the pages: its texts, then `Buttons`, which stay in sight. Exists while the window is open.
class Window {
public:
  Window(const Ui& ui, const std::string& title, const std::string& id); // the title in the player's language
  ~Window();
  Window(const Window&) = delete;
  Window& operator=(const Window&) = delete;

  explicit operator bool() const { return open_; }
  void Buttons();

private:
  bool open_;
  bool in_texts_ = true;
};

} // namespace launcher::modupd
