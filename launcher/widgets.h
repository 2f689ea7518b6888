// The widgets that the launcher's pages share.
#pragma once

#include "launcher/style.h"

#include <cstdint>
#include <string>

namespace launcher {

// A label whose widget stays the same one whatever language its text is in.
std::string Lbl(const char* text, const char* id);
std::string Lbl(const std::string& text, const std::string& id);

std::string HumanBytes(std::uint64_t bytes);

// The one button of a page or window that leads on.
bool PrimaryButton(const char* label);

// Wrapped, and never taken for a format.
void WrappedText(const ImVec4& colour, const std::string& text);

} // namespace launcher
