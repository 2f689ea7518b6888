// Describes the game's tables, names and texts as data mods see them, and applies the mods' data files to them.
#pragma once

#include "base/bytes.h"
#include "engine/mods/message.h"

#include <cstdint>
#include <functional>
#include <map>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace engine::mods {

// Reads an entry of one of the disc's archives; false when there is none. The archive `kProgramArchive` is the main
// program, and the entry's name then means nothing.
using EntryReader = std::function<bool(const std::string& archive, const std::string& entry, base::Bytes& out)>;
inline constexpr std::string_view kProgramArchive = "<program>";

struct DataPlace {
  std::string archive;
  std::string entry;
  std::uint32_t offset = 0; // where row 0 begins
};

// Values in the game's tables are big-endian.
struct DataField {
  std::string name;
  std::uint8_t width = 0;   // bytes of one element
  std::uint32_t offset = 0; // where it begins in the row
  std::uint32_t count = 1;  // how many elements it has
  std::uint32_t stride = 0; // from one element to the next; 0 is the width
  std::uint8_t bit_offset = 0;
  std::uint8_t bit_count = 0; // 0 when it takes the whole element
  bool editable = true;
  bool text = false; // its values are the numbers of message texts
  std::string names; // the name list of its values, or empty
  std::string help;

  std::uint32_t ElementOffset(std::uint32_t index) const { return offset + index * (stride == 0 ? width : stride); }
};

struct DataTable {
  std::string name;
  std::vector<std::string> other_names;
  std::vector<DataPlace> places; // all of these hold the same rows; there are none when this disc lacks the table
  std::uint32_t row_size = 0;
  std::uint32_t row_count = 0; // the disc's own rows
  std::vector<DataField> fields;
  std::string names; // the name list of its rows, or empty

  bool grows = false;                // mods may add rows
  bool stands_in = false;            // for a disc that isn't there: row 0 is any row that a new one copies
  bool outside_common_rel = false;   // the conversion of the common module doesn't take added rows
  std::string kind;                  // the kind in its rows' labels, such as "species"; empty when they have none
  std::vector<std::string> settings; // what an added row may say beside its fields
  // The game usually calls a row by its place. Where it doesn't, one of these tells the number.
  std::string number_field; // the field that holds the row's own number
  std::string number_table; // the table whose rows are the numbers; its only field holds the place
};

struct NameList {
  struct Entry {
    std::string name;
    std::uint32_t number = 0;
  };

  std::string name;
  std::vector<Entry> entries;
  std::vector<std::string> checks; // by position; such a text tells whether the name of its entry is right
};

// The message banks that data files may change. A bank begins at its place; other content may follow it.
struct TextStore {
  std::vector<DataPlace> places;
  // Reads the text of a message; false when the bank doesn't hold it.
  std::function<bool(base::ByteView bank, std::uint32_t message, std::string& text)> read;
  // Puts new texts into the bank, which holds all these messages. The bank may become longer unless its size is fixed.
  // When it can't take them, it stays as it is, and the result is false with a reason.
  std::function<bool(base::Bytes& bank, const std::map<std::uint32_t, std::string>& texts, bool fixed_size,
                     std::string& error)>
      write;
  // Tells whether the game can show a text; if not, `why` says what is wrong with it.
  std::function<bool(std::string_view text, std::string& why)> check;
  // The codes of the languages, such as "fr", in which new rows can have texts of their own.
  std::vector<std::string> languages;
};

struct DataCatalog {
  std::vector<DataTable> tables;
  std::vector<NameList> lists;
  TextStore texts;
  // Message texts that mods add are in this group: their ids are this, shifted left by 20 bits, and a running number.
  std::uint32_t added_text_base = 0;

  // Finds a table by its name, or else by another of its names, whatever the case of the letters; null when there is
  // none.
  const DataTable* FindTable(std::string_view name) const;
  // Takes only the exact name.
  const NameList* FindList(std::string_view name) const;
};

// Names with the same key are the same name: only small letters, digits and bytes beyond ASCII count.
std::string NameKey(std::string_view name);

// Reads an element of a field of that row. Of a field wider than four bytes only the last four count.
std::uint32_t ReadDataField(base::ByteView row, const DataField& field, std::uint32_t index);

// Gives the highest value that an element can hold.
std::uint32_t HighestValue(const DataField& field);

// Leaves the bits beyond the field as they are, and a row that is too short.
void WriteDataField(std::span<std::uint8_t> row, const DataField& field, std::uint32_t index, std::uint32_t value);

// One JSON file of data changes.
struct DataModFile {
  std::string mod;
  std::string mod_name;
  std::string name; // "data/" and the path below it
  std::string text;
  bool generated = false; // made by the suite, not by the mod
  std::string label_namespace;
};

// A number that a data file set.
struct DataChange {
  std::string table;
  std::uint32_t row = 0;
  std::string row_name;
  std::string field;
  std::uint32_t offset = 0; // where the changed bytes begin in the row
  std::uint8_t width = 0;
  std::uint8_t bit_offset = 0;
  std::uint8_t bit_count = 0;
  std::uint32_t old_value = 0; // the disc's own
  std::uint32_t new_value = 0;
  std::string mod;
  std::string where; // the file and line, as "data/moves.json line 3"
};

// A message text that a data file set.
struct TextChange {
  std::uint32_t message = 0;
  std::string mod;
  std::string where;
};

// A row that a mod added to a table.
struct AddedRow {
  std::string table;
  std::uint32_t id = 0;      // the row's number as the game sees it
  std::uint32_t row = 0;     // its place in the table
  std::uint32_t copy_of = 0; // the game's own row that it started from
  std::string name;
  std::string mod;
  std::string mod_name;
  std::string where;
  base::Bytes bytes;
  std::map<std::string, std::string> settings; // what the table itself can't hold, such as "model" and "cry"
  std::string label;
  bool generated = false;          // made by the suite, so it tells nothing about the mod's own rows
  bool outside_common_rel = false; // the conversion of the common module doesn't take rows of this table
};

// A message text that came with an added row.
struct AddedText {
  std::uint32_t message = 0;
  std::string text;
  std::map<std::string, std::string> other_languages; // by the languages' codes, such as "fr"
  std::string mod;
  std::string used_for;
};

struct DataApplyResult {
  // Holds the whole new content of each entry in which the files set something, by archive and entry.
  std::map<std::pair<std::string, std::string>, base::Bytes> entries;
  std::vector<DataChange> changes;
  std::vector<TextChange> text_changes;
  std::vector<AddedRow> added_rows;
  std::vector<AddedText> added_texts;
};

// Applies the files in their order: a later one wins. What can't be used is left out with a message. After `stop` has
// said so, the result is empty.
DataApplyResult ApplyDataMods(const DataCatalog& catalog, const std::vector<DataModFile>& files,
                              const EntryReader& read_entry, std::vector<Message>& messages,
                              const std::function<bool()>& stop = {});

// Writes the rows that mods added and the numbers they have, as JSON.
std::string AddedRowsJson(const std::vector<AddedRow>& rows);

} // namespace engine::mods
