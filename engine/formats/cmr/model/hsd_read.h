// Reads a model file of the game.
#pragma once

#include "base/bytes.h"
#include "engine/formats/cmr/model/model.h"
#include "engine/formats/cmr/model/pkx.h"

#include <cstdint>
#include <string>
#include <vector>

namespace cmr {

struct ReadResult {
  Pkx pkx;
  Model model;
  std::vector<std::string> notes; // what the file holds and the model doesn't
};

// Without `read_geometry` the meshes have no vertices and triangles. Throws for a damaged file.
ReadResult hsd_read_pkx(base::ByteView file, bool read_geometry);

// The size of a picture with its mip levels. Throws for an unknown format.
std::uint64_t hsd_image_bytes(int width, int height, int format, int mipmapped, double max_lod);

} // namespace cmr
