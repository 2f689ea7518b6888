/*
 * Applies single values and message texts from data files, one after another, and remembers for
 * each target the mod that set it last. Numbers go into the changed copies of the entries at once,
 * while texts are only collected and go into the banks when Finish runs. Finish therefore has to
 * come after the last SetNumber and SetText. Along the way a differing value from another mod is
 * counted as a clash, and Finish turns these counts into warnings.
 */
#include "engine/mods/data_changes.h"

#include "base/text.h"
#include "engine/i18n/i18n.h"

#include <set>

namespace engine::mods {
namespace {

using base::Fmt;
using i18n::Tr;

// Turns one element of an array field into a field of its own, so that reading and writing can
// address it as element 0 whatever its index was.
DataField SingleElement(const DataField& field, std::uint32_t element) {
  DataField single = field;
  single.offset = field.ElementOffset(element);
  single.count = 1;
  return single;
}

} // namespace

void DataChanges::SetNumber(const DataTable& table, std::uint32_t row, const DataField& field, std::uint32_t element,
                            std::uint32_t value, const DataModFile& file, const std::string& where) {
  const DataField single = SingleElement(field, element);
  // The key is the element's place in the row and not the field's name, so two fields that start
  // at the same byte and bit share one record. A new key gets the index that the push_back below
  // fills; a known key keeps its earlier index.
  const auto [at, is_new] = number_at_.try_emplace({&table, row, single.offset, single.bit_offset}, numbers_.size());
  if (is_new) {
    DataChange change;
    change.table = table.name;
    change.row = row;
    change.row_name = RowName(table, row);
    // Read from the original row, so it isn't affected when an overlapping field was written
    // before. OriginalRow uses the table's first place, so the table must have one.
    change.old_value = ReadDataField(entries_.OriginalRow(table, row), single, 0);
    numbers_.push_back({&table, single, &file, std::move(change)});
  } else if (numbers_[at->second].change.new_value != value) {
    NoteClash(*numbers_[at->second].file, file, Fmt("%s #%u %s", table.name.c_str(), row, field.name.c_str()));
  }
  // The later file takes over the record even when the value is the same. A third file that
  // differs is then compared with the second and reported against it.
  Number& number = numbers_[at->second];
  number.element = single;
  number.file = &file;
  number.change.field = field.name;
  number.change.offset = single.offset;
  number.change.width = field.width;
  number.change.bit_offset = field.bit_offset;
  number.change.bit_count = field.bit_count;
  number.change.new_value = value;
  number.change.mod = file.mod;
  number.change.where = where;

  for (const DataPlace* place : entries_.PlacesOf(table)) {
    // The row is widened first, so the product is worked out in size_t. Row 3 of a table at 0x100
    // with rows of 0x20 bytes starts at 0x160. PlacesOf has only checked room for `row_count`
    // rows, so the row must be below that.
    const std::size_t start = place->offset + std::size_t{row} * table.row_size;
    WriteDataField(std::span(entries_.Change(*place)).subspan(start, table.row_size), single, 0, value);
  }
}

std::string DataChanges::RowName(const DataTable& table, std::uint32_t row) {
  const auto [found, is_new] = row_names_.try_emplace(&table);
  // The list is looked up only when a table is first asked for. A table without a list keeps an
  // empty map and gives empty names from then on.
  const NameList* names = is_new ? catalog_.FindList(table.names) : nullptr;
  if (names != nullptr) {
    for (const NameList::Entry& entry : names->entries) found->second.try_emplace(entry.number, entry.name);
  }
  const auto name = found->second.find(row);
  return name == found->second.end() ? "" : name->second;
}

base::ByteView DataChanges::Bank(const DataPlace& place) {
  // Uses the current bytes, so numbers already written into the entry are still there when
  // WriteTexts copies the bank.
  return base::BigEndian(entries_.Current(place)).Slice(place.offset);
}

bool DataChanges::SetText(std::uint32_t message, const std::string& text, const DataModFile& file,
                          const std::string& where) {
  // A message in `texts_` has been found in a bank before, so the banks needn't be searched again.
  if (const auto earlier = texts_.find(message); earlier != texts_.end()) {
    if (earlier->second.text != text) NoteClash(*earlier->second.file, file, Fmt(Tr("message #%u"), message));
    earlier->second = {text, &file, where};
    return true;
  }
  std::string old_text;
  for (const DataPlace& place : catalog_.texts.places) {
    // One bank with the message is enough here; WriteTexts asks each bank again. The old text
    // itself isn't used.
    if (!catalog_.texts.read(Bank(place), message, old_text)) continue;
    texts_[message] = {text, &file, where};
    return true;
  }
  return false;
}

// Says nothing of what the suite makes itself, such as a randomizer's numbers: that is meant to overrule the mods.
void DataChanges::NoteClash(const DataModFile& earlier, const DataModFile& later, const std::string& what) {
  if (earlier.mod == later.mod || earlier.generated || later.generated) return;
  Clashes& clashes = clashes_[{earlier.mod_name, later.mod_name}];
  // Only the first clash of a pair is kept by name, later ones just raise the count. The pair has
  // an order, so A over B and B over A are counted apart.
  if (clashes.count++ == 0) clashes.first = what;
}

void DataChanges::WriteTexts(DataApplyResult& result, std::vector<Message>& messages) {
  // A set over all banks: a message written to two banks is reported once, and one whose banks all
  // failed isn't reported.
  std::set<std::uint32_t> written;
  for (const DataPlace& place : catalog_.texts.places) {
    std::map<std::uint32_t, std::string> texts;
    std::set<std::string> mods;
    std::string old_text;
    for (const auto& [message, text] : texts_) {
      if (!catalog_.texts.read(Bank(place), message, old_text)) continue;
      texts[message] = text.text;
      mods.insert('"' + text.file->mod_name + '"');
    }
    if (texts.empty()) continue;

    const base::ByteView old_bank = Bank(place);
    // Works on a copy, so a failed write leaves the entry as it was and doesn't mark it as
    // changed.
    base::Bytes bank(old_bank.begin(), old_bank.end());
    std::string error;
    if (!catalog_.texts.write(bank, texts, place.archive == kProgramArchive, error)) {
      std::string names;
      for (const std::string& mod : mods) names += (names.empty() ? "" : ", ") + mod;
      messages.push_back(
          {Message::Problem, Fmt(Tr("The new message texts of %s are not used: %s."), names.c_str(), error.c_str())});
      continue;
    }
    base::Bytes& entry = entries_.Change(place);
    // The bank runs to the end of the entry, so the old one is cut off and the new one may have
    // another length. With a bank at 0x40, the first 0x40 bytes stay.
    entry.resize(place.offset);
    entry.insert(entry.end(), bank.begin(), bank.end());
    for (const auto& [message, text] : texts) written.insert(message);
  }
  for (const std::uint32_t message : written) {
    const Text& text = texts_.at(message);
    result.text_changes.push_back({message, text.file->mod, text.where});
  }
}

void DataChanges::Finish(DataApplyResult& result, std::vector<Message>& messages) {
  WriteTexts(result, messages);
  for (Number& number : numbers_) {
    // Fields may overlap, so the table is asked for what it holds in the end.
    number.change.new_value = ReadDataField(entries_.Row(*number.table, number.change.row), number.element, 0);
    // The changes are moved out while their records stay in `numbers_`, so Finish works for one
    // call only.
    result.changes.push_back(std::move(number.change));
  }
  for (const auto& [mods, clashes] : clashes_) {
    messages.push_back(
        {Message::Warning,
         Fmt(Tr("The mods \"%s\" and \"%s\" both change %s (%zu place(s) in all); what \"%s\" says is used."),
             mods.first.c_str(), mods.second.c_str(), clashes.first.c_str(), clashes.count, mods.second.c_str())});
  }
}

} // namespace engine::mods
