// Makes a stranger's text fit for one line of a message or a log.
#pragma once

#include <cstddef>
#include <string>
#include <string_view>

namespace base {

// At most so many bytes of the text, in whole characters.
std::string_view StartOf(std::string_view text, std::size_t most);

// With "?" for each control character, so that the text can neither begin a line of its own nor steer a terminal. Of a
// text with more than `most` bytes only as many are kept, in whole characters, and "..." follows.
std::string Printable(std::string_view text, std::size_t most = std::string_view::npos);

} // namespace base
