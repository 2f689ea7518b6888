/*
 * Gets the move, machine and tutor tables of a ZORV disc by running a helper program and reading
 * the text it prints, then keeps them as two JSON files in the work folder. The loader tries those
 * files first and starts the program, once for each table, when they can't be used. In the printed
 * text a header line opens a row and the indented lines below it add its fields. The fixed row
 * counts tie the steps together: they set the range asked for and decide whether a result or a
 * cache counts as whole.
 */
#include "engine/formats/n3ds/packs/zorv_tables.h"

#include "base/text.h"
#include "engine/formats/cmr/source/names.h"
#include "engine/formats/n3ds/data/text.h"
#include "engine/formats/n3ds/fail.h"
#include "engine/formats/n3ds/packs/files.h"
#include "engine/formats/n3ds/support/process.h"

#include <charconv>
#include <filesystem>
#include <optional>
#include <utility>

namespace n3ds {
namespace {

namespace fs = std::filesystem;
using cmr::Json;
using Rows = std::map<int, Json>;

// The last row asked for is one less than these, since the range starts at 0 and includes its end.
// A cache with other counts is read anew from the disc.
constexpr std::size_t kMoveRows = 375, kMachineRows = 58, kTutorRows = 12;
constexpr char kMovesCache[] = "zorv_moves_cache.json";
constexpr char kMachinesCache[] = "zorv_machines.json";

constexpr std::string_view kNameCharacters = "abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789_";

bool is_white(char c) { return std::string_view(cmr::kWhiteSpace).find(c) != std::string_view::npos; }

struct Header {
  int row = 0;
  std::string label;
};

// Reads a line like "waza_data #12 (Vine Slap)". Gives nothing for a stray line, such as one of the tool's log.
std::optional<Header> parse_header(std::string_view line) {
  // For "waza_data #12 (Vine Slap)" the rest is "12 (Vine Slap)", which gives row 12 and the label
  // "Vine Slap".
  const std::size_t mark = line.find(" #");
  if (mark == std::string_view::npos) return std::nullopt;
  const std::string_view rest = line.substr(mark + 2);
  if (rest.empty() || !base::IsDigit(rest.front())) return std::nullopt;
  Header header;
  // A number too large for an int also makes the line a stray one.
  if (std::from_chars(rest.data(), rest.data() + rest.size(), header.row).ec != std::errc{}) return std::nullopt;

  // The first " (" and the last ')' bound the label, so a label may hold parentheses itself.
  // Without a pair the label stays empty and the row still counts.
  const std::size_t open = rest.find(" ("), close = rest.rfind(')');
  if (close != std::string_view::npos && open < close) header.label = rest.substr(open + 2, close - open - 2);
  return header;
}

// A number may have a name behind it.
Json parse_value(std::string_view text) {
  // A list is cut after its last ']', so nested lists stay whole and text behind the list is
  // dropped. Other text that doesn't begin with a number, or whose number overflows 64 bits, stays
  // text.
  const std::size_t close = text.rfind(']');
  if (text.starts_with('[') && close != std::string_view::npos) return Json::parse(text.substr(0, close + 1));
  std::int64_t number = 0;
  if (std::from_chars(text.data(), text.data() + text.size(), number).ec == std::errc{}) return number;
  return text;
}

// Splits a line at the white space behind its name: "  wazaID 22 (Vine Slap)" sets "wazaID" to 22.
// A blank line, a name without a value, or a name followed directly by another character adds
// nothing.
void add_field(const std::string& line, Json& row) {
  const std::string field = py_strip(line);
  const std::size_t name_end = field.find_first_not_of(kNameCharacters);
  if (name_end == 0 || name_end == std::string::npos || !is_white(field[name_end])) return;
  row.set(field.substr(0, name_end), parse_value(py_strip(field.substr(name_end))));
}

Rows show_range(const std::string& data_mods, const std::string& zorv_disc, const char* table, std::size_t last,
                const std::string& settings) {
  Environment environment = own_environment();
  // The program gets a copy of this process's environment with one more entry, so the process's
  // own environment isn't changed.
  environment["ZORV_SETTINGS_DIR"] = settings;
  const std::optional<CapturedOutput> output =
      capture_output(data_mods, {zorv_disc, "--show-range", table, "0", std::to_string(last)}, &environment);
  if (!output) throw Fail("zorv_data_mods could not be started");
  if (output->status != 0) {
    throw Fail(
        base::Fmt("ZORV's tables could not be read from your ZORV disc (zorv_data_mods, exit %d).", output->status));
  }
  return parse_shown_rows(output->text);
}

// Gives one field of the rows from 0 on.
std::vector<int> column(const Rows& rows, std::string_view field) {
  const Json missing;
  std::vector<int> values;
  // Walks by number and not through the map, so that a value's index equals its row number. A
  // number without a row is looked up in an empty Json and still takes its place.
  for (int number = 0; std::cmp_less(number, rows.size()); ++number) {
    const auto row = rows.find(number);
    values.push_back(static_cast<int>(jget(row != rows.end() ? row->second : missing, field).integer));
  }
  return values;
}

ZorvTablesCache read_from_disc(const std::string& data_mods, const std::string& zorv_disc, const fs::path& work) {
  std::error_code error;
  // With the error code, a failed lookup counts as "not found" and gives the message below, not a
  // filesystem exception.
  if (!fs::exists(data_mods, error)) {
    throw Fail("zorv_data_mods (it ships beside nuvo_models) was not found, so ZORV's tables cannot be read.");
  }
  const fs::path settings = work / "dm_settings";
  fs::create_directories(settings);
  Rows moves = show_range(data_mods, zorv_disc, "waza_data", kMoveRows - 1, settings);
  const Rows machines = show_range(data_mods, zorv_disc, "tm_moves", kMachineRows - 1, settings);
  const Rows tutors = show_range(data_mods, zorv_disc, "wazaoshie_data", kTutorRows - 1, settings);
  // The maps hold one entry for each row number, so a row printed twice can't make up for one that
  // is absent.
  if (moves.size() != kMoveRows || machines.size() != kMachineRows || tutors.size() != kTutorRows) {
    throw Fail(base::Fmt("ZORV's move tables read from your ZORV disc have an unexpected size (%zu / %zu / %zu).",
                         moves.size(), machines.size(), tutors.size()));
  }
  ZorvTablesCache tables{.tm_moves = column(machines, "wazaID"), .tutors = column(tutors, "id")};
  // The map runs in numeric order, so row 2 is set before row 10, although the keys are text.
  for (auto& [number, row] : moves) tables.moves.set(std::to_string(number), std::move(row));
  return tables;
}

// Gives nothing when a file is missing, damaged or short of rows: the disc has it all.
std::optional<ZorvTablesCache> read_cache(const fs::path& work) {
  ZorvTablesCache tables;
  try {
    tables.moves = jget(read_json(work / kMovesCache), "zorv");
    const Json machines = read_json(work / kMachinesCache);
    tables.tm_moves = ints_of(jget(machines, "tm_moves"));
    tables.tutors = ints_of(jget(machines, "tutors"));
  } catch (const std::runtime_error&) {
    return std::nullopt;
  }
  // Both files must be whole, because one load replaces them together.
  const bool is_whole = tables.moves.members.size() == kMoveRows && tables.tm_moves.size() == kMachineRows &&
                        tables.tutors.size() == kTutorRows;
  return is_whole ? std::optional(std::move(tables)) : std::nullopt;
}

// The keys and file names here must stay the same as in read_cache, or each load would start the
// program again.
void write_cache(const ZorvTablesCache& tables, const std::string& work) {
  Json moves, machines;
  moves.set("zorv", tables.moves);
  machines.set("tm_moves", jints(tables.tm_moves));
  machines.set("tutors", jints(tables.tutors));
  const PackFiles files{.root = work};
  files.write(kMovesCache, moves.dump(-1, true));
  files.write(kMachinesCache, machines.dump(-1, true));
}

} // namespace

// A row is stored only when the next header or the end of the output comes, so the last one needs
// its own finish_row. Indented lines before the first header are dropped. A stray line at the
// margin doesn't end the row, and a row number that comes again replaces the earlier row.
Rows parse_shown_rows(std::string_view output) {
  Rows rows;
  std::optional<Header> header;
  Json row;
  const auto finish_row = [&] {
    if (!header) return;
    row.set("_name", header->label);
    // The exchange also empties the row, so no field is carried over into the next one.
    rows[header->row] = std::exchange(row, {});
  };
  for (const std::string& line : split_lines(output)) {
    if (line.empty() || is_white(line.front())) {
      if (header) add_field(line, row);
    } else if (std::optional<Header> next = parse_header(line)) {
      finish_row();
      header = std::move(next);
    }
  }
  finish_row();
  return rows;
}

ZorvTablesCache load_zorv_tables(const std::string& data_mods, const std::string& zorv_disc, const std::string& work) {
  if (std::optional<ZorvTablesCache> cached = read_cache(work)) return std::move(*cached);
  ZorvTablesCache tables = read_from_disc(data_mods, zorv_disc, work);
  write_cache(tables, work);
  return tables;
}

} // namespace n3ds
