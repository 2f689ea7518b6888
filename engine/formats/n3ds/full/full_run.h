// The launcher's call of nuvo_models: the models mod, the Gen 4 pack, and the Gen 5-7 pack with its faces and pictures.
#pragma once

#include "engine/formats/n3ds/run/options.h"

namespace n3ds {

// Leaves out what earlier runs have made from the same dump. Tells its progress on standard output; failures throw.
void run_full(const FullArgs& args);

} // namespace n3ds
