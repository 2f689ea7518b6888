// The player's dump of a handheld game, looked at before a converter gets it.
#pragma once

#include "engine/i18n/text.h"

#include <string>

namespace zorv {

// Reads the headers and the file table. Names the game by its product code without the region, and by its title when
// that is known; or says in `message` why the file can't be used.
bool IdentifyN3dsDump(const std::string& file, std::string& product_code, std::string& title,
                      engine::i18n::Text& message);

} // namespace zorv
