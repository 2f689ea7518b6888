// Makes a model file of the game from a creature of the dump. A model file of the game itself is the template: it gives
// the size, the number and lengths of the animations, and the joints that the game asks for.
#pragma once

#include "engine/formats/cmr/log.h"
#include "engine/formats/cmr/model/hsd_write.h"
#include "engine/formats/n3ds/convert/species.h"
#include "engine/formats/n3ds/options.h"

#include <cstddef>
#include <stdexcept>
#include <string>
#include <vector>

namespace n3ds {

// The game has room for a file of this size.
inline constexpr std::size_t kLargestModelFile = 614400;

// The body joint is under the root of a model that was made; all bones and meshes hang on it.
inline constexpr int kBodyJoint = 1;

struct Unsupported : std::runtime_error {
  explicit Unsupported(const std::string& what) : std::runtime_error("not supported yet: " + what) {}
};

struct ConvertInfo {
  std::size_t bytes = 0;
  int triangles = 0;
  double scale = 0;
  cmr::WriteReport report;
  int step = 0; // the ladder's step; only `convert_ladder` sets it
};

struct LadderStep {
  int texture_edge;
  int triangle_budget;
  double key_tolerance;
  double still_factor;
  int normal_grid;
};

// Each step makes a smaller file than the one before.
const std::vector<LadderStep>& ladder();

// Makes the model library take its sines and cosines from `dm`. `convert` calls it; so must a program that poses models
// earlier, or on other threads, before it starts them.
void use_deterministic_maths();

// These three throw when the model can't be converted, and may run on many threads at once. `info` and `lines` may be
// null.

// Skin weights are multiples of `coarse`, or coarser when the file would have too many drawing pieces.
base::Bytes convert(const Species& species, base::ByteView zorv_bytes, const Opts& opts, const cmr::Log& log,
                    ConvertInfo* info, double coarse = 0.1);

base::Bytes convert_one(const Species& species, base::ByteView zorv_bytes, const Opts& opts, ConvertInfo* info,
                        std::vector<std::string>* lines);

// Goes down the ladder until the file fits. The last step's file is returned even when it doesn't.
base::Bytes convert_ladder(const Species& species, base::ByteView zorv_bytes, double size_figure, int first_step,
                           ConvertInfo* info);

} // namespace n3ds
