// The JSON value of the converters: members keep their order, and the same value always gives the same text.
#pragma once

#include <concepts>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace cmr {

struct Json {
  // A `number_text` is a number that isn't carried as an integer: a fraction, an exponent, a long run of digits.
  enum class Kind : std::int32_t { null, boolean, integer, string, array, object, number_text };

  Json() = default;
  template <std::same_as<bool> Truth>
  Json(Truth value) : kind(Kind::boolean), boolean(value) {}
  template <std::integral Number>
  requires(!std::same_as<Number, bool>) Json(Number value)
      : kind(Kind::integer), integer(static_cast<std::int64_t>(value)) {}
  Json(std::string value) : kind(Kind::string), text(std::move(value)) {}
  Json(std::string_view value) : Json(std::string(value)) {}
  Json(const char* value) : Json(std::string(value)) {}

  static Json object();
  static Json array(std::vector<Json> elements = {});
  // Makes an array of any list of numbers, texts or values.
  template <typename List>
  static Json array_of(const List& list) {
    Json made = array();
    for (const auto& element : list) made.items.emplace_back(element);
    return made;
  }
  // The digits are written as they are.
  static Json number(std::string digits);

  // Reads exactly one value, nested at most 200 levels deep. Throws `Fail` with "JSON: ", the fault and its offset.
  static Json parse(std::string_view source);

  // Replaces a member in its place or appends it; what is no object becomes one first. The reference, like those of
  // `member` and `find`, holds until the next member is appended to this object.
  Json& set(std::string_view key, Json value);
  // The member, which is appended as an empty object when there is none.
  Json& member(std::string_view key);

  // Gives null when there is no such member, or this is no object.
  Json* find(std::string_view key);
  const Json* find(std::string_view key) const;

  // Writes the value without a line feed at the end, on one line when `indent` is negative. `ascii` escapes all beyond
  // ASCII.
  std::string dump(int indent, bool ascii) const;

  // Only the field of the present kind has a meaning.
  Kind kind = Kind::null;
  bool boolean = false;
  std::int64_t integer = 0;
  std::string text; // the text of a `string` or a `number_text`
  std::vector<Json> items;
  std::vector<std::pair<std::string, Json>> members;
  std::shared_ptr<const std::string> file; // the file that an object was read from, when a complaint is to name it
};

} // namespace cmr
