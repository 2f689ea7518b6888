// What the passes over added species and moves share.
#pragma once

#include "games/zorv/content/species.h"
#include "games/zorv/content/tables.h"

namespace zorv::species {

using content::AddedRow;
using content::RowsJob;

// How many new models, cries and animations the game's memory has room for.
inline constexpr std::uint32_t kMostNew = 4096;

struct Step {
  Step(RowsJob& rows_job, const Taken& taken_numbers)
      : job(rows_job), taken(taken_numbers), named_species(rows_job, "species", "vorling_data") {}

  RowsJob& job;
  const Taken taken;
  const content::NamedRows named_species;
  std::vector<AddedRow> added; // the passes don't see each other's new rows

  // `what` is the setting that can't be honoured, `why` goes on behind a colon.
  void Warn(const AddedRow& row, const char* what, const std::string& why) const;

  // Copies these fields of the species that a setting names. False when there is none.
  bool CopyFromSpecies(AddedRow& row, const std::string& name, std::initializer_list<const char*> fields) const;

  // Returns places in the job's rows, in the order in which one row may take over what another has.
  std::vector<std::size_t> SpeciesWith(const char* setting) const;

  const content::GameTable& species_table() const { return named_species.table(); }
};

// Returns null when the row has no such setting.
const std::string* FindSetting(const AddedRow& row, const char* key);

void AddModels(Step& step);
void AddCries(Step& step);
void AddMarks(Step& step);
void AddAnimations(Step& step);

} // namespace zorv::species
