// Text handling that doesn't depend on the process's locale.
#pragma once

#include <charconv>
#include <cstdint>
#include <string>
#include <string_view>
#include <utility>

namespace base {

// Formats like `printf`, into a string of any length.
[[gnu::format(printf, 1, 2)]] std::string Fmt(const char* format, ...);

// The present local time, formatted by `strftime`; at most 63 bytes.
[[gnu::format(strftime, 1, 0)]] std::string LocalTime(const char* format);

// Changes the 26 ASCII letters only; every other byte stays.
constexpr char AsciiLower(char c) { return c >= 'A' && c <= 'Z' ? static_cast<char>(c + ('a' - 'A')) : c; }
std::string AsciiLower(std::string_view text);
constexpr bool IsDigit(char c) { return c >= '0' && c <= '9'; }
bool SameIgnoringCase(std::string_view a, std::string_view b);

// Removes the spaces and tabs at both ends.
std::string_view TrimBlanks(std::string_view text);

// A name for a file that is kept for `id`: ASCII letters, digits and "-" stay, every other byte becomes "_".
std::string FileNameFor(std::string_view id);

// Escapes a path for a URL: all but ASCII letters, digits and "-./:_~" becomes "%" and two digits for each byte.
std::string PercentEncode(std::string_view path);

// Joins any list or set of texts, with the separator between them.
std::string Join(const auto& texts, std::string_view separator) {
  std::string joined;
  bool is_first = true;
  for (const auto& text : texts) {
    if (!is_first) joined += separator;
    joined += text;
    is_first = false;
  }
  return joined;
}

// Appends the one to four bytes of a character. Surrogates and codes past U+10FFFF are written like any other, from
// their low 21 bits.
void AppendUtf8(std::uint32_t code, std::string& out);

// Returns the first character of a text that isn't empty, and its length in bytes. The length is 0 when the first byte
// begins no character.
std::pair<std::uint32_t, std::size_t> NextCharacter(std::string_view text);

// Escapes a text for use between the quotes of a JSON text.
std::string JsonEscape(std::string_view text);

// Quotes a JSON text like the files beside saves: control bytes are always written as \u000a.
std::string JsonQuote(std::string_view text);

} // namespace base

namespace port_mac {

// Reads like `std::from_chars`, but also takes "inf" and "nan" and stops before an "x", so that no hexadecimal form is
// read.
std::from_chars_result from_chars(const char* first, const char* last, float& out);
std::from_chars_result from_chars(const char* first, const char* last, double& out);

} // namespace port_mac
