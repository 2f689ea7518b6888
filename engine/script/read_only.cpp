#include "engine/script/read_only.h"

#include <lauxlib.h>

namespace engine::script {
namespace {

// Its address is the key under which the metatable keeps the real table; scripts can't name it.
const char kRealTable = 0;

// Pushes the real table when there is one.
bool PushRealTable(lua_State* state, int index) {
  if (lua_type(state, index) != LUA_TTABLE || !lua_getmetatable(state, index)) return false;
  lua_rawgetp(state, -1, &kRealTable);
  lua_remove(state, -2);
  if (lua_istable(state, -1)) return true;
  lua_pop(state, 1);
  return false;
}

// The constant's name, or nil, is this function's upvalue.
int RefuseWrite(lua_State* state) {
  if (lua_isnil(state, lua_upvalueindex(1))) return luaL_error(state, "attempt to modify a readonly table");
  return luaL_error(state, "%s is read-only", lua_tostring(state, lua_upvalueindex(1)));
}

// The constant's name and its real table are this function's upvalues.
int ConstIndex(lua_State* state) {
  lua_pushvalue(state, 2);
  lua_rawget(state, lua_upvalueindex(2));
  if (!lua_isnil(state, -1) || lua_type(state, 2) != LUA_TSTRING) return 1;
  return luaL_error(state,
                    "%s has no name \"%s\" (find(\"category\", \"name\") returns nil instead of failing, to test for "
                    "one)",
                    lua_tostring(state, lua_upvalueindex(1)), lua_tostring(state, 2));
}

} // namespace

void Freeze(lua_State* state, const char* name) {
  const int real = lua_gettop(state);
  lua_newtable(state);
  lua_newtable(state); // the metatable
  lua_pushvalue(state, real);
  lua_rawsetp(state, -2, &kRealTable);
  if (name) {
    lua_pushstring(state, name);
    lua_pushvalue(state, real);
    lua_pushcclosure(state, ConstIndex, 2);
    lua_setfield(state, -2, "__index");
    lua_pushliteral(state, "read-only");
    lua_setfield(state, -2, "__metatable");
  } else {
    lua_pushvalue(state, real);
    lua_setfield(state, -2, "__index");
  }
  lua_pushstring(state, name); // pushes nil without a name
  lua_pushcclosure(state, RefuseWrite, 1);
  lua_setfield(state, -2, "__newindex");
  lua_setmetatable(state, -2);
  lua_replace(state, real);
}

bool IsFrozen(lua_State* state, int index) {
  const bool frozen = PushRealTable(state, index);
  if (frozen) lua_pop(state, 1);
  return frozen;
}

void SeeThrough(lua_State* state, int index) {
  index = lua_absindex(state, index);
  if (PushRealTable(state, index)) lua_replace(state, index);
}

void CheckWritable(lua_State* state, int index) {
  luaL_checktype(state, index, LUA_TTABLE);
  if (IsFrozen(state, index)) luaL_error(state, "attempt to modify a readonly table");
}

} // namespace engine::script
