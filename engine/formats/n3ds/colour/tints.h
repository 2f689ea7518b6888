// Changes that make a texture of the handheld game look right in the game's light. Alpha stays unless it is named.
#pragma once

#include "engine/formats/cmr/picture/gx_tex.h"

#include <vector>

namespace n3ds::kqi {

using cmr::Rgba;

// Makes the colours brighter and stronger.
Rgba light_tweak(const Rgba& picture, double amount);
// Turns grey into the colours of a flame, opaque.
Rgba fire_tint(const Rgba& picture);
// Lets more shine through where a flame is redder.
Rgba fire_alpha(const Rgba& picture);
// Fills the picture with one pale yellow, opaque.
Rgba lure_fill(const Rgba& picture);
// Turns greys bluish.
Rgba steel_tint(const Rgba& picture, double strength);
Rgba sat_boost(const Rgba& picture, double strength);
// Saturates all but the commonest colour.
Rgba cheek_boost(const Rgba& picture, double strength);

// Adds what shines by itself, except where it equals `reference`, which may be null. A strength of 1 is lowered for a
// bright map.
Rgba bake_emission(const Rgba& base, const Rgba& emission, double strength, const Rgba* reference);

// These two take the numbers that `recolour_fixes_for` and `hand_rules_for` give.
Rgba apply_fix(int fix, const Rgba& picture);
Rgba hand_tune(const Rgba& picture, const std::vector<int>& rules);

} // namespace n3ds::kqi
