#include "engine/script/syntax/syntax.h"

#include "engine/script/syntax/front.h"

#include <new>

namespace engine::script {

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
    error = name + ": the script could not be compiled (out of memory)";
  }
  return false;
}

bool CheckSyntax(const Source& source, std::string& error) {
  std::string lua;
  return Compile(source.name, source.text, lua, error);
}

} // namespace engine::script
