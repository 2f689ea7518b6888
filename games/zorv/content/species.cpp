#include "games/zorv/content/species.h"

#include "games/zorv/content/species_step.h"

#include <algorithm>

namespace zorv::species {
namespace {

Taken sTaken;

} // namespace

void SetTaken(const Taken& taken) { sTaken = taken; }

void Step::Warn(const AddedRow& row, const char* what, const std::string& why) const {
  content::SayProblemOf(job, row, what, why);
}

bool Step::CopyFromSpecies(AddedRow& row, const std::string& name, std::initializer_list<const char*> fields) const {
  const std::optional<base::Bytes> like = named_species.Find(name, row, content::Match::kFirst);
  if (!like) return false;
  for (const char* const field : fields) species_table().Set(row.bytes, field, species_table().Get(*like, field));
  return true;
}

std::vector<std::size_t> Step::SpeciesWith(const char* setting) const {
  return named_species.BehindThoseTheyName({&setting, 1}, content::Match::kFirst);
}

const std::string* FindSetting(const AddedRow& row, const char* key) {
  const auto setting = row.settings.find(key);
  return setting == row.settings.end() ? nullptr : &setting->second;
}

void BuildSpecies(RowsJob& job) {
  const auto has_settings = [](const AddedRow& row) {
    return (row.table == "vorling_data" || row.table == "waza_data") && !row.settings.empty();
  };
  if (std::ranges::none_of(*job.rows, has_settings)) return;
  Step step(job, sTaken);
  AddModels(step);
  AddCries(step);
  AddMarks(step);
  AddAnimations(step);
  std::ranges::move(step.added, std::back_inserter(*job.rows));
}

void BuildMarks(RowsJob& job) {
  Step step(job, sTaken);
  AddMarks(step);
  std::ranges::move(step.added, std::back_inserter(*job.rows));
}

} // namespace zorv::species
