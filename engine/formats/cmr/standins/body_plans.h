// Which of the game's creatures are built like a Gen 4 creature, and may lend it their model file as a template.
#pragma once

#include <span>

namespace cmr {

// National numbers, in the order that decides a tie. None for a creature without a body plan.
std::span<const int> standin_candidates(int number);

} // namespace cmr
