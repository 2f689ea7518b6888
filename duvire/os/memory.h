// The console's main memory, for the start of the layer.
#pragma once

namespace duvire::os {

// Makes the main memory if `OSInit` came before the start, when nobody had said how large it is. Otherwise it does
// nothing.
void finish_early_init();

} // namespace duvire::os
