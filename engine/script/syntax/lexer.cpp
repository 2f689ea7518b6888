/*
 * Cuts the source into tokens in one pass and decodes string escapes in a separate step. `Tokens`
 * calls `Lexer::Next` until it gives `kEnd`; `Next` skips spaces and comments, then picks a reader
 * by the first one or two characters. The readers share the position, the line count and a stack
 * of brace counts that tells when a template's text goes on. A faulty piece becomes a token of a
 * broken kind and reading continues, which leaves the error to the parser. Escapes stay as written
 * in a token; `Unescape` turns them into bytes.
 */
#include "engine/script/syntax/lexer.h"

#include "base/text.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <cstdint>

namespace engine::script {
namespace {

// `goto` and `continue` are missing here, so both come out as `kName`.
constexpr std::array<std::string_view, 21> kKeywords = {
    "and",   "break", "do",  "else", "elseif", "end",    "false", "for",  "function", "if",   "in",
    "local", "nil",   "not", "or",   "repeat", "return", "then",  "true", "until",    "while"};

// Where one operator begins another, the longer one comes first.
constexpr std::array<std::string_view, 18> kOperators = {"...", "..=", "//=", "==", "~=", "<=", ">=", "..", "->",
                                                         "::",  "//",  "+=",  "-=", "*=", "/=", "%=", "^=", "!="};

class Lexer {
public:
  explicit Lexer(std::string_view source) : source_(source) {}

  Token Next() {
    Token token;
    for (;;) {
      while (IsSpace(Peek())) Skip();
      // Set again after each comment, so that the place is that of the token itself. Columns count
      // bytes, from 1.
      token.line = line_;
      token.column = static_cast<int>(at_ - line_start_) + 1;
      if (!source_.substr(at_).starts_with("--")) break;
      if (!SkipComment()) {
        token.text = "unfinished comment";
        return Finish(token, TokenKind::kBroken);
      }
    }
    if (AtEnd()) return Finish(token, TokenKind::kEnd);

    const char c = Peek();
    if (IsLetter(c)) return Word(token);
    // `.5` is a number, while `..` is left to `Symbol`.
    if (IsDigit(c) || (c == '.' && IsDigit(Peek(1)))) return Number(token);
    if (c == '"' || c == '\'') return QuotedString(token);
    if (c == '`') {
      ++at_;
      return TemplatePiece(token, TokenKind::kTemplate, TokenKind::kTemplateStart);
    }
    if (c == '[' && (Peek(1) == '[' || Peek(1) == '=')) return LongString(token);
    if (c == '@') return Attribute(token);
    // In `a{ {1} }b` in backquotes, the template's own brace has pushed 0. The inner `{` makes it
    // 1 and the inner `}` brings it back to 0, so the last `}` finds 0 and the text goes on with
    // b. Outside templates the stack is empty and braces are plain symbols.
    if (c == '{' && !open_braces_.empty()) ++open_braces_.back();
    if (c == '}' && !open_braces_.empty() && open_braces_.back()-- == 0) {
      open_braces_.pop_back();
      ++at_;
      return TemplatePiece(token, TokenKind::kTemplateEnd, TokenKind::kTemplateMiddle);
    }
    return Symbol(token);
  }

private:
  // Gives the character `ahead` of the current one; 0 after the end.
  char Peek(std::size_t ahead = 0) const { return at_ + ahead < source_.size() ? source_[at_ + ahead] : '\0'; }
  // A zero byte in the source looks like the end to `Peek`, so loops that wait for a closing
  // character must ask this as well.
  bool AtEnd() const { return at_ >= source_.size(); }

  // Lines are counted only here, so whatever may be a line end has to pass through; other code may
  // move `at_` directly. A lone carriage return starts no new line. There must be a current
  // character.
  void Skip() {
    if (source_[at_++] != '\n') return;
    ++line_;
    line_start_ = at_;
  }
  void Take(Token& token) {
    token.text += Peek();
    Skip();
  }
  template <typename Belongs>
  void TakeWhile(Token& token, Belongs belongs) {
    while (!AtEnd() && belongs(Peek())) Take(token);
  }

  // Must come after the token's last character is read, since `end_line` is the line reached by
  // then.
  Token Finish(Token token, TokenKind kind) const {
    token.kind = kind;
    token.end_line = line_;
    return token;
  }

  // Counts the "=" in the long bracket that begins here; -1 when none begins.
  int LongBracketLevel() const {
    // Starts behind the first bracket: for `[==[` the length grows to 3, which gives level 2.
    std::size_t length = 1;
    while (Peek(length) == '=') ++length;
    return Peek() == '[' && Peek(length) == '[' ? static_cast<int>(length) - 1 : -1;
  }
  // Moves behind the long bracket's end; false when it has none.
  bool ReadLongBracket(int level, std::string& content) {
    const std::string close = "]" + std::string(static_cast<std::size_t>(level), '=') + "]";
    // The opening bracket is as long as the closing one, so its size serves for both.
    const std::size_t start = at_ + close.size();
    const std::size_t end = source_.find(close, start);
    const bool closed = end != std::string_view::npos;
    if (closed) content = source_.substr(start, end - start);
    // Goes character by character to keep the line count right. An unclosed bracket uses up the
    // whole source, so only `kEnd` can follow.
    const std::size_t stop = closed ? end + close.size() : source_.size();
    while (at_ < stop) Skip();
    return closed;
  }

  bool SkipComment() {
    at_ += 2;
    // A comment without a long bracket, even `--[x`, stops before the line end, which `Next` then
    // skips and counts.
    if (const int level = LongBracketLevel(); level >= 0) {
      std::string comment;
      return ReadLongBracket(level, comment);
    }
    while (!AtEnd() && Peek() != '\n') ++at_;
    return true;
  }

  Token Word(Token token) {
    TakeWhile(token, [](char c) { return IsLetter(c) || IsDigit(c); });
    const bool keyword = std::ranges::find(kKeywords, token.text) != kKeywords.end();
    return Finish(token, keyword ? TokenKind::kKeyword : TokenKind::kName);
  }

  // Takes a word that begins like a number. Whether it is one is found out when its value is needed.
  Token Number(Token token) {
    // `3e-5` is taken whole, with its sign. In `0xe-1` the x comes before the e, so the minus is
    // left as a symbol. `1..2` becomes one word too.
    TakeWhile(token, [](char c) { return IsDigit(c) || c == '.' || c == '_'; });
    if (Peek() == 'e' || Peek() == 'E') {
      Take(token);
      if (Peek() == '+' || Peek() == '-') Take(token);
    }
    TakeWhile(token, [](char c) { return IsDigit(c) || IsLetter(c); });
    return Finish(token, TokenKind::kNumber);
  }

  Token QuotedString(Token token) {
    const char quote = Peek();
    ++at_;
    while (Peek() != quote) {
      // The line end stays unread, so that `Next` counts it before the following token.
      if (AtEnd() || Peek() == '\n' || Peek() == '\r') return Finish(token, TokenKind::kBrokenString);
      if (Peek() != '\\')
        Take(token);
      else if (!TakeEscape(token))
        return Finish(token, TokenKind::kBrokenString);
    }
    ++at_;
    return Finish(token, TokenKind::kString);
  }

  // Reads text up to the closing backquote, which gives `last`, or up to a brace, which gives
  // `more`. The caller's two kinds tell whether this piece begins the template or follows an
  // expression.
  Token TemplatePiece(Token token, TokenKind last, TokenKind more) {
    while (Peek() != '`') {
      if (AtEnd() || Peek() == '\n' || Peek() == '\r') return Finish(token, TokenKind::kBrokenTemplate);
      if (Peek() == '{') {
        ++at_;
        if (Peek() == '{') return Finish(token, TokenKind::kDoubleBrace);
        open_braces_.push_back(0);
        return Finish(token, more);
      }
      if (source_.substr(at_).starts_with("\\u{")) { // this brace opens no expression
        for (int i = 0; i < 3; ++i) Take(token);
      } else if (Peek() != '\\') {
        Take(token);
      } else if (!TakeEscape(token)) {
        return Finish(token, TokenKind::kBrokenTemplate);
      }
    }
    ++at_;
    return Finish(token, last);
  }

  // Takes the backslash with what belongs to it, so that a quote or a line end there doesn't end the string.
  bool TakeEscape(Token& token) {
    Take(token);
    if (AtEnd()) return false;
    // `\z` takes all the space behind it, line ends included, so the string may go on in a later
    // line.
    if (Peek() == 'z') {
      Take(token);
      TakeWhile(token, IsSpace);
      return true;
    }
    // Both characters make one line end; if the second were left, it would break the string.
    if (Peek() == '\r' && Peek(1) == '\n') Take(token);
    Take(token);
    return true;
  }

  Token LongString(Token token) {
    const int level = LongBracketLevel();
    // This is `[=` without its second bracket. The step forward keeps `Next` from meeting the same
    // bracket forever.
    if (level < 0) {
      ++at_;
      return Finish(token, TokenKind::kBrokenString);
    }
    token.raw = true;
    if (!ReadLongBracket(level, token.text)) return Finish(token, TokenKind::kBrokenString);
    // One line end right behind the opening bracket isn't content, whether it is `\r`, `\n` or
    // both; a second one stays.
    if (token.text.starts_with('\r')) token.text.erase(0, 1);
    if (token.text.starts_with('\n')) token.text.erase(0, 1);
    return Finish(token, TokenKind::kString);
  }

  Token Attribute(Token token) {
    Take(token);
    TakeWhile(token, [](char c) { return IsLetter(c) || IsDigit(c); });
    if (token.text == "@" && Peek() == '[') Take(token);
    return Finish(token, TokenKind::kAttribute);
  }

  Token Symbol(Token token) {
    for (const std::string_view text : kOperators) {
      if (!source_.substr(at_).starts_with(text)) continue;
      token.text = text;
      at_ += text.size();
      return Finish(token, TokenKind::kSymbol);
    }
    const auto first = static_cast<std::uint8_t>(Peek());
    // Any other ASCII character becomes a symbol, even `$`, so refusing it is left to the parser.
    if (first < 0x80) {
      Take(token);
      return Finish(token, TokenKind::kSymbol);
    }
    ++at_;
    // The first byte gives its low bits and each following byte six more: E2 82 AC gives 2, then
    // 0x82, then 0x20AC.
    std::uint32_t code = first >= 0xF0 ? first & 7U : first >= 0xE0 ? first & 15U : first & 31U;
    for (; (Peek() & 0xC0) == 0x80; ++at_) code = code << 6 | (static_cast<std::uint8_t>(Peek()) & 63U);
    token.text = base::Fmt("Unicode character U+%x", code);
    return Finish(token, TokenKind::kBroken);
  }

  std::string_view source_;
  std::size_t at_ = 0, line_start_ = 0;
  int line_ = 1;
  std::vector<int> open_braces_; // for each expression in a template that is being read, the braces that are open in it
};

// Reads `digits` as a whole number in `base`; false when they are none, or above `limit`.
bool ReadCode(std::string_view digits, int base, std::uint32_t limit, std::uint32_t& code) {
  const char* const end = digits.data() + digits.size();
  // `from_chars` accepts no sign or `0x` here and reports overflow; `stop == end` refuses
  // leftovers such as the g in `1g`.
  const auto [stop, error] = std::from_chars(digits.data(), end, code, base);
  return !digits.empty() && error == std::errc() && stop == end && code <= limit;
}

} // namespace

std::vector<Token> Tokens(std::string_view source) {
  Lexer lexer(source);
  std::vector<Token> tokens;
  // Even an empty source gives `kEnd`, and the parser relies on it to look at the current token
  // without a range check.
  do tokens.push_back(lexer.Next());
  while (tokens.back().kind != TokenKind::kEnd);
  return tokens;
}

// Appends to `bytes` without clearing it; after a failure, what stood before the bad escape is
// already there.
bool Unescape(std::string_view quoted, std::string& bytes) {
  // The two texts run in parallel: a letter's place in the first is its byte's place in the
  // second.
  constexpr std::string_view kLetters = "abfnrtv", kMeanings = "\a\b\f\n\r\t\v";
  std::size_t at = 0;
  while (at < quoted.size()) {
    if (quoted[at] != '\\') {
      bytes += quoted[at++];
      continue;
    }
    if (++at == quoted.size()) return false;
    const char letter = quoted[at++];
    std::uint32_t code = 0;
    if (const std::size_t known = kLetters.find(letter); known != std::string_view::npos) {
      bytes += kMeanings[known];
    } else if (letter == '\r') {
      bytes += '\n';
      if (quoted.substr(at).starts_with('\n')) ++at;
    } else if (letter == 'z') {
      while (at < quoted.size() && IsSpace(quoted[at])) ++at;
    } else if (letter == 'x') {
      // Exactly two digits are needed, so `\x4` at the end of the string fails.
      if (at + 2 > quoted.size() || !ReadCode(quoted.substr(at, 2), 16, 0xFF, code)) return false;
      bytes += static_cast<char>(code);
      at += 2;
    } else if (letter == 'u') {
      // Finding the brace first also proves that `at` is in range before `quoted[at]` is read.
      const std::size_t end = quoted.find('}', at);
      if (end == std::string_view::npos || quoted[at] != '{') return false;
      if (!ReadCode(quoted.substr(at + 1, end - at - 1), 16, 0x10FFFF, code)) return false;
      base::AppendUtf8(code, bytes);
      at = end + 1;
    } else if (IsDigit(letter)) {
      // At most two digits join the one already read: `\0651` gives byte 65 and then a plain 1,
      // while `\300` fails as above 255.
      std::size_t end = at;
      while (end < quoted.size() && end < at + 2 && IsDigit(quoted[end])) ++end;
      if (!ReadCode(quoted.substr(at - 1, end - at + 1), 10, 0xFF, code)) return false;
      bytes += static_cast<char>(code);
      at = end;
    } else {
      // Quotes, backslashes, braces and line feeds stand for themselves, as does any letter
      // without a case above.
      bytes += letter;
    }
  }
  return true;
}

} // namespace engine::script
