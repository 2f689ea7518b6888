// The modes of nuvo_models that do one part of the full run's work. Each prints its progress and ends with a "done"
// line, or throws. The caller holds the lease of the disc.
#pragma once

#include "engine/formats/n3ds/run/options.h"

namespace n3ds {

// Converts the models that a plan file lists.
void run_plan_file(const Options& options);

// Plans and converts the models. Those that an earlier run left in `out` stay.
void run_models(Options options);

// Builds the Gen 4 source and the data of the packs around the models of such a run.
void run_data_only(Options options);

} // namespace n3ds
