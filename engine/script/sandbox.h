// Holds what the native functions behind a mod's scripts share.
#pragma once

#include "engine/script/host.h"

#include <lua.h>

#include <lauxlib.h>

#include <map>
#include <set>

namespace engine::script {

using Constants = std::vector<std::pair<std::string, Value>>;
using Api = std::vector<std::pair<std::string, ApiFunction>>;

// Each mod has one. Lua's allocator and every native function find it through the state.
struct StateUd {
  std::uint64_t memory_used = 0;
  std::uint64_t memory_limit = 0;

  // These belong to the running call.
  std::uint32_t steps_left = 0;
  std::uint32_t steps_given = 0;
  bool frame_limited = false; // it got fewer steps than a call may take, because the frame has no more
  bool was_cut = false;       // the steps that it got ran out
  std::chrono::steady_clock::time_point latest_end;
  std::uint32_t looks = 0; // counts the times at which the clock might be looked at
  std::uint32_t lines_this_call = 0;

  std::uint32_t steps_taken = 0; // in all calls
  std::uint32_t lines_total = 0;
  std::uint32_t lines_per_call = 0;
  std::uint32_t lines_per_mod = 0;
  std::string mod_id;

  // These belong to the host.
  const std::set<std::string>* hooks = nullptr;
  const Constants* constants = nullptr;
  const Api* api = nullptr;
  const LogSink* log = nullptr;

  std::set<std::string> story_functions;
  std::map<std::string, std::int32_t> handlers; // how many handlers each hook has
};

StateUd& Ud(lua_State* state);

// These tables in Lua's registry hold a list of handlers for each hook, the story functions by name, and the mod's own
// globals.
inline constexpr const char* kHandlers = "port_script_handlers";
inline constexpr const char* kFunctions = "port_script_functions";
inline constexpr const char* kModGlobals = "port_script_globals";

// These are in sandbox.cpp. `Setup` fills a new state with all that scripts may use.
int Setup(lua_State* state);
// Gives the bytes of the string at `index`.
std::string Text(lua_State* state, int index);
// Gives a value as scripts see it printed; of a table or function only the type, never its address.
std::string PlainText(lua_State* state, int index);
int Next(lua_State* state);
// Is the function "error" for scripts.
int Error(lua_State* state);

// These are in steps.cpp.
void Step(lua_State* state, std::uint32_t count = 1);
// Ends a call that has taken too long.
void CheckClock(lua_State* state);
// Does the same, but only now and then: for the turns of a native loop.
void GlanceAtClock(lua_State* state);
// Does the same for the script's own code from now on. Thousands of its lines can run without a step between them.
void WatchClock(lua_State* state);
// Does what Lua 5.2 lacks (see syntax/front.h).
int Supplement(lua_State* state);

// These are in library.cpp: the functions that replace or extend Lua's own, each list ended by a null.
extern const luaL_Reg kTableFunctions[];
extern const luaL_Reg kMathFunctions[];
extern const luaL_Reg kBitFunctions[];
int SafeFormat(lua_State* state);
int Repeat(lua_State* state);
int Sort(lua_State* state);

// These are in exchange.cpp, and carry values between the game and the scripts.
void PushValue(lua_State* state, const Value& value, int depth = 0);
int LuaOn(lua_State* state);
int LuaStoryFunction(lua_State* state);
int ApiThunk(lua_State* state);

// Gives what an exception out of `code` says; nothing when it threw none. Lua would swallow the exception.
template <typename Code>
std::string ExceptionText(Code code) {
  try {
    code();
    return "";
  } catch (const std::exception& exception) {
    return *exception.what() ? exception.what() : "the game function failed";
  } catch (...) {
    return "the game function failed";
  }
}

} // namespace engine::script
