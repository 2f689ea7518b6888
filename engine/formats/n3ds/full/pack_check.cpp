/*
 * Checks that the files of a pack agree with each other, and adds what doesn't match to one list
 * in the order of the checks. check_pack() counts the added moves once and hands that number to
 * the row check and to the check of the species' references, so both judge by the move file. A
 * mismatch doesn't stop the later checks, but an exception does.
 */
#include "engine/formats/n3ds/full/pack_check.h"

#include "base/text.h"
#include "engine/formats/n3ds/data/numbering.h"
#include "engine/formats/n3ds/faces/faces.h"
#include "engine/formats/n3ds/packs/files.h"
#include "engine/formats/n3ds/support/files.h"

#include <algorithm>
#include <cinttypes>

namespace n3ds {
namespace {

namespace fs = std::filesystem;
using cmr::Json;

constexpr std::int64_t kFirstMoveRow = added_move_row(kFirstGen57Move);

// Holds a reference to the caller's path, so it must not outlive the call.
struct Check {
  Json read(const char* member) const { return read_json(pack / member); }
  Json added_rows(const char* member, std::string_view table) const { return jget(jget(read(member), "add"), table); }

  void move_rows(std::size_t added);
  void move_references(const Json& species, std::size_t added);
  void species_rows(const Json& species);
  void model_rows();
  void faces();

  const fs::path& pack;
  std::uint64_t expected;
  std::vector<std::string> problems;
};

void Check::move_rows(std::size_t added) {
  const std::vector<Json> reported = read("moves_report.json").items;
  if (added != reported.size()) {
    problems.push_back(base::Fmt("(move rows check failed: the move file adds %zu moves, the report has %zu)", added,
                                 reported.size()));
  }
  // Compares only the rows that both files have, so a wrong count can't lead past the end. The
  // added moves must have consecutive rows, and only the first misfit is told.
  for (std::size_t i = 0; i < std::min(added, reported.size()); ++i) {
    if (jget(reported[i], "row").integer == kFirstMoveRow + static_cast<std::int64_t>(i)) continue;
    return problems.push_back(base::Fmt("(move rows check failed: move %zu)", i));
  }
}

void Check::move_references(const Json& species, std::size_t added) {
  // This is the first row past the added ones: with a first row of 488 and 2 moves, 489 may be
  // used and 490 may not.
  const std::int64_t end = kFirstMoveRow + static_cast<std::int64_t>(added);
  for (const auto& [name, row] : species.members) {
    const Json* const moves = row.find("waza.dataId");
    if (moves == nullptr) continue;
    for (const Json& move : moves->items) {
      // Entries that aren't integers, such as a move's name, are no row numbers and pass.
      if (move.kind != Json::Kind::integer || move.integer < end) continue;
      return problems.push_back(base::Fmt("(move rows check failed: %s uses move row %" PRId64 " past the file)",
                                          name.c_str(), move.integer));
    }
  }
}

void Check::species_rows(const Json& species) {
  if (species.members.size() != expected) {
    problems.push_back(base::Fmt("(%zu species rows instead of %" PRIu64 ")", species.members.size(), expected));
  }
  for (const char* folder : {"data_fr", "data_ge", "data_it", "data_sp", "data_jp"}) {
    if (!fs::exists(pack / folder / "02_species.json")) problems.push_back(base::Fmt("(no %s)", folder));
  }
}

void Check::model_rows() {
  // The space in the prefix keeps out lines such as "pkxcount 419".
  const auto rows = std::ranges::count_if(split_lines(read_text(pack / "tables.txt")),
                                          [](const std::string& line) { return line.starts_with("pkx "); });
  if (rows < kGen57SpeciesCount) problems.push_back(base::Fmt("(models check failed: %td pkx rows)", rows));
}

void Check::faces() {
  if (!fs::exists(pack / kFaceList)) return;
  const Json list = read(kFaceList);
  const auto drawn = static_cast<std::uint64_t>(
      std::ranges::count_if(list.members, [](const auto& face) { return text_of(face.second) == "rendered"; }));
  // Allows one undrawn face in 50, but at least 3: 314 species allow 6, and 100 allow 3 rather
  // than 2.
  const std::uint64_t most_undrawn = std::max<std::uint64_t>(3, expected / 50);
  // The count is compared first: once it is equal, `drawn` can't be greater than `expected`, and
  // the unsigned subtraction can't wrap.
  if (list.members.size() != expected || expected - drawn > most_undrawn) {
    problems.push_back(base::Fmt("(faces: %" PRIu64 " of %" PRIu64 " drawn)", drawn, expected));
  }
}

} // namespace

std::vector<std::string> check_pack(const fs::path& pack_folder, std::uint64_t expected_species,
                                    std::string_view skip_text, bool faces_made) {
  Check check{pack_folder, expected_species};
  try {
    const std::size_t moves = check.added_rows("data/01_moves.json", "moves").members.size();
    check.move_rows(moves);
    const Json species = check.added_rows("data/02_species.json", "vorling");
    check.move_references(species, moves);
    check.species_rows(species);
    // The row count is held against a fixed minimum for the full number of species, so a pack of
    // another size isn't measured by it.
    if (expected_species == kGen57SpeciesCount) check.model_rows();
    if (faces_made && skip_text.find("faces") == skip_text.npos) check.faces();
  } catch (const std::exception& failure) {
    // Keeps the problems found so far; the checks after the failed one are left out.
    check.problems.push_back(base::Fmt("(check failed: %s)", failure.what()));
  }
  return check.problems;
}

} // namespace n3ds
