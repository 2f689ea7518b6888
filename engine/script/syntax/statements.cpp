/*
 * Turns statements of a script into Lua 5.2 text in one pass, without building a tree.
 * ReadStatement chooses by the first token, and a block calls ReadStatements again until a word
 * that can close a block comes up. A break or continue leaves a one-character mark in the text,
 * which rises through the blocks around it until ReadLoopTurn of the nearest loop replaces it. The
 * loop counts and continue lines are set around the reading of a body, so their order matters.
 */
#include "engine/script/syntax/parser.h"

namespace engine::script {
namespace {

// These stand for "break" and "continue" until the whole loop is known.
constexpr char kBreakMark = '\1', kContinueMark = '\2';

} // namespace

// Stops at any closing word, whether or not it fits the open block. "do until" ends the block here
// and fails when ReadStatement asks for "end".
bool Parser::AtBlockEnd() const {
  return Is(TokenKind::kEnd) || Is("end") || Is("else") || Is("elseif") || Is("until");
}

std::vector<Parser::Statement> Parser::ReadStatements() {
  const Level level(*this, "block");
  std::vector<Statement> statements;
  bool ended = false;
  while (!ended && !AtBlockEnd()) {
    // The length of a chain is limited per statement, so many short statements never add up.
    links_ = 0;
    Statement statement = ReadStatement();
    Accept(";");
    // Nothing may follow a return, break or continue in its block: the loop stops, and the caller
    // meets whatever comes next.
    ended = statement.ends_block;
    if (statement.text.empty()) continue;
    // Without the semicolon, Lua could take a next statement that begins with "(" as the arguments
    // of this one.
    statement.text += ";";
    statements.push_back(std::move(statement));
  }
  return statements;
}

std::string Parser::ReadBlock() {
  std::string text;
  for (const Statement& statement : ReadStatements()) text += statement.text;
  return text;
}

// Reads the body of a loop. Lua 5.2 has no "continue": the statements from the first one that holds it go into a block
// that runs once, which "continue" leaves. Those before it stay outside, so that "until" sees their locals.
std::string Parser::ReadLoopTurn() {
  ++functions_.back().open_loops;
  continue_lines_.push_back(0);
  const std::vector<Statement> body = ReadStatements();
  --functions_.back().open_loops;
  jump_line_ = continue_lines_.back();
  continue_lines_.pop_back();
  // Loops inside the body have filled this set for themselves, so it is emptied only after the
  // body is read.
  jumped_over_.clear();

  std::string text = " " + helper_ + "();";
  bool in_block = false;
  // With H for the helper's name, "if a then continue end if b then break end" becomes "H();local
  // Hb;repeat if a then break; end; if b then Hb=true;break; end; until true;if Hb then break
  // end;". A break inside the one-turn block leaves only that block, so Hb carries it on to the
  // real loop. Hb is declared in the body and starts each turn as nil.
  for (const Statement& statement : body) {
    // Inner loops have replaced their own marks by now, so one found here belongs to this loop,
    // however deep in "if" or "do" it stands.
    if (!in_block && statement.text.find(kContinueMark) != std::string::npos) {
      in_block = true;
      text += "local " + helper_ + "b;repeat";
    }
    if (in_block) jumped_over_.insert(statement.locals.begin(), statement.locals.end());
    for (const char c : statement.text) {
      if (c == kContinueMark)
        text += " break";
      else if (c == kBreakMark)
        text += in_block ? " " + helper_ + "b=true;break" : " break";
      else
        text += c;
    }
  }
  if (in_block) text += " until true;if " + helper_ + "b then break end;";
  return text;
}

Parser::Statement Parser::ReadStatement() {
  if (Is("if")) return {ReadIf()};
  if (Is("while")) return {ReadWhile()};
  if (Is("for")) return {ReadFor()};
  if (Is("repeat")) return {ReadRepeat()};
  if (Is("return")) return ReadReturn();
  if (Is("break")) return ReadBreak();
  if (Is("do")) {
    const Token open = Now();
    std::string text = Take();
    text += ReadBlock();
    return {text + Close(open, "end")};
  }
  if (Is(TokenKind::kAttribute)) {
    SkipAttributes();
    if (!Is("function") && !Is("local"))
      Fail("Expected 'function', 'local function', 'declare function' or a function type declaration after attribute, "
           "but got " +
           Shown(Now()) + " instead");
    if (Is("local") && !Is(Ahead(), "function"))
      Fail("Expected 'function' after local declaration with attribute, but got " + Shown(Ahead()) + " instead");
  }
  if (Is("function")) return {ReadFunction()};
  if (Is("local")) return ReadLocal();
  return ReadPlainStatement();
}

std::string Parser::ReadIf() {
  std::string text;
  Token open;
  int branches = 0;
  do {
    AddLink(branches, "block");
    text += Take(); // "if" or "elseif"
    text += ReadExpression().text;
    // Follows the newest branch, so that a missing "end" is reported against the "then" or "else"
    // still open.
    open = Now();
    text += Write("then");
    Expect("then", "if statement");
    text += ReadBlock();
  } while (Is("elseif"));
  if (Is("else")) {
    open = Now();
    text += Take();
    text += ReadBlock();
  }
  return text + Close(open, "end");
}

std::string Parser::ReadWhile() {
  std::string text = Take();
  text += ReadExpression().text;
  const Token open = Now();
  text += Write("do");
  Expect("do", "while loop");
  text += ReadLoopTurn();
  return text + Close(open, "end");
}

std::string Parser::ReadRepeat() {
  const Token open = Now();
  std::string text = Take();
  text += ReadLoopTurn();
  text += Close(open, "until");
  // While this is set, names are checked against jumped_over_, which ReadLoopTurn has just filled:
  // those locals end with the one-turn block.
  in_until_ = true;
  text += ReadExpression().text;
  in_until_ = false;
  return text;
}

std::string Parser::ReadFor() {
  std::string text = Take();
  text += TakeVariable("variable name");
  SkipAnnotation();
  if (Is("=")) {
    text += Take();
    text += ReadExpression().One();
    if (!Is(",")) FailExpecting("',' when parsing index range");
    text += Take();
    text += ReadExpression().One();
    if (Is(",")) {
      text += Take();
      text += ReadExpression().One();
    }
  } else {
    while (Is(",")) {
      text += Take();
      text += TakeVariable("variable name");
      SkipAnnotation();
    }
    if (!Is("in")) FailExpecting("'in' when parsing for loop");
    // Scripts may loop over a table itself, which Lua 5.2 can't, so the list passes through the
    // helper. The leading true marks this use, as nil marks the division in
    // ReadCompoundAssignment.
    text += Take() + " " + helper_ + "(true,";
    text += ReadList() + ")";
  }
  const Token open = Now();
  text += Write("do");
  Expect("do", "for loop");
  text += ReadLoopTurn();
  return text + Close(open, "end");
}

std::string Parser::ReadFunction() {
  const Token open = Now();
  const std::string start = Write("");
  Drop();
  std::string name = TakeVariable("function name");
  bool method = false, keyword = false;
  while (!method && (Is(".") || Is(":"))) {
    method = Is(":");
    const std::string separator = Take();
    keyword = Now().text == "goto";
    const std::string field = TakeName(method ? "method name" : "field name");
    name += keyword ? "[\"goto\"]" : separator + field;
  }
  if (!keyword) return start + "function" + name + ReadFunctionBody(open);
  // Lua 5.2 reserves "goto", so "function a:goto()" is written as a["goto"]=function. The colon is
  // gone then, and ReadFunctionBody has to be told that this is a method.
  return start + name + "=function" + ReadFunctionBody(open, method);
}

Parser::Statement Parser::ReadLocal() {
  const int line = Now().line, column = Now().column;
  Statement statement{Take()};
  if (Is("function")) {
    Token open = Now();
    if (open.line == line) open.column = column;
    statement.text += Take();
    statement.locals.push_back(Now().text);
    statement.text += TakeVariable("variable name");
    statement.text += ReadFunctionBody(open);
    return statement;
  }
  for (;;) {
    statement.locals.push_back(Now().text);
    statement.text += TakeVariable("variable name");
    SkipAnnotation();
    if (!Is(",")) break;
    statement.text += Take();
  }
  if (!Is("=")) return statement;
  statement.text += Take();
  statement.text += ReadList();
  return statement;
}

Parser::Statement Parser::ReadReturn() {
  std::string text = Take();
  if (!AtBlockEnd() && !Is(";")) text += ReadList();
  return {.text = text, .ends_block = true};
}

Parser::Statement Parser::ReadBreak() {
  if (functions_.back().open_loops == 0) Fail("break statement must be inside a loop");
  std::string text = Write({&kBreakMark, 1});
  Drop();
  return {.text = text, .ends_block = true};
}

Parser::Statement Parser::ReadContinue(const Token& word) {
  if (functions_.back().open_loops == 0) FailAt(word.line, "continue statement must be inside a loop");
  // Only the first line is kept, because the locals jumped over are also counted from the first
  // statement that holds a continue.
  if (continue_lines_.back() == 0) continue_lines_.back() = word.line;
  return {.text = {' ', kContinueMark}, .ends_block = true};
}

// Reads assignments, calls and the statements that begin with a word that is no keyword.
Parser::Statement Parser::ReadPlainStatement() {
  const Token first = Now();
  // Kept in case the text of ReadPrimary is thrown away below; otherwise its line breaks would
  // count as written and later lines would be off.
  const int line = written_line_;
  // "type", "export" and "continue" are ordinary names too, so what follows decides: "type += 1"
  // is an assignment, "type A = number" an alias.
  const Code code = ReadPrimary();
  if (code.shape == Shape::kCall) return {code.text};
  if (Is("=") || Is(",")) return {ReadAssignment(code, first.line)};
  const bool compound = Is(TokenKind::kSymbol) && Now().text.size() > 1 && Now().text.ends_with('=') && !Is("==") &&
                        !Is("~=") && !Is("<=") && !Is(">=") && !Is("!=");
  if (compound) {
    CheckAssignable(code, first.line);
    return {ReadCompoundAssignment(code)};
  }

  if (code.shape == Shape::kName) {
    written_line_ = line; // what was read isn't written
    if (first.text == "continue") return ReadContinue(first);
    const bool exported = first.text == "export" && Is(TokenKind::kName) && Now().text == "type";
    if (exported) Drop();
    if (exported || first.text == "type") {
      SkipTypeAlias();
      return {};
    }
  }
  FailAt(first.line, "Incomplete statement: expected assignment or a function call");
}

void Parser::CheckAssignable(const Code& code, int line) {
  if (code.shape == Shape::kName || code.shape == Shape::kField) return;
  FailAt(line, "Assigned expression must be a variable or a field");
}

std::string Parser::ReadAssignment(const Code& first, int line) {
  CheckAssignable(first, line);
  std::string text = first.text;
  while (Is(",")) {
    text += Take();
    const int next_line = Now().line;
    const Code next = ReadPrimary();
    CheckAssignable(next, next_line);
    text += next.text;
  }
  if (!Is("=")) FailExpecting("'=' when parsing assignment");
  text += Take();
  return text + ReadList();
}

// Writes "a.b += c" as "do local t=a; t.b=t.b + (c) end", so that table and key are found once.
std::string Parser::ReadCompoundAssignment(const Code& target) {
  const std::string op = Now().text.substr(0, Now().text.size() - 1);
  Drop();
  std::string start, place = target.text, end;
  if (target.shape == Shape::kField) {
    const std::string table = helper_ + "t", key = helper_ + "k";
    const std::string found_table = target.text.substr(0, target.table_length);
    // "a[i] += 2" gives "do local Ht,Hk=a,i;Ht[Hk]=Ht[Hk] +(2) end", with H for the helper's name.
    // A constant key can be repeated without effect and needs no local.
    start = target.constant_key ? " do local " + table + "=" + found_table + ";"
                                : " do local " + table + "," + key + "=" + found_table + "," + target.key + ";";
    place = table + "[" + (target.constant_key ? target.key : key) + "]";
    end = " end";
  }
  // The first copy of the place holds the line breaks before it; a second set would shift the
  // lines that follow.
  const std::string old_value = place.substr(place.find_first_not_of(" \n"));
  const std::string value = ReadExpression().One();
  // Lua 5.2 has no "//" operator, so it becomes a call. Elsewhere the brackets keep "a *= b + c"
  // from becoming a * b + c.
  const std::string sum = op == "//" ? helper_ + "(nil," + old_value + "," + value + ")" //
                                     : old_value + " " + op + "(" + value + ")";
  return start + place + "=" + sum + end;
}

} // namespace engine::script
