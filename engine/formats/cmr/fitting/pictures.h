// Brings the pictures of a model to sizes that the game draws and has room for.
#pragma once

#include "base/bytes.h"
#include "engine/formats/cmr/log.h"
#include "engine/formats/cmr/model/model.h"

#include <string>
#include <vector>

namespace cmr {

// Gives the drawing pass that a picture's alpha calls for: `kOpaque`, `kCutOut` or `kSeeThrough`.
std::string texture_alpha(int format, int width, int height, base::ByteView data);

// Gives the images that materials and texture animations name, in `pyset_order`.
std::vector<int> used_images(const Model& model);

// Resizes the used images whose sides don't suit their format, then halves or compresses until they fit into `budget`
// bytes or nothing more can be done; a negative budget is none. `classes` has each image's drawing pass. Palette
// pictures stay as they are. Returns the bytes saved.
long long fit_textures(Model& model, const std::vector<std::string>& classes, const Log& log, long long budget);

} // namespace cmr
