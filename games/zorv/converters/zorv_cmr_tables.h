// Gives the Gen 4 pack's builders the game's tables, through the catalogue that data mods use.
#pragma once

#include "engine/formats/cmr/rows/zorv_tables.h"
#include "engine/formats/cmr/source/disc_source.h"

#include <memory>

// The source must outlive the reader. Throws `cmr::Fail` when the disc's tables can't be found.
std::unique_ptr<cmr::ZorvTables> cmr_make_zorv_tables(const cmr::DiscSource& source);
