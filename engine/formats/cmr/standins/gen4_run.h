// Converts the Gen 4 creatures, of which the game has no models, each onto the game's model of the creature that is
// most like it: its stand-in.
#pragma once

#include "engine/formats/cmr/log.h"
#include "engine/formats/cmr/support/records.h"

#include <functional>
#include <set>
#include <string>
#include <vector>

namespace cmr {

struct Gen4Source {
  std::string archive; // counts only as "pkx_" and three digits, the national number
  std::string label;   // the model's name
  SharedBytes sdr;
  SharedBytes pkx; // only when the game has this creature
};

struct Gen4Result {
  std::string key;
  std::string status;  // "converted" or "refused"
  std::string standin; // "none" when its own model, or all that could stand in, are damaged
  base::Bytes bytes;
  std::vector<std::string> log;
  double seconds = 0;
};

// This is called on the workers' threads, by one at a time.
using Gen4Progress = std::function<void(int finished, int total, const std::string& key)>;

// Gives one result for each creature that needs a stand-in, in the order of `sources`. Only models whose keys are in
// `converted` stand in. A creature without a body plan, or whose key is no plain file name, is left out. Throws when a
// stand-in can't be read, and when memory runs out, which is no fault of a model's.
std::vector<Gen4Result> gen4_run(const std::vector<Gen4Source>& sources, const std::set<std::string>& converted,
                                 int jobs, const Gen4Progress& progress);

using Gen4Attempt = std::function<base::Bytes(bool translations_too, const Log& log)>;

// Converts by the usual rule of scale compensation; when the log says that the pose is visibly off, by the other one
// too, and keeps the better. `lines` get the log of the one that is kept. Throws only when the first attempt does.
base::Bytes convert_by_better_rule(const Gen4Attempt& attempt, std::vector<std::string>& lines);

} // namespace cmr
