#include "engine/script/syntax/syntax.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <chrono>

using namespace engine::script;

namespace {

std::string Mistake(const std::string& text) {
  std::string error;
  return CheckSyntax({.name = "a.luau", .text = text}, error) ? "" : error;
}

TEST(CheckSyntax, AcceptsTheWholeLanguage) {
  const char* const programs[] = {
      "",
      "\tlocal x = 1",
      "type Event = { damage: number, tags: { string }?, [number]: any }\n"
      "export type Handler<T, R...> = (event: T, ...any) -> (R...)\n"
      "type Pair = { read left: number } & { kind: \"a\" | \"b\" }",
      "local function f<T>(a: T, ...: number): (T, boolean) return a, select('#', ...) > 0 end f<<number>>(1)",
      "@native function f() end local x: typeof(1 + 2) = (1 :: any) // 2",
      "for k, v in { 1, 2; x = 3 } do if k == 1 then continue elseif v then break end end",
      "local type, export, continue, goto = 1, 2, 3, 4 type += 1 continue ..= `{type}{`{goto}`}\\{` goto //= 2",
      "repeat local done = f() if done then continue end local other = 1 until done",
      "x = if a then b elseif c then d else e; y = 0b1_01 + 0xFF + .5 + 1e3 s = [==[ ]] ]==] .. '\\u{41}\\z  \\065'",
  };
  for (const char* const program : programs) EXPECT_EQ(Mistake(program), "") << program;
}

TEST(CheckSyntax, NamesTheLineAndTheMistake) {
  struct Case {
    std::string text;
    const char* error;
  };
  const Case cases[] = {
      {"local x = = 1", ":1: Expected identifier when parsing expression, got '='"},
      {"if x then\nfoo(\nend", ":3: Expected identifier when parsing expression, got 'end'"},
      {"function f()\nif x then\nwhile y do\nend",
       ":4: Expected 'end' (to close 'then' at line 2), got <eof>; did you forget to close 'do' at line 3?"},
      {"f()\n(g)()", ":2: Ambiguous syntax: this looks like an argument list for a function call, but could also be a "
                     "start of new statement; use ';' to separate statements"},
      {"x = \"abc", ":1: Malformed string; did you forget to finish it?"},
      {"x = `a{1", ":1: Malformed interpolated string; did you forget to add a '}'?"},
      {"x = 0x", ":1: Malformed number"},
      {"x = 3 != 4", ":1: Unexpected '!='; did you mean '~='?"},
      {"\nbreak", ":2: break statement must be inside a loop"},
      {"repeat if x then continue end local z = 2 until z",
       ":1: Local z used in the repeat..until condition is undefined because continue statement on line 1 jumps over "
       "it"},
      {"x = " + std::string(5000, '('), ":1: Exceeded allowed recursion depth; simplify your expression to make the "
                                        "code compile"},
      {"\x1BLuaQ", ": precompiled (binary) code is not accepted; a script is plain text"},
      {"\b", ": precompiled (binary) code is not accepted; a script is plain text"},
  };
  for (const auto& [text, error] : cases) EXPECT_EQ(Mistake(text), std::string("a.luau") + error);
}

// The cost grows with the length, not with its square.
TEST(CheckSyntax, HostileTextsTakeNoTime) {
  const auto start = std::chrono::steady_clock::now();
  const auto repeated = [](const std::string& text, int count) {
    std::string out;
    for (int i = 0; i < count; ++i) out += text;
    return out;
  };
  for (const std::string& text :
       {"x = a" + repeated("//a", 80000), "x = a" + repeated(":goto()", 30000),
        "x = if a then b " + repeated("elseif a then b ", 15000) + "else c",
        "repeat if a then continue end " + repeated("local a;", 12000) + "until " + repeated("b+", 60000) + "b"})
    Mistake(text);
  EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(5));
}

TEST(CheckSyntax, RefusesWhatTheHostCouldNotLoad) {
  std::string locals;
  for (int i = 0; i < 199; ++i) locals += "local a" + std::to_string(i) + "\n";
  EXPECT_EQ(Mistake(locals), "");
  EXPECT_THAT(Mistake(locals + "local b"), testing::StartsWith("a.luau:200: too many local variables"));
}

} // namespace
