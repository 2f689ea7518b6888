// Text pieces that the settings file, the override lists and their messages share.
#pragma once

#include <string>
#include <string_view>

namespace engine::settings {

// Without blanks at both ends and without line ends behind.
std::string_view Trimmed(std::string_view text);

std::string Quoted(std::string_view text);

// The shortest text that reads back as the same number.
std::string FloatText(float value);

} // namespace engine::settings
