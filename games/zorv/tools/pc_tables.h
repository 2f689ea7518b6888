// The tables of the common module as the game on this computer has them, with and without the changes of mods.
#pragma once

#include "games/zorv/port/common_module.h"
#include "games/zorv/tools/tool.h"

namespace zorv::tools {

inline constexpr const char* kCommonArchive = "common.fsys";
inline constexpr const char* kCommonModule = "common_rel";

// Returns nothing, and counts a failed check, when the module can't be converted.
std::optional<ZORVCommonTables> Convert(Tool& tool, base::ByteView module);

// The number that the tables hold under that name; 0 without one.
std::uint32_t NumberNamed(const ZORVCommonTables& tables, std::string_view name);

// Compares two conversions number by number: they may differ only where the changes say so.
void ComparePcTables(Tool& tool, const engine::mods::DataCatalog& catalog, const ZORVCommonTables& reference,
                     const ZORVCommonTables& modded, const std::vector<engine::mods::DataChange>& changes,
                     const std::string& label);

} // namespace zorv::tools
