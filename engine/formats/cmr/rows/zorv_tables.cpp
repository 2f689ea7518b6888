#include "engine/formats/cmr/rows/zorv_tables.h"

#include "engine/formats/cmr/fail.h"

#include <algorithm>
#include <optional>

namespace cmr {
namespace {

// Gives nothing when the row isn't there.
std::optional<int> first_value(ZorvTables& tables, const std::string& table, int index, const std::string& field) {
  std::string name;
  std::vector<ZorvField> fields;
  if (!tables.row(table, static_cast<std::uint32_t>(index), name, fields)) return std::nullopt;
  const auto found = std::ranges::find(fields, field, &ZorvField::name);
  if (found == fields.end() || found->values.empty()) throw Fail("ZORV's " + table + " has no field " + field);
  return found->values.front();
}

std::vector<int> column(ZorvTables& tables, const std::string& table, const std::string& field, int rows) {
  std::vector<int> values;
  for (int i = 0; i < rows; ++i) {
    const std::optional<int> value = first_value(tables, table, i, field);
    if (!value) throw Fail("ZORV has no " + table + " entry " + std::to_string(i));
    values.push_back(*value);
  }
  return values;
}

} // namespace

int table_value(ZorvTables& tables, const std::string& table, int index, const std::string& field) {
  const std::optional<int> value = first_value(tables, table, index, field);
  if (!value) throw Fail("ZORV's " + table + " has no entry " + std::to_string(index));
  return *value;
}

std::vector<int> port_machine_moves(ZorvTables& tables) {
  if (!first_value(tables, "tm_moves", 0, "wazaID")) return {};
  return column(tables, "tm_moves", "wazaID", kPortMachines);
}

std::vector<int> port_tutor_moves(ZorvTables& tables) { return column(tables, "wazaoshie_data", "id", kPortTutors); }

} // namespace cmr
