// Decides which model group of the dump becomes which model file of the game.
#pragma once

#include "engine/formats/cmr/log.h"
#include "engine/formats/n3ds/data/numbering.h"
#include "engine/formats/n3ds/dump/detect.h"
#include "engine/formats/n3ds/dump/garc.h"

#include <cstdint>
#include <map>
#include <set>
#include <string>
#include <vector>

namespace n3ds {

class ZorvSide;

// A `source` that begins like this names a model on the game's disc.
inline constexpr char kDiscSourcePrefix[] = "zorv:";

// One model job.
struct PlanItem {
  // "zorv" and "g4" convert with the options of these species; any other mode goes down the ladder.
  std::string conversion_mode() const;

  std::string pack;    // "nuvo", "gen4", "g57", "form"; "plan" for a line of a plan file
  std::string name;    // the stem of its files
  std::string label;   // "nuvo": the member's name; "gen4": that of its archive; "plan": the conversion mode
  std::string archive; // "nuvo": where the game's own model lies
  int member = 0;
  int nat = 0; // the national number
  int group = -1;
  double scale = 0; // the size figure
  int step = 0;     // the first step of the ladder to try
  std::uint32_t gid = 0;
  std::uint32_t file_id = 0;
  std::string source;      // the template, in place of `zorv_model`: "zorv:" and a national number, or a file
  int zorv_model = 0;      // the game's species whose model is the template
  std::string skip_reason; // why it can't be converted
};

struct Plan {
  std::vector<PlanItem> items; // pack by pack, in the order above
  std::uint64_t species_in_zorv = 0;
  std::uint64_t groups_scanned = 0;
  std::uint64_t direct_models = 0;
  std::map<int, int> lookup; // model groups by national number
  std::vector<int> no_model_in_dump;
};

struct PlanOptions {
  std::string dump;
  std::string data; // the folder of the lists
  std::set<std::string> packs{"nuvo", "gen4", "g57", "form"};
  std::set<int> only; // national numbers; empty for all
  cmr::Log log;       // may be unset
};

// Throws for a list that is missing or damaged. What can't be converted stays in the plan, with its reason.
Plan make_plan(const RomFs& rom, const Detected& detected, const Garc& models, const ZorvSide& side,
               const PlanOptions& options);

} // namespace n3ds
