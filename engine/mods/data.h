// The game's tables, names and texts as data mods see them, and the step that applies the mods' data files to them.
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
  std::uint32_t offset = 0; // of row 0
};

// Values are big-endian.
struct DataField {
  std::string name;
  std::uint8_t width = 0;   // bytes of one element
  std::uint32_t offset = 0; // in the row
  std::uint32_t count = 1;  // elements
  std::uint32_t stride = 0; // from element to element; 0 is the width
  std::uint8_t bit_offset = 0;
  std::uint8_t bit_count = 0; // 0 is the whole element
  bool editable = true;
  bool text = false; // its values are the numbers of message texts
  std::string names; // the name list of its values, or empty
  std::string help;

  std::uint32_t ElementOffset(std::uint32_t index) const { return offset + index * (stride == 0 ? width : stride); }
};

struct DataTable {
  std::string name;
  std::vector<std::string> other_names;
  std::vector<DataPlace> places; // the same rows in each; none when this disc lacks the table
  std::uint32_t row_size = 0;
  std::uint32_t row_count = 0; // the disc's own rows
  std::vector<DataField> fields;
  std::string names; // the name list of its rows, or empty

  bool grows = false;                // mods may add rows
  bool stands_in = false;            // for one of a disc that isn't there: its row 0 is any row that a new one copies
  bool outside_common_rel = false;   // the conversion of the common module doesn't take added rows
  std::string kind;                  // of its rows' labels, such as "species"; empty when they have none
  std::vector<std::string> settings; // what an added row may say beside its fields
  // By which number the game calls a row. Usually that is its place; else one of these is set.
  std::string number_field; // holds the row's own number
  std::string number_table; // whose rows are the numbers, and whose only field holds the place
};

struct NameList {
  struct Entry {
    std::string name;
    std::uint32_t number = 0;
  };

  std::string name;
  std::vector<Entry> entries;
  std::vector<std::string> checks; // a text for some of the entries, by position, that tells whether the name is right
};

// The message banks that data files may change. A bank begins at its place; other content may follow it.
struct TextStore {
  std::vector<DataPlace> places;
  // The text of a message; false when the bank doesn't hold it.
  std::function<bool(base::ByteView bank, std::uint32_t message, std::string& text)> read;
  // Puts new texts into the bank, which holds all these messages. It may become longer unless its size is fixed. False,
  // with a reason, leaves it as it is.
  std::function<bool(base::Bytes& bank, const std::map<std::uint32_t, std::string>& texts, bool fixed_size,
                     std::string& error)>
      write;
  // Whether the game can show a text; if not, `why` says what is wrong with it.
  std::function<bool(std::string_view text, std::string& why)> check;
  // Codes of those in which texts of new rows can be told apart, such as "fr".
  std::vector<std::string> languages;
};

struct DataCatalog {
  std::vector<DataTable> tables;
  std::vector<NameList> lists;
  TextStore texts;
  // The group of the message texts that mods add: their ids are this, shifted left by 20 bits, and a running number.
  std::uint32_t added_text_base = 0;

  // By name, else by another name, whatever the case of its letters; null when there is none.
  const DataTable* FindTable(std::string_view name) const;
  // By its exact name.
  const NameList* FindList(std::string_view name) const;
};

// Names with the same key are the same name: only small letters, digits and bytes beyond ASCII count.
std::string NameKey(std::string_view name);

// An element of a field of that row. Of a field wider than four bytes only the last four count.
std::uint32_t ReadDataField(base::ByteView row, const DataField& field, std::uint32_t index);

// The highest value that an element can hold.
std::uint32_t HighestValue(const DataField& field);

// Bits beyond the field's stay as they are, and so does a row that is too short.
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
  std::uint32_t offset = 0; // of the changed bytes in the row
  std::uint8_t width = 0;
  std::uint8_t bit_offset = 0;
  std::uint8_t bit_count = 0;
  std::uint32_t old_value = 0; // the disc's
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
  std::map<std::string, std::string> other_languages; // by their codes, such as "fr"
  std::string mod;
  std::string used_for;
};

struct DataApplyResult {
  // The whole new content of each entry in which the files set something, by archive and entry.
  std::map<std::pair<std::string, std::string>, base::Bytes> entries;
  std::vector<DataChange> changes;
  std::vector<TextChange> text_changes;
  std::vector<AddedRow> added_rows;
  std::vector<AddedText> added_texts;
};

// Applies the files in their order: a later one wins. What can't be used is left out with a message. Once `stop` says
// so, nothing comes of it.
DataApplyResult ApplyDataMods(const DataCatalog& catalog, const std::vector<DataModFile>& files,
                              const EntryReader& read_entry, std::vector<Message>& messages,
                              const std::function<bool()>& stop = {});

// The rows that mods added and the numbers they have, as JSON.
std::string AddedRowsJson(const std::vector<AddedRow>& rows);

} // namespace engine::mods
