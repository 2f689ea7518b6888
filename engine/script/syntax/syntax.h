// Checks a mod script without running it.
#pragma once

#include <string>

namespace engine::script {

struct Source {
  std::string name; // stands in messages; it is the file's path inside the mod
  std::string text;
};

// False when the text is no program that the host can load; `error` is then the source's name, the line and what is
// wrong there.
bool CheckSyntax(const Source& source, std::string& error);

// Does the same without the limits that only show when Lua loads it. Gives the program line by line in Lua 5.2 (see
// front.h).
bool Compile(const std::string& name, const std::string& text, std::string& lua, std::string& error);

} // namespace engine::script
