/*
 * Runs the script check on short Lua texts under the rules of one made-up game. Each finding is
 * compared as its code and its place, such as `lua-syntax scripts/a.lua:3`, where the line is left
 * out if there is none to name. Some tests also look into the wording.
 */
#include "engine/modcheck/internal.h"
#include "engine/modcheck/tests/findings.h"

#include <gmock/gmock.h>

namespace engine::modcheck {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

Report Check(const std::string& text, bool shared_outside = false, const std::string& path = "s") {
  const GameRules rules = {
      .name = "ZORV", .hooks = {"battle.turn_start", "field.step"}, .game_only_names = {"room", "FLAG"}};
  Report report;
  CheckLuaFile(&rules, report, path, text, shared_outside);
  return report;
}

TEST(ScriptCheck, WantsTextThatCompiles) {
  // Four bytes mark compiled Lua. With only three of them the text goes on to the compiler, which
  // refuses it.
  EXPECT_THAT(Places(Check("\x1BLua....")), ElementsAre("lua-bytecode s"));
  EXPECT_THAT(Places(Check("\x1BLu")), ElementsAre("lua-syntax s"));
  const std::string text = "local a = 1\n\nlocal = 2\n";
  const Report old = Check(text, false, "scripts/a.lua");
  EXPECT_THAT(Places(old), ElementsAre("lua-syntax scripts/a.lua:3"));
  EXPECT_THAT(TextOf(old, "lua-syntax"), testing::StartsWith("this script does not compile: "));
  EXPECT_THAT(TextOf(old, "lua-syntax"), HasSubstr("scripts are Luau now"));
  EXPECT_THAT(TextOf(Check(text, false, "scripts/a.luau"), "lua-syntax"), testing::Not(HasSubstr("Luau now")));
}

TEST(ScriptCheck, WarnsOfWhatTheSandboxLacks) {
  EXPECT_THAT(Places(Check("io.write('x')\nio.open('y')\nrequire('m')")),
              ElementsAre("lua-sandbox s:1", "lua-sandbox s:3"));
  EXPECT_THAT(Places(Check("local t = {}\nt.io(1)\nt:pcall()\nlocal s = 'a' .. t.x\nrequire 'm'")), IsEmpty());
  EXPECT_THAT(Places(Check("--[==[ io.x()\n]] \n]==] io.x()\n-- os.x()\nlocal s = [[os.x()]] .. \"os.x(\\\"\"")),
              ElementsAre("lua-sandbox s:3"));
}

TEST(ScriptCheck, KnowsTheGamesHooksAndNames) {
  // The last call names its hook by a variable, which can't be judged from the text, so it gives
  // no finding.
  const Report report = Check("local function f() end\non(\"battle.turnstart\", f)\non('field.step', f)\non(f, f)");
  EXPECT_THAT(Places(report), ElementsAre("lua-unknown-hook s:2"));
  EXPECT_THAT(TextOf(report, "lua-unknown-hook"),
              HasSubstr("(did you mean \"battle.turn_start\"?); the hooks are battle.turn_start, field.step"));

  const std::string text = "local r = room()\nlocal q = room()\nlocal f = FLAG.x\nlocal g = FLAG";
  EXPECT_THAT(Places(Check(text)), IsEmpty());
  // Only the flag differs from the check above: these names count as findings just for scripts
  // shared outside the game.
  EXPECT_THAT(Places(Check(text, true)), ElementsAre("lua-game-only s:1", "lua-game-only s:3"));
}

} // namespace
} // namespace engine::modcheck
