// Writes a model as the archive that a model file of the game holds.
#pragma once

#include "base/bytes.h"
#include "engine/formats/cmr/model/model.h"

#include <cstdint>
#include <vector>

namespace cmr {

struct WriteReport {
  std::int64_t pobj = 0;           // polygon objects
  std::int64_t reflect_pieces = 0; // polygon objects with a reflection layer
  std::int64_t most_envelopes = 0; // in one polygon object
  std::int64_t display_list_bytes = 0;
  std::int64_t track_bytes = 0;
  std::int64_t texture_bytes = 0;
  std::int64_t archive_bytes = 0;
};

// The same model always gives the same bytes. `report` may be null. Throws for what the format can't hold.
base::Bytes hsd_write_archive(const Model& model, WriteReport* report);

// The flag word that each joint gets when it has none of its own.
std::vector<std::uint32_t> hsd_joint_flags(const Model& model);

} // namespace cmr
