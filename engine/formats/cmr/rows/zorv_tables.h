// The game's own tables and name lists, as the pack's builders read them.
#pragma once

#include <cstdint>
#include <string>
#include <utility>
#include <vector>

namespace cmr {

struct ZorvField {
  std::string name;
  std::vector<std::int32_t> values;

  bool operator==(const ZorvField&) const = default;
};

// Only one thread may use these tables.
class ZorvTables {
public:
  using Names = std::vector<std::pair<int, std::string>>;

  virtual ~ZorvTables() = default;

  // Gives numbers and names without the white space around them; empty names are left out. Throws `Fail` for an unknown
  // list.
  virtual Names names(const std::string& list) = 0;
  // Gives false, and changes nothing, when the disc has no such row.
  virtual bool row(const std::string& table, std::uint32_t index, std::string& name,
                   std::vector<ZorvField>& fields) = 0;
};

// Gives the first value of a field. Throws `Fail` when the row or the field isn't there.
int table_value(ZorvTables& tables, const std::string& table, int index, const std::string& field);

inline constexpr int kPortMachines = 58, kPortTutors = 12;

// The moves of the game's own machines; none on a disc where their table can't be found.
std::vector<int> port_machine_moves(ZorvTables& tables);
std::vector<int> port_tutor_moves(ZorvTables& tables);

} // namespace cmr
