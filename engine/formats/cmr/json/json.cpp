/*
 * Builds, searches and writes JSON values. Writing walks the value recursively: arrays and objects
 * share one list routine, which calls back into the writer for each element, and strings are
 * escaped code by code. Changing a value goes from `set` through `member` to `find`, so a key that
 * exists keeps its place and a new one goes to the end.
 */
#include "engine/formats/cmr/json/json.h"

#include "base/text.h"

#include <algorithm>
#include <bit>

namespace cmr {
namespace {

Json of_kind(Json::Kind kind) {
  Json value;
  value.kind = kind;
  return value;
}

// The code that begins a text, and how many bytes it takes. What follows a lead byte isn't judged; a byte that leads
// nothing stands for itself.
std::pair<std::uint32_t, std::size_t> first_code(std::string_view text) {
  const auto lead = static_cast<std::uint8_t>(text.front());
  // The leading one bits give the length: 0xC3 has two and begins a character of 2 bytes. 0x80 has
  // one, so it stands for itself, as does a lead byte whose character is cut off by the end of the
  // text.
  const auto length = static_cast<std::size_t>(std::countl_one(lead));
  if (length < 2 || length > 4 || length > text.size()) return {lead, 1};
  // Masks the length bits away: 0xC3 leaves 3, and with 0xA9 behind it the code is 3 << 6 | 0x29 =
  // 0xE9.
  std::uint32_t code = lead & (0x7FU >> length);
  for (const char byte : text.substr(1, length - 1)) code = code << 6 | (static_cast<std::uint8_t>(byte) & 0x3FU);
  return {code, length};
}

void put_code(std::string& out, std::uint32_t code, bool ascii) {
  constexpr std::string_view kEscaped = "\b\t\n\f\r\"\\";
  constexpr std::string_view kLetters = "btnfr\"\\";
  // The check for ASCII comes before the cast, which would turn code 0x122 into a quote.
  const std::size_t escape = code < 128 ? kEscaped.find(static_cast<char>(code)) : std::string_view::npos;
  if (escape != std::string_view::npos) {
    out += {'\\', kLetters[escape]};
  } else if (code >= ' ' && (code < 127 || !ascii)) {
    // The cast loses nothing: without `ascii` a code is a single byte, and with it only codes up
    // to 126 come here.
    out += static_cast<char>(code);
  } else if (code > 0xFFFF) {
    // 0x1F600 becomes d83d and de00. The low ten bits are the same with or without the 0x10000.
    out += base::Fmt("\\u%04x\\u%04x", 0xD800 + ((code - 0x10000) >> 10), 0xDC00 + (code & 0x3FF));
  } else {
    out += base::Fmt("\\u%04x", code);
  }
}

void put_string(std::string& out, std::string_view text, bool ascii) {
  out += '"';
  while (!text.empty()) {
    // Bytes that are copied go one by one, so that a broken character can't take a quote along unescaped.
    const auto [code, length] = first_code(ascii ? text : text.substr(0, 1));
    put_code(out, code, ascii);
    text.remove_prefix(length);
  }
  out += '"';
}

// A negative `indent` keeps everything on one line, and 0 breaks lines without indenting them.
struct Writer {
  int indent;
  bool ascii;
  std::string out{};

  void break_line(int level) {
    if (indent >= 0) out.append("\n").append(static_cast<std::size_t>(indent * level), ' ');
  }

  // `put_list` picks this overload for the members of an object and the other one for the items of
  // an array.
  void put(const std::pair<std::string, Json>& member, int level) {
    put_string(out, member.first, ascii);
    out += ": ";
    put(member.second, level);
  }

  template <typename Element>
  void put_list(char opening, const std::vector<Element>& list, char closing, int level) {
    out += opening;
    for (const Element& element : list) {
      // The address tells the first element from the rest. A comma gets a space only when no line
      // break follows.
      if (&element != list.data()) out += indent >= 0 ? "," : ", ";
      break_line(level + 1);
      put(element, level + 1);
    }
    // An empty list stays on its line as [] or {}.
    if (!list.empty()) break_line(level);
    out += closing;
  }

  void put(const Json& value, int level) {
    switch (value.kind) {
    case Json::Kind::null:
      out += "null";
      break;
    case Json::Kind::boolean:
      out += value.boolean ? "true" : "false";
      break;
    case Json::Kind::integer:
      out += std::to_string(value.integer);
      break;
    case Json::Kind::string:
      put_string(out, value.text, ascii);
      break;
    case Json::Kind::array:
      put_list('[', value.items, ']', level);
      break;
    case Json::Kind::object:
      put_list('{', value.members, '}', level);
      break;
    case Json::Kind::number_text:
      out += value.text;
      break;
    }
  }
};

} // namespace

Json Json::object() { return of_kind(Kind::object); }

Json Json::array(std::vector<Json> elements) {
  Json value = of_kind(Kind::array);
  value.items = std::move(elements);
  return value;
}

Json Json::number(std::string digits) {
  Json value = of_kind(Kind::number_text);
  value.text = std::move(digits);
  return value;
}

// `value` is a copy of its own, so it may come from this very object, whose members can move when
// one is appended.
Json& Json::set(std::string_view key, Json value) { return member(key) = std::move(value); }

Json& Json::member(std::string_view key) {
  if (Json* found = find(key)) return *found;
  std::string name(key); // the key may lie in this value
  // Whatever the value held before is lost here.
  if (kind != Kind::object) *this = object();
  return members.emplace_back(std::move(name), object()).second;
}

Json* Json::find(std::string_view key) { return const_cast<Json*>(std::as_const(*this).find(key)); }

const Json* Json::find(std::string_view key) const {
  if (kind != Kind::object) return nullptr;
  const auto found = std::ranges::find(members, key, &std::pair<std::string, Json>::first);
  return found == members.end() ? nullptr : &found->second;
}

std::string Json::dump(int indent, bool ascii) const {
  Writer writer{indent, ascii};
  writer.put(*this, 0);
  // A member of a local isn't moved by itself on return, so without the move the whole text would
  // be copied.
  return std::move(writer.out);
}

} // namespace cmr
