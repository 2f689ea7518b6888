/*
 * Turns what a data file writes for a row, be it a number, a label or a name, into the row's place
 * in its table or the number the game calls it by. Numbers are tried first, then labels, then
 * names from the lists and the added rows. Add fills the state that the Find methods search, so a
 * row can be found only once it was added. Name lists and first free numbers are worked out at
 * first use and kept. Take comes last, as it moves the rows out.
 */
#include "engine/mods/data_rows.h"

#include "base/text.h"
#include "engine/i18n/i18n.h"

#include <algorithm>
#include <charconv>
#include <iterator>
#include <set>

namespace engine::mods {
namespace {

using base::Fmt;
using i18n::Tr;

constexpr std::uint32_t kMostRows = 0x10000; // the game keeps the numbers of rows in 16 bits

} // namespace

// The whole text has to be a number: "12", "#12" and "0x0C" all give 12, while "12a", "#", an
// empty text and a value beyond 32 bits give nothing. Callers then go on to try the text as a
// label or a name.
std::optional<std::uint32_t> ParseRowNumber(std::string_view text) {
  if (text.starts_with('#')) text.remove_prefix(1);
  const bool hexadecimal = text.starts_with("0x") || text.starts_with("0X");
  if (hexadecimal) text.remove_prefix(2);
  std::uint32_t number = 0;
  const char* const end = text.data() + text.size();
  const auto [stop, error] = std::from_chars(text.data(), end, number, hexadecimal ? 16 : 10);
  if (error != std::errc() || stop != end) return {};
  return number;
}

AddedRow* DataRows::Add(const DataTable& table, const DataModFile& file, const std::string& name,
                        const std::string& label) {
  TableRows& rows = RowsOf(table);
  const std::uint64_t place = std::uint64_t{table.row_count} + rows.rows.size();
  // Place and number each have their own limit because they can differ. With 100 disc rows and 120
  // as the first free number, the first added row gets place 100 and number 120.
  if (place >= kMostRows || rows.next_number >= kMostRows) return nullptr;
  // A deque doesn't move its elements when it grows at the end, so the pointers kept in `rows`,
  // `names` and `by_label_` stay good.
  AddedRow& row = added_.emplace_back();
  row.table = table.name;
  row.id = rows.next_number++;
  row.row = static_cast<std::uint32_t>(place);
  row.name = name;
  row.mod = file.mod;
  row.mod_name = file.mod_name;
  row.generated = file.generated;
  row.outside_common_rel = table.outside_common_rel;
  row.label = label;
  rows.rows.push_back(&row);
  // Two rows are enough to tell that the name is ambiguous within the mod.
  std::vector<AddedRow*>& named = rows.names[NameKey(name)];
  // Looking at the second to last row tells whether this mod already has two. Rows of the mods A,
  // A, A, B leave A, A, B in the list. This counts on a mod's rows being added one after another.
  if (named.size() < 2 || named[named.size() - 2]->mod != file.mod) named.push_back(&row);
  // emplace keeps the earlier row when the label is taken already; HasLabel lets a caller ask
  // first.
  if (!label.empty()) by_label_.emplace(label, &row);
  return &row;
}

AddedRow* DataRows::Added(const DataTable& table, std::uint32_t row) {
  const std::vector<AddedRow*>& rows = RowsOf(table).rows;
  // The first comparison keeps the subtraction from wrapping below zero. With 100 disc rows and 2
  // added ones, 101 gives the second added row and 102 gives null.
  return row >= table.row_count && row - table.row_count < rows.size() ? rows[row - table.row_count] : nullptr;
}

std::vector<AddedRow> DataRows::Take() {
  return {std::make_move_iterator(added_.begin()), std::make_move_iterator(added_.end())};
}

DataRows::TableRows& DataRows::RowsOf(const DataTable& table) {
  const auto [found, is_new] = tables_.try_emplace(&table);
  if (is_new) found->second.next_number = FirstFreeNumber(table);
  return found->second;
}

// A number table decides by its row count. Otherwise the highest value in the table's number field
// is taken, plus one: the numbers 0, 4 and 7 give 8. Without such a field, or when the rows can't
// be read, new numbers go on from the row count.
std::uint32_t DataRows::FirstFreeNumber(const DataTable& table) {
  if (const DataTable* numbers = catalog_.FindTable(table.number_table)) return numbers->row_count;
  const auto field = std::find_if(table.fields.begin(), table.fields.end(), [&](const DataField& other) {
    // The check for an empty name keeps a table without a number field from matching a field that
    // has no name.
    return !table.number_field.empty() && other.name == table.number_field;
  });
  if (field == table.fields.end() || !entries_.Holds(table)) return table.row_count;
  std::uint32_t highest = 0;
  for (std::uint32_t row = 0; row < table.row_count; ++row) {
    highest = std::max(highest, ReadDataField(entries_.OriginalRow(table, row), *field, 0));
  }
  return highest + 1;
}

const DataRows::Names& DataRows::NamesOf(const std::string& list) {
  // An unknown list is remembered as empty, so it is looked up only once. The map doesn't move its
  // elements, so the returned reference stays good when other lists are added.
  const auto [found, is_new] = lists_.try_emplace(list);
  const NameList* names = is_new ? catalog_.FindList(list) : nullptr;
  if (names == nullptr) return found->second;
  for (const NameList::Entry& entry : names->entries) found->second[NameKey(entry.name)].push_back(entry.number);
  // Names with an empty key are dropped, or else a text whose key is also empty would match them.
  found->second.erase("");
  return found->second;
}

const DataTable* DataRows::TableOfKind(const std::string& kind) const {
  // The first table of a kind is taken. An empty kind never matches, so tables without a kind
  // aren't picked by accident.
  const auto found = std::find_if(catalog_.tables.begin(), catalog_.tables.end(),
                                  [&](const DataTable& table) { return !kind.empty() && table.kind == kind; });
  return found == catalog_.tables.end() ? nullptr : &*found;
}

std::optional<std::uint32_t> DataRows::FindLabel(const std::string& text, const std::string& kind, std::string& why) {
  Label label;
  if (!ParseLabel(text, label, why)) return {};
  // Checked before the search, so a label of the wrong kind gets this reason and not that it
  // doesn't exist.
  if (label.kind != kind) {
    why = Fmt(Tr("\"%s\" names something else than what belongs here"), text.c_str());
    return {};
  }
  // Labels in "base" are made from the game's name list, with the kind serving as the list's name,
  // and are built once for each kind. Others are looked up by their full text, which must be
  // spelled as it was given to Add.
  if (label.ns == "base") {
    auto found = base_labels_.find(kind);
    if (found == base_labels_.end()) {
      std::vector<std::pair<std::string, std::uint32_t>> rows;
      if (const NameList* names = catalog_.FindList(kind)) {
        for (const NameList::Entry& entry : names->entries) rows.emplace_back(entry.name, entry.number);
      }
      found = base_labels_.emplace(kind, BaseLabels(kind, rows)).first;
    }
    std::uint32_t number = 0;
    if (found->second.Find(label.name, number)) return number;
  } else if (const auto row = by_label_.find(text); row != by_label_.end()) {
    // Gives the row's number and not its place; FindPlace has RowOfNumber turn it into a place.
    return row->second->id;
  }
  why = Fmt(Tr("neither the game nor an active mod has \"%s\""), text.c_str());
  return {};
}

std::optional<std::uint32_t> DataRows::RowOfNumber(const DataTable& table, std::uint32_t number) {
  const std::vector<AddedRow*>& added = RowsOf(table).rows; // their numbers follow each other
  // The index is simply the distance from the first added number: if that is 120, then 121 means
  // the second added row.
  if (!added.empty() && number >= added.front()->id && number <= added.back()->id) {
    return added[number - added.front()->id]->row;
  }
  if (table.number_table.empty()) return number;
  const DataTable* numbers = catalog_.FindTable(table.number_table);
  if (numbers == nullptr || numbers->fields.empty() || number >= numbers->row_count || !entries_.Holds(*numbers)) {
    return {};
  }
  // The number is a row of the number table, whose first field holds the place in this table.
  return ReadDataField(entries_.OriginalRow(*numbers, number), numbers->fields.front(), 0);
}

std::vector<const AddedRow*> DataRows::AddedNamed(const DataTable* table, const std::string& name, bool only_made) {
  std::vector<const AddedRow*> added;
  // TableOfKind gives null for a list that belongs to no table; then only the names in the list
  // count.
  if (table == nullptr) return added;
  const auto& names = RowsOf(*table).names;
  const auto rows = names.find(NameKey(name));
  if (rows == names.end()) return added;
  std::copy_if(rows->second.begin(), rows->second.end(), std::back_inserter(added),
               [&](const AddedRow* row) { return !only_made || !row->bytes.empty(); });
  return added;
}

// `number_of` chooses between the place and the number of an added row. The numbers in `list` go
// into the same set, so they must be of the same sort.
std::optional<std::uint32_t> DataRows::FindName(const std::string& list, const std::vector<const AddedRow*>& added,
                                                std::uint32_t AddedRow::*number_of, const std::string& name,
                                                const std::string& mod, std::string& why) {
  std::set<std::uint32_t> own;
  std::set<std::uint32_t> others;
  for (const AddedRow* row : added) (row->mod == mod ? own : others).insert(row->*number_of);
  const Names& names = NamesOf(list);
  if (const auto numbers = names.find(NameKey(name)); numbers != names.end()) {
    others.insert(numbers->second.begin(), numbers->second.end());
  }

  // One row of the mod's own beats any number of others with that name, but two of its own are
  // ambiguous. As these are sets, the same number found twice still counts as one.
  const std::set<std::uint32_t>& found = own.empty() ? others : own;
  if (found.size() == 1) return *found.begin();
  why = found.empty()
            ? Fmt(Tr("there is no \"%s\""), name.c_str())
            : Fmt(Tr("there are several called \"%s\": write a number, like \"#%u\""), name.c_str(), *found.begin());
  return {};
}

std::optional<std::uint32_t> DataRows::FindPlace(const DataTable& table, const std::string& name,
                                                 const std::string& mod, bool only_made, std::string& why) {
  std::optional<std::uint32_t> row = ParseRowNumber(name);
  if (!row && LooksLikeLabel(name)) {
    const std::optional<std::uint32_t> number = FindLabel(name, table.kind, why);
    if (!number) return {};
    row = RowOfNumber(table, *number);
  } else if (!row) {
    row = FindName(table.names, AddedNamed(&table, name, only_made), &AddedRow::row, name, mod, why);
    if (!row) return {};
  }
  // Checks the results of all three ways, and also catches a label whose number led to no place.
  // With 100 disc rows and 2 added ones, 0 to 101 pass.
  if (row && *row < table.row_count + RowsOf(table).rows.size()) return row;
  why = Fmt(Tr("there is no \"%s\""), name.c_str());
  return {};
}

std::optional<std::uint32_t> DataRows::FindRow(const DataTable& table, const std::string& name, const std::string& mod,
                                               std::string& why) {
  return FindPlace(table, name, mod, false, why);
}

std::optional<std::uint32_t> DataRows::FindSource(const DataTable& table, const std::string& name,
                                                  const std::string& mod, std::string& why) {
  // The flag acts on names only: a row given by number or label is returned even while its bytes
  // are empty.
  return FindPlace(table, name, mod, true, why);
}

std::optional<std::uint32_t> DataRows::FindNumber(const std::string& list, const std::string& name,
                                                  const std::string& mod, std::string& why) {
  // A written number is passed on as it is, without a check that the list has it.
  if (const std::optional<std::uint32_t> number = ParseRowNumber(name)) return number;
  if (LooksLikeLabel(name)) return FindLabel(name, list, why);
  return FindName(list, AddedNamed(TableOfKind(list), name, false), &AddedRow::id, name, mod, why);
}

} // namespace engine::mods
