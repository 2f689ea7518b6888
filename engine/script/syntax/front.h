// Reads the language of the mod scripts: checks its syntax and writes the same program, line by line, as Lua 5.2 text.
#pragma once

#include <string>
#include <string_view>

namespace engine::script {

// What Lua 5.2 lacks is done by one native function, which is the chunk's only argument. It is called in these forms:
//   H()                    one step: at the start of every function and of every loop turn
//   H(nil, a, b)           a // b
//   H(true, ...)           the values of "for ... in"
//   H(false)               nothing: "..." of the main chunk
//   H("goto", a, ...)      a:goto(...), since "goto" is a keyword of Lua 5.2
//
// False when the text is no program; `error` is then ":line: message".
bool Translate(std::string_view source, std::string& lua, std::string& error);

} // namespace engine::script
