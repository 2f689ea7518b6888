// Rows that the pack of extra creatures adds to the common module's tables.
#include "base/text.h"
#include "engine/i18n/i18n.h"
#include "games/zorv/port/conversion.h"
#include "games/zorv/port/error.h"
#include "games/zorv/port/settings.h"

#include <algorithm>
#include <cstdio>
#include <cstring>

namespace zorv::port {
namespace {

using engine::i18n::Tr;

using Groups = std::vector<const ExtraRows*>;

// Grows one table by its groups of rows.
class PackTable {
public:
  // Adds the rows of the settings' extra_rows and modern_type to the module's tables.
  // ApplyExtraRows gathers them by table and hands each table that the module has to a PackTable.
  // That one checks the places, builds each group's row from a disc row and patches, converts it
  // behind the present records and then puts the longer table in place. Gathering first means that
  // a table is copied once, however many groups it gets.
  PackTable(const Module& module, ZORVCommonTables& tables, const GrowingTable& table, std::string& error)
      : module_(module), tables_(tables), table_(table), name_(table.description->name), error_(error) {}

  bool Add(const Groups& groups) {
    std::uint64_t count = *table_.count;
    for (const ExtraRows* group : groups) {
      // The places of all groups are checked before memory is taken. In a table of 400 rows,
      // groups of 3 and 2 rows belong at 400 and 403, and the count ends at 405.
      if (!FollowsOn(*group, count)) return false;
      count += group->count;
    }
    std::uint8_t* records = table_.CopyRecords(count);
    // The first place behind the old records. AddGroup moves it on by reference, so the next group
    // starts where the last one ended.
    std::uint8_t* record = records + std::size_t{*table_.count} * table_.description->pc_size;
    for (const ExtraRows* group : groups) {
      if (!AddGroup(*group, record)) return false;
    }
    table_.Replace(records, static_cast<std::uint32_t>(count), "gen4");
    // Comes after Replace because it reads the count through table_.count, which must be the new
    // one by then.
    TellTop(records);
    return true;
  }

private:
  bool FollowsOn(const ExtraRows& group, std::uint64_t next) {
    // Compares in 64 bits with sign, so a negative row other than -1 can't match a large count and
    // fails.
    if (group.row == -1 || group.row == static_cast<std::int64_t>(next)) return true;
    return Fail(error_,
                base::Fmt(Tr("the Gen 4 pack adds a row %d to %s, but the disc's table has %u rows (next expected %u)"),
                          group.row, name_, *table_.count, static_cast<std::uint32_t>(next)));
  }

  bool AddGroup(const ExtraRows& group, std::uint8_t*& record) {
    // The rows of a group are all alike, so the console bytes are made once and converted count
    // times.
    base::Bytes row(table_.description->gc_size);
    if (!CopyDiscRow(group.copy_of, row) || !Patch(group.patches, row)) return false;
    // A group of zero rows has a negative copy_of and uses row 0 here, since ConvertRow takes an
    // unsigned row number.
    const auto addresses_of = static_cast<std::uint32_t>(std::max(group.copy_of, 0));
    for (std::uint32_t i = 0; i < group.count; ++i) {
      if (table_.ConvertRow(module_, row.data(), addresses_of, record) != 0) {
        return Fail(error_,
                    base::Fmt(Tr("a row the Gen 4 pack adds to %s has address fields that don't convert"), name_));
      }
      record += table_.description->pc_size;
    }
    return true;
  }

  bool CopyDiscRow(std::int32_t number, base::Bytes& row) {
    // The row then keeps the zeros it was made with, and only the patches fill it.
    if (number < 0) return true;
    const base::BigEndian section(module_.Section(table_.store->section));
    const std::uint64_t at = table_.store->offset + static_cast<std::uint64_t>(number) * row.size();
    // Replace hasn't run yet, so the count excludes the rows now being added. Holds then makes
    // sure that the bytes themselves lie inside the section.
    if (static_cast<std::uint32_t>(number) >= *table_.count || !section.Holds(at, row.size())) {
      return Fail(error_, base::Fmt(Tr("the Gen 4 pack copies a row of %s that isn't the disc's"), name_));
    }
    std::copy_n(section.bytes().begin() + static_cast<std::ptrdiff_t>(at), row.size(), row.begin());
    return true;
  }

  bool Patch(const std::vector<ExtraRows::Patch>& patches, base::Bytes& row) {
    const auto put = [&](std::uint32_t offset, auto value) {
      return base::PutNumber<std::endian::big>(std::span(row), offset, value);
    };
    for (const auto& [offset, width, value] : patches) {
      // The width says how many low bytes of the value are written, highest first: 0x12345 with
      // width 2 becomes 23 45. A width other than 1, 2 or 4 writes nothing and counts as not
      // fitting.
      const bool fits = width == 1   ? put(offset, static_cast<std::uint8_t>(value))
                        : width == 2 ? put(offset, static_cast<std::uint16_t>(value))
                                     : width == 4 && put(offset, value);
      if (!fits) return Fail(error_, base::Fmt(Tr("the Gen 4 pack sets bytes outside a row of %s"), name_));
    }
    return true;
  }

  // The lists of wild creatures have a record of their own that names their rows and where their count stands.
  void TellTop(std::uint8_t* records) {
    // The rows of the "_top" entry are read through this struct, so its fields must match that
    // converted record in order and type.
    struct Top {
      std::uint32_t* head;
      std::uint8_t* entries;
    };
    const std::string name = name_;
    if (!name.starts_with("esabavorlingdata_E")) return;
    const ZORVCommonTable* entry = GlobalNamed(tables_, name + "_top");
    if (entry == nullptr) return;
    auto& top = *static_cast<Top*>(entry->rows);
    // Without this the record would go on naming the records from before the growth.
    top.entries = records;
    // A damaged module may name any place.
    if (module_.Holds(reinterpret_cast<std::uintptr_t>(top.head), sizeof(std::uint32_t))) {
      // Copies the new count to the place that head names, whether or not it is aligned.
      std::memcpy(top.head, table_.count, sizeof(std::uint32_t));
    }
  }

  const Module& module_;
  ZORVCommonTables& tables_;
  GrowingTable table_;
  const char* name_;
  std::string& error_;
};

// Groups the rows by table, in the order in which the tables first come up.
std::vector<Groups> ByTable(const std::vector<ExtraRows>& rows, const std::optional<ExtraRows>& last) {
  std::vector<Groups> tables;
  const auto add = [&](const ExtraRows& group) {
    // A group list is created with its first member, so front() is there to compare with.
    const auto same = [&](const Groups& groups) { return groups.front()->table == group.table; };
    const auto found = std::find_if(tables.begin(), tables.end(), same);
    if (found == tables.end()) {
      tables.push_back({&group});
    } else {
      found->push_back(&group);
    }
  };
  for (const ExtraRows& group : rows) add(group);
  // Comes last, so in a table that the pack also extends its row goes behind the pack's. The
  // result points to the caller's rows and to last, which must both outlive it.
  if (last) add(*last);
  return tables;
}

} // namespace

bool ApplyExtraRows(const Module& module, ZORVCommonTables& tables, std::string& error) {
  for (const Groups& groups : ByTable(TheSettings().extra_rows, TheSettings().modern_type)) {
    const std::string& name = groups.front()->table;
    // A table that the module lacks is skipped with a log line, but one that it has and that can't
    // be grown ends the conversion.
    if (module.FindStore(name) == nullptr) {
      std::fprintf(stderr, "[gen4] %s: not among this module's tables, no rows added here\n", name.c_str());
      continue;
    }
    const auto table = GrowingTable::Find(module, tables, name);
    if (!table) {
      return Fail(error, base::Fmt(Tr("the Gen 4 pack adds rows to %s, which the port can't grow"), name.c_str()));
    }
    if (!PackTable(module, tables, *table, error).Add(groups)) return false;
  }
  return true;
}

} // namespace zorv::port
