// What the model jobs of the Gen 5-7 and forms packs gave, read back from their reports.
#pragma once

#include "engine/formats/cmr/json/json.h"
#include "engine/formats/n3ds/plan/plan.h"

#include <filesystem>
#include <map>
#include <string>
#include <vector>

namespace n3ds {

// An item whose job hasn't run has no entry.
struct ModelResults {
  // Species: "model_number", and "error" or else "tris", "size", "group" and "gid".
  std::map<int, cmr::Json> by_nat;
  // Forms, by their item's name. The "status" is "ok" or "overcap", with "tris", "size" and "group"; "error", with
  // "error"; "nogroup" or "noshell".
  std::map<std::string, cmr::Json> by_name;
  bool models_made = false; // false for a run that builds the packs without models
};

// From the reports in `out`/gen57/reports; `data` is the folder of the lists. Entries of other items stay. Throws for a
// damaged report or list.
void read_model_results(const std::filesystem::path& out, const std::filesystem::path& data,
                        const std::vector<PlanItem>& items, ModelResults& results);

} // namespace n3ds
