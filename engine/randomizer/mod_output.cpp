/*
 * Keeps numbers in nested maps, by table, row and key, and writes them as JSON. Erase removes a
 * row and a table along with their last value, so ToJson meets no empty ones. Section lays out
 * both the tables and the texts, and is handed the function that writes a single value.
 */
#include "engine/randomizer/mod_output.h"

#include "base/text.h"

namespace engine::randomizer {
namespace {

std::string Quoted(std::string_view text) { return '"' + base::JsonEscape(text) + '"'; }

// Writes a member of the file whose own members are numbered, one on each line.
std::string Section(std::string_view name, const auto& numbered, const auto& value_text) {
  std::vector<std::string> lines;
  for (const auto& [number, value] : numbered) lines.push_back(base::Fmt("    \"#%u\": ", number) + value_text(value));
  // The comma at the front ends the member before, so a section can't come first in the file.
  // ToJson puts "_note" there.
  return ",\n  " + Quoted(name) + ": {\n" + base::Join(lines, ",\n") + "\n  }";
}

std::string RowText(const ModOutput::Fields& fields) {
  std::vector<std::string> members;
  for (const auto& [key, value] : fields) members.push_back(Quoted(key) + ": " + std::to_string(value));
  return "{ " + base::Join(members, ", ") + " }";
}

} // namespace

void ModOutput::Set(const std::string& table, std::uint32_t row, const std::string& key, std::uint32_t value) {
  tables[table][row][key] = value;
}

std::optional<std::uint32_t> ModOutput::Find(std::string_view table, std::uint32_t row, std::string_view key) const {
  const auto rows = tables.find(table);
  if (rows == tables.end()) return std::nullopt;
  const auto fields = rows->second.find(row);
  if (fields == rows->second.end()) return std::nullopt;
  const auto value = fields->second.find(key);
  return value == fields->second.end() ? std::nullopt : std::optional(value->second);
}

void ModOutput::Erase(std::string_view table, std::uint32_t row, std::string_view key) {
  // Without this test the [] below would add a missing row, and the erase would be given an end
  // iterator.
  if (!Find(table, row, key)) return;
  const auto rows = tables.find(table);
  Fields& fields = rows->second[row];
  fields.erase(fields.find(key));
  // This destroys the map that `fields` refers to, so the next line may only use `rows`.
  if (fields.empty()) rows->second.erase(row);
  if (rows->second.empty()) tables.erase(rows);
}

std::size_t ModOutput::Count() const {
  std::size_t count = 0;
  for (const auto& [table, rows] : tables) {
    for (const auto& [row, fields] : rows) count += fields.size();
  }
  return count;
}

std::string ModOutput::ToJson(std::string_view note, const std::map<std::uint32_t, std::string>& texts) const {
  std::string json = "{\n  \"_note\": " + Quoted(note);
  for (const auto& [table, rows] : tables) json += Section(table, rows, RowText);
  if (!texts.empty()) json += Section("text", texts, Quoted);
  return json + "\n}\n";
}

} // namespace engine::randomizer
