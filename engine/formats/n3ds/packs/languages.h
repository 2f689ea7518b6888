// The six languages of a pack's data files.
#pragma once

#include <array>
#include <string>
#include <string_view>

namespace n3ds {

// These are the game's codes, and the dump's in the same order. English is first.
inline constexpr std::array kLangs{"us", "ge", "fr", "it", "sp", "jp"};
inline constexpr std::array kDumpLang{"en", "de", "fr", "it", "es", "ja"};

// Gives the pack's folder for one of `kLangs`.
std::string data_folder_of(std::string_view lang);

// Gives a species' category as the game shows it: without the family word at its end.
std::string shown_category(const std::string& line);

} // namespace n3ds
