// The commands that list what data mods can change. They return the program's exit code.
#pragma once

#include "games/zorv/tools/tool.h"

namespace zorv::tools {

int ListTables(const engine::mods::DataCatalog& catalog);
int ListFields(const engine::mods::DataCatalog& catalog, const char* table);
int ShowEntry(Tool& tool, const engine::mods::DataCatalog& catalog, const char* table, const std::string& entry);
int ShowRange(Tool& tool, const engine::mods::DataCatalog& catalog, const char* table, int first, int last);
int ListLabels(const engine::mods::DataCatalog& catalog, const char* list);
int ShowNames(const engine::mods::DataCatalog& catalog, const char* list);
int ListEffects(Tool& tool); // the disc's sound effects with their samples
int ShowTexts(Tool& tool, const engine::mods::DataCatalog& catalog, std::uint32_t first, std::uint32_t last);

// Returns "12", or "12 (Name)" when the field's values have names.
std::string ValueText(const engine::mods::DataCatalog& catalog, const engine::mods::DataField& field,
                      std::uint32_t value);

} // namespace zorv::tools
