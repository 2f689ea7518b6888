// The steps of the Gen 5-7 pack's build: what they all work from, and what each hands to the later ones.
#pragma once

#include "engine/formats/cmr/json/json.h"
#include "engine/formats/n3ds/packs/files.h"
#include "engine/formats/n3ds/packs/moves/moves.h"
#include "engine/formats/n3ds/packs/options.h"
#include "engine/formats/n3ds/packs/species_row.h"

#include <cstdint>
#include <map>
#include <set>
#include <string>
#include <vector>

namespace cmr {
class DiscSource;
struct SpotTable;
} // namespace cmr

namespace n3ds {

class Nuvo;
struct ModelResults;

namespace gen57 {

struct Build {
  const DataOptions& options;
  Nuvo& dump;
  cmr::Json tables;             // "gen57_tables.json"
  std::vector<int> species;     // national numbers, ascending
  std::map<int, int> stand_ins; // national number -> the row of the game's species table that it starts from
  PackFiles files;              // into the working folder
};

struct Models {
  std::map<int, cmr::Json> reports;
  std::vector<int> kept; // the species whose own model joins the pack
  std::vector<std::string> table_lines;
  std::uint64_t gen4_toc_hash = 0;
};

// Copies the archives, and writes their reports and the table of contents, which is named `toc_name`.
Models add_models(const Build& build, const ModelResults& results, const std::string& toc_name);

inline constexpr int kCryRowsReserved = 106; // kept free for the Gen 4 pack
inline constexpr const char* kCryArchiveName = "stm_se_nakigoe_gen57";

struct Cries {
  struct Own {
    int number = 0; // "nakigoeId"
    int voice = 0;  // its row of the sound-data table
    cmr::Json report;
  };

  std::map<int, Own> by_nat;
  std::vector<std::string> table_lines;
};

// Writes the cry archive. `cry_waves` is the document "gen57_cry_waves.json".
Cries add_cries(const Build& build, const cmr::Json& cry_waves, const cmr::DiscSource& disc);

// Writes the faces that can be cut from the box icons; the result is the species that got one.
std::set<int> add_faces(const Build& build);

// What the earlier steps have given the species.
struct Assets {
  Models models;
  cmr::Json cry_waves;
  Cries cries;
  std::set<int> faces;
};

struct SpeciesRows {
  std::map<int, cmr::Json> by_nat; // without what differs between languages
  std::vector<PendingMove> pending;
  cmr::Json reports;
};

// Writes the moves and the species once for each language.
SpeciesRows add_language_files(const Build& build, const RowContext& context, const Assets& assets,
                               const MovesBuilt& moves);

// Puts the new species into the places where wild ones appear, behind the Gen 4 pack's.
void add_spots(const Build& build, const std::vector<cmr::SpotTable>& spots);

// Writes the randomizer's lines, the battle files, the abilities, "tables.txt" and the pending moves.
void add_table_files(const Build& build, const Assets& assets, const MovesBuilt& moves, const SpeciesRows& rows);

// A document that begins with a note for those who open it.
inline cmr::Json noted(const std::string& note, std::string_view key, cmr::Json value) {
  cmr::Json document;
  document.set("_note", note);
  document.set(key, std::move(value));
  return document;
}

} // namespace gen57
} // namespace n3ds
