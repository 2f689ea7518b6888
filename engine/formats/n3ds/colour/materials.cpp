/*
 * Classifies a creature's materials by looking for fixed pieces of text in material, shader and
 * texture names, and looks up corrections for a species in the tables of `creature_rules()`.
 * Nothing is kept between calls, so an answer depends on the arguments and those tables alone.
 * `match_piece_ok` builds on the fire and effect tests and on a list of fixes such as
 * `recolour_fixes_for` gives, so a change to one of these also changes which textures the colour
 * match measures.
 */
#include "engine/formats/n3ds/colour/materials.h"

#include "base/text.h"
#include "engine/formats/n3ds/colour/creature_rules.h"
#include "engine/formats/n3ds/support/contains.h"

namespace n3ds::kqi {
namespace {

bool is_dummy(const KqCoord& coord) { return coord.texture.starts_with("DummyTex"); }

// A pattern is a piece of the name, apart from two wildcards: "*" takes names without Iris, Line,
// Tongue or Mouth, and "*+Mouth" lets Mouth in as well.
bool matches(std::string_view pattern, std::string_view name) {
  if (pattern != "*" && pattern != "*+Mouth") return contains(name, pattern);
  return !contains_any(name, {"Iris", "Line", "Tongue"}) && (pattern != "*" || !contains(name, "Mouth"));
}

template <typename Row, typename Test>
std::vector<int> rows_where(const std::vector<Row>& rows, Test test) {
  // Holds row numbers in rising order, so several matching rules come back in the order of the
  // table.
  std::vector<int> found;
  for (std::size_t i = 0; i < rows.size(); ++i) {
    if (test(rows[i])) found.push_back(static_cast<int>(i));
  }
  return found;
}

} // namespace

int species_of(const KqModel& model) {
  if (model.bones.empty()) return 0;
  const std::string& name = model.bones.front().name;
  // Six characters are the prefix and four digits, so `substr` below yields all four and `stoi`
  // gets at most 9999: "pm0025_00" gives 25, while "pm25" gives 0.
  if (name.size() < 6 || !name.starts_with("pm")) return 0;
  const std::string digits = name.substr(2, 4);
  return std::ranges::all_of(digits, base::IsDigit) ? std::stoi(digits) : 0;
}

const KqCoord* colour_coord(const KqMaterial& material) {
  if (creature_rules().spot.is_in(material.shader) && material.coord_of(1)) return material.coord_of(1);
  const KqCoord* first = material.coord_of(0);
  // A dummy gives way to the first real texture on unit 1. Without one the dummy itself comes
  // back, so callers still have to check that its picture exists.
  if (!first || !is_dummy(*first)) return first;
  for (const KqCoord& coord : material.coords) {
    if (coord.unit == 1 && !is_dummy(coord)) return &coord;
  }
  return first;
}

// The pointer leads into `material`, so it lasts no longer than that does.
const std::string* emission_map(const KqMaterial& material, const Pictures& pictures) {
  for (const KqCoord& coord : material.coords) {
    const bool is_layer = coord.unit == 1 || coord.unit == 2;
    if (is_layer && contains(coord.texture, "Inc") && pictures.contains(coord.texture)) return &coord.texture;
  }
  return nullptr;
}

bool is_effect_layer(const KqMaterial& material) {
  const std::string &name = material.name, &shader = material.shader;
  const KqCoord* first = material.coord_of(0);
  // The shader's name decides only for a material without textures; otherwise the texture that
  // `coord_of(0)` gives does.
  const bool is_mask =
      (material.coords.empty() && contains(shader, "Mask")) || (first && contains(first->texture, "Mask"));
  const bool is_glow = name.starts_with("AuraEf") || (name.starts_with("GlowInc") && contains(shader, "_Glow"));
  const bool is_firelight = contains(shader, "Fire") && contains(name, "Inc") && !contains(name, "Fire");
  return is_mask || is_glow || is_firelight || contains(shader, "_Thunder") || creature_rules().effect.is_in(shader);
}

bool is_fire_material(const KqMaterial& material) {
  return contains(material.shader, "Fire") || contains(material.name, "Fire");
}

bool is_lure_glow(const KqMaterial& material) { return creature_rules().lure.is_in(material.shader); }

bool is_outline(const KqMaterial& material) {
  return creature_rules().outline.is_in(material.shader) || material.name.starts_with("Line");
}

bool match_piece_ok(const KqMaterial& material, const std::vector<int>& fixes) {
  return fixes.empty() && !contains_any(material.name, {"Iris", "Mouth", "Line", "Tongue"}) &&
         !contains(material.shader, "Neon") && !is_fire_material(material) && !is_effect_layer(material);
}

std::vector<int> recolour_fixes_for(int species, std::string_view name) {
  return rows_where(creature_rules().fixes, [&](const RecolourFix& fix) {
    return fix.species.contains(species) && contains(name, fix.pattern);
  });
}

std::vector<int> hand_rules_for(int species, std::string_view name) {
  return rows_where(creature_rules().hand_rules,
                    [&](const HandRule& rule) { return rule.species == species && matches(rule.pattern, name); });
}

FlatColour flat_for(int species, std::string_view name) {
  if (!creature_rules().flat.contains(species) || !contains(name, "BodyB")) return std::nullopt;
  return Vec3{62, 40, 116};
}

bool hand_plates_follow(int species, std::string_view name) {
  return creature_rules().plates.contains(species) && contains_any(name, {"Mouth", "BodyB"});
}

double hand_glow_strength(int species) { return creature_rules().glow.contains(species) ? 0.35 : 1.0; }

bool hand_match_enabled(int species) { return !creature_rules().unmatched.contains(species); }

} // namespace n3ds::kqi
