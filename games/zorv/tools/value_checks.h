// Proves that the numbers which data mods set arrive: in the changed archive entries and in the tables made from them.
#pragma once

#include "games/zorv/tools/tool.h"

namespace zorv::tools {

// The content of entries by archive and entry.
using ChangedEntries = std::map<std::pair<std::string, std::string>, base::Bytes>;

// Maps table, row and field to the field's values.
using ValueTable = std::map<std::string, std::map<std::uint32_t, std::map<std::string, std::vector<std::uint32_t>>>>;

// A data file that sets these values.
std::string JsonOf(const ValueTable& values);

// A single element of a field as a field of its own; nothing when no element is what the change says.
std::optional<engine::mods::DataField> FindChangedElement(const engine::mods::DataTable& table,
                                                          const engine::mods::DataChange& change);

// The row's bytes in the entry; none when the entry ends before.
base::ByteView RowIn(const base::Bytes& entry, const engine::mods::DataPlace& place,
                     const engine::mods::DataTable& table, std::uint32_t row);

// Checks that the changed entries hold every number that was set.
void CheckDiscSide(Tool& tool, const engine::mods::DataCatalog& catalog, const ChangedEntries& changed,
                   const std::vector<engine::mods::DataChange>& changes);

} // namespace zorv::tools
