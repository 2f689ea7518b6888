/*
 * Runs small mods in a Host and checks what passes between scripts and the game: hook handlers,
 * story functions, functions of the game, constants and events. Every test of the fixture starts
 * with a new host. Add loads a mod and gives its error, and the calls that follow show what its
 * handlers or functions return. A failure while a script is called can turn its mod off, so the
 * order of the calls within a test matters.
 */
#include "engine/script/tests/script_run.h"

#include <gtest/gtest.h>

#include <limits>
#include <stdexcept>

using namespace engine::script;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

const Value kRecord{.kind = Value::Kind::Record};
Value Integer(std::int64_t number) { return {.kind = Value::Kind::Integer, .integer = number}; }

class Hooks : public testing::Test {
protected:
  // Gives the error, or nothing when the mod is live.
  std::string Add(const std::string& id, const std::string& script) {
    // The mod's only script is called "a", which is why messages for mod "m" begin with "m/a:" and
    // the line.
    std::string error;
    return host_.AddMod(id, {{"a", script}}, error) ? "" : error;
  }
  long long Call(long long value) { return host_.CallInt("hook", kRecord, "value", value); }

  // The names are given out of order on purpose for the test of messages, which expects "hook,
  // z.hook".
  Host host_{{"z.hook", "hook"}, {}, {}};
};

TEST_F(Hooks, HandlersOfAllModsFormOneChain) {
  const std::string add = "on('hook', function(e) return e.value + 1 end)";
  // Mod a turns 10 into 12. The first handler of b then fails, as e.x is nil, and this switches
  // off the whole mod: its second handler doesn't run either, and c makes 13. With that handler
  // the result would be 14.
  EXPECT_EQ(Add("a", add + add), "");
  EXPECT_EQ(Add("b", "on('hook', function(e) if e.value > 11 then e.x.y = 1 end return 0 end)" + add), "");
  EXPECT_EQ(Add("c", add), "");
  EXPECT_TRUE(host_.HasHandlers("hook"));
  EXPECT_FALSE(host_.HasHandlers("z.hook"));
  EXPECT_EQ(Call(10), 13) << "the one that fails is left out";
  EXPECT_THAT(host_.LiveModIds(), ElementsAre("a", "c"));
  // Without handlers the value comes back as it went in.
  EXPECT_EQ(host_.CallInt("z.hook", kRecord, "value", 4), 4);
}

TEST_F(Hooks, TheRunningValueGoesIntoRecordsAndLists) {
  EXPECT_EQ(Add("a", "on('hook', function(e) return type(e) == 'table' and (e.value or e[3] * 2) end)"), "");
  // The running value 7 replaces the record's own "value". A list has no names, so 7 is added at
  // its end: after two items it is e[3], and the answer is 14.
  Value record = kRecord;
  record.Set("value", Integer(1)).Set("value", Integer(2));
  EXPECT_EQ(host_.CallInt("hook", record, "value", 7), 7);
  EXPECT_EQ(host_.CallInt("hook", {.kind = Value::Kind::List, .items = {Integer(1), Integer(2)}}, "value", 7), 14);
}

TEST_F(Hooks, OnlyUsableAnswersCount) {
  struct Case {
    const char* body;
    long long value;
    const char* failure;
  };
  const Case cases[] = {
      {"", 7, ""},
      {"return 2.9", 2, ""},
      {"return -2.9", -2, ""},
      {"return 1e16", 7, "the \"hook\" handler returned a number that is not usable"},
      {"return 0/0", 7, "the \"hook\" handler returned a number that is not usable"},
      {"return 'x'", 7, "the \"hook\" handler must return a number or nothing (it returned a string)"},
      {"\ne.value += nil", 7, "in the \"hook\" handler: m/a:2: attempt to perform arithmetic on a nil value"},
      {"while true do end", 7,
       "in the \"hook\" handler: m/a:1: ran too long (more than 200000 steps in one call: a step is a function call or "
       "a loop turn)"},
  };
  for (const auto& [body, value, failure] : cases) {
    // A new host for each case, since a failure may switch the mod off. An unusable answer leaves
    // the running value at 7, and fractions are cut towards zero. The case with a line break shows
    // that "+=" keeps its line number although it is rewritten.
    Host host({"hook"}, {}, {});
    std::string error;
    host.AddMod("m", {{"a", std::string("on('hook', function(e) ") + body + " end)"}}, error);
    EXPECT_EQ(host.CallInt("hook", kRecord, "value", 7), value) << body;
    const std::vector<Failure> failures = host.TakeFailures();
    EXPECT_EQ(failures.empty() ? "" : failures.front().text, failure);
  }
}

TEST_F(Hooks, RegistrationsAreChecked) {
  struct Case {
    const char* script;
    const char* error;
  };
  // The counts and lengths lie on both sides of a limit: 32 and 33 handlers, names of 60 and 61
  // characters. A colon is refused in a name because "b:gift" uses it to part the mod from the
  // function.
  const Case cases[] = {
      {"on('hok', log)", "m/a:1: there is no hook called \"hok\" (hooks: hook, z.hook)"},
      {"for i = 1, 32 do on('hook', log) end on('z.hook', log)", ""},
      {"for i = 1, 33 do on('hook', log) end", "too many handlers for \"hook\" (at most 32)"},
      {"story_function(('a'):rep(60), log)", ""},
      {"story_function(('a'):rep(61), log)", "1 to 60 characters"},
      {"story_function('', log)", "1 to 60 characters"},
      {"story_function('a:b', log)", "1 to 60 characters"},
      {"for i = 1, 65 do story_function('f' .. i, log) end", "too many story functions (at most 64)"},
      {"story_function('f', log) story_function('f', log)", "the story function \"f\" is registered twice"},
  };
  for (const auto& [script, error] : cases) EXPECT_THAT(Add("m", script), HasSubstr(error)) << script;
}

TEST_F(Hooks, StoryFunctionsAreFoundByName) {
  Add("a", "story_function('gift', function(n) return n * 2 end) story_function('yes', function() return true end) "
           "story_function('nothing', function() end) story_function('bad', function() return {} end)");
  Add("b", "story_function('gift', function(n) return -n end)");
  // Starts at 9, a number that no call below gives, so a result that was not written would show.
  long long out = 9;
  std::string error;
  // Both mods have a "gift"; the bare name finds that of a, which was added first, and gives 4 *
  // 2.
  EXPECT_TRUE(host_.CallFunction("gift", {Integer(4)}, out, error));
  EXPECT_EQ(out, 8);
  EXPECT_TRUE(host_.CallFunction("b:gift", {Integer(4)}, out, error));
  EXPECT_EQ(out, -4);
  EXPECT_TRUE(host_.CallFunction("yes", {}, out, error));
  EXPECT_EQ(out, 1);
  EXPECT_TRUE(host_.CallFunction("nothing", {}, out, error));
  EXPECT_EQ(out, 0);

  EXPECT_FALSE(host_.CallFunction("b:", {}, out, error));
  EXPECT_EQ(error, "no story function called \"b:\" in the mods' scripts");
  EXPECT_FALSE(host_.CallFunction("bad", {}, out, error));
  EXPECT_EQ(error, "the story function \"bad\" must return a number, true/false or nothing (it returned a table)");
  // The table returned by "bad" was a failure of mod a, so its functions are gone and the bare
  // "gift" is now that of b.
  EXPECT_FALSE(host_.HasFunction("a:gift")) << "its mod is off now";
  EXPECT_TRUE(host_.HasFunction("gift"));
}

TEST_F(Hooks, GameFunctionsGetCheckedArguments) {
  std::vector<Value> seen;
  // A second function that never touches `seen`, so that calling the wrong one would be noticed.
  host_.SetApi("first", [](const std::string&, const std::vector<Value>&, std::string&) { return Value(); });
  host_.SetApi("take", [&](const std::string& mod, const std::vector<Value>& arguments, std::string& error) {
    if (arguments.empty()) error = "nothing for " + mod;
    // Shows that a C++ exception reaches the script as an ordinary error with its line.
    if (arguments.size() == 9) throw std::runtime_error("out of cake");
    seen = arguments;
    return Integer(static_cast<std::int64_t>(arguments.size()));
  });

  // An empty table counts as a record, and a record's keys arrive sorted. Numbers become integers:
  // 0/0 gives 0, those too large stop at the ends of the 64-bit range, and -1.9 is cut to -1.
  EXPECT_EQ(Add("m", "assert(take({1, 2}, {}, {b = 1, a = 'x'}, 0/0, 1e300, -1e300, -1.9) == 7)"), "");
  ASSERT_EQ(seen.size(), 7U);
  EXPECT_EQ(seen[0].kind, Value::Kind::List);
  EXPECT_EQ(seen[0].items.at(1).integer, 2);
  EXPECT_EQ(seen[1].kind, Value::Kind::Record);
  EXPECT_THAT(seen[2].keys, ElementsAre("a", "b"));
  EXPECT_EQ(seen[2].items.at(0).text, "x");
  EXPECT_EQ(seen[3].integer, 0);
  EXPECT_EQ(seen[4].integer, std::numeric_limits<std::int64_t>::max());
  EXPECT_EQ(seen[5].integer, std::numeric_limits<std::int64_t>::min());
  EXPECT_EQ(seen[6].integer, -1);

  struct Case {
    const char* script;
    const char* error;
  };
  // The limits hold for a whole call, not for one argument. A text of 600,000 bytes passes alone,
  // but as an item and as a key of the same call it makes 1.2 million. The 400 entries of t leave
  // no room for those of {1}. Even 20,000 nils are too much, so values without text have a size
  // too.
  const Case cases[] = {
      {"take()", "m/a:1: nothing for m"},
      {"take(1, 2, 3, 4, 5, 6, 7, 8, 9)", "m/a:1: out of cake"},
      {"local s = string.rep('x', 6e5) take(s) take({s}, {[s] = 1})", "at most 1 MB in one call"},
      {"take(unpack({}, 1, 2e4))", "at most 1 MB in one call"},
      {"take({x = 1, [1] = 2})", "not a mix"},
      {"take({[1] = 1, [3] = 3})", "not a mix"},
      {"take({{{{}}}})", ""},
      {"take({{{{{}}}}})", "at most 4 levels deep"},
      {"local t = {} for i = 1, 400 do t[i] = i end take(t)", ""},
      {"local t = {} for i = 1, 400 do t[i] = i end take(t, {1})", "too big (at most 400 entries)"},
      {"take(log)", "a number, text, true/false, nil or a table of those is expected"},
  };
  for (const auto& [script, error] : cases) EXPECT_THAT(Add("m", script), HasSubstr(error)) << script;

  // table.sort calls the function from C with the two items it compares, so it can't be found by
  // the name a script calls it by.
  EXPECT_EQ(Add("m", "table.sort({2, 1}, take)"), "");
  EXPECT_EQ(seen.size(), 2U) << "called by the library, it is still itself";
}

TEST_F(Hooks, ConstantsCanOnlyBeRead) {
  Value types = kRecord;
  types.Set("FIRE", Integer(10)).Set("WATER", Integer(11));
  host_.SetConstants("TYPE", types);
  // The loop adds 10 and 11. A missing number such as TYPE[1] gives nil, while a missing name is
  // an error.
  EXPECT_EQ(Add("m", "local n = 0 for k, v in TYPE do n += v end assert(n == 21 and TYPE.FIRE == 10 and TYPE[1] == nil)"
                     "assert(getmetatable(TYPE) == 'read-only')"),
            "");
  EXPECT_EQ(Add("m", "log(TYPE.ICE)"), "m/a:1: TYPE has no name \"ICE\" (find(\"category\", \"name\") returns nil "
                                       "instead of failing, to test for one)");
  EXPECT_EQ(Add("m", "TYPE.FIRE = 1"), "m/a:1: TYPE is read-only");
  // rawset passes by metamethods, so this write has to be stopped in another way than the plain
  // assignment above.
  EXPECT_THAT(Add("m", "rawset(TYPE, 'FIRE', 1)"), HasSubstr("readonly"));
}

// Tables that lie deeper arrive empty.
TEST_F(Hooks, EventsReachSixLevelsDown) {
  Value event = Integer(1);
  // Makes nine records, one inside the other. The handler goes down six times and finds the record
  // there empty, so n is 6. If all arrived, it would reach the number 1 at the bottom and fail
  // when it indexes that.
  for (int i = 0; i < 9; ++i) event = Value(kRecord).Set("in_it", event);
  EXPECT_EQ(Add("m", "on('hook', function(e) local n = 0 while e.in_it do e = e.in_it n += 1 end return n end)"), "");
  EXPECT_EQ(host_.CallInt("hook", event, "value", 0), 6);
}

} // namespace
