// Makes a model for the game from a battle-game model and the game's own model of the same creature. The result has the
// body, pictures and actions of the first, and the placement, animation slots and joint roles of the second.
// Everything here may run on several threads at once, and throws when a model can't be converted.
#pragma once

#include "base/bytes.h"
#include "engine/formats/cmr/battle/sdr.h"
#include "engine/formats/cmr/convert/graft.h"
#include "engine/formats/cmr/convert/records.h"
#include "engine/formats/cmr/log.h"
#include "engine/formats/cmr/model/hsd_write.h"

#include <cstdint>
#include <optional>
#include <set>
#include <string>
#include <vector>

namespace cmr {

inline constexpr double kFirstWeightStep = 0.1;
inline constexpr char kUsualNodeRule[] = "joint8_under_joint";
inline constexpr std::int64_t kModelBudget = 614400;

// Every pointer may be null.
struct ConvertOptions {
  double weight_step = kFirstWeightStep;  // skin weights become multiples of it
  std::string node_rule = kUsualNodeRule; // see `Eval`
  double key_factor = 1;                  // multiplies the tolerances of the animation keys
  const Model* graft_model = nullptr;     // the game's model with its geometry; flames need both
  const std::vector<GraftRegion>* graft_regions = nullptr;
  const Gen4Info* gen4 = nullptr;
  StandinStats* stats = nullptr;
  // The nodes that become a pair of joints. Without a set, a first pass finds out whether any must.
  std::optional<std::set<int>> split;
  // When `split` is an empty set and some nodes must become a pair, this is filled and there is no result.
  ConvertInfo* info = nullptr;
};

// The game's model needs no geometry. There is no result only when `info` was filled.
std::optional<ConvertOut> convert(const sdr::Sdr& sdr, const Pkx& game_pkx, const Model& game, const Log& log,
                                  const ConvertOptions& options = {});

struct FileOut {
  base::Bytes bytes;
  WriteReport report;
};

// Converts from file to file. A result over `max_bytes` gets smaller pictures, then fewer keys; if that isn't enough,
// the log says so and it is returned all the same. 0 is no limit. `name` is looked up in `graft_table`.
FileOut convert_file(base::ByteView cmr_file, base::ByteView zorv_file, const std::string& name, const Log& log,
                     double weight_step = kFirstWeightStep, const std::string& node_rule = kUsualNodeRule,
                     std::int64_t max_bytes = kModelBudget, const Gen4Info* gen4 = nullptr);

} // namespace cmr
