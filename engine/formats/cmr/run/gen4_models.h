// Gets the Gen 4 models from where they come, the stand-in run or a source folder, to where they go: the pack's builder
// or a folder of their own.
#pragma once

#include "engine/formats/cmr/pack/pack.h"
#include "engine/formats/cmr/source/disc_source.h"
#include "engine/formats/cmr/standins/gen4_run.h"
#include "engine/formats/cmr/support/output_folder.h"
#include "engine/formats/cmr/support/records.h"

#include <vector>

namespace cmr {

inline constexpr OwnWork kGen4ModelsWork = {"gen4_log.txt"};

// Gives the converted ones among the results. `all` are the battle game's models, whose archives bear the national
// numbers.
std::vector<PackModel> pack_models(const std::vector<Gen4Result>& results, const std::vector<PairRow>& all);

// Gives the results that weren't converted, with the log of each.
MissingModels missing_models(const std::vector<Gen4Result>& results);

// Reads the models that the folder's plan names and that are there. Throws `Fail` for a line without its three fields.
std::vector<PackModel> planned_models(const DiscSource& source_folder);

// Writes the converted models and the log of all results. Returns how many were converted.
int write_gen4_models(const std::filesystem::path& folder, std::vector<Gen4Result> results);

} // namespace cmr
