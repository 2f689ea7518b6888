// What the stages of a full run share.
#pragma once

#include "engine/formats/cmr/support/output_claims.h"
#include "engine/formats/cmr/support/output_folder.h"
#include "engine/formats/cmr/support/stopwatch.h"
#include "engine/formats/n3ds/full/install.h"
#include "engine/formats/n3ds/full/stamps.h"
#include "engine/formats/n3ds/run/steps.h"

#include <filesystem>
#include <optional>
#include <set>
#include <string>

namespace n3ds {

// The three folders that a run replaces. Wrong ones are refused when this is made.
struct OutputFolders {
  explicit OutputFolders(const FullArgs& args);

  // Gives no path when the run has no such pack.
  std::filesystem::path gen4_path() const { return gen4 ? gen4->path() : std::filesystem::path(); }
  std::filesystem::path gen4_source() const { return models.beside(engine::formats::MadeFolder::kGen4Source); }
  // This folder is there from the start of the model stage until the Gen 4 pack is made of its models.
  std::filesystem::path reports() const { return models.beside(engine::formats::MadeFolder::kReports); }

  cmr::OutputFolder models;
  std::optional<cmr::OutputFolder> gen4;
  std::optional<cmr::OutputFolder> gen57;
};

struct FullRun {
  explicit FullRun(const FullArgs& given);

  // Plans these packs, unless the run has a plan.
  void need_plan(const std::set<std::string>& packs);

  const cmr::Stopwatch stopwatch;
  const FullArgs args; // with its lists, its number of threads, and inputs that no longer depend on the current folder
  cmr::OutputClaims claims;
  const OutputFolders folders;
  const Destinations destinations;
  const OpenDump dump;
  const OpenZorvDisc disc;
  const Inputs inputs;
  Plan plan;
};

// The stages, in their order. The last one ends the run with its "done" line.
void make_models_mod(const FullRun& run);
void make_gen4_pack(FullRun& run);
void make_gen57_pack(FullRun& run);

} // namespace n3ds
