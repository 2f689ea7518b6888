// The colours of a model, each weighted by how much of its surface they cover.
#pragma once

#include "engine/formats/n3ds/colour/clusters.h"
#include "engine/formats/n3ds/model/model.h"
#include "engine/formats/n3ds/model/texture.h"
#include "engine/formats/n3ds/options.h"

namespace n3ds::kqi {

// These two throw for a damaged model, and pass over pictures that say little about its colour.
Pool measure_game_model(base::ByteView file);
Pool measure_handheld_model(const KqModel& model, const Pictures& pictures, const Opts& opts, int species);

} // namespace n3ds::kqi
