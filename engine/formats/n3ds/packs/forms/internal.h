// What the steps of the forms pack hand to each other.
#pragma once

#include "engine/formats/cmr/json/json.h"
#include "engine/formats/n3ds/data/nuvo.h"
#include "engine/formats/n3ds/packs/files.h"
#include "engine/formats/n3ds/packs/options.h"
#include "engine/formats/n3ds/packs/species_row.h"
#include "engine/formats/n3ds/plan/model_results.h"

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace n3ds::forms {

inline constexpr std::string_view kMega = "mega", kPrimal = "primal", kRegional = "isleth";

inline constexpr char kPatchItem[] = "Trait Patch";
inline constexpr int kCharm = -1;

inline std::string memory_item(const std::string& type) { return type + " Memory"; }

struct StoneSettings {
  std::string copy; // the item of the game that all new ones start from
  int price = 0;
  int stone_coupon = 0;
  int charm_coupon = 0;
};

struct Build {
  const DataOptions& options;
  Nuvo& dump;
  const cmr::Json& tables;   // "gen57_tables.json"
  const cmr::Json& settings; // its member "forms"
  PackFiles files;
  StoneSettings stones;

  std::string path_of(const std::string& member) const { return files.root + "/" + member; }
};

// One form.
struct Prep {
  std::string name; // the key of its row, in every language
  std::string kind;
  std::string base_name;
  std::string model_code;
  int nat = 0;
  int form = 0;
  int record = 0; // its record in the dump
  std::uint32_t archive_id = 0;
  cmr::Json row;
  cmr::Json summary;
  std::vector<std::string> notes;
  bool keeps_base_model = false;
  cmr::Json model; // the figures of its converted model; null when it has none

  bool has_archive() const { return model.kind != cmr::Json::Kind::null; }
};

struct ItemRow {
  std::string name;      // the key of its row, in every language
  int item = 0;          // its number in the dump, or `kCharm`
  int species = 0;       // the species that its description names
  bool is_stone = false; // has a price, unlike an orb
};

struct FormItems {
  std::vector<ItemRow> rows;
  std::vector<std::string> lines; // of "forms.txt"
};

// "tables.txt" without its head.
struct TableLines {
  std::vector<std::string> models;
  std::vector<std::string> others;

  int next_model_number() const;
};

// Gives " X" or " Y" for the species that have two mega forms, else nothing.
std::string_view mega_letter(int nat, int form);
std::string form_key(const std::string& base_name, std::string_view kind, int form, int nat, std::string_view label);

// Prepares the rows of the `entries` of "gen57_forms.json" whose kinds are asked for, with model numbers from
// `first_model` on.
std::vector<Prep> prepare_forms(const Build& build, const RowContext& rows, const cmr::Json& entries, int first_model);
// A form without a model of its own gets a note, and loses its model number.
void settle_model(Prep& form, const ModelResults& results);

// A mega form without a stone gets a note.
FormItems choose_items(Nuvo& dump, std::vector<Prep>& forms);
void write_forms_list(const Build& build, std::vector<std::string> lines);

void write_language_files(const Build& build, const std::vector<Prep>& forms, const std::vector<ItemRow>& items);
void write_patch_files(const Build& build);

TableLines read_table_lines(const Build& build);
void write_table_lines(const Build& build, const TableLines& lines, const std::vector<Prep>& forms);
void add_archives(const Build& build, const std::vector<Prep>& forms);
void add_abilities(const Build& build, const std::vector<Prep>& forms);
void update_description(const Build& build, std::size_t form_count);
void write_report(const Build& build, const std::vector<Prep>& forms);

} // namespace n3ds::forms
