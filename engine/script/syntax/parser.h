// Walks through a script's words once and writes the Lua 5.2 text as it goes.
#pragma once

#include "engine/script/syntax/lexer.h"

#include <set>

namespace engine::script {

struct SyntaxError {
  int line;
  std::string text;
};

class Parser {
public:
  explicit Parser(std::string_view source);

  // Writes the whole program. Throws `SyntaxError`.
  std::string Program();

private:
  enum class Shape {
    kOther,
    kName,
    kField,
    kCall,
    kVarargs,
    kTrue, // neither false nor nil, whatever happens
  };

  // Holds an expression in Lua 5.2, with what its surroundings need to know.
  struct Code {
    std::string text;
    Shape shape = Shape::kOther;
    // For a field, these tell how much of the text is the table, and the key as it stands between brackets.
    std::size_t table_length = 0;
    std::string key;
    bool constant_key = false;

    // Gives exactly one value where a call might give several.
    std::string One() const { return shape == Shape::kCall || shape == Shape::kVarargs ? "(" + text + ")" : text; }
  };

  struct Statement {
    std::string text;
    std::vector<std::string> locals; // the names that it declares for those after it
    bool ends_block = false;
  };

  struct Function {
    bool varargs;
    int open_loops;
  };

  // Guards the stack, Lua's own too: it lives as long as one level of nesting.
  class Level {
  public:
    Level(Parser& parser, const char* what) : parser_(parser), depth_(parser.depth_) { parser.GoDeeper(what); }
    ~Level() { parser_.depth_ = depth_; }
    Level(const Level&) = delete;
    Level& operator=(const Level&) = delete;

  private:
    Parser& parser_;
    int depth_;
  };
  void GoDeeper(const char* what);
  [[noreturn]] void FailTooDeep(const char* what) const;
  // Counts every "and", "or" and "elseif", since Lua follows the whole chain of jumps again for each one that it adds.
  void AddLink(int& links, const char* what) const;

  // While one of these lives, what is read leaves no trace in the output, not even its line ends.
  class Unwritten {
  public:
    explicit Unwritten(Parser& parser) : parser_(parser), line_(parser.written_line_) {}
    ~Unwritten() { parser_.written_line_ = line_; }
    Unwritten(const Unwritten&) = delete;
    Unwritten& operator=(const Unwritten&) = delete;

  private:
    Parser& parser_;
    int line_;
  };

  // These look at the words. `Accept` moves on when the word is there; `Expect` fails when it isn't.
  const Token& Now() const { return tokens_[at_]; }
  const Token& Ahead() const { return tokens_[at_ + 1 < tokens_.size() ? at_ + 1 : at_]; }
  static bool Is(const Token& token, std::string_view word) {
    return (token.kind == TokenKind::kSymbol || token.kind == TokenKind::kKeyword) && token.text == word;
  }
  bool Is(std::string_view word) const { return Is(Now(), word); }
  bool Is(TokenKind kind) const { return Now().kind == kind; }
  void Drop();
  bool Accept(std::string_view word);
  bool Accept(TokenKind kind);
  void Expect(std::string_view word, const char* context);
  // Takes the word that closes what `open` began, written out.
  std::string Close(const Token& open, std::string_view word, std::string hint = "");

  // Writes a text for the output, on the current word's line.
  std::string Write(std::string_view text);
  // Takes the current word as it stands.
  std::string Take();
  std::string TakeName(const char* context = nullptr);
  std::string TakeVariable(const char* context);

  [[noreturn]] void Fail(const std::string& text) const { FailAt(Now().line, text); }
  [[noreturn]] static void FailAt(int line, const std::string& text) { throw SyntaxError{line, text}; }
  [[noreturn]] void FailExpecting(const std::string& what) const { Fail("Expected " + what + ", got " + Shown(Now())); }
  static std::string Shown(const Token& token);

  // These read and check types, which are left out of the output.
  void SkipType(bool pack_allowed = false);
  bool SkipSimpleType(bool pack_allowed);
  void SkipTypeOrPack();
  bool SkipFunctionType(bool pack_allowed);
  void SkipTableType();
  void SkipTypeArguments();
  void SkipGenerics(bool defaults_allowed);
  void SkipAnnotation();
  void SkipAttributes();
  void SkipTypeAlias();

  // These read expressions.
  Code ReadExpression(int above = 0);
  Code ReadUnary();
  Code ReadSimple();
  Code ReadConditional();
  Code ReadTemplate();
  Code ReadPrimary();
  void ReadField(Code& code);
  void ReadIndex(Code& code);
  void ReadMethodCall(Code& code);
  std::string ReadString();
  std::string ReadVarargs();
  std::string ReadTable();
  std::string ReadTableEntry();
  std::string ReadArguments();
  std::string ReadList();
  std::string NumberText(const Token& token) const;
  // Reads from the parameters to "end".
  std::string ReadFunctionBody(const Token& open, bool add_self = false);
  std::string ReadParameters(bool add_self, bool& varargs);

  // These read statements.
  std::vector<Statement> ReadStatements();
  std::string ReadBlock();
  std::string ReadLoopTurn();
  Statement ReadStatement();
  Statement ReadLocal();
  Statement ReadReturn();
  Statement ReadBreak();
  Statement ReadContinue(const Token& word);
  Statement ReadPlainStatement();
  std::string ReadIf();
  std::string ReadWhile();
  std::string ReadRepeat();
  std::string ReadFor();
  std::string ReadFunction();
  std::string ReadAssignment(const Code& first, int line);
  std::string ReadCompoundAssignment(const Code& target);
  bool AtBlockEnd() const;
  static void CheckAssignable(const Code& code, int line);

  std::vector<Token> tokens_;
  std::size_t at_ = 0;
  int last_line_ = 1;    // where the last word taken ends
  int written_line_ = 1; // the line that the output has reached
  int depth_ = 0;
  int links_ = 0;      // in the expressions of the statement that is being read
  Token suspect_;      // a block whose "end" stands elsewhere than its beginning
  std::string helper_; // the name of the native function in the output
  std::vector<Function> functions_;
  std::vector<int> continue_lines_; // where the first "continue" of each open loop stands, or 0
  // While the condition of a "repeat" is read, these are the locals that its "continue" jumps over.
  std::set<std::string> jumped_over_;
  int jump_line_ = 0;
  bool in_until_ = false;
};

} // namespace engine::script
