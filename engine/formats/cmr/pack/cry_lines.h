// The lines of "tables.txt" that tell the game of an added cry, in every pack. They come without their line ends.
#pragma once

#include "base/bytes.h"

#include <string>

namespace cmr {

// `cry` counts the added cries of all packs. The group of its body follows that of its header.
std::string sound_file_line(int cry, std::uint32_t archive_id, int header_group);
// The new row starts as a copy of `template_row`.
std::string sound_data_line(int cry, int template_row);
std::string wave_line(int species, base::ByteView header, base::ByteView body);

} // namespace cmr
