// What the names of a material tell about it, and which corrections a creature's material gets.
#pragma once

#include "engine/formats/n3ds/model/model.h"
#include "engine/formats/n3ds/model/texture.h"

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace n3ds::kqi {

// Gives the number in a first bone's name like "pm0123_00"; 0 without one.
int species_of(const KqModel& model);

// Gives the texture unit that gives the material its colour; null when it has none.
const KqCoord* colour_coord(const KqMaterial& material);
// Gives the name of a texture that shines by itself; null when the material has none.
const std::string* emission_map(const KqMaterial& material, const Pictures& pictures);

// An effect layer needs the handheld's shaders, and is left out.
bool is_effect_layer(const KqMaterial& material);
bool is_fire_material(const KqMaterial& material);
bool is_lure_glow(const KqMaterial& material);
bool is_outline(const KqMaterial& material);
// Whether the colour match measures and changes the material's texture.
bool match_piece_ok(const KqMaterial& material, const std::vector<int>& fixes);

// These take the name of a material. The numbers are rows of `creature_rules`.
std::vector<int> recolour_fixes_for(int species, std::string_view name);
std::vector<int> hand_rules_for(int species, std::string_view name);
using FlatColour = std::optional<Vec3>;
FlatColour flat_for(int species, std::string_view name);
bool hand_plates_follow(int species, std::string_view name);

double hand_glow_strength(int species);
bool hand_match_enabled(int species);

} // namespace n3ds::kqi
