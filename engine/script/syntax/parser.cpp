/*
 * Gives the grammar rules their common ground: looking at the current token, moving on, writing it
 * out and failing with a message. The constructor splits the source and picks the helper's name,
 * then `Program` starts the walk. `Write` tracks the line that the output has reached, so the
 * pieces must be joined in the order in which they were written. A failure is thrown as
 * `SyntaxError` and ends the whole walk.
 */
#include "engine/script/syntax/parser.h"

namespace engine::script {
namespace {

constexpr int kDeepestNesting = 190; // Lua itself stops at 200
constexpr int kMostLinks = 4000;

// Finds a name that no variable of the script begins with.
std::string FreeHelperName(const std::vector<Token>& tokens) {
  // Holds the part before the first underscore: with `H_x` and `H0` in the script, "H" and "H0"
  // are taken and the result is "H1_".
  std::set<std::string_view> taken;
  for (const Token& token : tokens) {
    if (token.kind != TokenKind::kName || !token.text.starts_with('H')) continue;
    taken.insert(std::string_view(token.text).substr(0, token.text.find('_')));
  }
  std::string name = "H";
  for (int i = 0; taken.contains(name); ++i) name = "H" + std::to_string(i);
  return name + "_";
}

} // namespace

// `tokens_` must stay declared before `helper_`, since members are initialized in that order and
// the name is chosen from the tokens.
Parser::Parser(std::string_view source) : tokens_(Tokens(source)), helper_(FreeHelperName(tokens_)) {}

std::string Parser::Program() {
  functions_.push_back({.varargs = true, .open_loops = 0});
  std::string text = "local " + helper_ + "=...;" + ReadBlock();
  if (!Is(TokenKind::kEnd)) FailExpecting("<eof>");
  return text;
}

void Parser::GoDeeper(const char* what) {
  // `Level` puts back the saved depth instead of subtracting one, which also undoes further calls
  // made while it lives.
  if (++depth_ > kDeepestNesting) FailTooDeep(what);
}

void Parser::FailTooDeep(const char* what) const {
  Fail(std::string("Exceeded allowed recursion depth; simplify your ") + what + " to make the code compile");
}

void Parser::AddLink(int& links, const char* what) const {
  if (++links > kMostLinks) FailTooDeep(what);
}

void Parser::Drop() {
  // The position never passes `kEnd`, which keeps `Now` in range.
  if (Is(TokenKind::kEnd)) return;
  last_line_ = Now().end_line;
  ++at_;
}

bool Parser::Accept(std::string_view word) {
  if (!Is(word)) return false;
  Drop();
  return true;
}

bool Parser::Accept(TokenKind kind) {
  if (!Is(kind)) return false;
  Drop();
  return true;
}

void Parser::Expect(std::string_view word, const char* context) {
  if (!Accept(word)) FailExpecting("'" + std::string(word) + "' when parsing " + context);
}

std::string Parser::Close(const Token& open, std::string_view word, std::string hint) {
  const bool closes_block = word == "end" || word == "until";
  if (Is(word)) {
    const bool aligned = Now().line == open.line || Now().column == open.column;
    if (word == "end" && !aligned && suspect_.line < open.line) suspect_ = open;
    return Take();
  }
  if (closes_block && suspect_.line > open.line)
    hint = "; did you forget to close " + Shown(suspect_) + " at line " + std::to_string(suspect_.line) + "?";
  const std::string place = open.line == Now().line ? "column " + std::to_string(open.column) //
                                                    : "line " + std::to_string(open.line);
  Fail("Expected '" + std::string(word) + "' (to close " + Shown(open) + " at " + place + "), got " + Shown(Now()) +
       hint);
}

std::string Parser::Write(std::string_view text) {
  std::string out = " ";
  if (Now().line > written_line_) {
    out.assign(static_cast<std::size_t>(Now().line - written_line_), '\n');
    written_line_ = Now().line;
  }
  return out.append(text);
}

std::string Parser::Take() {
  std::string text = Write(Now().text);
  Drop();
  return text;
}

std::string Parser::TakeName(const char* context) {
  if (!Is(TokenKind::kName)) FailExpecting("identifier" + (context ? " when parsing " + std::string(context) : ""));
  return Take();
}

// Takes a variable's name. Lua 5.2 has a keyword "goto" and a special name "_ENV", which are plain names to the
// scripts.
std::string Parser::TakeVariable(const char* context) {
  // With the helper "H_", `goto` becomes `H_goto`; `FreeHelperName` makes sure that no name in the
  // script begins that way.
  if (!Is(TokenKind::kName) || (Now().text != "goto" && Now().text != "_ENV")) return TakeName(context);
  std::string text = Write(helper_ + Now().text);
  Drop();
  return text;
}

std::string Parser::Shown(const Token& token) {
  switch (token.kind) {
  case TokenKind::kEnd:
    return "<eof>";
  case TokenKind::kString:
    return "\"" + token.text + "\"";
  case TokenKind::kTemplate:
    return "`" + token.text + "`";
  case TokenKind::kTemplateStart:
    return "`" + token.text + "{";
  case TokenKind::kTemplateMiddle:
    return "}" + token.text + "{";
  case TokenKind::kTemplateEnd:
    return "}" + token.text + "`";
  case TokenKind::kBroken:
    return token.text;
  case TokenKind::kBrokenString:
    return "malformed string";
  case TokenKind::kBrokenTemplate:
    return "malformed interpolated string";
  case TokenKind::kDoubleBrace:
    return "'{{', which is invalid (did you mean '\\{'?)";
  default:
    return "'" + token.text + "'";
  }
}

} // namespace engine::script
