// A row of the game's species table by the names that data mods use.
#pragma once

#include "base/bytes.h"
#include "engine/formats/cmr/rows/zorv_tables.h"

#include <vector>

namespace cmr {

// Gives all fields but those that name texts, flags, models, pictures and sounds. Throws `Fail` for a row that is cut
// short.
std::vector<ZorvField> species_fields(base::ByteView row);

} // namespace cmr
