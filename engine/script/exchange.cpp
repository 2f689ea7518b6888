/*
 * Carries values between Lua scripts and the game, and lets scripts register their functions.
 * Arguments of a game function are read into `Value` trees under a budget that one call shares,
 * the function runs, and its result is pushed back as Lua values. Registered functions live in
 * registry tables of the Lua state, while `StateUd` holds the counts and names that the limits are
 * checked against. Whatever a script does wrong ends as a Lua error in that script.
 */
#include "engine/script/read_only.h"
#include "engine/script/sandbox.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace engine::script {
namespace {

constexpr int kDeepestPushed = 5;
// Depth counts from 0, so 3 allows the 4 levels that the error text speaks of.
constexpr int kDeepestRead = 3;
constexpr int kMostEntriesRead = 400;
constexpr std::size_t kMostBytesRead = 1 << 20;
constexpr std::size_t kBytesOfValue = 100; // what a value takes beside its text, about
constexpr std::int32_t kMostHandlers = 32;
constexpr std::size_t kMostFunctions = 64;
constexpr std::size_t kLongestFunctionName = 60;

// Rounds towards zero. What doesn't fit becomes the nearest number that does, and "not a number" becomes 0.
std::int64_t ToInteger(double number) {
  // This comes first because "not a number" fails every comparison below and would reach the cast,
  // which is undefined for it.
  if (std::isnan(number)) return 0;
  // The largest integer is 2^63 - 1, so 2^63 itself is already too much. -2^63 does fit, hence the
  // plain "less than" on the other side.
  if (number >= 0x1p63) return std::numeric_limits<std::int64_t>::max();
  if (number < -0x1p63) return std::numeric_limits<std::int64_t>::min();
  return static_cast<std::int64_t>(number);
}

// Counts down what a call may still hand over. A script's memory holds a text once, however often it is named; here
// each is a copy.
struct Budget {
  int entries = kMostEntriesRead; // of tables
  std::size_t bytes = kMostBytesRead;

  void Spend(lua_State* state, std::size_t size) {
    // Compared before subtracting, as `bytes` is unsigned and would wrap around to a huge
    // allowance. `luaL_error` doesn't return.
    if (size > bytes) luaL_error(state, "too much is handed to a game function (at most 1 MB in one call)");
    bytes -= size;
  }
};

std::string ReadText(lua_State* state, int index, Budget& budget) {
  // The length is paid for before the text is copied, so an oversized text is refused without
  // taking memory.
  budget.Spend(state, lua_rawlen(state, index));
  return Text(state, index);
}

Value ReadArg(lua_State* state, int index, int depth, Budget& budget);

// `table` must be an index from the bottom of the stack, since each entry pushed would shift one
// counted from the top.
Value ReadList(lua_State* state, int table, int depth, Budget& budget) {
  Value list{.kind = Value::Kind::List};
  const int length = static_cast<int>(lua_rawlen(state, table));
  for (int i = 1; i <= length; ++i) {
    lua_rawgeti(state, table, i);
    list.items.push_back(ReadArg(state, -1, depth, budget));
    lua_pop(state, 1);
  }
  return list;
}

Value ReadRecord(lua_State* state, int table, int depth, Budget& budget) {
  // `lua_next` goes through a table in no fixed order. The map sorts the names, so the record is
  // filled in the same order each time.
  std::map<std::string, Value> entries;
  for (lua_pushnil(state); lua_next(state, table); lua_pop(state, 1)) {
    // The type is checked before the key is read as text: Lua would turn a number key into a
    // string in place, and `lua_next` would lose its way.
    if (lua_type(state, -2) != LUA_TSTRING)
      luaL_error(state, "a table handed to a game function has either the keys 1, 2, 3... or names, not a mix");
    entries[ReadText(state, -2, budget)] = ReadArg(state, -1, depth, budget);
  }
  Value record{.kind = Value::Kind::Record};
  for (auto& [key, value] : entries) record.Set(key, std::move(value));
  return record;
}

Value ReadTable(lua_State* state, int index, int depth, Budget& budget) {
  // This also ends the reading of a table that contains itself.
  if (depth > kDeepestRead) luaL_error(state, "a table handed to a game function may be at most 4 levels deep");
  luaL_checkstack(state, 6, "table too deep");
  // Works on a copy at the top, so the caller's index keeps its value and a single pop at the end
  // restores the stack.
  lua_pushvalue(state, index);
  SeeThrough(state, -1);
  const int table = lua_gettop(state);

  std::size_t count = 0;
  for (lua_pushnil(state); lua_next(state, table); lua_pop(state, 1)) {
    // Entries are counted before any is read, and nested tables draw on the same 400. The 400th
    // still finds 1 left and passes; the next finds 0 and fails.
    if (budget.entries-- <= 0) luaL_error(state, "a table handed to a game function is too big (at most 400 entries)");
    ++count;
  }
  // {5, 6} has 2 entries and length 2, so it is a list. {5, x = 6} has 2 entries but length 1, so
  // it is read as a record and refused there for its number key. An empty table becomes an empty
  // record.
  const bool is_list = count > 0 && lua_rawlen(state, table) == count;
  Value value = is_list ? ReadList(state, table, depth + 1, budget) : ReadRecord(state, table, depth + 1, budget);
  lua_pop(state, 1);
  return value;
}

Value ReadArg(lua_State* state, int index, int depth, Budget& budget) {
  // Even nil costs its 100 bytes, which bounds the number of values as well: about 10,000 in one
  // call.
  budget.Spend(state, kBytesOfValue);
  switch (lua_type(state, index)) {
  case LUA_TNIL:
    return {};
  case LUA_TBOOLEAN:
    return {.kind = Value::Kind::Boolean, .boolean = lua_toboolean(state, index) != 0};
  case LUA_TNUMBER:
    return {.kind = Value::Kind::Integer, .integer = ToInteger(lua_tonumber(state, index))};
  case LUA_TSTRING:
    return {.kind = Value::Kind::Text, .text = ReadText(state, index, budget)};
  case LUA_TTABLE:
    return ReadTable(state, index, depth, budget);
  default:
    // Functions, userdata and threads end up here. `luaL_argerror` doesn't return, so the line
    // after it is never reached.
    luaL_argerror(state, lua_absindex(state, index), "a number, text, true/false, nil or a table of those is expected");
    return {};
  }
}

std::string Joined(const std::set<std::string>& names) {
  std::string text;
  for (const std::string& name : names) text += (text.empty() ? "" : ", ") + name;
  return text;
}

} // namespace

void PushValue(lua_State* state, const Value& value, int depth) {
  luaL_checkstack(state, 6, "event too deep");
  // Lists and records below the deepest level arrive as empty tables; no error is raised.
  const int count = depth <= kDeepestPushed ? static_cast<int>(value.items.size()) : 0;
  switch (value.kind) {
  case Value::Kind::Nil:
    lua_pushnil(state);
    break;
  case Value::Kind::Boolean:
    lua_pushboolean(state, value.boolean);
    break;
  case Value::Kind::Integer:
    lua_pushnumber(state, static_cast<lua_Number>(value.integer));
    break;
  case Value::Kind::Text:
    lua_pushlstring(state, value.text.data(), value.text.size());
    break;
  case Value::Kind::Record:
    lua_createtable(state, 0, count);
    for (std::size_t i = 0; i < static_cast<std::size_t>(count); ++i) {
      PushValue(state, value.items[i], depth + 1);
      // `keys` and `items` run in parallel. `lua_setfield` takes the value off the stack, which
      // leaves the table on top for the next one.
      lua_setfield(state, -2, value.keys[i].c_str());
    }
    break;
  case Value::Kind::List:
    lua_createtable(state, count, 0);
    for (int i = 0; i < count; ++i) {
      PushValue(state, value.items[static_cast<std::size_t>(i)], depth + 1);
      // Lua lists begin at 1.
      lua_rawseti(state, -2, i + 1);
    }
    break;
  }
}

int LuaOn(lua_State* state) {
  const std::string hook = luaL_checkstring(state, 1);
  luaL_checktype(state, 2, LUA_TFUNCTION);
  StateUd& ud = Ud(state);
  if (!ud.hooks->contains(hook))
    return luaL_error(state, "there is no hook called \"%s\" (hooks: %s)", hook.c_str(), Joined(*ud.hooks).c_str());
  // Looked up only after the hook is known to exist, because the access creates an entry for a
  // name it doesn't find.
  std::int32_t& count = ud.handlers[hook];
  if (count >= kMostHandlers)
    return luaL_error(state, "too many handlers for \"%s\" (at most %d)", hook.c_str(), kMostHandlers);

  lua_getfield(state, LUA_REGISTRYINDEX, kHandlers);
  luaL_getsubtable(state, -1, hook.c_str());
  lua_pushvalue(state, 2);
  // Handlers fill the places 1 to `count` without gaps, in the order of registration. The count
  // goes up only after the store, so an error in between leaves both in step.
  lua_rawseti(state, -2, count + 1);
  ++count;
  return 0;
}

int LuaStoryFunction(lua_State* state) {
  const std::string name = luaL_checkstring(state, 1);
  luaL_checktype(state, 2, LUA_TFUNCTION);
  StateUd& ud = Ud(state);
  if (name.empty() || name.size() > kLongestFunctionName || name.find(':') != std::string::npos)
    return luaL_error(state, "a story function's name is 1 to 60 characters and has no ':' in it");
  if (ud.story_functions.size() >= kMostFunctions)
    return luaL_error(state, "too many story functions (at most %d)", static_cast<int>(kMostFunctions));
  // A second registration is an error; it doesn't replace the first function.
  if (ud.story_functions.contains(name))
    return luaL_error(state, "the story function \"%s\" is registered twice", name.c_str());

  lua_getfield(state, LUA_REGISTRYINDEX, kFunctions);
  lua_pushvalue(state, 2);
  lua_setfield(state, -2, name.c_str());
  // The name is noted last, so an error while storing doesn't leave a name without its function.
  ud.story_functions.insert(name);
  return 0;
}

// Calls a function of the game. The upvalue is the place of that function in the host's list.
int ApiThunk(lua_State* state) {
  const StateUd& ud = Ud(state);
  const auto index = static_cast<std::size_t>(lua_tointeger(state, lua_upvalueindex(1)));
  // A negative upvalue turns into a huge number in the cast, so this one check covers both ends.
  if (index >= ud.api->size()) return luaL_error(state, "internal error: unknown game function");

  // One budget serves all arguments, so a script can't get past the limit by spreading its data
  // over several.
  Budget budget;
  std::vector<Value> arguments;
  const int count = lua_gettop(state);
  for (int i = 1; i <= count; ++i) arguments.push_back(ReadArg(state, i, 0, budget));

  Value result;
  std::string error;
  // A C++ exception must not travel through Lua's own frames, so it is turned into text here and
  // raised as a Lua error below.
  const std::string problem = ExceptionText([&] { result = (*ud.api)[index].second(ud.mod_id, arguments, error); });
  if (!problem.empty()) error = problem;
  // The text goes in through "%s", as a percent sign in it would otherwise be taken for a format.
  if (!error.empty()) return luaL_error(state, "%s", error.c_str());
  PushValue(state, result);
  return 1;
}

} // namespace engine::script
