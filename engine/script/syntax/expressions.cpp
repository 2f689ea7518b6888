/*
 * Reads the expressions of a Luau script and writes them as text for Lua 5.2, in one pass and
 * without a syntax tree. `ReadExpression` handles binary operators and goes down through
 * `ReadUnary` and `ReadSimple` to `ReadPrimary`, which come back to it for whatever stands in
 * brackets, tables and function bodies. Each step returns the text written so far, often with a
 * shape that tells its caller what may be done with it. What Lua 5.2 lacks becomes a call of the
 * helper, whose first argument chooses the work (see `Supplement` in steps.cpp). The parser's
 * current token, function stack and link count are shared by all of them.
 */
#include "engine/script/syntax/parser.h"

#include "base/text.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <cmath>

namespace engine::script {
namespace {

constexpr const char* kUnfinishedTemplate = "Malformed interpolated string; did you forget to add a '`'?";
constexpr const char* kDoubleBraceInTemplate =
    "Double braces are not permitted within interpolated strings; did you mean '\\{'?";
// Lies between `*` (7) and `^` (10): `-a^b` is read as `-(a^b)`, but `-a*b` as `(-a)*b`.
constexpr int kUnaryPriority = 8;

// An operator is taken while its `left` is above the limit of the running `ReadExpression`, and
// its right side is read with `right` as the new limit. Equal numbers group to the left. A smaller
// `right` groups to the right: in `a..b..c` the second `..` has 5, which is above 4, so it goes to
// the inner call.
struct BinaryOperator {
  std::string_view text;
  int left, right;
};
constexpr std::array<BinaryOperator, 16> kBinaryOperators = {{{"or", 1, 1},
                                                              {"and", 2, 2},
                                                              {"<", 3, 3},
                                                              {">", 3, 3},
                                                              {"<=", 3, 3},
                                                              {">=", 3, 3},
                                                              {"~=", 3, 3},
                                                              {"==", 3, 3},
                                                              {"..", 5, 4},
                                                              {"+", 6, 6},
                                                              {"-", 6, 6},
                                                              {"*", 7, 7},
                                                              {"/", 7, 7},
                                                              {"//", 7, 7},
                                                              {"%", 7, 7},
                                                              {"^", 10, 9}}};

// Writes the bytes as they stand between a string's quotes in Lua 5.2.
std::string Escaped(std::string_view bytes) {
  std::string out;
  // The escape always has three digits, so that a digit behind it isn't taken for a part of it: a
  // line feed before "5" gives \0105. The cast keeps bytes from 128 up from turning negative.
  for (const char c : bytes) {
    if (c == '"' || c == '\\')
      (out += '\\') += c;
    else if (c >= ' ' && c <= '~')
      out += c;
    else
      out += base::Fmt("\\%03d", static_cast<unsigned char>(c));
  }
  return out;
}

std::string WithoutUnderscores(std::string text) {
  std::erase(text, '_');
  return text;
}

} // namespace

// The texts are joined as they are, so a call at the end of the list can still give several
// values, as in `f(a, g())`.
std::string Parser::ReadList() {
  std::string text = ReadExpression().text;
  while (Is(",")) {
    text += Take();
    if (Is(")")) Fail("Expected expression after ',' but got ')' instead");
    text += ReadExpression().text;
  }
  return text;
}

// Reads an expression as far as its operators bind more tightly than `above`.
Parser::Code Parser::ReadExpression(int above) {
  const Level level(*this, "expression");
  if (Is("!")) Fail("Unexpected '!'; did you mean 'not'?");
  Code left = ReadUnary();
  // In `a * b + c` the right side of `*` is read with the limit 7, so `+` with its 6 ends that
  // call and is taken by this loop. In `a + b * c` the limit is 6, and the inner call takes `*`.
  for (;;) {
    const auto* const op = std::ranges::find_if(kBinaryOperators, [&](const auto& known) { return Is(known.text); });
    if (op == kBinaryOperators.end() || op->left <= above) break;
    // The nil in first place makes the helper divide. `a//b//c` becomes a call whose first operand
    // is the call for `a//b`. The space in front keeps the helper's name apart from a word such as
    // `return`.
    if (op->text == "//") {
      GoDeeper("expression"); // each encloses those before it, so the nesting counts them
      Drop();
      const std::string divisor = ReadExpression(op->right).One();
      left = {" " + helper_ + "(nil," + left.One() + "," + divisor + ")"};
    } else {
      if (op->text == "and" || op->text == "or") AddLink(links_, "expression");
      left.text += Take();
      left.text += ReadExpression(op->right).text;
      // True operands don't make a true result: `1 == 2` is false. `ReadConditional` must not rely
      // on the shape of an operand here.
      left.shape = Shape::kOther;
    }
  }
  if (Is("!=")) Fail("Unexpected '!='; did you mean '~='?");
  return left;
}

Parser::Code Parser::ReadUnary() {
  if (Is("not") || Is("-") || Is("#")) {
    std::string text = Take();
    text += ReadExpression(kUnaryPriority).text;
    return {text};
  }
  // A cast belongs to the simple value before it, so `a + b :: T` casts only `b`. The type leaves
  // no trace in the output, and the shape isn't carried over.
  Code value = ReadSimple();
  if (!Accept("::")) return value;
  SkipType();
  return {value.One()};
}

Parser::Code Parser::ReadSimple() {
  const Token start = Now();
  switch (start.kind) {
  case TokenKind::kNumber: {
    std::string text = Write(NumberText(start));
    Drop();
    // `kTrue` promises a value that is neither nil nor false. Lua counts 0 and the empty string as
    // true, so each number and string qualifies.
    return {text, Shape::kTrue};
  }
  case TokenKind::kString:
  case TokenKind::kTemplate:
    return {ReadString(), Shape::kTrue};
  case TokenKind::kTemplateStart:
    return ReadTemplate();
  case TokenKind::kBrokenString:
    // The cases that fail have no break, so they rely on `Fail` not returning.
    Fail("Malformed string; did you forget to finish it?");
  case TokenKind::kBrokenTemplate:
    Fail(kUnfinishedTemplate);
  case TokenKind::kDoubleBrace:
    Fail(kDoubleBraceInTemplate);
  case TokenKind::kAttribute:
    SkipAttributes();
    if (!Is("function")) Fail("Expected 'function' declaration after attribute, but got " + Shown(Now()) + " instead");
    break;
  default:
    break;
  }
  if (Is("{")) return {ReadTable(), Shape::kTrue};
  // These two don't get `kTrue`, as they would make the short form of a conditional choose the
  // wrong branch.
  if (Is("nil") || Is("false")) return {Take()};
  if (Is("true")) return {Take(), Shape::kTrue};
  if (Is("...")) return {ReadVarargs(), Shape::kVarargs};
  if (Is("if")) return ReadConditional();
  if (!Is("function")) return ReadPrimary();
  std::string text = Take();
  text += ReadFunctionBody(start);
  return {text, Shape::kTrue};
}

std::string Parser::ReadString() {
  const Token& string = Now();
  std::string bytes;
  // A raw string has no escapes to decode. The others are decoded to bytes first and then escaped
  // anew, so that only escapes known to Lua 5.2 are written.
  if (string.raw)
    bytes = string.text;
  else if (!Unescape(string.text, bytes))
    Fail(string.kind == TokenKind::kString ? "String literal contains malformed escape sequence"
                                           : "Interpolated string literal contains malformed escape sequence");
  std::string text = Write('"' + Escaped(bytes) + '"');
  Drop();
  return text;
}

std::string Parser::ReadVarargs() {
  if (!functions_.back().varargs) Fail("Cannot use '...' outside of a vararg function");
  // The main chunk is the first entry of `functions_`. Its `...` is empty, and the helper called
  // with false returns no values, which comes to the same.
  const bool in_main_chunk = functions_.size() == 1;
  std::string text = Write(in_main_chunk ? helper_ + "(false)" : "...");
  Drop();
  return text;
}

// Writes "(c and a or b)" where a is never false, else "(c and {a} or {b})[1]".
Parser::Code Parser::ReadConditional() {
  struct Branch {
    std::string condition;
    Code value;
  };
  std::vector<Branch> branches;
  // Each turn starts on `if` or `elseif`, which is replaced by the bracket before the condition.
  do {
    AddLink(links_, "expression");
    std::string condition = Write("(");
    Drop();
    condition += ReadExpression().text + ")";
    Expect("then", "if then else expression");
    branches.push_back({condition, ReadExpression()});
  } while (Is("elseif"));
  Expect("else", "if then else expression");
  const std::string otherwise = ReadExpression().One();

  // `if c then false else 1` must give false when c holds, but `c and false or 1` gives 1. A table
  // is always true, so `(c and {false} or {1})[1]` gives false. One doubtful branch puts all of
  // them into tables. The last value isn't checked, because nothing follows it that could be
  // chosen instead.
  const bool plain = std::ranges::all_of(branches, [](const Branch& b) { return b.value.shape == Shape::kTrue; });
  std::string text;
  for (const auto& [condition, value] : branches)
    text += condition + " and" + (plain ? value.text : "{" + value.text + "}") + " or";
  return {plain ? "(" + text + otherwise + ")" : "((" + text + "{" + otherwise + "})[1])"};
}

// Makes a call of "format" with "%*" in the place of each expression.
Parser::Code Parser::ReadTemplate() {
  std::string start = Write("(\""), format, values;
  for (;;) {
    const Token piece = Now();
    if (piece.kind == TokenKind::kBrokenTemplate || piece.kind == TokenKind::kBrokenString) Fail(kUnfinishedTemplate);
    if (piece.kind == TokenKind::kDoubleBrace) Fail(kDoubleBraceInTemplate);
    std::string bytes;
    if (!Unescape(piece.text, bytes)) Fail("Interpolated string literal contains malformed escape sequence");
    // The text becomes a format, so a percent sign of the script is doubled to stand for itself.
    for (const char c : Escaped(bytes)) format.append(c == '%' ? 2 : 1, c);
    Drop();
    if (piece.kind == TokenKind::kTemplateEnd) break;

    // Another piece straight after this one means that the braces were empty.
    if (Is(TokenKind::kTemplateMiddle) || Is(TokenKind::kTemplateEnd))
      Fail("Malformed interpolated string, expected expression inside '{}'");
    if (Is(TokenKind::kBrokenTemplate) || Is(TokenKind::kBrokenString)) Fail(kUnfinishedTemplate);
    format += "%*";
    values += (values.empty() ? "" : ",") + ReadExpression().One();
    // Broken pieces and double braces count as going on, so that the next turn reports them with
    // their own messages instead of a missing brace.
    const bool goes_on = Is(TokenKind::kTemplateMiddle) || Is(TokenKind::kTemplateEnd) ||
                         Is(TokenKind::kBrokenTemplate) || Is(TokenKind::kDoubleBrace);
    if (!goes_on) Fail("Malformed interpolated string; did you forget to add a '}'?");
  }
  // `a{x}b` between backquotes becomes `("a%*b"):format(x)`. Lua needs the brackets to call a
  // method on a literal.
  return {start + format + "\"):format(" + values + ")", Shape::kTrue};
}

// Writes a number whatever the locale is, as Lua reads it.
std::string Parser::NumberText(const Token& token) const {
  const std::string digits = WithoutUnderscores(token.text);
  const char* const end = digits.data() + digits.size();
  const char prefix = digits.size() > 1 && digits[0] == '0' ? base::AsciiLower(digits[1]) : '\0';
  const char* stop = nullptr;
  double value = 0;
  if (prefix == 'x' || prefix == 'b') {
    std::uint64_t bits = 0;
    const auto result = std::from_chars(digits.data() + 2, end, bits, prefix == 'x' ? 16 : 2);
    // This is a prefix without digits behind it. A number too large for 64 bits becomes 2 to the
    // power of 64 instead of an error.
    if (result.ec == std::errc::invalid_argument) Fail("Malformed number");
    value = result.ec == std::errc::result_out_of_range ? 0x1p64 : static_cast<double>(bits);
    stop = result.ptr;
  } else {
    const auto result = port_mac::from_chars(digits.data(), end, value);
    // The same error code stands for too large and too small, so the sign of the exponent decides:
    // 1e-999 becomes 0 and 1e999 infinity.
    const bool tiny = base::AsciiLower(digits).find("e-") != std::string::npos;
    if (result.ec == std::errc::result_out_of_range) value = tiny ? 0 : HUGE_VAL;
    stop = result.ptr;
  }
  // All of the token must have been used: in 0b102 the reading stops at the 2.
  if (stop != end) Fail("Malformed number");
  // Infinity would be written as "inf", which Lua would read as the name of a variable.
  if (std::isinf(value)) return "(1/0)";
  std::array<char, 40> text;
  // This is the shortest text that reads back as the same number: 0x10 gives 16, and 100000 gives
  // 1e+05.
  return {text.data(), std::to_chars(text.data(), text.data() + text.size(), value).ptr};
}

std::string Parser::ReadTable() {
  const Token open = Now();
  std::string text = Take();
  while (!Is("}")) {
    const int column = Now().column;
    text += ReadTableEntry();
    // An entry that starts in the same column as the one before it, with no separator between
    // them, points to a forgotten comma rather than a missing bracket.
    const bool forgotten = (Is("[") || Is(TokenKind::kName)) && Now().column == column;
    if (forgotten) Fail("Expected ',' after table constructor element");
    if (!Is(",") && !Is(";")) break;
    text += Take();
  }
  return text + Close(open, "}");
}

std::string Parser::ReadTableEntry() {
  std::string text;
  if (Is("[")) {
    const Token bracket = Now();
    text += Take();
    text += ReadExpression().text;
    text += Close(bracket, "]");
    if (!Is("=")) FailExpecting("'=' when parsing table field");
    text += Take();
  } else if (Is(TokenKind::kName) && Is(Ahead(), "=")) {
    // `goto` is a reserved word in Lua 5.2 but an ordinary name in the script, so as a key it has
    // to be written as a string.
    text += Write(Now().text == "goto" ? "[\"goto\"]" : Now().text);
    Drop();
    text += Take();
  }
  return text + ReadExpression().text;
}

// Reads a name or an expression in brackets, with the fields and calls that follow.
Parser::Code Parser::ReadPrimary() {
  Code code;
  if (Is("(")) {
    const Token open = Now();
    code.text = Take();
    code.text += ReadExpression().text;
    code.text += Close(open, ")", Is("=") ? "; did you mean to use '{' when defining a table?" : "");
  } else {
    if (in_until_ && Is(TokenKind::kName) && jumped_over_.contains(Now().text))
      Fail("Local " + Now().text +
           " used in the repeat..until condition is undefined because continue statement on line " +
           std::to_string(jump_line_) + " jumps over it");
    code = {TakeVariable("expression"), Shape::kName};
  }

  for (;;) {
    const Token next = Now();
    // The two signs come as separate tokens, so only their places tell `f<<T>>` from two
    // comparisons.
    const bool type_arguments =
        Is("<") && Is(Ahead(), "<") && Ahead().line == next.line && Ahead().column == next.column + 1;
    if (Is(".")) {
      ReadField(code);
    } else if (Is("[")) {
      ReadIndex(code);
    } else if (Is(":")) {
      ReadMethodCall(code);
    } else if (Is("(") || Is("{") || Is(TokenKind::kString)) {
      // Only a round bracket on a new line is ambiguous; a table or string there is still taken as
      // the argument.
      if (Is("(") && next.line != last_line_)
        Fail("Ambiguous syntax: this looks like an argument list for a function call, but could also be a start of new "
             "statement; use ';' to separate statements");
      code.text += "(" + ReadArguments() + ")";
      code.shape = Shape::kCall;
    } else if (type_arguments) { // f<<T>>(x)
      const Unwritten unwritten(*this);
      Drop();
      SkipTypeArguments();
      Close(next, ">");
    } else {
      return code;
    }
  }
}

void Parser::ReadField(Code& code) {
  Drop();
  if (!Is(TokenKind::kName)) FailExpecting("identifier");
  const std::string name = Now().text;
  // The length is noted before the text grows, so that a caller can split `a.b.c` into the table
  // `a.b` and the key "c".
  code.table_length = code.text.size();
  code.key = '"' + name + '"';
  code.constant_key = true;
  code.text += Write(name == "goto" ? "[\"goto\"]" : "." + name);
  code.shape = Shape::kField;
  Drop();
}

void Parser::ReadIndex(Code& code) {
  const Token open = Now();
  const std::string bracket = Take();
  code.table_length = code.text.size();
  code.key = ReadExpression().text;
  // The key may be a call such as `f()`, which can give something else when it is evaluated again.
  code.constant_key = false;
  code.text += bracket + code.key + Close(open, "]");
  code.shape = Shape::kField;
}

void Parser::ReadMethodCall(Code& code) {
  Drop();
  if (!Is(TokenKind::kName)) FailExpecting("identifier when parsing method name");
  const bool keyword = Now().text == "goto";
  const std::string method = Write(keyword ? "" : ":" + Now().text);
  Drop();
  if (!Is("(") && !Is("{") && !Is(TokenKind::kString)) FailExpecting("'(', '{' or <string> when parsing function call");
  const std::string arguments = ReadArguments();
  if (keyword) {
    GoDeeper("expression"); // each encloses those before it, so the nesting counts them
    const bool none = arguments.find_first_not_of(" \n") == std::string::npos;
    // `x:goto(1)` becomes a helper call with "goto", x and 1, which finds the method itself, so x
    // is evaluated only once. Arguments of nothing but spaces and line breaks get no comma, since
    // Lua refuses one before the closing bracket.
    code.text = " " + helper_ + "(\"goto\"," + code.text + method + (none ? "" : ",") + arguments + ")";
  } else {
    code.text += method + "(" + arguments + ")";
  }
  code.shape = Shape::kCall;
}

// Gives what goes between the brackets.
std::string Parser::ReadArguments() {
  if (Is("{")) return ReadTable();
  if (Is(TokenKind::kString)) return ReadString();
  const Token open = Now();
  Drop();
  std::string text = Is(")") ? "" : ReadList();
  // The callers write the closing bracket themselves. This keeps the space and line breaks before
  // the script's own one, and so has to come before `Close`.
  text += Write("");
  Close(open, ")");
  return text;
}

std::string Parser::ReadFunctionBody(const Token& open, bool add_self) {
  SkipGenerics(false);
  const Token bracket = Now();
  if (!Is("(")) FailExpecting("'(' when parsing function");
  bool varargs = false;
  std::string text = Take();
  text += ReadParameters(add_self, varargs);
  text += Close(bracket, ")");
  if (Accept(":")) SkipTypeOrPack();

  // The entry must be there before the body is read: `ReadVarargs` asks the innermost function
  // whether it has `...`, and loops around the function aren't open inside it.
  functions_.push_back({.varargs = varargs, .open_loops = 0});
  const int links = links_; // the function may stand in the middle of an expression
  // The helper without arguments counts a step, so each call of the function uses up some of what
  // the mod may run, even in a recursion without loops.
  text += " " + helper_ + "();" + ReadBlock();
  links_ = links;
  functions_.pop_back();
  return text + Close(open, "end");
}

std::string Parser::ReadParameters(bool add_self, bool& varargs) {
  // `varargs` is left alone here, so the caller's false stands for an empty list.
  if (Is(")")) return add_self ? "self" : "";
  std::string text = add_self ? "self," : "";
  for (;;) {
    varargs = Is("...");
    if (varargs) {
      text += Take();
      if (Accept(":")) SkipTypeOrPack();
      // Nothing may follow `...`, so the caller's `Close` then insists on the bracket.
      return text;
    }
    text += TakeVariable("variable name");
    SkipAnnotation();
    if (!Is(",")) return text;
    text += Take();
  }
}

} // namespace engine::script
