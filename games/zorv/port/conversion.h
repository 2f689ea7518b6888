// The steps of the common module's conversion. Each that can fail leaves a sentence in `error`.
#pragma once

#include "games/zorv/port/module.h"
#include "games/zorv/port/tables.h"

namespace zorv::port {

// Takes all steps. Without mods, the tables are those of the module alone.
bool Convert(base::ByteView module, bool with_mods, ZORVCommonTables& out, std::string& error);

// Adds the rows of the pack of extra creatures.
bool ApplyExtraRows(const Module& module, ZORVCommonTables& tables, std::string& error);

// Adds the rows of data mods.
bool ApplyAddedRows(const Module& module, ZORVCommonTables& tables, std::string& error);

// Puts the people of mods into the rooms. The module's addresses must be in place.
bool ApplyFloorChars(const Module& module, ZORVCommonTables& tables, std::string& error);

// Gives the derived game's module to whoever wants it as the console would have it in memory.
void HandOverTessivImage(const Module& module);

} // namespace zorv::port
