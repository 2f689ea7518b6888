// The descriptions of the species in the handheld game's creature index, as text files for the game.
#pragma once

#include "engine/formats/cmr/log.h"

#include <string>

namespace n3ds {

inline constexpr char kNoDexEntries[] = "The Zibbdex entry texts could not be read from your dump.";

// Writes "entries_LANGUAGE_EDITION.txt" for six languages and two editions and returns how many were written. One that
// can't be read is told to `log`, which may be empty. Throws for a dump that is of no use, and `DriveFailed`.
int make_dex_entries(const std::string& dump_path, const std::string& out_folder, const cmr::Log& log);

} // namespace n3ds
