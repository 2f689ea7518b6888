/*
 * Checks which scripts CheckSyntax accepts and the exact messages for those it refuses. Mistake
 * gives an empty string for an accepted text and the message otherwise, so both kinds of test
 * compare strings. Since CheckSyntax also loads the translated program into Lua, an accepted text
 * shows that the translation is valid Lua. No script is run, so the names in them need not exist.
 */
#include "engine/script/syntax/syntax.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

using namespace engine::script;

namespace {

std::string Mistake(const std::string& text) {
  std::string error;
  return CheckSyntax({.name = "a.luau", .text = text}, error) ? "" : error;
}

TEST(CheckSyntax, AcceptsTheWholeLanguage) {
  // Several entries use words such as "type", "continue" and "goto" as variables, which the parser
  // must tell from statements and Lua's keywords.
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

// Each part of such a text costs more than the one before, whatever its length is.
TEST(CheckSyntax, RefusesLongChains) {
  const auto chain = [](const char* start, const char* link, int count, const char* end = "") {
    std::string text = start;
    for (int i = 0; i < count; ++i) text += link;
    return text + end;
  };
  // The first part counts too: "if" with 3999 "elseif" makes 4000 branches, which pass, and one
  // more is refused.
  constexpr int kLinks = 3999;
  EXPECT_EQ(Mistake(chain("x = a", " or a", kLinks)), "");
  EXPECT_EQ(Mistake(chain("if a then ", "elseif a then ", kLinks, "end")), "");
  // Here the links are spread over separate statements, each of which starts its count again, also
  // inside a function.
  EXPECT_EQ(Mistake(chain("", "x = a and b or c ", kLinks)), "");
  const std::string nested = chain("x = f(function() ", "y = a or b ", kLinks, "end)");
  EXPECT_EQ(Mistake(nested), "");
  // The chains of "//" and of method calls are refused at only 200 links. In the bracketed one,
  // 3999 links inside and 2 outside make 4001, so brackets don't start a new count.
  for (const std::string& text :
       {chain("x = a", "//a", 200), chain("x = a", ":goto()", 200), chain("x = a", " or a", kLinks + 2),
        chain(chain("x = (a", " and a", kLinks, ")").c_str(), " or a", 2),
        chain("x = if a then b ", "elseif a then b ", kLinks + 1, "else c"),
        chain("if a then ", "elseif a then ", kLinks + 1, "end")}) {
    EXPECT_THAT(Mistake(text), testing::HasSubstr("Exceeded allowed recursion depth")) << text.substr(0, 40);
  }
}

TEST(CheckSyntax, RefusesWhatTheHostCouldNotLoad) {
  std::string locals;
  for (int i = 0; i < 199; ++i) locals += "local a" + std::to_string(i) + "\n";
  EXPECT_EQ(Mistake(locals), "");
  EXPECT_THAT(Mistake(locals + "local b"), testing::StartsWith("a.luau:200: too many local variables"));
}

} // namespace
