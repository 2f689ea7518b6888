#include "engine/script/syntax/syntax.h"

#include "engine/script/syntax/front.h"

#include <lua.h>

#include <lauxlib.h>

#include <memory>
#include <new>

namespace engine::script {
namespace {

constexpr char kOutOfMemory[] = ": the script could not be compiled (out of memory)";

// Loads a script inside a call, as the host does: calls and nested blocks count towards the same limit.
int LoadChunk(lua_State* state) {
  const std::string& lua = *static_cast<const std::string*>(lua_touserdata(state, 1));
  return luaL_loadbufferx(state, lua.data(), lua.size(), "=", "t") == LUA_OK ? 0 : lua_error(state);
}

// Lets Lua check its own limits, such as that on the locals of a function. Gives nothing, or ":line: message".
std::string BrokenLimit(std::string lua) {
  const std::unique_ptr<lua_State, void (*)(lua_State*)> state(luaL_newstate(), lua_close);
  if (!state) return kOutOfMemory;
  lua_pushcfunction(state.get(), LoadChunk);
  lua_pushlightuserdata(state.get(), &lua);
  if (lua_pcall(state.get(), 1, 0, 0) == LUA_OK) return "";
  const std::string text = lua_tostring(state.get(), -1);
  return text.starts_with(':') ? text : ": " + text;
}

} // namespace

bool Compile(const std::string& name, const std::string& text, std::string& lua, std::string& error) {
  const bool binary = !text.empty() && (text[0] == '\x1B' || (text[0] >= 0 && text[0] < '\t'));
  if (binary) {
    error = name + ": precompiled (binary) code is not accepted; a script is plain text";
    return false;
  }
  try {
    std::string mistake;
    if (Translate(text, lua, mistake)) return true;
    error = name + mistake;
  } catch (const std::bad_alloc&) {
    error = name + kOutOfMemory;
  }
  return false;
}

bool CheckSyntax(const Source& source, std::string& error) {
  std::string lua;
  if (!Compile(source.name, source.text, lua, error)) return false;
  const std::string mistake = BrokenLimit(std::move(lua));
  if (!mistake.empty()) error = source.name + mistake;
  return mistake.empty();
}

} // namespace engine::script
