/*
 * Drives Host directly with small in-memory mods and checks what the game sees: returned values,
 * log lines, failures, the digest and the budget counters. Each test builds its own Host, adds
 * mods with AddMod, and where handlers matter calls them through CallInt or CallFunction. The log
 * callback appends to a local vector, so the order of messages is checked along with their text.
 * Small limits make the budgets run out within a few calls.
 */
#include "engine/script/tests/script_run.h"

#include <gtest/gtest.h>

using namespace engine::script;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::StartsWith;

namespace {

// Sources run in order until one fails: "1" has logged before the second fails to parse, and "3"
// never logs. The 80-letter name must come back whole, although Lua itself shortens long chunk
// names in messages.
TEST(Host, AMistakeSwitchesOneModOffAndSaysWhere) {
  std::vector<std::string> lines;
  Host host({}, {}, [&](const std::string& line) { lines.push_back(line); });
  std::string error;
  EXPECT_TRUE(host.AddMod("good", {}, error));
  const std::string name = "scripts/" + std::string(80, 'n') + ".luau";
  EXPECT_FALSE(host.AddMod("bad", {{"1", "log(1)"}, {name, "\n\nx ="}, {"3", "log(3)"}}, error));
  EXPECT_THAT(error, StartsWith("bad/" + name + ":3: "));
  EXPECT_FALSE(host.AddMod("bad", {{name, "error('x')"}}, error));
  EXPECT_EQ(error, "bad/" + name + ":1: x");
  // A success leaves `error` as it was, so the log check below still compares with the text of the
  // second failure. An id may also be added twice and is then listed twice.
  EXPECT_TRUE(host.AddMod("good", {}, error));

  EXPECT_THAT(lines, ElementsAre("[script bad] 1", StartsWith("[script bad] switched off: "),
                                 "[script bad] switched off: " + error));
  EXPECT_THAT(host.LiveModIds(), ElementsAre("good", "good"));
  // Taking the failures empties the list, so the second call finds nothing.
  EXPECT_EQ(host.TakeFailures().size(), 2U);
  EXPECT_THAT(host.TakeFailures(), IsEmpty());
}

TEST(Host, ThePreludeRunsFirstInEveryMod) {
  Host host({}, {}, {});
  host.SetPrelude("function double(n) return n * 2 end");
  std::string error;
  // Mod "a" removes its own `double`, yet "b" still finds one: the prelude runs afresh for each
  // mod, and globals are not shared.
  EXPECT_TRUE(host.AddMod("a", {{"a", "assert(double(4) == 8) double = nil"}}, error)) << error;
  EXPECT_TRUE(host.AddMod("b", {{"b", "assert(double(4) == 8)"}}, error)) << error;
  host.SetPrelude("\nlocal x = nil + 1");
  // The mod has no sources, so the failure can only come from the prelude, which AddMod runs even
  // then.
  EXPECT_FALSE(host.AddMod("c", {}, error));
  EXPECT_THAT(error, StartsWith("the game's script helpers failed: game helpers:2: "));
}

// Players compare the digest with each other, so it must never change.
TEST(Host, TheDigestStandsForEveryByteInOrder) {
  const auto digest = [](const std::vector<std::pair<std::string, std::vector<Source>>>& mods) {
    Host host({}, {}, {});
    std::string error;
    for (const auto& [id, sources] : mods) host.AddMod(id, sources, error);
    return host.Digest();
  };
  EXPECT_EQ(digest({}), 0x14650FB0739D0383U);
  EXPECT_EQ(digest({{"m", {{"a", "x = 1"}}}}), 0xE5E3B6FA4A2B4322U);
  EXPECT_NE(digest({{"a", {}}, {"b", {}}}), digest({{"b", {}}, {"a", {}}}));
  // Both sides join to the same letters "ab", so the digest must also take in where an id, a name
  // and a text end.
  EXPECT_NE(digest({{"a", {{"b", ""}}}}), digest({{"ab", {{"", ""}}}}));
}

// Loading counts as one call and logs 1 to 3 of its nine lines. The first hook call then logs -1
// and -2, which makes five for the mod, and the later calls log nothing.
TEST(Host, LogLinesAreLimitedPerCallAndPerMod) {
  const Limits limits{.log_lines_per_call = 3, .log_lines_per_mod = 5};
  std::vector<std::string> lines;
  Host host({"hook"}, limits, [&](const std::string& line) { lines.push_back(line); });
  std::string error;
  host.AddMod("m", {{"a", "for i = 1, 9 do log(i) end on('hook', function() for i = 1, 9 do log(-i) end end)"}}, error);
  for (int i = 0; i < 3; ++i) host.CallInt("hook", {}, "", 0);
  EXPECT_THAT(lines, ElementsAre("[script m] 1", "[script m] 2", "[script m] 3", "[script m] -1", "[script m] -2"));
}

TEST(Host, AllModsShareTheStepsOfAFrame) {
  std::vector<std::string> lines;
  Host host({"hook"}, {.steps_per_frame = 1000}, [&](const std::string& line) { lines.push_back(line); });
  std::string error;
  // One call costs about 600 steps, 599 loop turns and the function call. Of 1000 steps the first
  // call leaves about 400, so the second is cut and CallInt gives back the 0 it was handed.
  const char* const script = "on('hook', function(e) for i = 1, 599 do end return e.value + 1 end)";
  ASSERT_TRUE(host.AddMod("m", {{"a", script}}, error)) << error;
  const auto call = [&] { return host.CallInt("hook", {.kind = Value::Kind::Record}, "value", 0); };
  using Counts = std::pair<std::uint64_t, std::uint64_t>;

  EXPECT_EQ(call(), 1);
  EXPECT_EQ(call(), 0) << "cut in its middle";
  // The first count is of handlers cut midway, the second of calls that were not begun. Each kind
  // is logged once, however often it happens.
  EXPECT_EQ(host.Budget(), Counts(1, 0));
  EXPECT_EQ(call() + call(), 0) << "not begun";
  EXPECT_EQ(host.Budget(), Counts(1, 2));
  EXPECT_THAT(lines, ElementsAre(HasSubstr("a handler was cut"), HasSubstr("the rest wait for the next frame")));

  unsigned long long frame = 1;
  // Without a clock the steps are not renewed. With one, a new frame number brings a full budget,
  // and running out of it does not switch the mod off.
  host.SetFrameClock([&] { return frame; });
  EXPECT_EQ(call(), 1);
  EXPECT_EQ(call(), 0);
  frame = ~0ULL; // every call is a frame
  for (int i = 0; i < 5; ++i) EXPECT_EQ(call(), 1);
  EXPECT_EQ(host.LiveMods(), 1U);
}

// Wherever the memory runs out, only the mod ends.
TEST(Host, RunsOutOfMemoryAtEveryPlaceInPeace) {
  Value event{.kind = Value::Kind::Record};
  Value list{.kind = Value::Kind::List};
  for (int i = 0; i < 500; ++i) list.items.push_back({.kind = Value::Kind::Text, .text = std::string(60, 'x')});
  event.Set("list", list);
  const char* const script = "local t = {} for i = 1, 50 do t[i] = `a{i}` end\n"
                             "on('hook', function(e) return #e.list + #t end)\n"
                             "story_function('story', function(e) return #table.clone(e.list) end)";
  int set_up = 0, loaded = 0, called = 0;
  // Small steps at first, because setting up and loading fail within a narrow range of limits;
  // larger ones later keep the number of hosts near 1,300.
  for (std::uint64_t bytes = 3000; bytes < 400000; bytes += bytes < 60000 ? 61 : 997) {
    Host host({"hook"}, {.memory_bytes = bytes}, {});
    std::string error;
    long long out = 0;
    if (host.AddMod("m", {{"a", script}}, error)) {
      ++loaded;
      // 550 is the 500 list items plus the 50 entries of `t`; a failed handler would give back 7.
      const bool answered = host.CallInt("hook", event, "value", 7) == 550;
      if (answered && host.CallFunction("story", {event}, out, error) && out == 500) ++called;
    } else if (!error.starts_with("the scripts")) {
      ++set_up;
    }
    for (const Failure& failure : host.TakeFailures()) EXPECT_THAT(failure.text, HasSubstr("memory")) << bytes;
  }
  // These counts show that the range of limits reaches every stage: too little to begin, enough to
  // load but not to answer, and enough for everything.
  EXPECT_GT(set_up, 0);
  EXPECT_GT(loaded, called);
  EXPECT_GT(called, 0);
}

} // namespace
