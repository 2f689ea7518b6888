// Looks for words in the dump's names.
#pragma once

#include <algorithm>
#include <initializer_list>
#include <string_view>

namespace n3ds {

constexpr bool contains(std::string_view text, std::string_view part) {
  return text.find(part) != std::string_view::npos;
}

inline bool contains_any(std::string_view text, std::initializer_list<std::string_view> parts) {
  return std::ranges::any_of(parts, [text](std::string_view part) { return contains(text, part); });
}

} // namespace n3ds
