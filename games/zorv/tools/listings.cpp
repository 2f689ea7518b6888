/*
 * Prints the listings of the data tool: tables, fields, entries, names, labels, sound effects and
 * texts. Most functions look something up in the catalog and take its raw bytes, where needed,
 * from the disc entries held by the tool; ListEffects works from the sound banks alone. Results go
 * to stdout and complaints to stderr, and the return value is the exit code, with 0 for success.
 * The helpers at the top turn names into numbers and numbers into names, so that a listing can
 * show both.
 */
#include "games/zorv/tools/listings.h"

#include "base/text.h"
#include "engine/audio/sfx.h"
#include "engine/mods/labels.h"
#include "games/zorv/content/sounds.h"
#include "games/zorv/tools/pc_tables.h"
#include "games/zorv/tools/value_checks.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <optional>

namespace zorv::tools {
namespace {

namespace sfx = engine::audio::sfx;

using base::Fmt;
using engine::mods::DataCatalog;
using engine::mods::DataField;
using engine::mods::DataPlace;
using engine::mods::DataTable;
using engine::mods::NameList;

std::string PlacesText(const DataTable& table) {
  std::vector<std::string> places;
  for (const DataPlace& place : table.places) places.push_back(place.archive + "/" + place.entry);
  return base::Join(places, ", ");
}

// The table of that name; null after a complaint.
const DataTable* FindTable(const DataCatalog& catalog, const char* name) {
  // The caller only has to return its error code on null, since the message is already out.
  const DataTable* table = catalog.FindTable(name);
  if (table == nullptr) std::fprintf(stderr, "no table %s (--tables lists them)\n", name);
  return table;
}

// Gives the name in brackets with a space in front, ready to stand right after a number, as in "5
// (name)". A missing list or an unnamed number gives an empty text, so that the number stands
// alone.
std::string NameOf(const DataCatalog& catalog, const std::string& list, std::uint32_t number) {
  const NameList* names = catalog.FindList(list);
  if (names == nullptr) return {};
  const auto found = std::ranges::find(names->entries, number, &NameList::Entry::number);
  return found == names->entries.end() ? "" : " (" + found->name + ")";
}

// An entry by its number, as C writes numbers, or by its name.
std::optional<std::uint32_t> FindEntry(const DataCatalog& catalog, const DataTable& table, const std::string& entry) {
  // An optional "#" in front is skipped, so "#12", "12" and "0xC" all mean entry 12.
  const char* const digits = entry.c_str() + (entry.starts_with('#') ? 1 : 0);
  char* end = nullptr;
  unsigned long number = std::strtoul(digits, &end, 0);
  // Treated as a number only if the digits reach the end of the text. A name that merely begins
  // with digits leaves a rest and is looked up by name instead; one made of digits alone can be
  // reached by its number only.
  if (end == digits || *end != '\0') {
    const NameList* names = catalog.FindList(table.names);
    if (names == nullptr) return {};
    // Both sides go through NameKey, so the typed name needs to match the listed one only in that
    // form.
    const std::string key = engine::mods::NameKey(entry);
    const auto found = std::ranges::find_if(
        names->entries, [&](const NameList::Entry& other) { return engine::mods::NameKey(other.name) == key; });
    if (found == names->entries.end()) return {};
    number = found->number;
  }
  // Checked before the cast to 32 bits: where unsigned long is wider, a huge number would
  // otherwise be cut down to some valid entry.
  if (number >= table.row_count) return {};
  return static_cast<std::uint32_t>(number);
}

// Writes a text as it stands in a data file.
std::string InQuotes(const std::string& text) {
  std::string quoted = "\"";
  for (const char c : text) {
    // A quotation mark or backslash gets a backslash in front, and a line break becomes the two
    // characters \n, so each text stays on one line: a"b is written as "a\"b".
    if (c == '"' || c == '\\') quoted += '\\';
    quoted += c == '\n' ? "\\n" : std::string(1, c);
  }
  return quoted + '"';
}

} // namespace

int ListTables(const DataCatalog& catalog) {
  for (const DataTable& table : catalog.tables) {
    const std::string other_names =
        table.other_names.empty() ? "" : " (also: " + base::Join(table.other_names, ", ") + ")";
    const std::string names = table.names.empty() ? "" : "  named by " + table.names;
    std::printf("%-36s %5u entries x %3u bytes  %s%s%s\n", table.name.c_str(), table.row_count, table.row_size,
                PlacesText(table).c_str(), other_names.c_str(), names.c_str());
  }
  std::printf("\nname lists:");
  for (const NameList& list : catalog.lists) std::printf(" %s (%zu)", list.name.c_str(), list.entries.size());
  std::printf("\n");
  return 0;
}

int ListFields(const DataCatalog& catalog, const char* table_name) {
  const DataTable* table = FindTable(catalog, table_name);
  if (table == nullptr) return 1;
  std::printf("%s: %u entries of %u bytes\n", table->name.c_str(), table->row_count, table->row_size);
  for (const DataField& field : table->fields) {
    // A field with a bit count takes up part of a byte, so its size is given in bits; for the
    // others it is the width in bytes.
    const std::string size =
        field.bit_count != 0 ? Fmt("%u bit(s) of a byte", field.bit_count) : Fmt("%u byte(s)", field.width);
    const std::string count = field.count >= 2 ? Fmt("%u values  ", field.count) : "";
    const std::string names = field.names.empty() ? "" : "names: " + field.names + "  ";
    std::printf("  %-32s @0x%02X %-18s %s%s%s%s\n", field.name.c_str(), field.offset, size.c_str(), count.c_str(),
                names.c_str(), field.editable ? "" : "(not editable) ", field.help.c_str());
  }
  return 0;
}

std::string ValueText(const DataCatalog& catalog, const DataField& field, std::uint32_t value) {
  return std::to_string(value) + NameOf(catalog, field.names, value);
}

int ShowEntry(Tool& tool, const DataCatalog& catalog, const char* table_name, const std::string& entry) {
  const DataTable* table = FindTable(catalog, table_name);
  if (table == nullptr) return 1;
  const std::optional<std::uint32_t> number = FindEntry(catalog, *table, entry);
  if (!number) {
    std::fprintf(stderr, "%s has no entry %s\n", table->name.c_str(), entry.c_str());
    return 1;
  }
  // A table may stand in several places on the disc; the values are read from the first. At least
  // one place has to exist, because front() on an empty list is undefined.
  const DataPlace& place = table->places.front();
  const base::Bytes* content = tool.entries.Find(place.archive, place.entry);
  if (content == nullptr) return 1;
  const base::ByteView row = RowIn(*content, place, *table, *number);
  // An empty view means that the file is too short for this row, although the number is within the
  // table's row count.
  if (row.empty()) {
    std::fprintf(stderr, "%s ends before entry %u on this disc\n", table->name.c_str(), *number);
    return 1;
  }

  std::printf("%s #%u%s\n", table->name.c_str(), *number, NameOf(catalog, table->names, *number).c_str());
  for (const DataField& field : table->fields) {
    std::vector<std::string> values;
    // A field can hold several values, which are read one by one and shown in square brackets; a
    // single value gets none.
    for (std::uint32_t i = 0; i < field.count; ++i) {
      values.push_back(ValueText(catalog, field, engine::mods::ReadDataField(row, field, i)));
    }
    const bool is_list = field.count > 1;
    std::printf("  %-32s %s%s%s\n", field.name.c_str(), is_list ? "[" : "", base::Join(values, ", ").c_str(),
                is_list ? "]" : "");
  }
  return 0;
}

// Shows the entries from first to last, both included. One that can't be shown makes the exit code
// 1 but doesn't stop the rest.
int ShowRange(Tool& tool, const DataCatalog& catalog, const char* table, int first, int last) {
  int code = 0;
  // The counter is wider than int, so that the loop also ends when last is the largest int; an int
  // counter would overflow on the step past it.
  for (std::int64_t entry = first; entry <= last; ++entry) {
    if (ShowEntry(tool, catalog, table, "#" + std::to_string(entry)) != 0) code = 1;
  }
  return code;
}

// Pairs the names of a list with their numbers, lets BaseLabels make labels of them and prints
// those in the form list:base/label, followed by the number. An unknown list gives 2, not the 1
// that ShowNames returns.
int ListLabels(const DataCatalog& catalog, const char* list_name) {
  const NameList* list = catalog.FindList(list_name);
  if (list == nullptr) {
    std::fprintf(stderr, "no name list %s (species, move, item)\n", list_name);
    return 2;
  }
  std::vector<std::pair<std::string, std::uint32_t>> rows;
  for (const NameList::Entry& entry : list->entries) rows.emplace_back(entry.name, entry.number);
  const engine::mods::BaseLabels labels(list_name, rows);
  for (const auto& [label, number] : labels.numbers()) {
    std::printf("%s:base/%s %u\n", list_name, label.c_str(), number);
  }
  // Goes to stderr, so that stdout holds nothing but label lines and can be used as data. Fewer
  // labels than names means that some names got none.
  std::fprintf(stderr, "%zu of %zu names have a label\n", labels.numbers().size(), rows.size());
  return 0;
}

int ShowNames(const DataCatalog& catalog, const char* list_name) {
  const NameList* list = catalog.FindList(list_name);
  if (list == nullptr) {
    std::fprintf(stderr, "no name list %s (--tables lists them)\n", list_name);
    return 1;
  }
  for (std::size_t i = 0; i < list->entries.size(); ++i) {
    // The checks run parallel to the entries by index but may be fewer, so the index is tested
    // before the lookup.
    const std::string check =
        i < list->checks.size() && !list->checks[i].empty() ? "    (check: " + list->checks[i] + ")" : "";
    std::printf("%5u  %s%s\n", list->entries[i].number, list->entries[i].name.c_str(), check.c_str());
  }
  return 0;
}

int ListEffects(Tool& tool) {
  for (const sound::Bank& bank : sound::kBanks) {
    // An entry that is missing from the disc is read as empty bytes, which leaves it to the
    // parsers to deal with.
    const auto read = [&](const char* entry) {
      const base::Bytes* const content = tool.entries.Find(kCommonArchive, entry);
      return content == nullptr ? base::Bytes() : *content;
    };
    std::vector<sfx::Sample> samples;
    std::vector<sfx::Effect> effects;
    std::string error;
    // Without a readable sample directory there is nothing to list, so the whole listing ends
    // here. Banks printed before this one have already gone out.
    if (!sfx::ParseSdir(read(bank.directory), samples, error)) {
      std::fprintf(stderr, "FAILED: the bank \"%s\": %s\n", bank.name, error.c_str());
      return 1;
    }
    sfx::ParseEffects(read(bank.project), read(bank.pool), effects, error); // some banks have none
    std::printf("%s: %s\n", bank.name, bank.description);
    for (const sfx::Effect& effect : effects) {
      std::printf("  fx %u plays", effect.id);
      for (const std::uint16_t sample : effect.sample_ids) std::printf(" %u", sample);
      std::printf("\n");
    }
    std::printf("  samples:");
    for (const sfx::Sample& sample : samples) std::printf(" %u", sample.id);
    std::printf("\n");
  }
  return 0;
}

// Prints the texts numbered first to last from each place that holds messages, so a number found
// in two places appears twice. Numbers without a text are passed over in silence, and a range with
// first above last prints nothing.
int ShowTexts(Tool& tool, const DataCatalog& catalog, std::uint32_t first, std::uint32_t last) {
  if (catalog.texts.places.empty() || !catalog.texts.read) {
    std::fprintf(stderr, "no message table that data files can change was found on this disc\n");
    return 1;
  }
  for (const DataPlace& place : catalog.texts.places) {
    const base::Bytes* content = tool.entries.Find(place.archive, place.entry);
    // A missing entry becomes an empty view, which the loop condition turns into no work for that
    // place.
    const base::ByteView bank = content ? base::BigEndian(*content).Slice(place.offset) : base::ByteView();
    // Counts in 64 bits: with last at 4294967295, a 32-bit counter would wrap to 0 and the loop
    // would never end.
    for (std::uint64_t number = first; number <= last && !bank.empty(); ++number) {
      std::string text;
      const auto message = static_cast<std::uint32_t>(number);
      if (catalog.texts.read(bank, message, text)) std::printf("    \"#%u\": %s\n", message, InQuotes(text).c_str());
    }
  }
  return 0;
}

} // namespace zorv::tools
