// The game's tables and archives as the steps need them: rows by their numbers, things by their names, and ids for new
// archives.
#pragma once

#include "engine/formats/archive_list.h"
#include "games/zorv/content/files.h"

#include <map>
#include <span>
#include <utility>

namespace zorv::content {

using engine::mods::AddedRow;

// The rows that the disc's table has, as the data mods left them. Rows that mods add are in `RowsJob::rows`.
class GameTable {
public:
  GameTable(const RowsJob& job, std::string_view name);

  // Whether the disc has the table.
  explicit operator bool() const { return description_ != nullptr; }
  const engine::mods::DataTable& description() const { return *description_; }
  std::uint32_t count() const { return description_ == nullptr ? 0 : description_->row_count; }

  // Returns no bytes when the table doesn't hold the whole row.
  base::ByteView Row(std::uint64_t number) const;

  // A number in one of the table's rows, the disc's or a mod's, by the name that data files have for it too.
  std::uint32_t Get(base::ByteView row, std::string_view field, std::uint32_t index = 0) const;
  void Set(base::Bytes& row, std::string_view field, std::uint32_t value, std::uint32_t index = 0) const;

private:
  // Returns null when this disc lacks the table.
  const engine::mods::DataField* FindField(std::string_view name) const;

  const engine::mods::DataTable* description_ = nullptr;
  base::Bytes entry_;
};

// The row that the game knows by this number, whether it is the disc's or a mod adds it.
std::optional<base::Bytes> FindRow(const RowsJob& job, const GameTable& table, std::uint32_t number);

// A new row of a table starts behind the game's own rows, those that are taken and those that mods have added.
std::uint32_t NextRow(const RowsJob& job, std::string_view table, std::uint32_t first_free);

// A row that belongs to what the mod of `owner` adds.
AddedRow RowFor(const AddedRow& owner, std::string table, std::uint32_t number, std::string name, base::Bytes bytes);

// Tells of a setting of a row, such as "cry", that can't be honoured. `why` goes on behind a colon.
void SayProblemOf(const RowsJob& job, const AddedRow& row, const char* setting, const std::string& why);

// A whole number as "12" or "+12", with nothing behind it. One that is too large becomes the largest.
std::optional<std::uint64_t> ParseWhole(const std::string& text);

// Which one is meant when several have the same name.
enum class Match { kFirst, kLast };

// The species or the moves, for settings that name one of them. Knows the rows that the job has at its making.
class NamedRows {
public:
  NamedRows(const RowsJob& job, std::string_view list, std::string_view table);

  // The present bytes of the row that is named as "#12", "12" or by its name. Rows that mods add come before the
  // game's; a name never means `self`, the row that asks.
  std::optional<base::Bytes> Find(const std::string& text, const AddedRow& self, Match match) const;

  // Returns the places of the rows that mods add with any of these settings. Each comes behind the rows that its
  // settings name, so that what it takes over from them is theirs for good. Where rows name each other in a circle, the
  // one that closes it is told as a problem and left out.
  std::vector<std::size_t> BehindThoseTheyName(std::span<const char* const> settings, Match match) const;

  const GameTable& table() const { return table_; }

private:
  std::optional<std::uint32_t> NumberOf(const std::string& text, const AddedRow& self, Match match) const;
  // The place of the added row that the setting names; nothing for any other setting.
  std::optional<std::size_t> PlaceNamedBy(const AddedRow& row, const char* setting, Match match) const;

  const RowsJob& job_;
  const std::vector<AddedRow>& rows_;
  GameTable table_;
  std::vector<std::size_t> in_order_;           // places of the added rows in `rows_`
  std::map<std::uint32_t, std::size_t> places_; // the same places by number
  // Both hold the numbers of rows by `NameKey`.
  std::map<std::string, std::vector<std::uint32_t>> added_;
  std::map<std::string, std::vector<std::uint32_t>> of_game_;
};

// The disc's list of archives, for a step that looks archives up or adds some.
class Archives {
public:
  // Returns nothing when the list can't be read.
  static std::optional<Archives> Read(const RowsJob& job);

  // Returns the archive's name with ".fsys", as the disc spells it; empty when there is none.
  std::string FileOf(const RowsJob& job, std::uint32_t id) const;

  // Ids for new archives begin above the game's.
  std::uint32_t NextId() const { return next_id_; }

  // Enters a new archive, given without ".fsys", under the next id.
  void Add(std::string name) { added_.emplace_back(next_id_++, std::move(name)); }

  // Does nothing when no archive was added.
  void Write(RowsJob& job, std::string_view mods) const;

private:
  engine::formats::toc::Toc list_;
  std::uint32_t next_id_ = 0;
  std::vector<std::pair<std::uint32_t, std::string>> added_;
};

} // namespace zorv::content
