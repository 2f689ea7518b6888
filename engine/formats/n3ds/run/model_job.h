// Turns plan items into model files, each with a report beside it.
#pragma once

#include "engine/formats/n3ds/dump/garc.h"
#include "engine/formats/n3ds/plan/plan.h"
#include "engine/formats/n3ds/plan/zorv_side.h"

#include <cstdint>
#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

namespace n3ds {

inline constexpr char kPlanNeedsDisc[] = "a plan line asks for the ZORV image (--zorv-disc)";

// Jobs only read this while they run. A folder that is left empty lies below `out`.
struct JobContext {
  const Garc* garc = nullptr;     // the dump's models
  const ZorvSide* side = nullptr; // null without a disc
  std::filesystem::path out;
  bool single_folder = false;        // for a plan file: everything goes to `out`/files and `out`/reports
  std::filesystem::path stage;       // the mod with the "nuvo" and "gen4" models; else "nuvo"
  std::filesystem::path gen57;       // models and reports of the other packs; else "gen57"
  std::filesystem::path gen4_source; // else "gen4src"
  std::filesystem::path reports;     // of the "nuvo" and "gen4" jobs; else "nuvo/reports"
};

// Whether the item's model goes into the models mod: those of the packs "nuvo" and "gen4".
bool is_in_models_mod(const PlanItem& item);

std::filesystem::path models_mod_folder(const JobContext& context);
// Tells where the models that are whole archives lie, in "files", and their reports.
std::filesystem::path archives_folder(const JobContext& context);
std::filesystem::path gen4_source_folder(const JobContext& context);
std::filesystem::path model_path(const JobContext& context, const PlanItem& item);
std::filesystem::path report_path(const JobContext& context, const PlanItem& item);
// Gives the path of the second copy of a "gen4" item's model, for the Gen 4 pack's builder.
std::filesystem::path gen4_source_model_path(const std::filesystem::path& gen4_source, const PlanItem& item);

struct JobResult {
  std::uint64_t bytes = 0; // the model file's size
  bool already_done = false;
  std::string report; // empty when it was already done
};

// Does nothing when the model file and the report are there, whole. For a model that can't be converted it writes a
// report that says why, and throws. A `DriveFailed` leaves no report.
JobResult make_one(const JobContext& context, const PlanItem& item);

struct JobTally {
  std::uint64_t made = 0;
  std::uint64_t bytes = 0;
  std::vector<std::string> failures; // each an item's name, ": " and the reason
};

// Runs the jobs on so many threads, with a "progress" line after each: `prefix` and the item's name. A model that can't
// be converted doesn't stop the others; a `DriveFailed` does, and is thrown. Of several jobs for one model file all but
// the first fail.
JobTally run_model_jobs(const JobContext& context, const std::vector<const PlanItem*>& items, int threads,
                        std::string_view prefix = {});

} // namespace n3ds
