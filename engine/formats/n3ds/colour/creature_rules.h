// The colour corrections for single creatures, from the built-in creature_rules.txt.
#pragma once

#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

namespace n3ds::kqi {

struct Range {
  double low = 0;
  double high = 0;
};

// Moves the colours inside its ranges, in Lab.
struct HandRule {
  int species = 0;
  std::string pattern;
  std::optional<Range> hue;
  std::optional<Range> lightness;
  std::optional<Range> chroma;
  double l_add = 0;
  double c_mul = 1;
  double hue_add = 0;
};

struct RecolourFix {
  std::string pattern;
  std::set<int> species;
};

// A part of a shader's name that tells a special kind of layer. An empty one tells none.
struct Marker {
  bool is_in(std::string_view shader) const { return !text.empty() && shader.find(text) != std::string_view::npos; }

  std::string text;
};

// No rule is for species 0, the number of every model without one.
struct CreatureRules {
  Marker spot, ghost, cell, effect, lure, outline;
  std::set<int> steel, flat, plates, glow, unmatched;
  std::vector<RecolourFix> fixes;
  std::vector<HandRule> hand_rules;
};

// Throws for a row that it doesn't understand.
CreatureRules parse_creature_rules(std::string_view text);

const CreatureRules& creature_rules();

} // namespace n3ds::kqi
