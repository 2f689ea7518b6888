// Makes read-only tables, which Lua 5.2 doesn't have: the script holds an empty table that reads from the real one and
// refuses to be written.
#pragma once

#include <lua.h>

namespace engine::script {

// Replaces the table on top of the stack by its read-only form. With a `name` it is a constant of the game: then
// reading a name that it lacks is an error.
void Freeze(lua_State* state, const char* name = nullptr);

bool IsFrozen(lua_State* state, int index);
// Puts the real table in the place of a read-only one at `index`. Only read from it.
void SeeThrough(lua_State* state, int index);
// Raises an error unless there is a table at `index` that scripts may change.
void CheckWritable(lua_State* state, int index);

} // namespace engine::script
