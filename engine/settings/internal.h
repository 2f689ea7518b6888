// Holds what the settings file, the override lists and their messages share.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace engine::settings {

// Takes the blanks off both ends, and line ends off the end.
std::string_view Trimmed(std::string_view text);

std::string Quoted(std::string_view text);

// `out` counts only when the whole text is one number.
bool ParseWhole(std::string_view text, std::int32_t& out);
bool ParseWhole(std::string_view text, float& out);

// Gives the shortest text that reads back as the same number.
std::string FloatText(float value);

inline constexpr char kFileName[] = "settings.ini";
inline constexpr std::int32_t kFileFormat = 1;

} // namespace engine::settings
