#include "base/text.h"

#include <algorithm>
#include <cerrno>
#include <clocale>
#include <cmath>
#include <cstdarg>
#include <cstdio>
#include <cstdlib>
#include <ctime>
#include <locale.h>

namespace base {

std::string Fmt(const char* format, ...) {
  std::va_list arguments;
  va_start(arguments, format);
  std::va_list again;
  va_copy(again, arguments);
  const int length = std::vsnprintf(nullptr, 0, format, arguments);
  va_end(arguments);
  std::string text(static_cast<std::size_t>(std::max(length, 0)), '\0');
  if (length > 0) std::vsnprintf(text.data(), text.size() + 1, format, again);
  va_end(again);
  return text;
}

std::string LocalTime(const char* format) {
  const std::time_t now = std::time(nullptr);
  std::tm local{};
  localtime_r(&now, &local);
  char text[64];
  return {text, std::strftime(text, sizeof text, format, &local)};
}

std::string AsciiLower(std::string_view text) {
  std::string lower(text);
  for (char& c : lower) c = AsciiLower(c);
  return lower;
}

bool SameIgnoringCase(std::string_view a, std::string_view b) {
  return std::equal(a.begin(), a.end(), b.begin(), b.end(),
                    [](char x, char y) { return AsciiLower(x) == AsciiLower(y); });
}

std::string_view TrimBlanks(std::string_view text) {
  constexpr std::string_view kBlanks = " \t";
  const std::size_t first = text.find_first_not_of(kBlanks);
  if (first == std::string_view::npos) return {};
  return text.substr(first, text.find_last_not_of(kBlanks) - first + 1);
}

std::string FileNameFor(std::string_view id) {
  std::string name(id);
  for (char& c : name) {
    const char lower = AsciiLower(c);
    if (!(lower >= 'a' && lower <= 'z') && !IsDigit(c) && c != '-') c = '_';
  }
  return name;
}

std::string PercentEncode(std::string_view path) {
  std::string encoded;
  for (const char c : path) {
    const char lower = AsciiLower(c);
    const bool plain =
        (lower >= 'a' && lower <= 'z') || IsDigit(c) || std::string_view("-./:_~").find(c) != std::string_view::npos;
    encoded += plain ? std::string(1, c) : Fmt("%%%02X", static_cast<unsigned char>(c));
  }
  return encoded;
}

void AppendUtf8(std::uint32_t code, std::string& out) {
  constexpr std::uint32_t kLead[] = {0, 0xC0, 0xE0, 0xF0};
  int more = code < 0x80 ? 0 : code < 0x800 ? 1 : code < 0x10000 ? 2 : 3; // bytes after the first
  out += static_cast<char>(kLead[more] | (code & 0x1FFFFF) >> (6 * more));
  while (more-- > 0) out += static_cast<char>(0x80 | (code >> (6 * more) & 0x3F));
}

std::pair<std::uint32_t, std::size_t> NextCharacter(std::string_view text) {
  const auto lead = static_cast<std::uint8_t>(text.front());
  if (lead < 0x80) return {lead, 1};
  const std::size_t size = lead >= 0xF0 ? 4 : lead >= 0xE0 ? 3 : lead >= 0xC2 ? 2 : 0;
  if (size == 0 || size > text.size()) return {0, 0};
  std::uint32_t character = lead & (0x7FU >> size);
  for (std::size_t i = 1; i < size; ++i) {
    const auto byte = static_cast<std::uint8_t>(text[i]);
    if ((byte & 0xC0) != 0x80) return {0, 0};
    character = character << 6 | (byte & 0x3F);
  }
  return {character, size};
}

std::string JsonEscape(std::string_view text) {
  std::string out;
  out.reserve(text.size());
  for (const char c : text) {
    switch (c) {
    case '\r':
      out += "\\r";
      break;
    case '\t':
      out += "\\t";
      break;
    case '\n':
      out += "\\n";
      break;
    case '"':
      out += "\\\"";
      break;
    case '\\':
      out += "\\\\";
      break;
    default:
      if (static_cast<unsigned char>(c) < 0x20) {
        out += Fmt("\\u%04x", static_cast<unsigned>(c));
      } else {
        out += c;
      }
    }
  }
  return out;
}

std::string JsonQuote(std::string_view text) {
  std::string out = "\"";
  for (const char c : text) {
    if (static_cast<unsigned char>(c) < 0x20) {
      out += Fmt("\\u%04x", static_cast<unsigned>(c));
      continue;
    }
    if (c == '"' || c == '\\') out += '\\';
    out += c;
  }
  return out + '"';
}

} // namespace base

namespace port_mac {
namespace {

locale_t PlainLocale() {
  static const locale_t locale = newlocale(LC_ALL_MASK, "C", nullptr);
  return locale;
}

float Convert(const char* text, char** end, float) { return strtof_l(text, end, PlainLocale()); }
double Convert(const char* text, char** end, double) { return strtod_l(text, end, PlainLocale()); }

template <typename Number>
std::from_chars_result Read(const char* first, const char* last, Number& out) {
  const bool starts = first != last && *first != ' ' && *first != '+' && !(*first >= '\t' && *first <= '\r');
  if (!starts) return {first, std::errc::invalid_argument};
  const std::string text(first, std::find_if(first, last, [](char c) { return c == 'x' || c == 'X'; }));
  char* end = nullptr;
  errno = 0;
  const Number value = Convert(text.c_str(), &end, Number{});
  if (end == text.c_str()) return {first, std::errc::invalid_argument};
  const char* const stop = first + (end - text.c_str());
  if (errno == ERANGE && (std::isinf(value) || value == 0)) return {stop, std::errc::result_out_of_range};
  out = value;
  return {stop, std::errc{}};
}

} // namespace

std::from_chars_result from_chars(const char* first, const char* last, float& out) { return Read(first, last, out); }
std::from_chars_result from_chars(const char* first, const char* last, double& out) { return Read(first, last, out); }

} // namespace port_mac
