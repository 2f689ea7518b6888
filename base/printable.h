// Makes a stranger's text fit for one line of a message or a log.
#pragma once

#include <cstddef>
#include <string>
#include <string_view>

namespace base {

// The start of the text in whole characters, at most `most` bytes long.
std::string_view StartOf(std::string_view text, std::size_t most);

// Puts "?" for each control character, so that the text can neither begin a line of its own nor steer a terminal. A
// text longer than `most` bytes is cut after a whole character, and "..." follows.
std::string Printable(std::string_view text, std::size_t most = std::string_view::npos);

} // namespace base
