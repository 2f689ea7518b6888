// Keeps things beside each other only while the player's language leaves room for that.
#pragma once

#include <string>

namespace platform::ui {

// The width of a label, without what follows "##".
float LabelWidth(const std::string& label);
float ButtonWidth(const std::string& label);

// Stays on the line of the last item when something of that width fits there. A `gap` below 0 stands for the style's.
void SameLineIfFits(float width, float gap = -1);

// These take several lines for a label that is too long for the rest of the line.
bool CheckBox(const std::string& label, bool& on);
bool RadioButton(const std::string& label, bool on);

// Puts buttons beside each other, and below each other where there is no more room. A label's "##" and what follows it
// aren't shown. A double click presses a button once: twice would open two dialogs, or close what has just opened.
class ButtonRow {
public:
  // With `beside_last`, the row goes on behind the last item.
  explicit ButtonRow(bool beside_last = false) : is_first_(!beside_last) {}
  bool Button(const std::string& label);

private:
  bool is_first_;
};

} // namespace platform::ui
