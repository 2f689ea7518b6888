// The console's main memory, for the start of the layer.
#pragma once

namespace duvire::os {

// Makes the memory that an `OSInit` before the start couldn't make, because nobody had said how much. Else nothing.
void finish_early_init();

} // namespace duvire::os
