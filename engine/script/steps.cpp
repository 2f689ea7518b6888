#include "engine/script/read_only.h"
#include "engine/script/sandbox.h"

#include <cmath>

namespace engine::script {
namespace {

constexpr int kDeepestCall = 20000;

void CheckDepth(lua_State* state) {
  lua_Debug deepest;
  if (lua_getstack(state, kDeepestCall, &deepest)) luaL_error(state, "stack overflow");
}

void StopAtLimit(lua_State* state) {
  StateUd& ud = Ud(state);
  ud.was_cut = ud.frame_limited;
  if (ud.was_cut) luaL_error(state, "cut: all scripts together used up their steps for this game frame");
  luaL_error(state, "ran too long (more than %f steps in one call: a step is a function call or a loop turn)",
             static_cast<lua_Number>(ud.steps_given));
}

// Does `a // b`.
int DivideToFloor(lua_State* state, int a, int b) {
  if (lua_isnumber(state, a) && lua_isnumber(state, b)) {
    lua_pushnumber(state, std::floor(lua_tonumber(state, a) / lua_tonumber(state, b)));
    return 1;
  }
  if (!luaL_getmetafield(state, a, "__idiv") && !luaL_getmetafield(state, b, "__idiv"))
    return luaL_error(state, "attempt to perform arithmetic (idiv) on %s and %s", luaL_typename(state, a),
                      luaL_typename(state, b));
  lua_pushvalue(state, a);
  lua_pushvalue(state, b);
  lua_call(state, 2, 1);
  return 1;
}

// Expects the method's name, the object and the arguments on the stack.
int CallMethod(lua_State* state) {
  lua_pushvalue(state, 1);
  lua_gettable(state, 2);
  lua_replace(state, 1);
  lua_call(state, lua_gettop(state) - 1, LUA_MULTRET);
  return lua_gettop(state);
}

// Expects on the stack what stands behind "in". A table without an iterator of its own is walked with `next`.
int IteratorOf(lua_State* state) {
  if (lua_isfunction(state, 1)) return lua_gettop(state);
  if (luaL_getmetafield(state, 1, "__iter")) {
    lua_pushvalue(state, 1);
    lua_call(state, 1, 3);
    return 3;
  }
  if (luaL_getmetafield(state, 1, "__call")) {
    lua_pop(state, 1);
    return lua_gettop(state);
  }
  if (!lua_istable(state, 1)) return luaL_error(state, "attempt to iterate over a %s value", luaL_typename(state, 1));
  lua_pushcfunction(state, Next);
  lua_pushvalue(state, 1);
  return 2;
}

} // namespace

StateUd& Ud(lua_State* state) {
  void* ud = nullptr;
  lua_getallocf(state, &ud);
  return *static_cast<StateUd*>(ud);
}

void CheckClock(lua_State* state) {
  if (std::chrono::steady_clock::now() <= Ud(state).latest_end) return;
  // This error has no position: the host adds the right one, also when this is called between two instructions.
  lua_pushliteral(state, "ran too long (its steps took more time than a call may have)");
  lua_error(state);
}

void GlanceAtClock(lua_State* state) {
  if (++Ud(state).looks % 16 == 0) CheckClock(state);
}

void WatchClock(lua_State* state) {
  constexpr int kInstructions = 100;
  lua_sethook(
      state, [](lua_State* running, lua_Debug*) { CheckClock(running); }, LUA_MASKCOUNT, kInstructions);
}

void Step(lua_State* state, std::uint32_t count) {
  StateUd& ud = Ud(state);
  if (++ud.steps_taken % 256 == 0) CheckDepth(state); // `CheckDepth` costs more than a step
  if (ud.steps_left <= count) {
    ud.steps_left = 0;
    StopAtLimit(state);
  }
  ud.steps_left -= count;
}

int Supplement(lua_State* state) {
  if (lua_gettop(state) == 0) {
    Step(state);
    return 0;
  }
  switch (lua_type(state, 1)) {
  case LUA_TNIL:
    return DivideToFloor(state, 2, 3);
  case LUA_TSTRING:
    return CallMethod(state);
  default:
    break;
  }
  if (!lua_toboolean(state, 1)) return 0; // the script used "..." of the main chunk, which is empty
  lua_remove(state, 1);
  return IteratorOf(state);
}

} // namespace engine::script
