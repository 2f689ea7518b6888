// The steps that the full run and the smaller modes have in common. Failures throw.
#pragma once

#include "engine/formats/cmr/json/json.h"
#include "engine/formats/cmr/log.h"
#include "engine/formats/cmr/source/disc_source.h"
#include "engine/formats/n3ds/packs/options.h"
#include "engine/formats/n3ds/plan/plan.h"
#include "engine/formats/n3ds/plan/zorv_side.h"
#include "engine/formats/n3ds/run/options.h"

#include <cstdint>
#include <filesystem>
#include <memory>
#include <string>
#include <vector>

namespace n3ds {

// Makes paths absolute for a run that may replace the current folder. An empty path stays empty.
void make_absolute(const std::vector<std::string*>& paths);

struct OpenDump {
  explicit OpenDump(const std::string& path);

  RomFs rom;
  Detected detected;
  Garc models;
};

// Refuses the disc of any other game.
struct OpenZorvDisc {
  explicit OpenZorvDisc(const std::string& path);

  std::unique_ptr<cmr::DiscSource> source;
  ZorvSide side;
};

inline constexpr char kModelsModId[] = "nuvo-solenne-lunette-models";

// Makes the "mod.json" of the models mod.
cmr::Json models_manifest(const std::string& fingerprint, const std::string& product_code, std::uint64_t count);

// Completes the Gen 4 source folder around the models that the plan's jobs left in it. `log` may be empty.
void complete_gen4_source(const FullArgs& args, const Plan& plan, const std::filesystem::path& folder,
                          const cmr::Log& log);
// Gives the arguments with which cmr_models makes the Gen 4 pack from that folder.
std::vector<std::string> gen4_builder_arguments(const std::string& source, const std::string& zorv_disc,
                                                const std::string& pack);

// Gives the options as far as the command line settles them: without `out`, `work`, `models`, `converter`, `only` and
// `log`.
DataOptions data_options(const FullArgs& args);

} // namespace n3ds
