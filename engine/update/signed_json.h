// Reads JSON of which some bytes are signed: every value knows where it stood in the text. Numbers are whole ones, or
// have no value at all.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace engine::update {

struct Json {
  enum Kind : std::uint32_t { kNull, kBoolean, kNumber, kString, kArray, kObject };

  Kind kind = kNull;
  bool boolean = false;
  bool is_integer = false;
  std::int64_t integer = 0;
  std::string text;
  std::vector<Json> items;
  std::vector<std::string> names; // the names of `values`
  std::vector<Json> values;
  std::size_t start = 0; // where its bytes begin in the text
  std::size_t end = 0;

  // Finds the member of that name; null when there is none.
  const Json* Find(std::string_view name) const;
};

class Reader {
public:
  explicit Reader(std::string_view text) : text_(text) {}

  // Reads the whole text as one value.
  bool Document(Json& out);

  // Gives the first failure, with the byte at which it was found.
  const std::string& error() const { return error_; }

private:
  // Each of these moves past what it read, and returns false after a failure.
  bool Value(Json& out, int depth);
  bool Array(Json& out, int depth);
  bool Object(Json& out, int depth);
  bool Word(std::string_view word);
  bool Number(Json& out);
  bool String(std::string& out);
  bool Escape(std::string& out);
  bool CodePoint(std::string& out);
  bool Hex4(std::uint32_t& out);

  bool AtEnd() const { return at_ == text_.size(); }
  bool Take(char byte);
  std::string_view TakeDigits();
  void SkipBlanks();
  bool Fail(std::string_view message);

  std::string_view text_;
  std::size_t at_ = 0;
  std::string error_;
};

} // namespace engine::update
