// Reads types and attributes, which scripts have for their checkers alone.
#include "engine/script/syntax/parser.h"

namespace engine::script {

void Parser::SkipAnnotation() {
  if (Accept(":")) SkipType();
}

// Takes the forms that may stand for several types: "...T", "T..." and, through pack_allowed, "(A,
// B)".
void Parser::SkipTypeOrPack() {
  if (Accept("...")) return SkipType();
  SkipType(true);
  Accept("...");
}

// With `pack_allowed`, "()" and "(A, B)" may stand here, as for what a function returns.
void Parser::SkipType(bool pack_allowed) {
  const Level level(*this, "type annotation");
  // A "typeof" inside the type reads an expression by the same code that writes the program, yet
  // nothing of it may reach the output.
  const Unwritten unwritten(*this);
  const int line = Now().line;
  bool either = Accept("|");
  bool both = !either && Accept("&");
  for (;;) {
    // A pack ends the type at once, so a "|" or "?" after "(A, B)" is left for the caller, which
    // doesn't expect it.
    if (SkipSimpleType(pack_allowed)) return;
    pack_allowed = false;
    while (Accept("?")) either = true;
    if (Accept("|"))
      either = true;
    else if (Accept("&"))
      both = true;
    else
      break;
    // A "?" counts as a union: "A? & B" sets both flags and fails, while "(A?) & B" passes,
    // because the brackets are read by a SkipType of their own. The message names the line where
    // the whole type began.
    if (either && both) break;
  }
  if (either && both)
    FailAt(line, "Mixing union and intersection types is not allowed; consider wrapping in parentheses.");
}

// Gives true for a pack, which nothing may follow.
bool Parser::SkipSimpleType(bool pack_allowed) {
  SkipAttributes();
  if (Accept("nil") || Accept("true") || Accept("false")) return false;
  if (Accept(TokenKind::kString) || Accept(TokenKind::kTemplate)) return false;
  if (Is("(") || Is("<")) return SkipFunctionType(pack_allowed);
  if (Is("{")) {
    SkipTableType();
    return false;
  }
  if (Is(TokenKind::kBrokenString)) Fail("Malformed string; did you forget to finish it?");
  if (!Is(TokenKind::kName)) FailExpecting("type");

  // Without a bracket after it, "typeof" is read as the name of a type.
  if (Now().text == "typeof" && Is(Ahead(), "(")) {
    Drop();
    const Token open = Now();
    Drop();
    ReadExpression();
    Close(open, ")");
    return false;
  }
  Drop();
  if (Accept(".")) TakeName("field name");
  if (Is("<")) SkipTypeArguments();
  return false;
}

// Reads what begins with "(" or "<": a function's type, a type in brackets or a pack.
bool Parser::SkipFunctionType(bool pack_allowed) {
  const bool generic = Is("<");
  SkipGenerics(false);
  const Token open = Now();
  Expect("(", "function parameters");
  int count = 0;
  bool plain = true; // it has no names and no "..."
  while (!Is(")")) {
    ++count;
    if (Is(TokenKind::kName) && Is(Ahead(), ":")) {
      Drop();
      Drop();
      plain = false;
    }
    const bool rest = Accept("...");
    SkipType();
    // Both "...T" and "T..." must come last, so the loop ends and Close asks for ")".
    if (rest || Accept("...")) {
      plain = false;
      break;
    }
    if (!Accept(",")) break;
    if (Is(")")) Fail("Expected type after ',' but got ')' instead");
  }
  Close(open, ")");

  if (Accept("->")) {
    SkipTypeOrPack();
    return false;
  }
  // "(A)" is only a type in brackets and may go on with "?" or "|". "()", "(A, B)" and "(...A)"
  // are packs, and where none is allowed the "->" of a function's type is missing.
  if (count == 1 && plain && !generic) return false;
  if (!pack_allowed || generic) FailExpecting("'->' when parsing function type");
  return true;
}

void Parser::SkipTypeArguments() {
  const Token open = Now();
  Drop();
  while (!Is(">")) {
    SkipTypeOrPack();
    if (!Accept(",")) break;
  }
  Close(open, ">");
}

void Parser::SkipTableType() {
  const Token open = Now();
  Drop();
  for (bool first = true; !Is("}"); first = false) {
    const bool access = Is(TokenKind::kName) && (Now().text == "read" || Now().text == "write");
    // "read" and "write" are also good field names: in "{ read: number }" a colon follows, so the
    // word is kept as the field.
    if (access && (Ahead().kind == TokenKind::kName || Is(Ahead(), "["))) Drop();
    if (Is("[")) {
      const Token bracket = Now();
      Drop();
      SkipType();
      Close(bracket, "]");
      Expect(":", "table field");
    } else if (first && !(Is(TokenKind::kName) && Is(Ahead(), ":"))) {
      SkipType(); // a list's type is its only entry
      break;
    } else {
      TakeName("table field");
      Expect(":", "table field");
    }
    SkipType();
    if (!Accept(",") && !Accept(";")) break;
  }
  Close(open, "}");
}

void Parser::SkipGenerics(bool defaults_allowed) {
  if (!Is("<")) return;
  const Unwritten unwritten(*this);
  const Token open = Now();
  Drop();
  do {
    TakeName();
    Accept("...");
    // Only a type alias may give defaults, as in "type A<T = number>"; SkipFunctionType passes
    // false.
    if (defaults_allowed && Accept("=")) SkipTypeOrPack();
  } while (Accept(","));
  Close(open, ">");
}

void Parser::SkipTypeAlias() {
  const Unwritten unwritten(*this);
  if (Is("function")) {
    const Token open = Now();
    Drop();
    TakeName("type function name");
    // The body of a type function is read as a full function, so mistakes in it are still found,
    // but `unwritten` keeps it out of the program.
    ReadFunctionBody(open);
    return;
  }
  TakeName("type name");
  SkipGenerics(true);
  Expect("=", "type alias");
  SkipType();
}

void Parser::SkipAttributes() {
  while (Is(TokenKind::kAttribute)) {
    const std::string text = Now().text;
    if (text == "@") Fail("Attribute name is missing");
    if (text != "@[" && text != "@native" && text != "@checked" && text != "@deprecated")
      Fail("Invalid attribute '" + text + "'");
    Drop();
    // A plain attribute is one token and done; the "@[" form goes on to its "]".
    if (text != "@[") continue;
    while (!Is("]") && !Is(TokenKind::kEnd)) Drop();
    Drop();
  }
}

} // namespace engine::script
