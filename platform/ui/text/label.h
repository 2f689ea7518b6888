// Names widgets.
#pragma once

#include <string>

namespace platform::ui {

// Makes a label whose widget stays the same one whatever language its text is in.
inline std::string Lbl(const std::string& text, const std::string& id) { return text + "###" + id; }

} // namespace platform::ui
