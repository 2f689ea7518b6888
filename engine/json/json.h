// Reads JSON as players and modders write it by hand, strictly, with errors that name the line.
#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace engine::json {

// Limits what one text may hold. Within both limits, no text takes more than 300 MB once it is read.
inline constexpr std::size_t kMostBytes = 8 << 20;
inline constexpr std::size_t kMostValues = 750'000;

// Holds a container that is empty in most values: until it is filled, it takes the room of a pointer. It reads like the
// container.
template <typename Container>
class Part {
public:
  Part() = default;
  Part(const Part& other) : content_(other.empty() ? nullptr : std::make_unique<Container>(*other.content_)) {}
  Part(Part&&) noexcept = default;
  Part& operator=(Part other) noexcept {
    content_.swap(other.content_);
    return *this;
  }

  const Container& all() const {
    static const Container nothing;
    return content_ == nullptr ? nothing : *content_;
  }
  operator const Container&() const { return all(); }

  auto begin() const { return all().begin(); }
  auto end() const { return all().end(); }
  std::size_t size() const { return all().size(); }
  bool empty() const { return all().empty(); }
  const auto& front() const { return all().front(); }
  const auto& back() const { return all().back(); }
  const auto& operator[](std::size_t index) const { return all()[index]; }
  const auto& at(const auto& key) const { return all().at(key); }
  auto find(std::string_view name) const { return all().find(name); }
  bool contains(std::string_view name) const { return all().contains(name); }

  Container& Fill() {
    if (content_ == nullptr) content_ = std::make_unique<Container>();
    return *content_;
  }

private:
  std::unique_ptr<Container> content_;
};

// Only the part that belongs to `kind` means anything.
struct Value {
  enum Kind : std::int32_t { Null, Bool, Number, String, Array, Object };

  Kind kind = Null;
  bool boolean = false;
  double number = 0;
  // The exact number, when it is a whole one of 64 bits: `number` rounds beyond 2^53.
  std::optional<std::int64_t> integer;
  std::string text;
  Part<std::vector<Value>> items;
  Part<std::map<std::string, Value, std::less<>>> members;
  // The names in `members`, in the order in which the text first has them.
  Part<std::vector<std::string>> keys;
  // The line where the value starts, counted from 1.
  std::size_t line = 0;
};

// Finds the member of that name; null when there is none or `object` is no object.
const Value* Find(const Value& object, std::string_view name);

// These are for files that are read as far as they make sense: a member of another kind is empty, and odd elements are
// left out.
std::string TextIn(const Value& object, std::string_view name);
std::vector<std::string> TextsIn(const Value& object, std::string_view name);
const std::vector<Value>& ItemsIn(const Value& object, std::string_view name);

// Reads one text: `Reader reader{text}; reader.Document(value)`. Every step returns false after an error.
struct Reader {
  std::string_view text;
  std::size_t pos = 0;
  // The first error, such as "line 3: expected a name in quotes". It is in English: callers put it into a sentence of
  // their own.
  std::string error = {};
  // The line of `scanned`, up to which line feeds have been counted.
  std::size_t line = 1;
  std::size_t scanned = 0;
  std::size_t values = 0; // values that have begun so far

  // Reads the whole text as one value. After an error `out` is filled in part.
  bool Document(Value& out);

  // Reads one value at `pos`. `depth` counts the arrays and objects around it.
  bool Parse(Value& out, int depth);

  // Appends what stands between the quotes, the first of which is at `pos`.
  bool String(std::string& out);

  // Reads the four digits of a \u escape.
  bool Hex4(unsigned& out);

  // Moves past the word if the text goes on with it.
  bool Word(std::string_view word);

  // Keeps the first error alone. The result is always false.
  bool Fail(const std::string& message);

private:
  bool Number(Value& out);
  bool Array(Value& out, int depth);
  bool Object(Value& out, int depth);
  bool Escape(std::string& out);
  bool UnicodeEscape(std::string& out);
  void SkipBlanks();
  // Moves past the byte if it is the next one.
  bool Take(char byte);
  void CountLines();
};

} // namespace engine::json
