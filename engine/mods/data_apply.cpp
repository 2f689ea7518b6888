/*
 * Turns JSON data files into new table rows, changed numbers and changed texts, with a message for
 * what it can't use. The first round only reserves numbers and labels for added rows; the second
 * fills those rows and then handles the blocks for tables and messages. Values for the disc's own
 * rows go through the change recorder, while values for added rows are written into the bytes that
 * those rows carry. Both rounds share the row registry, so a file can name a row that a later file
 * adds. The results are collected after the last file, and a stop at any point gives an empty
 * result instead.
 */
#include "base/text.h"
#include "engine/i18n/i18n.h"
#include "engine/json/json.h"
#include "engine/mods/data_changes.h"
#include "engine/mods/data_rows.h"

#include <algorithm>

namespace engine::mods {
namespace {

using base::Fmt;
using i18n::Tr;

constexpr std::size_t kMostProblems = 20; // problems of one file that are told one by one
// Leaves room for 1,048,576 added texts. With a group of 3, the sixth text gets 3 << 20 | 5, which
// is 0x300005.
constexpr std::uint32_t kTextNumberBits = 20;

// Keys that are empty or begin with "_" are notes to the reader of the file. This holds at each
// level that ForEachMember goes over, so a row or field of such a name is skipped without a
// message. The test for empty comes first because front() needs a character.
bool IsComment(const std::string& key) { return key.empty() || key.front() == '_'; }

// Calls `use(key, value)` for each member in the order of the file.
void ForEachMember(const json::Value& object, const auto& use) {
  // The order comes from `keys`; `members` only serves to look the values up. Each key must be in
  // `members`, as the result of find() isn't tested. Both rounds depend on getting the same order
  // here.
  for (const std::string& key : object.keys) {
    if (!IsComment(key)) use(key, object.members.find(key)->second);
  }
}

// Bundles what is needed to fill one added row. `description` points into the root of the
// document, so a NewRow may not outlive the document's turn.
struct NewRow {
  const DataTable* table = nullptr;
  const json::Value* description = nullptr;
  AddedRow* row = nullptr;
};

// The rows that a file adds to a table, in the file's order. A row that found no room is null.
struct NewRows {
  // The second round looks the block up again by this name. The table's own name wouldn't do,
  // since a file may use one of the table's other names.
  std::string table_name; // as the file has it
  const DataTable* table = nullptr;
  // Nulls stay in the list so that its positions match the members of the block; Apply walks both
  // side by side.
  std::vector<AddedRow*> rows{};
};

// What is kept of a file between the rounds: the rows it added and its count of problems, but not
// its parsed values.
struct Document {
  const DataModFile* file = nullptr;
  json::Value root{}; // filled only while the file has its turn
  std::vector<NewRows> new_rows{};
  // Runs on through both rounds and also counts the problems that are no longer told.
  std::size_t problems = 0;
};

// A value that has passed the checks of ValuesOf and can be written as it is. It points to a field
// of the catalog and not into the JSON, so it can wait in early_sets_ after the file's values are
// gone.
struct ElementValue {
  const DataField* field = nullptr;
  std::uint32_t element = 0;
  std::uint32_t value = 0;
};

// Goes over the files twice: first every added row gets its number, so that any file can name it, then all is set. Each
// round reads the files anew: as values, all of them together could take gigabytes.
class Applier {
public:
  // rows_ and changes_ are both given entries_, so entries_ has to be declared before them:
  // members are built in the order of their declaration. `messages` and `stop` are held by
  // reference and must outlive the object.
  Applier(const DataCatalog& catalog, const EntryReader& read_entry, std::vector<Message>& messages,
          const std::function<bool()>& stop)
      : catalog_(catalog), entries_(read_entry), rows_(catalog, entries_), changes_(catalog, entries_),
        messages_(messages), stop_(stop) {}

  DataApplyResult Run(const std::vector<DataModFile>& files);

private:
  // Once true, it stays true and stop_ isn't asked again. The loops rely on this: they merely
  // return early, and Run still finds the stop at its next check. An empty stop_ never stops
  // anything.
  bool IsStopped() { return is_stopped_ = is_stopped_ || (stop_ && stop_()); }
  void Complain(Document& document, const json::Value& place, const std::string& what);
  bool Read(Document& document);

  const DataTable* FindTable(Document& document, const std::string& name, const json::Value& value);
  void AddRows(Document& document);
  std::string LabelOf(Document& document, const DataTable& table, const std::string& name, const json::Value& row);

  void Apply(Document& document);
  void FillRow(Document& document, const NewRow& added);
  bool CopyRow(Document& document, const NewRow& added);
  std::map<std::string, AddedText> ReadRowTexts(Document& document, const json::Value& texts);
  void SetRowTexts(Document& document, const NewRow& added, const json::Value& texts);
  void SetSetting(Document& document, const NewRow& added, const std::string& key, const json::Value& value);
  void SetTable(Document& document, const DataTable& table, const json::Value& rows);
  void SetInAddedRow(AddedRow& row, const ElementValue& set);
  void SetTexts(Document& document, const json::Value& texts);
  bool CheckText(Document& document, const std::string& name, const json::Value& value);

  std::vector<ElementValue> ValuesOf(Document& document, const DataTable& table, const std::string& key,
                                     const json::Value& value);
  bool ValueOf(Document& document, const DataField& field, const json::Value& value, std::uint32_t& out);

  const DataCatalog& catalog_;
  DataEntries entries_;
  DataRows rows_;
  DataChanges changes_;
  std::vector<Message>& messages_;
  const std::function<bool()>& stop_;
  bool is_stopped_ = false;
  // The position of a text in this list is the running number in its message id, so nothing may be
  // removed or reordered before Run hands the list over.
  std::vector<AddedText> added_texts_;
  // Files may set something in rows of later files, which have no content to hold it yet. It waits here.
  std::map<const AddedRow*, std::vector<ElementValue>> early_sets_;
};

std::string Where(const Document& document, const json::Value& value) {
  return Fmt("%s line %zu", document.file->name.c_str(), value.line);
}

// Counts before it decides, so the count goes on after the limit. With 23 problems, 20 are told
// here and Apply closes with "3 more".
void Applier::Complain(Document& document, const json::Value& place, const std::string& what) {
  if (++document.problems > kMostProblems) return;
  messages_.push_back({Message::Problem, Fmt(Tr("The mod \"%s\", %s: %s."), document.file->mod_name.c_str(),
                                             Where(document, place).c_str(), what.c_str())});
}

// Used in both rounds on the same text. A file that fails in the first round is dropped by Run, so
// its message isn't given twice.
bool Applier::Read(Document& document) {
  json::Reader reader{document.file->text};
  if (!reader.Document(document.root)) {
    messages_.push_back(
        {Message::Problem, Fmt(Tr("The mod \"%s\": %s is not valid JSON, so nothing of it is used (%s)."),
                               document.file->mod_name.c_str(), document.file->name.c_str(), reader.error.c_str())});
    return false;
  }
  if (document.root.kind != json::Value::Object) {
    Complain(document, document.root, Tr("a data file must be one { ... } block with tables in it"));
    return false;
  }
  const json::Value* format = json::Find(document.root, "format");
  // A file without "format" is accepted, and so is 1. The number 2 is refused, and so is a format
  // that isn't a number, such as "1" in quotes.
  if (format != nullptr && (format->kind != json::Value::Number || format->number > 1)) {
    Complain(document, *format, Tr("\"format\" says that the file is made for a newer version; nothing of it is used"));
    return false;
  }
  return true;
}

// Besides finding the table, this makes sure that the value is a block, so callers can go over its
// members at once. On null the complaint has already been made, and the caller just moves on.
const DataTable* Applier::FindTable(Document& document, const std::string& name, const json::Value& value) {
  const DataTable* table = catalog_.FindTable(name);
  if (table == nullptr) {
    Complain(document, value, Fmt(Tr("the game has no table \"%s\""), name.c_str()));
  } else if (!entries_.Holds(*table)) {
    Complain(document, value, Fmt(Tr("this disc has no table \"%s\" that can be read"), name.c_str()));
  } else if (value.kind != json::Value::Object) {
    Complain(document, value, Fmt(Tr("\"%s\" must be a { ... } block"), name.c_str()));
  } else {
    return table;
  }
  return nullptr;
}

// A row that can't be made takes its number all the same: mods count on the numbers of the rows behind it.
void Applier::AddRows(Document& document) {
  // Only the number, the label and the place in the file are settled here. The bytes of the rows
  // stay empty until FillRow, and the rest of the code takes empty bytes to mean "not filled yet".
  const json::Value* add = json::Find(document.root, "add");
  if (add == nullptr) return;
  if (add->kind != json::Value::Object)
    return Complain(document, *add, Tr("\"add\" must be a { ... } block of tables"));
  ForEachMember(*add, [&](const std::string& table_name, const json::Value& rows) {
    const DataTable* table = FindTable(document, table_name, rows);
    if (table == nullptr) return;
    if (!table->grows) {
      return Complain(document, rows, Fmt(Tr("no rows can be added to the table \"%s\""), table_name.c_str()));
    }
    // The reference points into new_rows and holds only until the next table is appended. The
    // inner loop appends to `added.rows` alone, so it stays valid there.
    NewRows& added = document.new_rows.emplace_back(NewRows{table_name, table});
    ForEachMember(rows, [&](const std::string& name, const json::Value& description) {
      // A stop leaves `rows` shorter than the block in the file. Apply would then step past its
      // end, but Run returns before the second round.
      if (IsStopped()) return;
      // The label is worked out before Add runs, so the search for a label already in use can't
      // meet this same row.
      AddedRow* row = rows_.Add(*table, *document.file, name, LabelOf(document, *table, name, description));
      added.rows.push_back(row);
      if (row == nullptr) {
        return Complain(document, description, Fmt(Tr("the table \"%s\" has no room for more"), table_name.c_str()));
      }
      row->where = Where(document, description);
    });
  });
}

// The label is made of the table's kind, the file's namespace and the slug of the row's name.
// "label" can replace the last two: "other/fox" replaces both, "fox" only the name, and "other/"
// only the namespace. An empty result means that the row has no label; the row itself is added all
// the same.
std::string Applier::LabelOf(Document& document, const DataTable& table, const std::string& name,
                             const json::Value& row) {
  Label label = {table.kind, document.file->label_namespace, Slugify(name)};
  const json::Value* given = json::Find(row, "label");
  if (given != nullptr && given->kind == json::Value::String) {
    const std::size_t slash = given->text.find('/');
    if (slash != std::string::npos) label.ns = given->text.substr(0, slash);
    const std::string own_name = slash == std::string::npos ? given->text : given->text.substr(slash + 1);
    if (!own_name.empty()) label.name = own_name;
  }
  // Tables without a kind and files without a namespace have no labels, which is no problem to
  // tell.
  if (label.kind.empty() || label.ns.empty()) return {};

  Label checked;
  std::string error;
  if (label.ns == "base") {
    // HasLabel is asked only about a label that parses. From here on the error text alone decides,
    // so ParseLabel has to give a reason whenever it refuses.
    error = Tr("the namespace \"base\" belongs to the game's own rows");
  } else if (ParseLabel(label.Text(), checked, error) && rows_.HasLabel(label.Text())) {
    error = Fmt(Tr("another row has the label \"%s\""), label.Text().c_str());
  }
  if (error.empty()) return label.Text();
  Complain(document, row, Fmt(Tr("\"%s\" gets no label: %s"), name.c_str(), error.c_str()));
  return {};
}

// The file's added rows are filled before its other blocks, wherever "add" stands in the file.
// Table blocks of the same file therefore find these rows with content and overrule what their
// descriptions set.
void Applier::Apply(Document& document) {
  for (const NewRows& added : document.new_rows) {
    auto next = added.rows.begin();
    // The at() calls find their keys because the root was read again from the same text that gave
    // new_rows in the first round.
    ForEachMember(document.root.members.at("add").members.at(added.table_name),
                  [&](const std::string&, const json::Value& description) {
                    // The step to the next row comes before the tests. Otherwise a row that found
                    // no room would shift all the following descriptions onto the wrong rows.
                    AddedRow* const row = *next++;
                    if (row != nullptr && !IsStopped()) FillRow(document, {added.table, &description, row});
                  });
  }
  ForEachMember(document.root, [&](const std::string& key, const json::Value& value) {
    if (key == "add" || key == "format") return;
    if (key == "text") return SetTexts(document, value);
    if (const DataTable* table = FindTable(document, key, value)) SetTable(document, *table, value);
  });
  // Comes last, when the problems of both rounds have been counted.
  if (document.problems > kMostProblems) {
    messages_.push_back({Message::Problem, Fmt(Tr("The mod \"%s\", %s: %zu more problem(s) of this kind."),
                                               document.file->mod_name.c_str(), document.file->name.c_str(),
                                               document.problems - kMostProblems)});
  }
}

// Gives the row its first content and tells whether the source was usable. Even on false the row
// holds bytes, those of row #0, because its number is already taken and the table needs something
// in that place.
bool Applier::CopyRow(Document& document, const NewRow& added) {
  const json::Value* copy = json::Find(*added.description, "copy");
  // A number that isn't whole doesn't count as a source and ends in the same complaint as no
  // "copy" at all.
  const bool is_number = copy != nullptr && copy->kind == json::Value::Number && copy->integer;
  std::string why = Tr("it needs \"copy\": the row it starts from");
  std::optional<std::uint32_t> source;
  if (is_number || (copy != nullptr && copy->kind == json::Value::String)) {
    // The number 12 becomes "#12", so that numbers and names go through the same search.
    const std::string name = is_number ? Fmt("#%lld", static_cast<long long>(*copy->integer)) : copy->text;
    // For a table that stands in for another disc, any source that is given becomes row 0, and its
    // name isn't looked up.
    source = added.table->stands_in ? 0 : rows_.FindSource(*added.table, name, document.file->mod, why);
  }
  const AddedRow* added_source = source ? rows_.Added(*added.table, *source) : nullptr;
  // Rows are filled in order, so empty bytes mark a row whose turn is still to come, or the row
  // itself. There is nothing to copy from it yet.
  if (added_source != nullptr && added_source->bytes.empty()) {
    why = Fmt(Tr("\"%s\" is only added after it"), added_source->name.c_str());
    source.reset();
  }
  if (!source) {
    Complain(document, *added.description,
             Fmt(Tr("\"%s\" can't be made and stays a copy of row #0: %s"), added.row->name.c_str(), why.c_str()));
  }

  // `source` must be tested too: after the reset above, added_source still points to the row that
  // can't be used.
  if (source && added_source != nullptr) {
    added.row->bytes = added_source->bytes;
    // Hands on the origin instead of naming the added row. If A copies the game's row 25 and B
    // copies A, both have 25 here.
    added.row->copy_of = added_source->copy_of;
  } else {
    const base::ByteView bytes = entries_.Row(*added.table, source.value_or(0));
    added.row->bytes.assign(bytes.begin(), bytes.end());
    added.row->copy_of = source.value_or(0);
  }
  return source.has_value();
}

// The order of the steps decides who wins: the copied bytes, then the row's own number, then
// values from earlier files, and last the row's own description.
void Applier::FillRow(Document& document, const NewRow& added) {
  const bool is_sound = CopyRow(document, added);
  for (const DataField& field : added.table->fields) {
    // The copied bytes still hold the number of the source row, so it is replaced by the new row's
    // id.
    if (field.name == added.table->number_field) WriteDataField(added.row->bytes, field, 0, added.row->id);
  }
  // These were set by files that had their turn before this one. Writing them ahead of the
  // description keeps to the rule that the later file wins.
  for (const ElementValue& set : early_sets_[added.row]) {
    WriteDataField(added.row->bytes, *set.field, set.element, set.value);
  }
  // The description was meant for another source, so its fields, texts and settings aren't put
  // onto the copy of row #0.
  if (!is_sound) return;
  ForEachMember(*added.description, [&](const std::string& key, const json::Value& value) {
    if (key == "copy" || key == "label") return;
    if (key == "text") return SetRowTexts(document, added, value);
    const std::vector<std::string>& settings = added.table->settings;
    // Settings are looked for before fields, so a key that is both counts as a setting.
    if (std::find(settings.begin(), settings.end(), key) != settings.end()) {
      return SetSetting(document, added, key, value);
    }
    for (const ElementValue& set : ValuesOf(document, *added.table, key, value)) {
      WriteDataField(added.row->bytes, *set.field, set.element, set.value);
    }
  });
}

// Settings are kept as text whatever their kind in the file: 12 is stored as "12". Nothing here
// checks what they mean.
void Applier::SetSetting(Document& document, const NewRow& added, const std::string& key, const json::Value& value) {
  if (value.kind == json::Value::String) {
    added.row->settings[key] = value.text;
  } else if (value.kind == json::Value::Number && value.integer) {
    added.row->settings[key] = std::to_string(*value.integer);
  } else {
    Complain(document, value, Fmt(Tr("\"%s\" takes a text or a whole number"), key.c_str()));
  }
}

// `why` starts with the reason for a value that isn't a string; for a string, the catalog's check
// can put its own reason there. Without a check, any string is accepted.
bool Applier::CheckText(Document& document, const std::string& name, const json::Value& value) {
  std::string why = Tr("it needs its new text in quotes");
  if (value.kind == json::Value::String && (!catalog_.texts.check || catalog_.texts.check(value.text, why)))
    return true;
  Complain(document, value, Fmt(Tr("the text \"%s\" is not used: %s"), name.c_str(), why.c_str()));
  return false;
}

// Reads the texts of a row: "name" is the one in the disc's language, "name.fr" the French one.
std::map<std::string, AddedText> Applier::ReadRowTexts(Document& document, const json::Value& texts) {
  // Two passes, so that "name.fr" may stand before "name" in the file. The first takes keys
  // without a dot, the second hangs the other languages onto them. If "name" was refused,
  // "name.fr" is refused as well, for it has nothing to belong to.
  std::map<std::string, AddedText> read;
  ForEachMember(texts, [&](const std::string& key, const json::Value& value) {
    if (key.find('.') == std::string::npos && CheckText(document, key, value)) read[key].text = value.text;
  });
  ForEachMember(texts, [&](const std::string& key, const json::Value& value) {
    const std::size_t dot = key.find('.');
    if (dot == std::string::npos || !CheckText(document, key, value)) return;
    const auto text = read.find(key.substr(0, dot));
    if (text == read.end()) {
      return Complain(document, value,
                      Fmt(Tr("\"%s\" needs the text \"%s\" beside it"), key.c_str(), key.substr(0, dot).c_str()));
    }
    const std::string language = key.substr(dot + 1);
    const std::vector<std::string>& known = catalog_.texts.languages;
    if (std::find(known.begin(), known.end(), language) == known.end()) {
      return Complain(
          document, value,
          Fmt(Tr("\"%s\" is not used: the game's languages are %s"), key.c_str(), base::Join(known, ", ").c_str()));
    }
    text->second.other_languages[language] = value.text;
  });
  return read;
}

void Applier::SetRowTexts(Document& document, const NewRow& added, const json::Value& texts) {
  if (texts.kind != json::Value::Object) {
    return Complain(document, texts, Tr("\"text\" of a new row must be a { ... } block of texts"));
  }
  // The texts come from a map, so they get their numbers in the order of their names, not in that
  // of the file.
  for (auto& [name, text] : ReadRowTexts(document, texts)) {
    const auto& fields = added.table->fields;
    const auto field = std::find_if(fields.begin(), fields.end(),
                                    [&](const DataField& other) { return other.text && other.name == name; });
    if (field == fields.end()) {
      Complain(document, texts, Fmt(Tr("rows of \"%s\" have no text \"%s\""), added.table->name.c_str(), name.c_str()));
      continue;
    }
    // At 1,048,576 texts the next number would run into the bits of the group. The fields that are
    // left keep the message numbers they were copied with.
    if (added_texts_.size() >> kTextNumberBits != 0) return;
    text.message = catalog_.added_text_base << kTextNumberBits | static_cast<std::uint32_t>(added_texts_.size());
    text.mod = document.file->mod;
    text.used_for = Fmt("%s \"%s\" %s", added.table->name.c_str(), added.row->name.c_str(), name.c_str());
    // The row holds only the id of the message; the text itself travels in added_texts_.
    WriteDataField(added.row->bytes, *field, 0, text.message);
    added_texts_.push_back(text);
  }
}

// Empty bytes mean that FillRow hasn't had the row yet. A value written now would be lost to the
// copy, so it waits in early_sets_.
void Applier::SetInAddedRow(AddedRow& row, const ElementValue& set) {
  if (row.bytes.empty()) {
    early_sets_[&row].push_back(set);
  } else {
    WriteDataField(row.bytes, *set.field, set.element, set.value);
  }
}

// Names are looked up among the game's rows and the added ones alike, and the result decides the
// way: values for an added row go into its own bytes, while those for the disc's rows go to
// changes_ with the file and line they came from.
void Applier::SetTable(Document& document, const DataTable& table, const json::Value& rows) {
  ForEachMember(rows, [&](const std::string& name, const json::Value& fields) {
    if (IsStopped()) return;
    std::string why;
    const std::optional<std::uint32_t> row = rows_.FindRow(table, name, document.file->mod, why);
    if (!row) return Complain(document, fields, Fmt(Tr("in the table \"%s\", %s"), table.name.c_str(), why.c_str()));
    if (fields.kind != json::Value::Object) {
      return Complain(document, fields, Fmt(Tr("\"%s\" must be a { ... } block of fields"), name.c_str()));
    }
    AddedRow* const added = rows_.Added(table, *row);
    ForEachMember(fields, [&](const std::string& key, const json::Value& value) {
      for (const ElementValue& set : ValuesOf(document, table, key, value)) {
        if (added != nullptr) {
          SetInAddedRow(*added, set);
        } else {
          changes_.SetNumber(table, *row, *set.field, set.element, set.value, *document.file, Where(document, value));
        }
      }
    });
  });
}

// Changes messages that the game already has, so they are named by number alone. The texts of new
// rows take another way, through SetRowTexts.
void Applier::SetTexts(Document& document, const json::Value& texts) {
  if (texts.kind != json::Value::Object) {
    return Complain(document, texts, Tr("\"text\" must be a { ... } block of messages"));
  }
  ForEachMember(texts, [&](const std::string& key, const json::Value& value) {
    const std::optional<std::uint32_t> message = ParseRowNumber(key);
    if (!message) {
      return Complain(document, value,
                      Fmt(Tr("messages are named by number, like \"#1234\" (not \"%s\")"), key.c_str()));
    }
    if (!CheckText(document, key, value)) return;
    if (!changes_.SetText(*message, value.text, *document.file, Where(document, value))) {
      Complain(document, value, Fmt(Tr("the game has no message #%u that can be changed"), *message));
    }
  });
}

// Reads what a file sets: a field by its name, or one element of it as "name[2]".
std::vector<ElementValue> Applier::ValuesOf(Document& document, const DataTable& table, const std::string& key,
                                            const json::Value& value) {
  const auto find = [&](std::string_view name) {
    const auto found = std::find_if(table.fields.begin(), table.fields.end(),
                                    [&](const DataField& field) { return field.name == name; });
    return found == table.fields.end() ? nullptr : &*found;
  };
  const auto complain = [&](const std::string& what) {
    Complain(document, value, what);
    return std::vector<ElementValue>();
  };

  // The whole key is tried as a name first, and only then split. For "stats[2]" the bracket is at
  // 5 and the size is 8, so the name is "stats" and the index is the 8 - 5 - 2 = 1 character after
  // the bracket.
  const DataField* field = find(key);
  std::optional<std::uint32_t> element;
  const std::size_t bracket = key.rfind('[');
  if (field == nullptr && bracket != std::string::npos && key.back() == ']') {
    field = find(std::string_view(key).substr(0, bracket));
    element = ParseRowNumber(std::string_view(key).substr(bracket + 1, key.size() - bracket - 2));
    // An index that can't be read makes the whole key an unknown field.
    if (!element) field = nullptr;
  }
  if (field == nullptr) {
    return complain(Fmt(Tr("the table \"%s\" has no field \"%s\""), table.name.c_str(), key.c_str()));
  }
  if (!field->editable) return complain(Fmt(Tr("\"%s\" can't be changed"), key.c_str()));
  // A list behind "stats[2]" isn't taken as a list: it goes to ValueOf as one value and is refused
  // there.
  const bool is_list = value.kind == json::Value::Array && !element;
  // With a count of 6, the elements 0 to 5 exist, so "[6]" is refused, and a list of 7 is refused
  // as a whole. A shorter list is fine and leaves the remaining elements as they are.
  if (element.value_or(0) >= field->count || (is_list && value.items.size() > field->count)) {
    return complain(Fmt(Tr("\"%s\" has only %u value(s)"), field->name.c_str(), field->count));
  }
  if (!is_list && !element && field->count > 1) {
    return complain(Fmt(Tr("\"%s\" takes a list of %u values; for one of them write \"%s[0]\""), field->name.c_str(),
                        field->count, field->name.c_str()));
  }

  std::vector<ElementValue> values;
  const auto add = [&](std::uint32_t index, const json::Value& item) {
    std::uint32_t number = 0;
    // An unusable item is told and left out by itself; the others in the list are still set.
    if (ValueOf(document, *field, item, number)) values.push_back({field, index, number});
  };
  if (!is_list) add(element.value_or(0), value);
  for (std::uint32_t i = 0; is_list && i < value.items.size(); ++i) {
    if (value.items[i].kind != json::Value::Null) add(i, value.items[i]); // null leaves the element as it is
  }
  return values;
}

bool Applier::ValueOf(Document& document, const DataField& field, const json::Value& value, std::uint32_t& out) {
  // -1 stands for "no usable number". Lists, blocks, null and fractions keep or get it and so end
  // in the range message below, as negative numbers do.
  std::int64_t number = -1;
  if (value.kind == json::Value::Bool) {
    number = value.boolean ? 1 : 0;
  } else if (value.kind == json::Value::Number) {
    number = value.integer.value_or(-1);
  } else if (value.kind == json::Value::String) {
    std::string why;
    const auto named = rows_.FindNumber(field.names, value.text, document.file->mod, why);
    if (!named) {
      Complain(document, value, Fmt(Tr("\"%s\": %s"), field.name.c_str(), why.c_str()));
      return false;
    }
    number = *named;
  }
  // The comparison is made in 64 bits, before the value is narrowed, so 4294967296 is refused
  // instead of becoming 0. Numbers found by name are held to the same range.
  if (number < 0 || number > HighestValue(field)) {
    Complain(document, value,
             Fmt(Tr("\"%s\" takes a whole number from 0 to %u"), field.name.c_str(), HighestValue(field)));
    return false;
  }
  out = static_cast<std::uint32_t>(number);
  return true;
}

// `files` must stay in place during the call, as each document points to its file.
DataApplyResult Applier::Run(const std::vector<DataModFile>& files) {
  std::vector<Document> documents;
  for (const DataModFile& file : files) {
    Document document{&file};
    if (IsStopped()) return {};
    if (!Read(document)) continue;
    AddRows(document);
    document.root = {};
    documents.push_back(std::move(document));
  }
  for (Document& document : documents) {
    if (IsStopped()) return {};
    // Here new_rows still holds what the first round put there; only the root is read again.
    if (Read(document)) Apply(document);
    document.root = {};
  }
  // A stop during the last file may have left it half applied, so it is asked once more before
  // anything is handed out.
  if (IsStopped()) return {};

  DataApplyResult result;
  // changes_ works with entries_, so it finishes before the changed entries are taken out.
  changes_.Finish(result, messages_);
  result.entries = entries_.TakeChanged();
  result.added_rows = rows_.Take();
  result.added_texts = std::move(added_texts_);
  return result;
}

} // namespace

DataApplyResult ApplyDataMods(const DataCatalog& catalog, const std::vector<DataModFile>& files,
                              const EntryReader& read_entry, std::vector<Message>& messages,
                              const std::function<bool()>& stop) {
  // Run gives away the collected rows and texts, so each call needs an Applier of its own.
  return Applier(catalog, read_entry, messages, stop).Run(files);
}

std::string AddedRowsJson(const std::vector<AddedRow>& rows) {
  using base::JsonEscape;
  std::string json = "{\n  \"format\": 1,\n  \"rows\": [";
  // The separator goes before each row: a plain line break first, a comma from then on. So no
  // comma trails behind the last row, and without rows the list is simply empty.
  const char* separator = "\n";
  for (const AddedRow& row : rows) {
    json += Fmt("%s    { \"mod\": \"%s\", \"table\": \"%s\", \"name\": \"%s\", \"id\": %u, \"row\": %u, "
                "\"copy_of\": %u, \"label\": \"%s\" }",
                separator, JsonEscape(row.mod).c_str(), JsonEscape(row.table).c_str(), JsonEscape(row.name).c_str(),
                row.id, row.row, row.copy_of, JsonEscape(row.label).c_str());
    separator = ",\n";
  }
  return json + "\n  ]\n}\n";
}

} // namespace engine::mods
