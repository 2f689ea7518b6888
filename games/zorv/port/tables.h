// The converted tables by name, and how they get longer.
#pragma once

#include "games/zorv/port/common_module.h"
#include "games/zorv/port/module.h"

#include <optional>
#include <string>
#include <string_view>

namespace zorv::port {

inline constexpr std::string_view kNumberSuffix = "_number";

// The first entry of that name, or null.
ZORVCommonTable* GlobalNamed(ZORVCommonTables& tables, std::string_view name);

// The row count that belongs to a table; null when the module has none.
std::uint32_t* CountOf(ZORVCommonTables& tables, const std::string& table);

// Allocates memory for records, all zero and never null.
std::uint8_t* AllocateRecords(const DataTableDesc& table, std::uint64_t count);

// A table that can take more rows.
struct GrowingTable {
  const DataTableDesc* description = nullptr;
  const TableStore* store = nullptr;
  ZORVCommonTable* entry = nullptr;
  std::uint32_t* count = nullptr;

  // Returns nothing when the module doesn't have the table, its count, or a description of it.
  static std::optional<GrowingTable> Find(const Module& module, ZORVCommonTables& tables, const std::string& name);

  // Allocates that many records, with copies of the present ones in front.
  std::uint8_t* CopyRecords(std::uint64_t new_count) const;

  // Converts a console row with the addresses of the disc's row `copy_of`. Returns how many address fields failed.
  std::uint32_t ConvertRow(const Module& module, const std::uint8_t* row, std::uint32_t copy_of,
                           std::uint8_t* record) const;

  // Puts these records in place of the table's own. The log names `who` asked for them.
  void Replace(std::uint8_t* records, std::uint32_t new_count, const char* who) const;
};

} // namespace zorv::port
