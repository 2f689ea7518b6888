// What the model jobs of the Gen 5-7 and forms packs gave, read back from their reports.
#pragma once

#include "engine/formats/cmr/json/json.h"
#include "engine/formats/n3ds/plan/plan.h"

#include <filesystem>
#include <map>
#include <optional>
#include <string>
#include <vector>

namespace n3ds {

// An item whose job hasn't run has no entry.
struct ModelResults {
  // The species' entries have "model_number", and "error" or else "tris", "size", "group" and "gid".
  std::map<int, cmr::Json> by_nat;
  // The forms' entries go by their item's name. The "status" is "ok" or "overcap", with "tris", "size" and "group";
  // "error", with "error"; "nogroup" or "noshell".
  std::map<std::string, cmr::Json> by_name;
  bool models_made = false; // false for a run that builds the packs without models
};

// Gives a job's report, if it is whole and so is the model that it tells of. A power cut can leave either empty or cut.
std::optional<cmr::Json> read_whole_report(const std::filesystem::path& report, const std::filesystem::path& model);

// Reads the reports in `out`/gen57/reports; `data` is the folder of the lists. Entries of other items stay. A job whose
// files aren't whole has failed. Throws for a damaged list.
void read_model_results(const std::filesystem::path& out, const std::filesystem::path& data,
                        const std::vector<PlanItem>& items, ModelResults& results);

} // namespace n3ds
