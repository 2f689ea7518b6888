#include "engine/script/tests/script_run.h"

#include <gtest/gtest.h>

#include <set>

using namespace engine::script;
using testing::HasSubstr;

namespace {

constexpr const char* kProgram = R"luau(local out = {}
local function p(...) local t = table.pack(...) local s = "" for i = 1, t.n do s ..= tostring(t[i]) .. " " end print(s) end
-- operators
p(7 // 2, -7 // 2, 7 // -2, 7.5 // 2, 7 % -3, -7 % 3, 2 ^ 10, 2 ^ 3 ^ 2, -2 ^ 2, 1 // 0, 10 // 3 * 3, 2 * 7 // 3)
p(1 < 2, "a" < "b", not nil == true, 1 .. 2, #"abc" + 1, 1 == 1.0, "1" == 1, 0x10, 0b101, 1_000, 1e3, .5, 3.)
-- if expressions with false and nil
local function pick(c) return if c then false else nil, if not c then nil elseif c == 2 then "two" else 1 end
p(pick(true)) p(pick(2)) p(pick(nil)) p(if false then 1 elseif nil then 2 else if true then false else 3)
p((if 1 then string else table).upper("x"), if true then (function() return 1, 2 end)() else 0)
-- compound assignment evaluates once
local calls = 0
local function t0() calls += 1 out.n = (out.n or 0) return out end
local function key() calls += 10 return "n" end
t0()[key()] += 5 t0().n *= 3 t0()["n"] -= 1 t0()[key()] //= 4 t0().n ^= 2 t0().n %= 5 t0().n ..= "!"
p(calls, out.n)
local a, b = 1, 2 a, b = b, a a += b * 2 p(a, b)
-- continue and break in every loop
local s = "" for i = 1, 10 do if i % 2 == 0 then continue end if i > 7 then break end s ..= i end p(s)
s = "" for i, v in { 5, 6, 7, 8 } do if v == 6 then continue end for j = 1, 3 do if j == 2 then continue end if j == 3 then break end s ..= `{i}{j},` end if v == 8 then break end end p(s)
local n = 0 while true do n += 1 if n < 5 then continue end if n == 7 then break end end p(n)
n = 0 repeat local done = n > 3 n += 1 if n == 2 then continue end s ..= n until done p(n, s)
repeat local x = 1 if x then break end until false
local function early() for i = 1, 3 do if i == 1 then continue end return i end end p(early())
-- closures keep the turn's variables
local fs = {} for i = 1, 3 do if i == 2 then continue end fs[#fs + 1] = function() i += 1 return i end end p(fs[1](), fs[1](), fs[2]())
-- iteration
local keys = {} for k, v in { 10, 20, 30, x = 1 } do keys[#keys + 1] = `{k}={v}` end p(table.concat(keys, ";"))
for k, v in setmetatable({}, { __iter = function(self) return next, { 9 } end }) do p(k, v) end
for k, v in setmetatable({}, { __call = function(self, st, c) if (c or 0) < 2 then return (c or 0) + 1, "call" end end }) do p(k, v) end
for i, v in ipairs({ 1, 2, nil, 4 }) do p(i, v) end for k in pairs({ a = 1 }) do p(k) end
for i = 3, 1, -1 do n = i end p(n) for i = 1, 0 do p("never") end for i = 0.5, 2 do p(i) end
-- strings
p(`a{1 + 1}b{"q"}c{nil}d{true} 100% \{x\} {`in{1}ner`} {#{ 1, 2 }}`, "\65\x42\u{43}\z
   D", 'it\'s', [[
long]], "a\
b")
p(("x"):rep(3), ("abc"):sub(2, -1), ("abc"):byte(1, -1)) p(string.format("%5d|%-5s|%05.1f|%x|%%|%*|%c", 42, "ab", 3.14159, 255, "any", 65))
-- tables
local t = { 3, 1, 2, ten = "ten", n = 4, ["t" .. 1] = "ten"; 5 } table.sort(t, function(x, y) return x > y end) p(#t, t[1], t[4], t.t1)
table.insert(t, 1, 0) p(table.remove(t), table.find(t, 0), table.unpack(t, 1, 2)) p(select("#", table.unpack({ 1, nil, 3 }, 1, 3)))
p(unpack(table.move({ 1, 2, 3 }, 1, 3, 2))) p(unpack(table.move({ 1, 2, 3 }, 2, 3, 1))) local c = table.clone(t) table.clear(t) p(#t, #c, next(t), rawlen(c), rawequal(t, c))
-- functions, varargs, methods
local function va(...) local x, y = ... return select("#", ...), (...), ... end p(va(1, nil, 3)) p((va(1, 2)))
local C = {} C.__index = C function C.new(v) return setmetatable({ v = v }, C) end function C:get(k: number?) return self.v + (k or 0) end p(C.new(4):get(), C.new(4):get(1))
local V = setmetatable({}, { __add = function(x, y) return "add" end, __idiv = function(x, y) return "idiv" end, __concat = function() return "cat" end, __eq = function() return true end, __lt = function() return true end, __le = function() return false end, __unm = function() return "unm" end, __len = function() return 42 end })
p(V + 1, V // 2, V .. "x", V < V, V <= V, -V) local w = V w += 1 p(w)
p(type(nil), typeof(1), type(p), tostring(nil), tonumber("0x10"), tonumber("  12  "), tonumber("1e2"), tonumber("z"), tonumber("11", 2), tonumber(""))
p(math.floor(-1.5), math.ceil(1.2), math.round(2.5), math.round(-2.5), math.sign(-3), math.clamp(5, 1, 3), math.fmod(-7, 3), math.max(1, 5, 3), math.huge, -math.huge, math.modf(3.25))
p(bit32.band(0xFF, 0x0F), bit32.bor(1, 2), bit32.bxor(5, 1), bit32.bnot(1), bit32.lshift(1, 33), bit32.rshift(256, 4), bit32.rshift(1, -3), bit32.arshift(-8, 1), bit32.lrotate(0x80000001, 1), bit32.rrotate(1, 1), bit32.extract(0xABCD, 4, 8), bit32.replace(0, 5, 4, 4), bit32.btest(1, 2), bit32.countlz(1), bit32.countrz(8), bit32.byteswap(0x01020304), bit32.band(-1), bit32.band(2 ^ 32 + 5))
do local type, export, continue = 1, 2, 3 continue += type p(continue, export) end
p(100000, 1e13, 123456.789, 0.1, -0.5, 1e100, 2 ^ 31)
-- names that Lua 5.2 keeps for itself
do local goto, _ENV = 1, 2 goto += 1 p(goto, _ENV) end
local G = { goto = 5 } function G:goto(n, m) return self == G, n, m end function G.sub() return G end
G.goto2 = G.goto p(G:goto(), G.sub():goto(1), (G:goto { 3 })) p(select("#", G:goto(1, 2)), G["goto"] == G.goto2, #V, rawlen(V))
p(0 / 0 ~= 0 / 0, tostring(0 / 0), 2 ^ 53 == 2 ^ 53 + 1)
)luau";

// The language's own engine prints this.
constexpr const char* kPrinted = R"luau(3 -4 -4 3 -2 2 1024 512 -4 inf 9 4 
true true true 12 4 true false 16 5 1000 1000 0.5 3 
false 1 
false two 
nil nil 
false 
X 1 
27 4! 
4 1 
1357 
11,31,41, 
7 
5 11,31,41,1345 
2 
2 3 4 
1=10;2=20;3=30;x=1 
1 9 
1 call 
2 call 
1 1 
2 2 
a 
1 
0.5 
1.5 
a2bqcnildtrue 100% {x} in1ner 2 ABCD it's long a?b 
xxx bc 97 98 99 
   42|ab   |003.1|ff|%|any|A 
4 5 1 ten 
1 1 0 5 
3 
1 1 2 3 
2 3 3 
0 4 nil 4 false 
3 1 1 nil 3 
2 
4 5 
add idiv cat true false unm 
add 
nil number function nil 16 12 100 nil 3 nil 
-2 2 3 -3 -1 3 -1 5 inf -inf 3 0.25 
15 3 4 4294967294 0 16 8 4294967292 3 2147483648 188 80 false 31 3 67305985 4294967295 5 
4 2 
100000 10000000000000 123456.789 0.1 -0.5 1e+100 2147483648 
2 2 
true true true 
3 true 42 0 
true nan true 
)luau";

std::string Joined(const std::vector<std::string>& lines) {
  std::string text;
  for (const std::string& line : lines) text += line + "\n";
  return text;
}

TEST(Language, ProgramsMeanWhatTheyMeanInTheLanguageItself) {
  const Outcome outcome = RunScript(kProgram, {.log_lines_per_call = 1000});
  EXPECT_EQ(outcome.error, "");
  EXPECT_EQ(Joined(outcome.lines), kPrinted);
}

TEST(Language, ErrorsNameTheLineAsTheAuthorSeesIt) {
  struct Case {
    const char* script;
    const char* error;
  };
  const Case cases[] = {
      {"\n\nlocal t = nil\nt.x = 1", "mod/a.luau:4: attempt to index"},
      {"type A = {\n x: number }\nexport type B = A\n\nerror('x')", "mod/a.luau:5: x"},
      {"local t = {}\nt.a.b += 1", "mod/a.luau:2: attempt to index a nil value"},
      {"local s = {}\n:goto()", "Expected identifier"},
      {"local s = `a\\\nb`\nerror(s, 0)", "a?b"},
      {"\nstring.format('%d', 'x')", "mod/a.luau:2: bad argument #2 to 'format'"},
      {"\ntable.insert(nil, 1)", "mod/a.luau:2: bad argument #1 to 'insert'"},
      {"\ntable.remove({}, 'x')", "mod/a.luau:2: bad argument #2 to 'remove'"},
      {"\ntable.sort({1, 'x'})", "mod/a.luau:2: attempt to compare"},
      {"\ntable.sort({2, 1}, function(a, b) return a.x end)", "mod/a.luau:2: attempt to index"},
      {"\ntable.concat({{}})", "mod/a.luau:2: invalid value"},
      {"error({})", "(error object is a table value)"},
      {"error('as it is', 0)", "as it is"},
  };
  for (const auto& [script, error] : cases) EXPECT_THAT(RunScript(script).error, HasSubstr(error)) << script;
}

// Two players of one game must get the same one, so nothing may hang on where things lie in memory.
TEST(Language, TablesAreWalkedInTheSameOrderEverywhere) {
  const char* const script = R"luau(
    local set, order = {}, ""
    for i = 1, 12 do set["key" .. i] = i set[{}] = i + 20 set[function() return i end] = i + 40 end
    set[print] = 60 set[next] = 61 set[true] = 62 set[0.5] = 63
    for _, v in set do order ..= v .. " " end
    error(order, 0)
  )luau";
  std::set<std::string> orders;
  Host elsewhere({}, {}, {});
  for (int i = 0; i < 20; ++i) {
    std::string error;
    elsewhere.AddMod("m", {{"a.luau", "keep = ('x'):rep(" + std::to_string(i * 1000) + ")"}}, error);
    orders.insert(RunScript(script).error);
  }
  EXPECT_EQ(orders.size(), 1U);
}

} // namespace
