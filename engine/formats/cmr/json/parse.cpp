// Reads JSON. Numbers and the bytes of strings are taken as they come.
#include "base/text.h"
#include "engine/formats/cmr/fail.h"
#include "engine/formats/cmr/json/json.h"

#include <algorithm>
#include <charconv>
#include <map>

namespace cmr {
namespace {

// Bounds the recursion of the parser, so that a long run of brackets ends in a `Fail` and not in a
// stack overflow.
constexpr int kMostLevels = 200;
// Any number of 17 characters fits into 64 bits, so the conversion can't overflow. Longer ones
// stay text, even if zeros fill them up.
constexpr std::size_t kLongestInteger = 17; // with its sign

// Reads by recursive descent: `value` looks at the next byte and hands over to the reader for that
// kind, which calls `value` again for what it contains. All share the position `at_`, which is
// also the offset that a fault names, so moving it before or after a check changes the message.
class Parser {
public:
  explicit Parser(std::string_view text) : text_(text) {}

  Json document() {
    Json top = value(0);
    skip_space();
    if (!ended()) bad("trailing text");
    return top;
  }

private:
  [[noreturn]] void bad(const char* fault) const { throw Fail(base::Fmt("JSON: %s at %zu", fault, at_)); }

  bool ended() const { return at_ == text_.size(); }
  // The search gives `npos` when nothing else follows; the minimum turns that into the end of the
  // text.
  void skip_all_of(std::string_view bytes) { at_ = std::min(text_.find_first_not_of(bytes, at_), text_.size()); }
  void skip_space() { skip_all_of(" \n\r\t"); }

  // The position moves only when the word matches, so callers can try one word after another.
  bool take(std::string_view word) {
    if (!text_.substr(at_).starts_with(word)) return false;
    at_ += word.size();
    return true;
  }

  bool take_after_space(std::string_view word) {
    skip_space();
    return take(word);
  }

  // `level` counts the arrays and objects around the value.
  Json value(int level) {
    skip_space();
    if (ended()) bad("unexpected end");
    const char first = text_[at_];
    if (first == '"') return str();
    // Checked before the bracket is taken, so the fault names its offset. 200 levels pass and the
    // 201st bracket fails.
    if ((first == '[' || first == '{') && level == kMostLevels) bad("nested too deeply");
    if (take("[")) return rest_of_array(level + 1);
    if (take("{")) return rest_of_object(level + 1);
    if (take("true")) return true;
    if (take("false")) return false;
    if (take("null")) return {};
    // Whatever begins no other value ends up here, which is where "value expected" comes from.
    return number();
  }

  Json rest_of_array(int level) {
    Json array = Json::array();
    // A closing bracket without a value before it is accepted only here, so "[1,]" fails in
    // `value`.
    if (take_after_space("]")) return array;
    do {
      array.items.push_back(value(level));
    } while (take_after_space(","));
    // The loop has already skipped the space before this byte.
    if (!take("]")) bad("',' or ']' expected");
    return array;
  }

  Json rest_of_object(int level) {
    Json object = Json::object();
    if (take_after_space("}")) return object;
    std::map<std::string, std::size_t> places; // `Json::set` would search all members for each new one
    do {
      skip_space();
      std::string key = str();
      if (!take_after_space(":")) bad("':' expected");
      const auto [place, is_new] = places.emplace(key, object.members.size());
      if (is_new) object.members.emplace_back(std::move(key), Json());
      // A repeated key overwrites the value at its first place: {"a":1,"b":false,"a":null} gives
      // "a" as null, still before "b".
      object.members[place->second].second = value(level);
    } while (take_after_space(","));
    if (!take("}")) bad("',' or '}' expected");
    return object;
  }

  Json number() {
    const std::size_t start = at_;
    // Takes the characters of numbers in any order, so 1.2.3 is one token.
    skip_all_of("0123456789.eE+-");
    const std::string_view token = text_.substr(start, at_ - start);
    if (token.empty() || token == "-") bad("value expected");
    std::int64_t integer = 0;
    const char* const end = token.data() + token.size();
    // The conversion must use up the whole token. It stops at the dot of 1.0 and takes no plus
    // sign, so 1.0 and +1 are kept as text, while 007 becomes 7.
    if (token.size() <= kLongestInteger && std::from_chars(token.data(), end, integer).ptr == end) return integer;
    return Json::number(std::string(token));
  }

  std::string str() {
    if (!take("\"")) bad("string expected");
    std::string read;
    while (!ended()) {
      const char byte = text_[at_++];
      if (byte == '"') return read;
      if (byte == '\\') {
        base::AppendUtf8(escape(), read);
      } else {
        read += byte;
      }
    }
    bad("unterminated string");
  }

  // Reads the code that an escape stands for, from behind its backslash.
  std::uint32_t escape() {
    constexpr std::string_view kLetters = "\"\\/bfnrt";
    constexpr std::string_view kMeanings = "\"\\/\b\f\n\r\t";
    if (take("u")) return with_second_half(hex4());
    if (ended()) bad("bad escape");
    // The position passes the letter first, so a fault points behind it.
    const std::size_t letter = kLetters.find(text_[at_++]);
    if (letter == std::string_view::npos) bad("bad escape");
    return static_cast<std::uint32_t>(kMeanings[letter]);
  }

  // Joins a first surrogate with a second one that follows it; any other code stays.
  std::uint32_t with_second_half(std::uint32_t high) {
    const std::size_t behind_first = at_;
    // Without the 6 bytes of a whole second escape the first code stays alone, and `hex4` isn't
    // called to complain.
    if (high < 0xD800 || high > 0xDBFF || text_.size() - at_ < 6 || !take("\\u")) return high;
    const std::uint32_t low = hex4();
    // d83d and de00 give 0x10000 + 0xF400 + 0x200 = 0x1F600.
    if (low >= 0xDC00 && low <= 0xDFFF) return 0x10000 + ((high - 0xD800) << 10) + (low - 0xDC00);
    // Goes back, so that the second escape is read again as a character of its own.
    at_ = behind_first;
    return high;
  }

  std::uint32_t hex4() {
    if (text_.size() - at_ < 4) bad("short escape");
    const char* const digits = text_.data() + at_;
    std::uint32_t code = 0;
    const auto good = static_cast<std::size_t>(std::from_chars(digits, digits + 4, code, 16).ptr - digits);
    // Stops just behind the first bad digit, or after all four: with digits from offset 3, "1x34"
    // is bad at 5.
    at_ += std::min<std::size_t>(good + 1, 4);
    if (good < 4) bad("bad hex");
    return code;
  }

  // Only a view, so the source must outlive the parser. The values copy what they take from it.
  std::string_view text_;
  std::size_t at_ = 0;
};

} // namespace

Json Json::parse(std::string_view source) { return Parser(source).document(); }

} // namespace cmr
