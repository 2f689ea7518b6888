// The faces and body pictures of the Gen 4 creatures, as members of the game's picture archives.
#pragma once

#include "base/bytes.h"
#include "engine/formats/cmr/source/disc_source.h"

#include <vector>

namespace cmr {

struct FaceOut {
  int species = 0;
  base::Bytes bytes;
};

struct IconOut {
  int species = 0;
  base::Bytes normal;
  base::Bytes variant;
};

// These two go in the order of the species. From the battle disc's menu pictures they make pictures in the form of one
// of the game's disc; of a Gen 4 source folder they give the finished files that it has.
std::vector<FaceOut> gen4_faces(const DiscSource& source, const DiscSource& game);
std::vector<IconOut> gen4_icons(const DiscSource& source, const DiscSource& game);

} // namespace cmr
