#include "games/zorv/content/tables.h"

#include "base/text.h"
#include "engine/i18n/i18n.h"

#include <algorithm>
#include <cstdlib>
#include <set>

namespace zorv::content {
namespace {

namespace toc = engine::formats::toc;
using base::Fmt;
using engine::i18n::Tr;

constexpr const char* kArchiveList = "Jnfsys.toc";
constexpr std::uint32_t kLastArchiveOfTheGame = 5000;

} // namespace

GameTable::GameTable(const RowsJob& job, std::string_view name) {
  if (job.catalog != nullptr) description_ = job.catalog->FindTable(name);
  if (description_ == nullptr || description_->places.empty() || !job.read_entry) return;
  const engine::mods::DataPlace& place = description_->places.front();
  if (!job.read_entry(place.archive, place.entry, entry_)) entry_.clear();
}

base::ByteView GameTable::Row(std::uint64_t number) const {
  if (number >= count() || entry_.empty()) return {};
  const std::uint64_t size = description_->row_size;
  const std::uint64_t start = description_->places.front().offset + number * size;
  const base::BigEndian entry(entry_);
  return entry.Holds(start, size) ? entry.Slice(start, size) : base::ByteView();
}

const engine::mods::DataField* GameTable::FindField(std::string_view name) const {
  if (description_ == nullptr) return nullptr;
  const auto field = std::ranges::find(description_->fields, name, &engine::mods::DataField::name);
  return field == description_->fields.end() ? nullptr : &*field;
}

std::uint32_t GameTable::Get(base::ByteView row, std::string_view field, std::uint32_t index) const {
  const engine::mods::DataField* const found = FindField(field);
  return found == nullptr ? 0 : ReadDataField(row, *found, index);
}

void GameTable::Set(base::Bytes& row, std::string_view field, std::uint32_t value, std::uint32_t index) const {
  if (const engine::mods::DataField* const found = FindField(field)) WriteDataField(row, *found, index, value);
}

std::optional<base::Bytes> FindRow(const RowsJob& job, const GameTable& table, std::uint32_t number) {
  if (!table) return std::nullopt;
  for (const AddedRow& row : *job.rows) {
    if (row.id == number && row.table == table.description().name) return row.bytes;
  }
  const base::ByteView row = table.Row(number);
  if (row.empty()) return std::nullopt;
  return base::Bytes(row.begin(), row.end());
}

std::uint32_t NextRow(const RowsJob& job, std::string_view table, std::uint32_t first_free) {
  for (const AddedRow& row : *job.rows) {
    if (row.table == table) first_free = std::max(first_free, row.row + 1);
  }
  return first_free;
}

AddedRow RowFor(const AddedRow& owner, std::string table, std::uint32_t number, std::string name, base::Bytes bytes) {
  AddedRow row;
  row.table = std::move(table);
  row.id = number;
  row.row = number;
  row.name = std::move(name);
  row.mod = owner.mod;
  row.mod_name = owner.mod_name;
  row.where = owner.where;
  row.bytes = std::move(bytes);
  return row;
}

void SayProblemOf(const RowsJob& job, const AddedRow& row, const char* setting, const std::string& why) {
  SayProblem(job, Fmt(Tr("The mod \"%s\", the %s of \"%s\" (%s): %s"), row.mod.c_str(), setting, row.name.c_str(),
                      row.where.c_str(), why.c_str()));
}

std::optional<std::uint64_t> ParseWhole(const std::string& text) {
  char* end = nullptr;
  const std::uint64_t number = std::strtoull(text.c_str(), &end, 10);
  if (text.empty() || end == text.c_str() || end != text.c_str() + text.size()) return std::nullopt;
  return number;
}

NamedRows::NamedRows(const RowsJob& job, std::string_view list, std::string_view table)
    : job_(job), rows_(*job.rows), table_(job, table) {
  for (std::size_t place = 0; place < rows_.size(); ++place) {
    const AddedRow& row = rows_[place];
    if (row.table != table) continue;
    in_order_.push_back(place);
    places_.emplace(row.id, place);
    added_[engine::mods::NameKey(row.name)].push_back(row.id);
  }
  const engine::mods::NameList* const names = job.catalog == nullptr ? nullptr : job.catalog->FindList(list);
  if (names == nullptr) return;
  for (const auto& entry : names->entries) of_game_[engine::mods::NameKey(entry.name)].push_back(entry.number);
}

std::optional<base::Bytes> NamedRows::Find(const std::string& text, const AddedRow& self, Match match) const {
  const std::optional<std::uint32_t> number = NumberOf(text, self, match);
  if (!number || !table_) return std::nullopt;
  if (const auto place = places_.find(*number); place != places_.end()) return rows_[place->second].bytes;
  const base::ByteView row = table_.Row(*number);
  if (row.empty()) return std::nullopt;
  return base::Bytes(row.begin(), row.end());
}

std::optional<std::uint32_t> NamedRows::NumberOf(const std::string& text, const AddedRow& self, Match match) const {
  if (const auto number = ParseWhole(text.starts_with('#') ? text.substr(1) : text)) {
    return static_cast<std::uint32_t>(*number);
  }
  const std::string key = engine::mods::NameKey(text);
  for (const auto* const names : {&added_, &of_game_}) {
    const auto named = names->find(key);
    if (named == names->end()) continue;
    const std::vector<std::uint32_t>& numbers = named->second;
    for (std::size_t i = 0; i < numbers.size(); ++i) {
      const std::uint32_t number = numbers[match == Match::kFirst ? i : numbers.size() - 1 - i];
      if (number != self.id) return number;
    }
  }
  return std::nullopt;
}

std::optional<std::size_t> NamedRows::PlaceNamedBy(const AddedRow& row, const char* setting, Match match) const {
  const auto name = row.settings.find(setting);
  if (name == row.settings.end()) return std::nullopt;
  const std::optional<std::uint32_t> number = NumberOf(name->second, row, match);
  const auto place = number ? places_.find(*number) : places_.end();
  if (place == places_.end()) return std::nullopt;
  return place->second;
}

std::vector<std::size_t> NamedRows::BehindThoseTheyName(std::span<const char* const> settings, Match match) const {
  std::vector<std::size_t> ordered;
  std::set<std::size_t> met, done, closing; // those that are met but not done lead to each other
  std::vector<std::size_t> waiting(in_order_.rbegin(), in_order_.rend()); // the last one is next
  while (!waiting.empty()) {
    const std::size_t place = waiting.back();
    const AddedRow& row = rows_[place];
    if (!met.insert(place).second) {
      waiting.pop_back();
      const bool has_setting = std::ranges::any_of(settings, [&](auto key) { return row.settings.contains(key); });
      if (done.insert(place).second && has_setting && !closing.contains(place)) ordered.push_back(place);
      continue;
    }
    for (const char* const setting : settings) { // it is met again once those that it names are done
      const std::optional<std::size_t> named = PlaceNamedBy(row, setting, match);
      if (!named || done.contains(*named)) continue;
      if (!met.contains(*named)) {
        waiting.push_back(*named);
      } else if (closing.insert(place).second) {
        SayProblemOf(job_, row, setting,
                     Fmt(Tr("\"%s\" takes its own from here, directly or by way of others; it stays that of the one "
                            "it copies."),
                         row.settings.at(setting).c_str()));
      }
    }
  }
  return ordered;
}

std::optional<Archives> Archives::Read(const RowsJob& job) {
  const std::optional<base::Bytes> content = ReadDiscFile(job, kArchiveList);
  Archives archives;
  if (!content || !toc::Read(*content, archives.list_)) return std::nullopt;
  archives.next_id_ = std::max(kLastArchiveOfTheGame, toc::HighestId(archives.list_)) + 1;
  return archives;
}

std::string Archives::FileOf(const RowsJob& job, std::uint32_t id) const {
  const std::string name = toc::ArchiveName(list_, id);
  return name.empty() ? name : DiscName(job, name + ".fsys");
}

void Archives::Write(RowsJob& job, std::string_view mods) const {
  if (!added_.empty()) WriteDiscFile(job, kArchiveList, toc::Add(list_, added_), mods);
}

} // namespace zorv::content
