// Checks scripts: whether they compile, and what would only fail once the game runs them.
#include "base/text.h"
#include "engine/modcheck/internal.h"
#include "engine/script/syntax/syntax.h"

#include <algorithm>
#include <array>
#include <charconv>

namespace engine::modcheck {
namespace {

// A name and a string can have the same text, so is_string keeps them apart: the name on may open
// a hook call, the string "on" can't.
struct LuaToken {
  std::string text; // the text between the quotes; empty for a long string
  bool is_string = false;
  std::int32_t line = 0;

  bool Is(std::string_view symbol) const { return !is_string && text == symbol; }
};

bool IsNameStart(char c) { return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || c == '_'; }
bool IsNameByte(char c) { return IsNameStart(c) || (c >= '0' && c <= '9'); }

// Splits a script only as exactly as the checks need it: numbers and operators fall apart into single bytes.
class LuaScanner {
public:
  explicit LuaScanner(std::string_view text) : text_(text) {}

  // Works once per scanner, since the tokens are moved out. Next must move pos_ forward each time,
  // or the loop would not end.
  std::vector<LuaToken> Run() {
    while (pos_ < text_.size()) Next();
    return std::move(tokens_);
  }

private:
  // Tries the longer forms before the plain byte at the end. The code on("x") gives four tokens:
  // on, (, the string x, and ).
  void Next() {
    const char c = text_[pos_];
    if (std::string_view(" \t\n\r\v\f").find(c) != std::string_view::npos) return MoveTo(pos_ + 1);
    if (c == '"' || c == '\'' || c == '`') return Quoted(c);
    if (text_.substr(pos_).starts_with("--")) return Comment();
    if (const std::size_t end = EndOfLongBracket(pos_)) {
      tokens_.push_back({"", true, line_});
      return MoveTo(end);
    }
    // A name alone grows beyond one byte: "a10" stays whole, while "10" gives "1" and "0".
    std::size_t end = pos_ + 1;
    while (IsNameStart(c) && end < text_.size() && IsNameByte(text_[end])) ++end;
    tokens_.push_back({std::string(text_.substr(pos_, end - pos_)), false, line_});
    MoveTo(end);
  }

  // The one place that changes pos_, so that line_ counts each newline passed. Tokens are pushed
  // before the move, so they carry the line on which they start.
  void MoveTo(std::size_t pos) {
    const std::string_view passed = text_.substr(pos_, pos - pos_);
    line_ += static_cast<std::int32_t>(std::count(passed.begin(), passed.end(), '\n'));
    pos_ = pos;
  }

  void Quoted(char quote) {
    LuaToken token = {"", true, line_};
    std::size_t end = pos_ + 1;
    while (end < text_.size() && text_[end] != quote && text_[end] != '\n') {
      // Keeps the byte behind the backslash as it stands, so an escaped quote doesn't end the
      // string: "a\"b" gives a"b, and "\n" gives n.
      if (text_[end] == '\\' && end + 1 < text_.size()) ++end;
      token.text += text_[end++];
    }
    tokens_.push_back(std::move(token));
    MoveTo(std::min(end + 1, text_.size()));
  }

  void Comment() {
    // A long bracket right behind the dashes makes a comment of many lines. Otherwise it ends at
    // the newline; without one, find gives npos, which min turns into the end of the text.
    const std::size_t long_end = EndOfLongBracket(pos_ + 2);
    MoveTo(long_end != 0 ? long_end : std::min(text_.find('\n', pos_), text_.size()));
  }

  // Gives the place where the text goes on after "[==[ ... ]==]"; 0 when none begins there.
  std::size_t EndOfLongBracket(std::size_t start) const {
    if (start >= text_.size() || text_[start] != '[') return 0;
    const std::size_t second = text_.find_first_not_of('=', start + 1);
    if (second == std::string_view::npos || text_[second] != '[') return 0;
    // In "[==[x]==]" second is 3, so closing gets two "=" and is found at 5; the text goes on at
    // 9. A bracket that is never closed reaches to the end of the text.
    const std::string closing = "]" + std::string(second - start - 1, '=') + "]";
    const std::size_t end = text_.find(closing, second + 1);
    return end == std::string_view::npos ? text_.size() : end + closing.size();
  }

  std::string_view text_;
  std::size_t pos_ = 0;
  std::int32_t line_ = 1;
  std::vector<LuaToken> tokens_;
};

constexpr std::array<std::string_view, 21> kNotInSandbox = {
    "io",       "os",      "debug",      "package",  "coroutine", "require",        "dofile",
    "loadfile", "load",    "loadstring", "pcall",    "xpcall",    "collectgarbage", "module",
    "utf8",     "getfenv", "setfenv",    "newproxy", "gcinfo",    "buffer",         "vector"};

// Checks one script: first that it is text, then that it compiles, then each name with the one or
// two tokens behind it. Keeps references to the report and the path, so both must outlive it.
class ScriptCheck {
public:
  ScriptCheck(const GameRules* rules, Report& report, const std::string& path, bool shared_outside)
      : rules_(rules), report_(report), path_(path), shared_outside_(shared_outside) {}

  void Run(std::string_view text) {
    if (text.starts_with("\x1BLua")) {
      return report_.Unsafe(Severity::problem, "lua-bytecode", path_, 0,
                            "this is compiled Lua, not source text; the port only reads text scripts");
    }
    std::string error;
    if (!engine::script::CheckSyntax({path_, std::string(text)}, error)) return ReportSyntax(error);

    const std::vector<LuaToken> tokens = LuaScanner(text).Run();
    for (std::size_t i = 0; i + 1 < tokens.size(); ++i) {
      // In "stage.load(" or "stage:load(" the name is a member of stage, not the global load.
      const bool is_member = i > 0 && (tokens[i - 1].Is(".") || tokens[i - 1].Is(":"));
      if (tokens[i].is_string || is_member) continue;
      CheckSandbox(tokens[i], tokens[i + 1]);
      CheckGameOnly(tokens[i], tokens[i + 1]);
      if (i + 2 < tokens.size()) CheckHook(tokens[i], tokens[i + 1], tokens[i + 2]);
    }
  }

private:
  // Reports an error that consists of the path, the line and the message, with ":" between them.
  void ReportSyntax(const std::string& error) {
    std::int32_t line = 0;
    std::string message = error;
    if (error.starts_with(path_ + ":")) {
      const char* const start = error.data() + path_.size() + 1;
      std::from_chars(start, error.data() + error.size(), line);
      const std::size_t colon = error.find(": ", path_.size() + 1);
      if (colon != std::string::npos) message = error.substr(colon + 2);
    }
    const char* const hint =
        path_.ends_with(".lua")
            ? " (scripts are Luau now: Lua 5.4-only syntax such as goto, <const> and the & | ~ << >> operators is not "
              "understood; see docs/modding/luau.md)"
            : "";
    report_.Problem("lua-syntax", path_, line, "this script does not compile: " + message + hint);
  }

  static bool IsUsed(const LuaToken& next, std::string_view symbols) {
    return !next.is_string && next.text.size() == 1 && symbols.find(next.text[0]) != std::string_view::npos;
  }

  void CheckSandbox(const LuaToken& name, const LuaToken& next) {
    if (std::find(kNotInSandbox.begin(), kNotInSandbox.end(), name.text) == kNotInSandbox.end()) return;
    // The name is noted only once its use is certain; otherwise a mere mention would use up the
    // single warning that each name gets.
    if (!IsUsed(next, "(.[") || !reported_.insert(name.text).second) return;
    report_.Warn("lua-sandbox", path_, name.line,
                 "\"" + name.text +
                     "\" is not available to mod scripts (the sandbox leaves it out); this script will fail when it "
                     "reaches it");
  }

  void CheckGameOnly(const LuaToken& name, const LuaToken& next) {
    if (rules_ == nullptr || !shared_outside_ || !IsUsed(next, "(.[{")) return;
    const std::vector<std::string>& names = rules_->game_only_names;
    if (std::find(names.begin(), names.end(), name.text) == names.end()) return;
    // The prefix keeps these keys apart from those of CheckSandbox, as no name holds a space.
    if (!reported_.insert("game-only " + name.text).second) return;
    report_.Warn("lua-game-only", path_, name.line,
                 "\"" + name.text + "\" only exists in " + rules_->name +
                     "; this script is in the shared part of a mod that also names another game, which will fail "
                     "here. Move it to games/<id>/scripts of " +
                     rules_->name + ", or leave it out");
  }

  void CheckHook(const LuaToken& name, const LuaToken& next, const LuaToken& hook) {
    if (name.text != "on" || !next.Is("(") || !hook.is_string || rules_ == nullptr) return;
    const std::vector<std::string>& hooks = rules_->hooks;
    if (hooks.empty() || std::find(hooks.begin(), hooks.end(), hook.text) != hooks.end()) return;
    report_.Problem("lua-unknown-hook", path_, name.line,
                    "on(\"" + hook.text + "\") names a hook the game doesn't have" + DidYouMean(hook.text, hooks) +
                        "; the hooks are " + base::Join(hooks, ", "));
  }

  // May be null; CheckGameOnly and CheckHook then do nothing.
  const GameRules* rules_;
  Report& report_;
  const std::string& path_;
  bool shared_outside_;
  std::set<std::string> reported_;
};

} // namespace

void CheckLuaFile(const GameRules* rules, Report& report, const std::string& path, std::string_view text,
                  bool shared_outside) {
  // A new ScriptCheck for each call starts with no names noted, so a name gets its warning once
  // per script, not once per mod.
  ScriptCheck(rules, report, path, shared_outside).Run(text);
}

} // namespace engine::modcheck
