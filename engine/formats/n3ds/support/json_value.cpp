/*
 * Parses JSON by recursive descent into a tree of `JV`, and looks up members in it. `val` chooses
 * the kind from what comes next, and `array` and `object` call it again one level deeper. All of
 * them move the same position `at_` forward. Syntax errors leave through `bad` as a `Fail` with
 * that position, to which `json_read_file` adds the file's name.
 */
#include "engine/formats/n3ds/support/json_value.h"

#include "base/text.h"
#include "engine/formats/n3ds/support/files.h"

#include <algorithm>
#include <climits>
#include <cmath>
#include <cstdlib>

namespace n3ds {
namespace {

// Bounds the recursion, so that deep nesting ends in a `Fail` and not in an exhausted stack. The
// outermost value has depth 0, and one at depth 65 is refused.
constexpr int kDeepestNesting = 64;

class JP {
public:
  // Keeps a reference, so the text has to outlive the parser.
  explicit JP(const std::string& text) : text_(text) {}

  JV whole() {
    JV value = val(0);
    skip_blanks();
    if (!at_end()) bad("more");
    return value;
  }

private:
  JV val(int depth) {
    skip_blanks();
    if (at_end()) bad("end");
    if (depth > kDeepestNesting) bad("nesting");
    if (text_[at_] == '"') return {.kind = JV::kText, .text = str()};
    if (take("[")) return array(depth);
    if (take("{")) return object(depth);
    if (take("true")) return {.kind = JV::kBoolean, .flag = true};
    if (take("false")) return {.kind = JV::kBoolean};
    if (take("null")) return {};
    // Whatever fits no other form lands here, and a stray letter ends as a bad "value".
    return number();
  }

  [[noreturn]] void bad(const char* what) const {
    throw Fail(base::Fmt("a data file is not valid JSON (%s at %zu)", what, at_));
  }

  bool at_end() const { return at_ == text_.size(); }
  // With nothing but blanks left, the search gives `npos`. It is brought back to the size, because
  // `compare` throws for a start beyond the end.
  void skip_blanks() { at_ = std::min(text_.find_first_not_of(" \n\r\t", at_), text_.size()); }

  // Steps over the blanks, and over the word if it comes next.
  bool take(std::string_view word) {
    skip_blanks();
    if (text_.compare(at_, word.size(), word) != 0) return false;
    at_ += word.size();
    return true;
  }

  JV array(int depth) {
    JV result{.kind = JV::kArray};
    if (take("]")) return result;
    // A value has to follow each comma, so "[1,]" fails at the bracket.
    do result.items.push_back(val(depth + 1));
    while (take(","));
    if (!take("]")) bad("array");
    return result;
  }

  JV object(int depth) {
    JV result{.kind = JV::kObject};
    if (take("}")) return result;
    do {
      skip_blanks();
      if (at_end() || text_[at_] != '"') bad("key");
      std::string key = str();
      if (!take(":")) bad(":");
      result.members.push_back({std::move(key), val(depth + 1)});
    } while (take(","));
    if (!take("}")) bad("object");
    return result;
  }

  JV number() {
    // `strtod` stops at the string's closing zero at the latest. It also takes "nan" and "inf",
    // which `integer` has to cope with.
    const char* const first = text_.c_str() + at_;
    char* last = nullptr;
    const double value = std::strtod(first, &last);
    if (last == first) bad("value");
    at_ += static_cast<std::size_t>(last - first);
    return {.kind = JV::kNumber, .number = value};
  }

  // Reads a text from its opening quote on.
  std::string str() {
    std::string result;
    for (++at_; !at_end();) {
      const char c = text_[at_++];
      if (c == '"') return result;
      // A backslash as the very last byte is kept as it is, and the loop then ends in the error
      // below.
      if (c == '\\' && !at_end())
        unescape(text_[at_++], result);
      else
        result += c;
    }
    bad("string");
  }

  void unescape(char letter, std::string& out) {
    if (letter == 'u' && text_.size() - at_ >= 4) {
      base::AppendUtf8(static_cast<std::uint16_t>(std::strtoul(text_.substr(at_, 4).c_str(), nullptr, 16)), out);
      at_ += 4;
      return;
    }
    out += letter == 'n' ? '\n' : letter == 'r' ? '\r' : letter == 't' ? '\t' : letter;
  }

  const std::string& text_;
  std::size_t at_ = 0;
};

} // namespace

const JV* JV::get(std::string_view key) const {
  const auto found = std::ranges::find(members, key, &Member::key);
  return found != members.end() ? &found->value : nullptr;
}

const JV& JV::at(std::string_view key) const {
  const JV* const value = get(key);
  if (value == nullptr) throw Fail("a data file lacks \"" + std::string(key) + "\"" + in_file(file));
  return *value;
}

const JV& JV::at(std::string_view key, Kind wanted) const {
  const JV& value = at(key);
  if (value.kind != wanted) {
    throw Fail("a data file has a value of the wrong kind for \"" + std::string(key) + "\"" + in_file(file));
  }
  return value;
}

int JV::integer() const {
  // Converting a double outside the range of int is undefined, so it is clamped first: 3e9 gives
  // 2147483647, and -2.7 gives -2. Clamping would let a NaN through.
  return std::isnan(number) ? 0 : static_cast<int>(std::clamp<double>(number, INT_MIN, INT_MAX));
}

JV json_parse(const std::string& text) { return JP(text).whole(); }

JV json_read_file(const std::filesystem::path& path) {
  return parse_file(path, read_text(path, "the data file "), json_parse);
}

} // namespace n3ds
