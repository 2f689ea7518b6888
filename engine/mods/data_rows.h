// Finds the rows of the game's tables by every name that data files may use, also the rows that mods add.
#pragma once

#include "engine/mods/data_entries.h"
#include "engine/mods/labels.h"

#include <deque>
#include <optional>
#include <unordered_map>

namespace engine::mods {

class DataRows {
public:
  DataRows(const DataCatalog& catalog, DataEntries& entries) : catalog_(catalog), entries_(entries) {}

  // Gives a new row the table's next place and number. Null when there is none left.
  AddedRow* Add(const DataTable& table, const DataModFile& file, const std::string& name, const std::string& label);
  // Finds a row that a mod added; null for the disc's own rows and for those that don't exist.
  AddedRow* Added(const DataTable& table, std::uint32_t row);
  bool HasLabel(const std::string& label) const { return by_label_.contains(label); }

  // Finds the place of the row that `name` means: a number, a label, or the row's name. Rows that the mod itself adds
  // come first. Nothing, with a reason, when there is no such row or more than one.
  std::optional<std::uint32_t> FindRow(const DataTable& table, const std::string& name, const std::string& mod,
                                       std::string& why);
  // Finds the row that a new one starts from, like `FindRow`. A name never means a row that hasn't got its content yet.
  std::optional<std::uint32_t> FindSource(const DataTable& table, const std::string& name, const std::string& mod,
                                          std::string& why);
  // Finds the number by which the game calls a row, like `FindRow`, for a value that belongs to a name list.
  std::optional<std::uint32_t> FindNumber(const std::string& list, const std::string& name, const std::string& mod,
                                          std::string& why);

  std::vector<AddedRow> Take();

private:
  using Numbers = std::vector<std::uint32_t>;
  using Names = std::unordered_map<std::string, Numbers>;
  struct TableRows {
    std::vector<AddedRow*> rows;
    std::uint32_t next_number = 0;
    std::unordered_map<std::string, std::vector<AddedRow*>> names;
  };

  TableRows& RowsOf(const DataTable& table);
  std::uint32_t FirstFreeNumber(const DataTable& table);
  const Names& NamesOf(const std::string& list);
  const DataTable* TableOfKind(const std::string& kind) const;
  std::optional<std::uint32_t> FindLabel(const std::string& text, const std::string& kind, std::string& why);
  std::optional<std::uint32_t> RowOfNumber(const DataTable& table, std::uint32_t number);
  std::optional<std::uint32_t> FindPlace(const DataTable& table, const std::string& name, const std::string& mod,
                                         bool only_made, std::string& why);
  // Looks among the names of the list and these added rows.
  std::optional<std::uint32_t> FindName(const std::string& list, const std::vector<const AddedRow*>& added,
                                        std::uint32_t AddedRow::*number_of, const std::string& name,
                                        const std::string& mod, std::string& why);
  std::vector<const AddedRow*> AddedNamed(const DataTable* table, const std::string& name, bool only_made);

  const DataCatalog& catalog_;
  DataEntries& entries_;
  std::deque<AddedRow> added_;
  std::map<const DataTable*, TableRows> tables_;
  std::map<std::string, AddedRow*> by_label_;
  std::map<std::string, Names> lists_;
  std::map<std::string, BaseLabels> base_labels_;
};

// Reads "#12", "12" or "0x0C".
std::optional<std::uint32_t> ParseRowNumber(std::string_view text);

} // namespace engine::mods
