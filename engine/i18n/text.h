// Holds a text for the player together with what it names. It is made where a thing is found out. It is put into words
// where it is drawn, in the language of that moment, or where it is logged, in English.
#pragma once

#include "base/text.h"
#include "engine/i18n/i18n.h"

#include <algorithm>
#include <concepts>
#include <functional>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>
#include <vector>

namespace engine::i18n {

// Gives the text as the code has it, without its "##" and identifier.
[[gnu::format_arg(1)]] const char* PlainCstr(const char* text);

class Text;

// Takes a text of the code, whose directives the compiler compares with the arguments.
template <typename... Arguments>
struct Key {
  consteval Key(const char* key) : text(key) {
    std::string_view rest = text;
    if (sizeof...(Arguments) == 0) return; // without arguments, a percent sign is only a percent sign
    if (!(TakeDirective(rest, DirectiveOf<Arguments>()) && ...) || !TakeDirective(rest, "")) {
      throw "the directives and the arguments don't fit";
    }
  }

  const char* text;

private:
  template <typename Argument>
  static consteval std::string_view DirectiveOf() {
    if (std::same_as<Argument, int>) return "d";
    if (std::same_as<Argument, unsigned>) return "u";
    if (std::same_as<Argument, std::size_t>) return "zu";
    if (std::same_as<Argument, long long>) return "lld";
    if (std::same_as<Argument, unsigned long long>) return "llu";
    if (std::same_as<Argument, double>) return "f";
    return std::same_as<Argument, Text> || std::convertible_to<Argument, std::string> ? "s" : "?";
  }

  // Takes the next directive, which has to end with `end`. An empty `end` says that there must be none.
  static constexpr bool TakeDirective(std::string_view& text, std::string_view end) {
    std::size_t at = text.find('%');
    while (at != text.npos && text.substr(at, 2) == "%%") at = text.find('%', at + 2);
    if (at == text.npos || end.empty()) return at == text.npos && end.empty();
    text.remove_prefix(std::min(text.find_first_not_of("0123456789.+-", at + 1), text.size()));
    return text.starts_with(end);
  }
};

class Text {
public:
  using Translate = const char* (*)(const char* key);

  Text() = default; // has no words

  // Takes what reads the same in every language: names, and what the system says.
  template <std::same_as<std::string> Words>
  Text(Words words) {
    if (!words.empty()) say_ = [words = std::move(words)](Translate) { return words; };
  }

  explicit Text(Key<> key) : Text(OfKey(key.text)) {}

  template <typename... Arguments>
  requires(sizeof...(Arguments) > 0) explicit Text(Key<std::type_identity_t<Arguments>...> key, Arguments... arguments)
      : say_([key = key.text, ... kept = Kept<Arguments>(std::move(arguments))](Translate translate) {
          return base::Fmt(translate(key), ForPrintf(In(kept, translate))...);
        }) {}

  // Takes a key from a table, where `TrLater` marks it.
  static Text OfKey(std::string key) {
    Text text;
    text.say_ = [key = std::move(key)](Translate translate) { return std::string(translate(key.c_str())); };
    return text;
  }

  // Puts several texts into one, with `between` between them.
  static Text Joined(std::vector<Text> texts, std::string between) {
    Text text;
    if (texts.empty()) return text;
    text.say_ = [texts = std::move(texts), between = std::move(between)](Translate translate) {
      std::vector<std::string> words;
      for (const Text& one : texts) words.push_back(one.In(translate));
      return base::Join(words, between);
    };
    return text;
  }

  bool empty() const { return !say_; }
  std::string Words() const { return In(Tr); }
  std::string English() const { return In(PlainCstr); }
  std::string In(Translate translate) const { return say_ ? say_(translate) : std::string(); }

  friend bool operator==(const Text& a, const Text& b) { return a.English() == b.English(); }

private:
  template <typename Argument>
  using Kept = std::conditional_t<std::convertible_to<Argument, std::string>, std::string, Argument>;

  static std::string In(const Text& text, Translate translate) { return text.In(translate); }
  template <typename Argument>
  static const Argument& In(const Argument& argument, Translate) {
    return argument;
  }

  static const char* ForPrintf(const std::string& words) { return words.c_str(); }
  template <typename Number>
  requires std::is_arithmetic_v<Number>
  static Number ForPrintf(Number number) { return number; }

  std::function<std::string(Translate translate)> say_;
};

// Reports a failure, like `base::Fail`. The result is always false.
inline bool Fail(Text& error, Text sentence) {
  error = std::move(sentence);
  return false;
}

} // namespace engine::i18n
