// Splits the text of a mod script into its words.
#pragma once

#include "base/text.h"

#include <string>
#include <string_view>
#include <vector>

namespace engine::script {

enum class TokenKind {
  kEnd,
  kSymbol, // an operator or a bracket
  kKeyword,
  kName,
  kNumber,
  kString,
  // This is a text in backquotes: whole, or in pieces around the expressions in it.
  kTemplate,
  kTemplateStart,
  kTemplateMiddle,
  kTemplateEnd,
  kAttribute,
  kBroken, // an unfinished comment, or a character that the language doesn't use; `text` says which
  kBrokenString,
  kBrokenTemplate,
  kDoubleBrace, // "{{" in a text in backquotes
};

struct Token {
  TokenKind kind = TokenKind::kEnd;
  int line = 0, column = 0, end_line = 0;
  std::string text; // as in the source; strings without their quotes
  bool raw = false; // a string in long brackets, in which a backslash is a backslash
};

// Gives the words, and a `kEnd` behind them.
std::vector<Token> Tokens(std::string_view source);

using base::IsDigit;
constexpr bool IsLetter(char c) { return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || c == '_'; }
constexpr bool IsSpace(char c) { return c == ' ' || (c >= '\t' && c <= '\r'); }

// Gives the bytes that a quoted string stands for. False for an escape that the language doesn't know.
bool Unescape(std::string_view quoted, std::string& bytes);

} // namespace engine::script
