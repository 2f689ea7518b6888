/*
 * Runs the parser over the whole source; a thrown `SyntaxError` leaves `lua` untouched and becomes
 * the text in `error`.
 */
#include "engine/script/syntax/front.h"

#include "engine/script/syntax/parser.h"

namespace engine::script {

bool Translate(std::string_view source, std::string& lua, std::string& error) {
  try {
    lua = Parser(source).Program();
    return true;
  } catch (const SyntaxError& mistake) {
    error = ":" + std::to_string(mistake.line) + ": " + mistake.text;
    return false;
  }
}

} // namespace engine::script
