// What the files of the Gen 4 pack have in common.
#pragma once

#include "engine/formats/cmr/json/json.h"

#include <string>

namespace cmr {

inline constexpr char kFormatLine[] = "format 1\n"; // begins every text file

inline std::string file_text(const Json& document) { return document.dump(1, true); }

// How data mods name one of the game's own rows.
inline std::string row_key(int row) { return "#" + std::to_string(row); }

} // namespace cmr
