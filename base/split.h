// Takes a text apart at one kind of separator.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace base {

// Returns the pieces before, between and behind the separators. Some may be empty, and there is at least one. Pieces of
// the type `std::string_view` point into the text.
template <typename Piece = std::string>
std::vector<Piece> Split(std::string_view text, char separator) {
  std::vector<Piece> pieces;
  while (true) {
    const std::size_t end = text.find(separator);
    pieces.emplace_back(text.substr(0, end));
    if (end == std::string_view::npos) return pieces;
    text.remove_prefix(end + 1);
  }
}

} // namespace base
