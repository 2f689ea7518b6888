// Keeps things beside each other only while the player's language leaves room for that.
#pragma once

#include <string>

namespace platform::ui {

// Of a label, without what follows "##".
float LabelWidth(const std::string& label);
float ButtonWidth(const std::string& label);

// Stays on the line of the last item when something of that width fits there. `gap` below 0: the style's.
void SameLineIfFits(float width, float gap = -1);

// A label that is too long for what is left of the line takes several lines.
bool CheckBox(const std::string& label, bool& on);
bool RadioButton(const std::string& label, bool on);

// Buttons beside each other, and below each other where there is no more room. Labels as above.
class ButtonRow {
public:
  // `beside_last`: the row goes on behind the last item.
  explicit ButtonRow(bool beside_last = false) : is_first_(!beside_last) {}
  bool Button(const std::string& label);

private:
  bool is_first_;
};

} // namespace platform::ui
