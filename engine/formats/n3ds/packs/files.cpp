/*
 * Moves text, bytes and JSON between a pack's folder and memory. Writing goes through PackFiles,
 * which settles the encoding first and the line ends after it; reading gives either a parsed
 * document or text with plain LF ends that can be cut into lines. Of the helpers for values, jget
 * throws for a missing key, while text_of and jtruthy take a value of the wrong kind or none as
 * empty or false.
 */
#include "engine/formats/n3ds/packs/files.h"

#include "base/split.h"
#include "engine/formats/n3ds/data/text.h"
#include "engine/formats/n3ds/fail.h"
#include "engine/formats/n3ds/support/files.h"
#include "engine/formats/n3ds/support/json_value.h"

#include <cstdlib>

namespace n3ds {
namespace {

// Works on code points, not on UTF-8 bytes: U+00E9 becomes the single byte E9, and U+0142 becomes
// "?".
std::string to_latin1(std::string_view text) {
  std::string bytes;
  for (const char32_t code : to_u32(text)) bytes += code < 256 ? static_cast<char>(code) : '?';
  return bytes;
}

} // namespace

void PackFiles::write(const std::string& name, std::string_view text, bool keep_lf, bool latin1) const {
  const std::string encoded = crlf && latin1 ? to_latin1(text) : std::string(text);
  write_file(std::filesystem::path(root) / name, eolfix(encoded, crlf && !keep_lf));
}

void PackFiles::write_bytes(const std::string& name, base::ByteView bytes) const {
  write_file(std::filesystem::path(root) / name, bytes);
}

cmr::Json read_json(const std::string& path) { return parse_file(path, read_text(path), cmr::Json::parse); }

std::string read_lines_lf(const std::string& path) {
  const std::string text = read_text(path);
  std::string lines;
  lines.reserve(text.size());
  char previous = '\0';
  for (const char c : text) {
    // A CR has already given its LF, so an LF right behind it is dropped. `previous` keeps the
    // character as read: CR LF LF gives two line ends, not one, and CR CR gives two as well.
    if (c != '\n' || previous != '\r') lines += c == '\r' ? '\n' : c;
    previous = c;
  }
  return lines;
}

std::vector<std::string> split_lines(std::string_view text) {
  std::vector<std::string> lines = base::Split(text, '\n');
  // Drops one empty piece at most, so a blank line at the end survives: "a", LF, LF gives "a" and
  // an empty line.
  if (lines.back().empty()) lines.pop_back();
  return lines;
}

std::string text_of_lines(const std::vector<std::string>& lines) {
  std::string text;
  for (const std::string& line : lines) text += line + '\n';
  return text;
}

// The result refers into `object`, which has to outlive it.
const cmr::Json& jget(const cmr::Json& object, std::string_view key) {
  const cmr::Json* value = object.find(key);
  if (value == nullptr) throw Fail("a table is missing the key " + std::string(key) + in_file(object.file));
  return *value;
}

std::string text_of(const cmr::Json& value) { return value.kind == cmr::Json::Kind::string ? value.text : ""; }

bool jtruthy(const cmr::Json* value) {
  using Kind = cmr::Json::Kind;
  if (value == nullptr) return false;
  switch (value->kind) {
  case Kind::null:
    return false;
  case Kind::boolean:
    return value->boolean;
  case Kind::integer:
    return value->integer != 0;
  case Kind::string:
    return !value->text.empty();
  case Kind::array:
    return !value->items.empty();
  case Kind::object:
    return !value->members.empty();
  case Kind::number_text:
    // Such a number is kept as text, so it has to be parsed: "0.0" counts as false and "0.5" as
    // true.
    return std::strtod(value->text.c_str(), nullptr) != 0;
  }
  return false;
}

cmr::Json jints(const std::vector<int>& numbers) { return cmr::Json::array_of(numbers); }

cmr::Json jstrs(const std::vector<std::string>& texts) { return cmr::Json::array_of(texts); }

std::vector<int> ints_of(const cmr::Json& array) {
  std::vector<int> numbers;
  // No element is skipped, so positions in the result match those in the array.
  for (const cmr::Json& element : array.items) numbers.push_back(static_cast<int>(element.integer));
  return numbers;
}

} // namespace n3ds
