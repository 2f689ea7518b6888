// Converts all paired models, on several threads, into a mod that lays them over the game's own.
#pragma once

#include "engine/formats/cmr/run/pairs.h"
#include "engine/formats/cmr/support/output_folder.h"
#include "engine/formats/cmr/support/records.h"

#include <cstdint>
#include <set>
#include <string>
#include <vector>

namespace cmr {

inline constexpr OwnWork kModelsModWork = {"mod.json", R"("id": "clash-meridian-models")"};

struct BatchResult {
  std::set<std::string> converted; // the models' names
  int kept = 0;                    // models that stay the game's own; those that failed don't count
  std::int64_t bytes = 0;
};

// With `jobs` 0, one processor stays free for the player.
int worker_count(int jobs, unsigned processors, std::size_t models);

// Writes the whole mod into `folder`, and lets go of each pair's bytes when its model is done. The mod says how many
// could not be converted, with the archives that were passed over. Throws when a model can't be written or finds no
// memory.
BatchResult make_models_mod(const std::filesystem::path& folder, DiscModels& models, int workers, const Emit& emit);

// A model's part of a log file.
std::string log_block(const std::string& heading, std::size_t bytes, double seconds,
                      const std::vector<std::string>& lines);

} // namespace cmr
