#include "engine/script/sandbox.h"

#include "base/printable.h"
#include "base/text.h"
#include "engine/script/read_only.h"

#include <lualib.h>

#include <algorithm>
#include <cmath>
#include <span>

namespace engine::script {
namespace {

constexpr std::size_t kLongestLogText = 200;

// These names are all that stays of the standard libraries, ours included. Nothing here leads to files, the clock,
// chance or another mod, and a script can't catch an error.
constexpr std::string_view kGlobals[] = {"assert",   "error",  "getmetatable", "ipairs",  "next",   "pairs",
                                         "rawequal", "rawget", "rawlen",       "rawset",  "select", "setmetatable",
                                         "tonumber", "type",   "typeof",       "unpack",  "string", "table",
                                         "math",     "bit32",  "tostring",     "_VERSION"};
constexpr std::string_view kString[] = {"byte", "char", "format", "len", "lower", "rep", "reverse", "sub", "upper"};
constexpr std::string_view kTable[] = {"clear", "clone", "concat", "find", "insert",
                                       "move",  "pack",  "remove", "sort", "unpack"};
constexpr std::string_view kMath[] = {"abs", "ceil", "clamp", "floor", "fmod", "huge", "max",
                                      "min", "modf", "pi",    "round", "sign", "sqrt"};

int GetMetatable(lua_State* state) {
  luaL_checkany(state, 1);
  if (luaL_getmetafield(state, 1, "__metatable")) return 1;
  if (IsFrozen(state, 1) || !lua_getmetatable(state, 1)) lua_pushnil(state);
  return 1;
}

int SetMetatable(lua_State* state) {
  CheckWritable(state, 1);
  luaL_argcheck(state, lua_isnil(state, 2) || lua_istable(state, 2), 2, "nil or table expected");
  if (luaL_getmetafield(state, 1, "__metatable")) return luaL_error(state, "cannot change a protected metatable");
  lua_settop(state, 2);
  lua_setmetatable(state, 1);
  return 1;
}

int Pairs(lua_State* state) {
  luaL_checktype(state, 1, LUA_TTABLE);
  lua_pushcfunction(state, Next);
  lua_pushvalue(state, 1);
  lua_pushnil(state);
  return 3;
}

int NextElement(lua_State* state) {
  const int index = luaL_checkint(state, 2) + 1;
  luaL_checktype(state, 1, LUA_TTABLE);
  SeeThrough(state, 1);
  lua_pushinteger(state, index);
  lua_rawgeti(state, 1, index);
  return lua_isnil(state, -1) ? 1 : 2;
}

int Ipairs(lua_State* state) {
  luaL_checktype(state, 1, LUA_TTABLE);
  lua_pushcfunction(state, NextElement);
  lua_pushvalue(state, 1);
  lua_pushinteger(state, 0);
  return 3;
}

int RawGet(lua_State* state) {
  luaL_checktype(state, 1, LUA_TTABLE);
  luaL_checkany(state, 2);
  lua_settop(state, 2);
  SeeThrough(state, 1);
  lua_rawget(state, 1);
  return 1;
}

int RawSet(lua_State* state) {
  CheckWritable(state, 1);
  luaL_checkany(state, 3);
  lua_settop(state, 3);
  lua_rawset(state, 1);
  return 1;
}

int RawLen(lua_State* state) {
  luaL_argcheck(state, lua_istable(state, 1) || lua_type(state, 1) == LUA_TSTRING, 1, "table or string expected");
  lua_pushinteger(state, static_cast<lua_Integer>(lua_rawlen(state, 1)));
  return 1;
}

int TypeOf(lua_State* state) {
  luaL_checkany(state, 1);
  lua_pushstring(state, luaL_typename(state, 1));
  return 1;
}

int SafeToString(lua_State* state) {
  luaL_checkany(state, 1);
  const std::string text = PlainText(state, 1);
  lua_pushlstring(state, text.data(), text.size());
  return 1;
}

int LuaLog(lua_State* state) {
  StateUd& ud = Ud(state);
  if (!*ud.log || ud.lines_this_call >= ud.lines_per_call || ud.lines_total >= ud.lines_per_mod) return 0;

  std::string text;
  const int count = lua_gettop(state);
  for (int i = 1; i <= count && text.size() <= kLongestLogText; ++i) text += (i > 1 ? " " : "") + PlainText(state, i);
  text = base::Printable(text, kLongestLogText);

  ++ud.lines_this_call;
  ++ud.lines_total;
  const std::string problem = ExceptionText([&] { (*ud.log)("[script " + ud.mod_id + "] " + text); });
  return problem.empty() ? 0 : luaL_error(state, "%s", problem.c_str());
}

const luaL_Reg kGlobalFunctions[] = {{"error", Error},
                                     {"getmetatable", GetMetatable},
                                     {"ipairs", Ipairs},
                                     {"next", Next},
                                     {"pairs", Pairs},
                                     {"rawget", RawGet},
                                     {"rawlen", RawLen},
                                     {"rawset", RawSet},
                                     {"setmetatable", SetMetatable},
                                     {"tostring", SafeToString},
                                     {"typeof", TypeOf},
                                     {nullptr, nullptr}};

const luaL_Reg kHostFunctions[] = {
    {"log", LuaLog}, {"print", LuaLog}, {"on", LuaOn}, {"story_function", LuaStoryFunction}, {nullptr, nullptr}};

// Removes from the table on top of the stack every name that isn't allowed.
void Prune(lua_State* state, std::span<const std::string_view> allowed) {
  std::vector<std::string> unwanted;
  for (lua_pushnil(state); lua_next(state, -2); lua_pop(state, 1)) {
    if (lua_type(state, -2) != LUA_TSTRING) continue;
    const char* const name = lua_tostring(state, -2);
    if (std::ranges::find(allowed, name) == allowed.end()) unwanted.emplace_back(name);
  }
  for (const std::string& name : unwanted) {
    lua_pushnil(state);
    lua_setfield(state, -2, name.c_str());
  }
}

// Puts `function` into the table on top of the stack. The old function of that name is its upvalue.
void Replace(lua_State* state, const char* name, lua_CFunction function) {
  lua_getfield(state, -1, name);
  lua_pushcclosure(state, function, 1);
  lua_setfield(state, -2, name);
}

// These functions expect the shared globals on top of the stack.

void AddLibrary(lua_State* state, const char* name, const luaL_Reg* functions,
                std::span<const std::string_view> allowed) {
  lua_getfield(state, -1, name);
  luaL_setfuncs(state, functions, 0);
  Prune(state, allowed);
  Freeze(state);
  lua_setfield(state, -2, name);
}

void AddLibraries(lua_State* state) {
  lua_getfield(state, -1, "table");
  Replace(state, "sort", Sort);
  lua_getfield(state, -1, "unpack");
  lua_setfield(state, -3, "unpack");
  lua_pop(state, 1);

  lua_getfield(state, -1, "string");
  Replace(state, "format", SafeFormat);
  Replace(state, "rep", Repeat);
  // All texts share a metatable, of which scripts get a read-only copy.
  lua_pushliteral(state, "");
  lua_getmetatable(state, -1);
  lua_newtable(state);
  lua_pushvalue(state, -4);
  Freeze(state);
  lua_setfield(state, -2, "__index");
  Freeze(state);
  lua_setfield(state, -2, "__metatable");
  lua_pop(state, 3);

  lua_newtable(state);
  lua_setfield(state, -2, "bit32");

  const luaL_Reg none[] = {{nullptr, nullptr}};
  AddLibrary(state, "string", none, kString);
  AddLibrary(state, "table", kTableFunctions, kTable);
  AddLibrary(state, "math", kMathFunctions, kMath);
  std::vector<std::string_view> bit_names;
  for (const luaL_Reg* function = kBitFunctions; function->name; ++function) bit_names.emplace_back(function->name);
  AddLibrary(state, "bit32", kBitFunctions, bit_names);
}

void AddGame(lua_State* state) {
  luaL_setfuncs(state, kHostFunctions, 0);
  lua_pushinteger(state, 1);
  lua_setfield(state, -2, "API_VERSION");
  for (const char* name : {"SCRIPT_LANGUAGE", "_VERSION"}) {
    lua_pushliteral(state, "Luau");
    lua_setfield(state, -2, name);
  }

  const StateUd& ud = Ud(state);
  for (std::size_t i = 0; i < ud.api->size(); ++i) {
    lua_pushinteger(state, static_cast<lua_Integer>(i));
    lua_pushcclosure(state, ApiThunk, 1);
    lua_setfield(state, -2, (*ud.api)[i].first.c_str());
  }
  for (const auto& [name, value] : *ud.constants) {
    PushValue(state, value);
    if (value.kind == Value::Kind::Record) Freeze(state, name.c_str());
    lua_setfield(state, -2, name.c_str());
  }
}

// Gives the mod a table of its own for its globals. It reads the shared ones through that.
void AddModGlobals(lua_State* state) {
  lua_newtable(state);
  lua_pushvalue(state, -1);
  lua_setfield(state, -2, "_G");
  lua_newtable(state);
  lua_pushvalue(state, -3);
  lua_setfield(state, -2, "__index");
  lua_pushliteral(state, "read-only"); // a script that could read the metatable would reach the shared globals
  lua_setfield(state, -2, "__metatable");
  lua_setmetatable(state, -2);
  lua_setfield(state, LUA_REGISTRYINDEX, kModGlobals);
}

std::string NumberText(lua_State* state, int index) {
  lua_pushvalue(state, index); // this becomes the text
  const std::string text = lua_tostring(state, -1);
  lua_pop(state, 1);
  return text;
}

// Makes a special field one like any other. Lua keeps each text once, so a script's text of that name is the one by
// which Lua looks for the field. Once that has another letter in it, scripts get a new text, which means nothing to
// Lua.
void MakeOrdinary(lua_State* state, const char* field) {
  lua_pushstring(state, field);
  *const_cast<char*>(lua_tostring(state, -1)) = '\0';
  lua_pop(state, 1);
}

} // namespace

std::string Text(lua_State* state, int index) {
  std::size_t size = 0;
  const char* const bytes = lua_tolstring(state, index, &size);
  return {bytes, size};
}

std::string PlainText(lua_State* state, int index) {
  switch (lua_type(state, index)) {
  case LUA_TNIL:
    return "nil";
  case LUA_TBOOLEAN:
    return lua_toboolean(state, index) ? "true" : "false";
  case LUA_TNUMBER:
    return NumberText(state, index);
  case LUA_TSTRING:
    return Text(state, index);
  default:
    return std::string("<") + luaL_typename(state, index) + ">";
  }
}

int Next(lua_State* state) {
  luaL_checktype(state, 1, LUA_TTABLE);
  lua_settop(state, 2);
  SeeThrough(state, 1);
  if (lua_next(state, 1)) return 2;
  lua_pushnil(state);
  return 1;
}

int Error(lua_State* state) {
  const int level = luaL_optint(state, 2, 1);
  lua_settop(state, 1);
  if (lua_type(state, 1) == LUA_TSTRING && level > 0) {
    luaL_where(state, level);
    lua_insert(state, 1);
    lua_concat(state, 2);
  }
  return lua_error(state);
}

int Setup(lua_State* state) {
  MakeOrdinary(state, "__gc");   // it would run at any time, even while the host is being destroyed
  MakeOrdinary(state, "__mode"); // weak tables can keep the collector busy for minutes
  luaL_requiref(state, "_G", luaopen_base, 1);
  luaL_requiref(state, LUA_STRLIBNAME, luaopen_string, 1);
  luaL_requiref(state, LUA_TABLIBNAME, luaopen_table, 1);
  luaL_requiref(state, LUA_MATHLIBNAME, luaopen_math, 1);
  for (const char* name : {kHandlers, kFunctions}) {
    lua_newtable(state);
    lua_setfield(state, LUA_REGISTRYINDEX, name);
  }

  lua_pushglobaltable(state);
  AddLibraries(state);
  luaL_setfuncs(state, kGlobalFunctions, 0);
  Prune(state, kGlobals);
  AddGame(state);
  AddModGlobals(state);
  WatchClock(state);
  return 0;
}

} // namespace engine::script
