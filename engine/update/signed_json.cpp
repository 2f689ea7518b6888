/*
 * Parses a JSON text by recursive descent into a tree of Json values. Document starts Value, which
 * looks at one byte to choose the method for the kind; Array and Object call Value again for what
 * they hold. All of them share the position `at_`, which only moves forward, and `error_`, which
 * Fail sets. A false result is passed straight up, so a tree is usable only when Document returned
 * true.
 */
#include "engine/update/signed_json.h"

#include "base/text.h"
#include "engine/i18n/i18n.h"

#include <algorithm>
#include <charconv>

namespace engine::update {
namespace {

using base::IsDigit;

constexpr int kMostDepth = 16;
// Eighteen nines are below the largest 64-bit value, about 9.22 * 10^18, so neither reading nor
// negating can overflow.
constexpr std::size_t kMostDigits = 18; // so many surely fit into 64 bits

constexpr bool IsHighSurrogate(std::uint32_t code) { return code >= 0xD800 && code <= 0xDBFF; }
constexpr bool IsLowSurrogate(std::uint32_t code) { return code >= 0xDC00 && code <= 0xDFFF; }

} // namespace

// `names` and `values` run in parallel, so an index in one fits the other. Only Object fills them,
// and for every other kind this returns null. The pointer goes into this Json's own vector and
// lasts no longer than that.
const Json* Json::Find(std::string_view name) const {
  const auto found = std::ranges::find(names, name);
  return found == names.end() ? nullptr : &values[static_cast<std::size_t>(found - names.begin())];
}

bool Reader::Document(Json& out) {
  SkipBlanks();
  if (!Value(out, 0)) return false;
  SkipBlanks();
  if (!AtEnd()) error_ = i18n::Tr("text after the end of the JSON");
  return AtEnd();
}

bool Reader::Value(Json& out, int depth) {
  // The outermost value has depth 0, so 17 levels are allowed. The limit keeps a text of many
  // brackets from using up the stack.
  if (depth > kMostDepth) return Fail("nested too deeply");
  if (AtEnd()) return Fail("unexpected end");
  // Callers have skipped the blanks already, so the range holds the value alone: in `{"manifest":
  // {"a":1} }` the inner object starts at 13 and ends at 20.
  out.start = at_;
  bool read = false;
  switch (text_[at_]) {
  case '"':
    out.kind = Json::kString;
    read = String(out.text);
    break;
  case '[':
    out.kind = Json::kArray;
    read = Array(out, depth);
    break;
  case '{':
    out.kind = Json::kObject;
    read = Object(out, depth);
    break;
  case 't':
    out.boolean = true;
    out.kind = Json::kBoolean;
    read = Word("true");
    break;
  case 'f':
    out.kind = Json::kBoolean;
    read = Word("false");
    break;
  case 'n':
    read = Word("null");
    break;
  default:
    out.kind = Json::kNumber;
    read = Number(out);
  }
  out.end = at_;
  return read;
}

bool Reader::Array(Json& out, int depth) {
  Take('[');
  SkipBlanks();
  if (Take(']')) return true;
  do {
    SkipBlanks();
    // The reference to the new item stays valid, because the recursion adds only to that item's
    // own vectors and not to `out.items`.
    if (!Value(out.items.emplace_back(), depth + 1)) return false;
    SkipBlanks();
  } while (Take(','));
  return Take(']') || Fail("expected ',' or ']'");
}

bool Reader::Object(Json& out, int depth) {
  Take('{');
  SkipBlanks();
  if (Take('}')) return true;
  do {
    SkipBlanks();
    if (AtEnd() || text_[at_] != '"') return Fail("expected a name");
    std::string name;
    if (!String(name)) return false;
    // With a repeated name, two programs could read different values out of the same signed bytes.
    if (out.Find(name) != nullptr) return Fail("a name twice");
    SkipBlanks();
    if (!Take(':')) return Fail("expected ':'");
    SkipBlanks();
    Json value;
    if (!Value(value, depth + 1)) return false;
    // Name and value are added together, after the value was read, so that the two vectors keep
    // the same length.
    out.names.push_back(std::move(name));
    out.values.push_back(std::move(value));
    SkipBlanks();
  } while (Take(','));
  return Take('}') || Fail("expected ',' or '}'");
}

bool Reader::Word(std::string_view word) {
  if (!text_.substr(at_).starts_with(word)) return Fail("unexpected text");
  at_ += word.size();
  return true;
}

bool Reader::Number(Json& out) {
  const bool negative = Take('-');
  const std::string_view digits = TakeDigits();
  if (digits.empty()) return Fail("unexpected text");
  const bool has_fraction = Take('.');
  if (has_fraction) TakeDigits();
  const bool has_exponent = Take('e') || Take('E');
  if (has_exponent) {
    if (!Take('+')) Take('-');
    TakeDigits();
  }
  // A fraction, an exponent or more than 18 digits is passed over without an error but leaves no
  // value: 1.0 isn't an integer here, while -12 is.
  out.is_integer = !has_fraction && !has_exponent && digits.size() <= kMostDigits;
  if (!out.is_integer) return true;
  std::from_chars(digits.data(), digits.data() + digits.size(), out.integer);
  if (negative) out.integer = -out.integer;
  return true;
}

bool Reader::String(std::string& out) {
  Take('"');
  while (!AtEnd()) {
    if (Take('"')) return true;
    if (Take('\\')) {
      if (!Escape(out)) return false;
      continue;
    }
    // char may be signed; without the cast the bytes of UTF-8 letters from 0x80 up would be
    // negative and count as control characters.
    if (static_cast<unsigned char>(text_[at_]) < 0x20) return Fail("control character in a string");
    out += text_[at_++];
  }
  return Fail("unterminated string");
}

bool Reader::Escape(std::string& out) {
  // Each letter has its meaning at the same index in the other text: `n` is at 5, and so is the
  // line feed.
  constexpr std::string_view kLetters = "\"/\\bfnrt", kMeanings = "\"/\\\b\f\n\r\t";
  if (AtEnd()) return Fail("unterminated string");
  if (Take('u')) return CodePoint(out);
  const std::size_t letter = kLetters.find(text_[at_]);
  if (letter == kLetters.npos) return Fail("bad escape");
  out += kMeanings[letter];
  ++at_;
  return true;
}

bool Reader::CodePoint(std::string& out) {
  std::uint32_t code = 0;
  if (!Hex4(code)) return false;
  if (IsLowSurrogate(code)) return Fail("lone surrogate");
  if (IsHighSurrogate(code)) {
    if (!text_.substr(at_).starts_with("\\u")) return Fail("lone surrogate");
    at_ += 2;
    std::uint32_t low = 0;
    if (!Hex4(low)) return false;
    if (!IsLowSurrogate(low)) return Fail("bad surrogate pair");
    // Each half brings 10 bits: D83D and DE00 give 0x10000 + 0xF400 + 0x200, or 0x1F600.
    code = 0x10000 + ((code - 0xD800) << 10) + (low - 0xDC00);
  }
  base::AppendUtf8(code, out);
  return true;
}

bool Reader::Hex4(std::uint32_t& out) {
  for (int i = 0; i < 4; ++i, ++at_) {
    if (AtEnd()) return Fail("unexpected end");
    std::uint32_t digit = 0;
    const char* const byte = text_.data() + at_;
    // Given a single byte, from_chars can't run on into the next digit or past the end of the
    // text.
    if (std::from_chars(byte, byte + 1, digit, 16).ec != std::errc{}) return Fail("bad \\u escape");
    out = out << 4 | digit;
  }
  return true;
}

bool Reader::Take(char byte) {
  if (AtEnd() || text_[at_] != byte) return false;
  ++at_;
  return true;
}

std::string_view Reader::TakeDigits() {
  const std::size_t start = at_;
  while (!AtEnd() && IsDigit(text_[at_])) ++at_;
  return text_.substr(start, at_ - start);
}

// At the end the search gives npos; the minimum turns it into the size, which AtEnd compares with.
void Reader::SkipBlanks() { at_ = std::min(text_.find_first_not_of(" \t\n\r", at_), text_.size()); }

bool Reader::Fail(std::string_view message) {
  // Keeps the first failure, which is the innermost and has the exact byte.
  if (error_.empty()) error_ = std::string(message) + " at byte " + std::to_string(at_);
  return false;
}

} // namespace engine::update
