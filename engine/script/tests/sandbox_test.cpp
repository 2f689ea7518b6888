#include "engine/script/tests/script_run.h"

#include <gtest/gtest.h>

using namespace engine::script;
using testing::HasSubstr;

namespace {

struct Case {
  std::string script;
  std::string outcome;
};

// First gives the error before any output, so a script that fails unexpectedly shows its reason in
// the comparison. Some cases sit on an edge: 2^53 is written out in full but 2^53 + 2 with an
// exponent. A line keeps 200 characters, so 150 x, a space and 49 y remain before the dots.
// Inserting 9 at 5 into a list of two moves nothing, and the list's length is still 3 after the
// insert at 1.
TEST(Sandbox, OffersWhatItSaysAndNothingElse) {
  const Case cases[] = {
      {"log()", ""},
      {"log(1, nil, true, 'a', {}, log)", "1 nil true a <table> <function>"},
      {"log(os, io, coroutine, debug, require, loadstring, getfenv, collectgarbage, pcall, xpcall, dofile)",
       "nil nil nil nil nil nil nil nil nil nil nil"},
      {"log(string.find, string.gsub, math.random, math.sin, table.freeze, rawget(_G, 'log'))",
       "nil nil nil nil nil nil"},
      {"log(API_VERSION, SCRIPT_LANGUAGE, _VERSION, print == log)", "1 Luau Luau true"},
      {"x = 5 log(_G.x, _G._G == _G)", "5 true"},
      {"log(bit32.band(12, 10), bit32.arshift(0x80000000, 4), bit32.extract(0xF0, 4, 4))", "8 4160749568 15"},
      {"log(string.format('%5.2f|%d|%s|%x|%q|%%|%*', 1.5, 7, 'a', 255, 'b', true))", " 1.50|7|a|ff|\"b\"|%|true"},
      {"log(tostring(-123456789012345), 2^53, 2^53 + 2, 1e15, 0.1, 1 / 0)",
       "-123456789012345 9007199254740992 9.007199254741e+15 1000000000000000 0.1 inf"},
      {"log(123456789012345 .. '', table.concat({2^53, 0.1}, ' '))", "123456789012345 9007199254740992 0.1"},
      {"log(string.format('%s %* %s', {}, log, nil), `{ {} }`)", "<table> <function> nil <table>"},
      {"local t = {1, 2} table.insert(t, 5, 9) table.insert(t, 1, 0) log(t[5], t[1], t[3], table.remove(t, 8), #t)",
       "9 0 2 nil 3"},
      {"log(string.format('%x|%18X|%-3o|%u|%%x', -1, -255, 8, -2))",
       "ffffffffffffffff|  FFFFFFFFFFFFFF01|10 |18446744073709551614|%x"},
      {"log('a\\n[script other] b\\27')", "a?[script other] b?"},
      {"print(('x'):rep(200))", std::string(200, 'x')},
      {"print(('x'):rep(150), ('y'):rep(150))", std::string(150, 'x') + " " + std::string(49, 'y') + "..."},
  };
  for (const auto& [script, outcome] : cases) EXPECT_EQ(RunScript(script).First(), outcome) << script;
}

TEST(Sandbox, RefusesWhatWouldReachOutOfIt) {
  // rawset passes by metamethods, so a metatable alone could not protect the libraries. The string
  // metatable and the table that pairs returns are further ways to reach them.
  const std::string readonly = "mod/a.luau:1: attempt to modify a readonly table";
  const Case cases[] = {
      {"string.format('% 010a', 1)", "mod/a.luau:1: string.format: '%a' is not available to mod scripts"},
      {"string.format('%p', {})", "string.format: '%p' is not available to mod scripts"},
      {"string.format('%999999999x', -1)", "invalid format"},
      {"string.x = 1", readonly},
      {"rawset(math, 'pi', 3)", readonly},
      {"table.insert(string, 1)", readonly},
      {"setmetatable(string, {})", readonly},
      {"getmetatable('').__index = {}", readonly},
      {"getmetatable('').__index.len = log", readonly},
      {"local _, t = pairs(string) t.len = nil", readonly},
      {"setmetatable(_G, {})", "cannot change a protected metatable"},
      {"local f = ... f(nil, 1, 2)", "attempt to call local 'f' (a nil value)"},
  };
  for (const auto& [script, outcome] : cases) EXPECT_THAT(RunScript(script).error, HasSubstr(outcome)) << script;
}

// Lua would run "__gc" whenever it collects garbage, at the latest while the host is destroyed.
TEST(Sandbox, NothingRunsWhenATableIsCollected) {
  // Both setmetatable and table.clone can give a table its metatable, so both are tried. The
  // growing text makes several megabytes of garbage to set the collector going during the script,
  // and `kept` stays alive until the Host goes. The field itself must remain readable as an
  // ordinary value.
  const Outcome outcome = RunScript(R"luau(
    local meta = { __gc = function() log("collected") end }
    for i = 1, 1000 do setmetatable({}, meta) table.clone(setmetatable({}, meta)) end
    kept = setmetatable({}, meta)
    local text = "" for i = 1, 2000 do text ..= i end
    log(type(meta.__gc), getmetatable(kept) == meta)
  )luau");
  EXPECT_EQ(outcome.error, "");
  EXPECT_THAT(outcome.lines, testing::ElementsAre("function true"));
}

// Lua's collector can need the square of the time for weak tables.
TEST(Sandbox, NoTableIsWeak) {
  // Nothing but `weak` holds the key, so a collector that honoured the mode would drop the entry
  // while the text grows. The script still reads back the mode it set.
  EXPECT_EQ(RunScript(R"luau(
    local weak = setmetatable({}, { __mode = "k" }) weak[{}] = 1
    local text = "" for i = 1, 2000 do text ..= i end
    log(next(weak) ~= nil, getmetatable(weak).__mode)
  )luau")
                .First(),
            "true k");
}

TEST(Sandbox, StopsEveryRunawayScript) {
  const std::string steps =
      "mod/a.luau:1: ran too long (more than 2000000 steps in one call: a step is a function call "
      "or a loop turn)";
  const std::string memory = "not enough memory (a mod's scripts may use 16 MB)";
  // Lua finds a length by doubling an index until it meets nil, so thirty entries at the powers of
  // two pass for a list of 2^29. Moving or sorting that many elements must use up the steps
  // although the table takes hardly any memory.
  std::string far_keys = "local t = {"; // its length is 2^29
  for (int power = 29; power >= 0; --power) far_keys += "[" + std::to_string(1 << power) + "] = 1, ";
  // The cases that expect "end" must finish: repeating an empty text 2^40 times costs neither
  // memory nor time, and 170 nested tables are still accepted. The function that returns its own
  // call runs out of steps, not of stack, while `1 + f()` has to keep every frame and overflows.
  const Case cases[] = {
      {far_keys + "} table.remove(t, 1)", steps},
      {far_keys + "} table.insert(t, 1, 1)", steps},
      {far_keys + "} table.sort(t, rawequal)", steps},
      {"while true do end", steps},
      {"repeat if true then continue end until false", steps},
      {"local function f() return f() end f()", steps},
      {"for _ in function() return 1 end do end", steps},
      {"H_ = nil local H_ = 1 while true do H_ = 2 end", steps},
      {"local s = string.rep('x', 1e9)", memory},
      {"local s = 'x' while true do s ..= s end", memory},
      {"local t = {} while true do t[#t + 1] = {} end", memory},
      {"local s = string.rep('', 2^40) for i = 1, 100 do s = s:rep(2^31) end error('end')", "end"},
      {"table.concat({}, '', 1, 2^31 - 1)", "invalid value"},
      {"select('#', unpack({}, 1, 1e8))", "too many results to unpack"},
      {"local function f() return 1 + f() end f()", "stack overflow"},
      {"local t = {} setmetatable(t, {__index = function(t, k) return t[k .. 'x'] end}) local x = t.a", "overflow"},
      {"local function f() table.sort({2, 1}, function(a, b) f() return a < b end) end f()", "overflow"},
      {"x = " + std::string(170, '{') + std::string(170, '}') + " error('end')", "end"},
  };
  for (const auto& [script, outcome] : cases) EXPECT_THAT(RunScript(script).error, HasSubstr(outcome)) << script;
}

TEST(Sandbox, TheClockStopsWhatTakesFewSteps) {
  // Lua compares texts piece by piece between their zero bytes.
  std::string without_steps = "local a = string.rep('\\0', 3e6) local b, c = a .. 'x'";
  // The two texts agree for three million zero bytes, so each comparison walks all of them.
  // Comparisons are neither calls nor loop turns, so 20,000 of them hardly count as steps and only
  // the clock can end the script.
  for (int i = 0; i < 20'000; ++i) without_steps += " c = a < b";
  // In the second script the list's texts and the one sought have equal length and differ in the
  // last byte alone, so each of the 200,000 comparisons reads three million bytes. The others
  // spend their time inside single library calls.
  const std::string scripts[] = {
      without_steps,
      "local s, t = string.rep('x', 3e6), {} local a = s .. 'a' for i = 1, 2e5 do t[i] = a end table.find(t, s .. 'b')",
      "while true do local s = string.rep('x', 5e6) end",
      "local t = {} for i = 1, 1e5 do t[i] = i end while true do table.move(t, 1, 1e5, 2) end",
      // On this list the library's way of sorting needs the square of its length.
      "local t, n = {}, 4e5 for i = 1, n do t[i] = i end for i = 3, n do local m = (i + 1) // 2 t[m], t[i] = t[i], "
      "t[m] end "
      "while true do table.sort(t, rawequal) table.sort(t) end",
  };
  // The limit of 100 milliseconds replaces RunScript's five minutes. Only the start of a script is
  // printed on failure, as the first is over 200,000 characters long.
  for (const std::string& script : scripts)
    EXPECT_THAT(RunScript(script, {}, std::chrono::milliseconds(100)).error, HasSubstr("mod/a.luau:1: ran too long"))
        << script.substr(0, 100);
}

// A line break in an error becomes "?", so a mod cannot write a log line that seems to come from
// another. Level 0 keeps the position out of the text, and four million control bytes must shrink
// to less than 2,100.
TEST(Sandbox, AnErrorIsOneShortLine) {
  EXPECT_EQ(RunScript("error('a\\n[script other] b', 0)").error, "a?[script other] b");
  EXPECT_LT(RunScript("error(string.rep('\\1', 4e6))").error.size(), 2100U);
}

} // namespace
