// Reduces a picture's colours by counting them in a fine and in a coarse colour cube. The fullest fine cells get a
// colour of their own, and the coarse cells stand for all the rest.
#pragma once

#include "base/bytes.h"
#include "engine/formats/texel.h"

#include <span>
#include <vector>

namespace cmr {

struct Quantised {
  std::vector<engine::formats::Texel> palette; // always 255 colours; the spare ones are transparent black
  base::Bytes indices;                         // one for each pixel
};

Quantised quantise(std::span<const engine::formats::Texel> pixels);

} // namespace cmr
