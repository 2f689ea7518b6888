#include "engine/json/json.h"

#include "base/text.h"

#include <algorithm>
#include <cmath>

namespace engine::json {
namespace {

constexpr int kMostDepth = 32;
constexpr std::string_view kByteOrderMark = "\xEF\xBB\xBF";

constexpr bool IsBlank(char c) { return c == ' ' || c == '\t' || c == '\n' || c == '\r'; }

constexpr bool IsNumberByte(char c) {
  return (c >= '0' && c <= '9') || c == '-' || c == '.' || c == 'e' || c == 'E' || c == '+';
}

constexpr int HexDigit(char c) {
  if (c >= '0' && c <= '9') return c - '0';
  if (c >= 'a' && c <= 'f') return c - 'a' + 10;
  if (c >= 'A' && c <= 'F') return c - 'A' + 10;
  return -1;
}

// Gives the whole number that the digits stand for, if it fits. With a dot or an exponent in them, `number` tells it.
std::optional<std::int64_t> WholeNumber(const char* first, const char* last, double number) {
  constexpr double kLimit = 9223372036854775808.0;
  std::int64_t whole = 0;
  const auto [stop, error] = std::from_chars(first, last, whole);
  if (error == std::errc::result_out_of_range) return std::nullopt;
  if (error == std::errc{} && stop == last) return whole;
  if (number != std::trunc(number) || number < -kLimit || number >= kLimit) return std::nullopt;
  return static_cast<std::int64_t>(number);
}

} // namespace

const Value* Find(const Value& object, std::string_view name) {
  if (object.kind != Value::Object) return nullptr;
  const auto member = object.members.find(name);
  return member == object.members.end() ? nullptr : &member->second;
}

std::string TextIn(const Value& object, std::string_view name) {
  const Value* const member = Find(object, name);
  return member != nullptr && member->kind == Value::String ? member->text : "";
}

std::vector<std::string> TextsIn(const Value& object, std::string_view name) {
  std::vector<std::string> texts;
  for (const Value& item : ItemsIn(object, name)) {
    if (item.kind == Value::String) texts.push_back(item.text);
  }
  return texts;
}

const std::vector<Value>& ItemsIn(const Value& object, std::string_view name) {
  static const std::vector<Value> nothing;
  const Value* const member = Find(object, name);
  return member != nullptr && member->kind == Value::Array ? member->items.all() : nothing;
}

bool Reader::Document(Value& out) {
  if (text.size() > kMostBytes) return Fail(base::Fmt("the text is longer than %zu MB", kMostBytes >> 20));
  if (text.starts_with(kByteOrderMark)) pos = kByteOrderMark.size();
  if (!Parse(out, 0)) return false;
  SkipBlanks();
  return pos == text.size() || Fail("unexpected text after the end");
}

bool Reader::Parse(Value& out, int depth) {
  if (depth > kMostDepth) return Fail("too deeply nested");
  SkipBlanks();
  if (pos == text.size()) return Fail("the text ends where a value should be");
  if (++values > kMostValues) return Fail(base::Fmt("more than %zu values", kMostValues));
  CountLines();
  out.line = line;

  const char first = text[pos];
  if (first == '"') {
    out.kind = Value::String;
    return String(out.text);
  }
  if (first == '[') return Array(out, depth);
  if (first == '{') return Object(out, depth);
  if (first == '-' || (first >= '0' && first <= '9')) return Number(out);
  if (Word("null")) return true;
  out.boolean = Word("true");
  if (!out.boolean && !Word("false")) return Fail(std::string("unexpected '") + first + "'");
  out.kind = Value::Bool;
  return true;
}

bool Reader::Number(Value& out) {
  const char* const first = text.data() + pos;
  const char* const last = std::find_if_not(first, text.data() + text.size(), IsNumberByte);
  const std::from_chars_result read = port_mac::from_chars(first, last, out.number);
  if (read.ec != std::errc{} || read.ptr != last) return Fail("not a number");
  out.kind = Value::Number;
  out.integer = WholeNumber(first, last, out.number);
  pos += static_cast<std::size_t>(last - first);
  return true;
}

bool Reader::Array(Value& out, int depth) {
  out.kind = Value::Array;
  ++pos;
  SkipBlanks();
  if (Take(']')) return true;
  while (true) {
    Value item;
    if (!Parse(item, depth + 1)) return false;
    out.items.Fill().push_back(std::move(item));
    SkipBlanks();
    if (Take(']')) return true;
    if (!Take(',')) return Fail("expected ',' or ']'");
  }
}

bool Reader::Object(Value& out, int depth) {
  out.kind = Value::Object;
  ++pos;
  SkipBlanks();
  if (Take('}')) return true;
  while (true) {
    SkipBlanks();
    if (pos == text.size() || text[pos] != '"') return Fail("expected a name in quotes");
    std::string name;
    if (!String(name)) return false;
    SkipBlanks();
    if (!Take(':')) return Fail("expected ':' after \"" + name + "\"");
    Value member;
    if (!Parse(member, depth + 1)) return false;
    const auto [place, is_new] = out.members.Fill().insert_or_assign(std::move(name), std::move(member));
    if (is_new) out.keys.Fill().push_back(place->first);
    SkipBlanks();
    if (Take('}')) return true;
    if (!Take(',')) return Fail("expected ',' or '}' (a ',' missing at the end of the line before?)");
  }
}

bool Reader::String(std::string& out) {
  ++pos;
  while (pos < text.size()) {
    const std::size_t plain = pos;
    while (pos < text.size() && text[pos] != '"' && text[pos] != '\\' && text[pos] != '\n') ++pos;
    out.append(text, plain, pos - plain);
    if (pos == text.size()) break;
    const char special = text[pos++];
    if (special == '"') return true;
    if (special == '\n') return Fail("a text in quotes doesn't end on its line");
    if (!Escape(out)) return false;
  }
  return Fail("a text in quotes doesn't end");
}

bool Reader::Escape(std::string& out) {
  if (pos == text.size()) return Fail("a text in quotes doesn't end");
  const char letter = text[pos++];
  switch (letter) {
  case '"':
  case '/':
  case '\\':
    out += letter;
    return true;
  case 'b':
    out += '\b';
    return true;
  case 'f':
    out += '\f';
    return true;
  case 'n':
    out += '\n';
    return true;
  case 'r':
    out += '\r';
    return true;
  case 't':
    out += '\t';
    return true;
  case 'u':
    return UnicodeEscape(out);
  default:
    return Fail(std::string("unknown escape \\") + letter);
  }
}

bool Reader::UnicodeEscape(std::string& out) {
  unsigned code_point = 0;
  if (!Hex4(code_point)) return false;
  const bool is_high_surrogate = code_point >= 0xD800 && code_point <= 0xDBFF;
  if (is_high_surrogate && Word("\\u")) {
    unsigned low = 0;
    if (!Hex4(low)) return false;
    code_point = 0x10000 + (code_point - 0xD800) * 0x400 + low - 0xDC00;
  }
  base::AppendUtf8(code_point, out);
  return true;
}

bool Reader::Hex4(unsigned& out) {
  out = 0;
  for (int i = 0; i < 4; ++i) {
    if (pos == text.size()) return Fail("unfinished \\u");
    const int digit = HexDigit(text[pos]);
    if (digit < 0) return Fail("bad \\u");
    out = out * 16 + static_cast<unsigned>(digit);
    ++pos;
  }
  return true;
}

bool Reader::Word(std::string_view word) {
  if (!text.substr(pos).starts_with(word)) return false;
  pos += word.size();
  return true;
}

bool Reader::Fail(const std::string& message) {
  if (!error.empty()) return false;
  CountLines();
  error = "line " + std::to_string(line) + ": " + message;
  return false;
}

void Reader::SkipBlanks() {
  while (pos < text.size() && IsBlank(text[pos])) ++pos;
}

bool Reader::Take(char byte) {
  if (pos == text.size() || text[pos] != byte) return false;
  ++pos;
  return true;
}

void Reader::CountLines() {
  const auto start = text.begin() + static_cast<std::ptrdiff_t>(scanned);
  line += static_cast<std::size_t>(std::count(start, text.begin() + static_cast<std::ptrdiff_t>(pos), '\n'));
  scanned = pos;
}

} // namespace engine::json
