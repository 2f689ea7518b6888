// Keeps what data files set in the disc's own tables and message banks. The last one to set something wins.
#pragma once

#include "engine/mods/data_entries.h"

#include <tuple>

namespace engine::mods {

class DataChanges {
public:
  DataChanges(const DataCatalog& catalog, DataEntries& entries) : catalog_(catalog), entries_(entries) {}

  void SetNumber(const DataTable& table, std::uint32_t row, const DataField& field, std::uint32_t element,
                 std::uint32_t value, const DataModFile& file, const std::string& where);
  // False when no bank holds the message.
  bool SetText(std::uint32_t message, const std::string& text, const DataModFile& file, const std::string& where);

  // Writes the texts, hands over the changes and says where mods overruled each other.
  void Finish(DataApplyResult& result, std::vector<Message>& messages);

private:
  struct Number {
    const DataTable* table = nullptr;
    DataField element; // only the element that was changed
    const DataModFile* file = nullptr;
    DataChange change;
  };
  struct Text {
    std::string text;
    const DataModFile* file = nullptr;
    std::string where;
  };
  struct Clashes {
    std::size_t count = 0;
    std::string first;
  };

  void NoteClash(const DataModFile& earlier, const DataModFile& later, const std::string& what);
  std::string RowName(const DataTable& table, std::uint32_t row);
  base::ByteView Bank(const DataPlace& place);
  void WriteTexts(DataApplyResult& result, std::vector<Message>& messages);

  const DataCatalog& catalog_;
  DataEntries& entries_;
  std::vector<Number> numbers_;
  std::map<std::tuple<const DataTable*, std::uint32_t, std::uint32_t, std::uint8_t>, std::size_t> number_at_;
  std::map<std::uint32_t, Text> texts_;
  std::map<std::pair<std::string, std::string>, Clashes> clashes_; // by the names of the earlier and the later mod
  std::map<const DataTable*, std::map<std::uint32_t, std::string>> row_names_;
};

} // namespace engine::mods
