// Lists the rule sets, generations and models that a playthrough can have.
#include "base/text.h"
#include "engine/i18n/i18n.h"
#include "games/zorv/rulesets/rulesets.h"

#include <algorithm>
#include <span>

namespace zorv::rulesets {
namespace {

using engine::i18n::TrLater;
using engine::rulesets::Generation;
using engine::rulesets::RuleSet;

constexpr int kFirstGen = 3; // the game's own creatures are those of the generations 1 to 3
constexpr int kLastGen = 7;

// Holds only what differs between the rule sets after the game's own; Build fills in what they
// share.
struct LaterRules {
  int generation;
  const char* titles;
  const char* description;
  const char* modern_types;
  const char* mega_evolution;
};
constexpr LaterRules kLaterRules[] = {
    {4, "Harbor / Meadow", "Abilities and moves work as in the Gen 4 games. Physical and special moves are split.",
     "off", "off"},
    {5, "Lantern / Anchor", "The Gen 4 rules with the numbers of the Gen 5 games.", "off", "off"},
    {6, "Feather / Pebble", "Gen 6 rules with the Fairy type, 1.5x critical hits and the numbers of the Gen 6 games.",
     "on", "on"},
    {7, "Solenne / Lunette", "Gen 7 rules with milder paralysis and burn and the numbers of the Gen 7 games.", "on",
     "on"},
};

// All the parameters have the same type, so the compiler won't notice two that are swapped. Calls
// must keep this order.
std::vector<std::pair<std::string, std::string>> Mechanics(const char* gen4_rules, const char* split,
                                                           const char* modern_types, const char* numbers,
                                                           const char* mega_evolution) {
  return {{kGen4Rules, gen4_rules},
          {kSplit, split},
          {kModernTypes, modern_types},
          {kNumbers, numbers},
          {kMegaEvolution, mega_evolution}};
}

engine::rulesets::Registry Build() {
  engine::rulesets::Registry registry;
  registry.rule_sets.push_back({.id = "zorv",
                                .name = "ZORV original (Gen 3)",
                                .description = "The GameCube game's own battle rules.",
                                .generation = kFirstGen,
                                .mechanics = Mechanics("off", "player", "off", "off", "off")});
  // The row for 5 becomes the id "gen5" and the name "Gen 5 (Lantern / Anchor)". The id matters
  // outside this function: LegacyIds adds "_rules" to it, and FromLegacy cuts that off again.
  for (const LaterRules& rules : kLaterRules) {
    const std::string number = std::to_string(rules.generation);
    registry.rule_sets.push_back({.id = "gen" + number,
                                  .name = "Gen " + number + " (" + rules.titles + ")",
                                  .description = rules.description,
                                  .generation = rules.generation,
                                  .needs = {4},
                                  .mechanics = Mechanics("on", "on", rules.modern_types, "on", rules.mega_evolution)});
  }
  registry.generations = {{.number = 3, .name = "Gen 1-3 (ZORV's own Vorling)"},
                          {.number = 4, .name = "Gen 1-4 (adds the Gen 4 Vorling)"}};
  // Adds 5, 6 and 7 with names such as "Gen 1-5". They get no description of their own.
  for (int number = 5; number <= kLastGen; ++number) {
    registry.generations.push_back({.number = number, .name = "Gen 1-" + std::to_string(number)});
  }
  registry.sources = {{"zorv", "Original ZORV models"},
                      {"cm", "Clash Meridian models"},
                      {"nuvo", "Nuvo Solenne / Nuvo Lunette models"}};
  // The order of a preset's sources is their rank: "most_modern" takes nuvo before cm and falls
  // back on zorv.
  registry.presets = {
      {"original_zorv", TrLater("Original ZORV look"), "The GameCube look.", {"zorv"}},
      {"most_modern", TrLater("Most modern"), "The newest models available for each Vorling.", {"nuvo", "cm", "zorv"}},
      {"cm_first",
       TrLater("Clash Meridian first"),
       "The Wii look, which sits closest to ZORV's own style.",
       {"cm", "zorv", "nuvo"}}};
  // These defaults name entries by id, so each must match one listed above; renaming an entry
  // means changing it here too.
  registry.base_source = "zorv";
  registry.default_rule_set = "zorv";
  registry.default_preset = "original_zorv";
  registry.default_gens = {kFirstGen};
  return registry;
}

// The base source zorv has no row, as it is the game's own look and not a layer over it.
constexpr SourceLayerInfo kLayers[] = {{"cm", "cmr", "Clash Meridian models"},
                                       {"nuvo", "nuvo", "Nuvo Solenne / Nuvo Lunette models"}};

// Sources that were named win, whatever cm_default says. Without them, cm_default puts cm ahead of
// zorv, or else the list stays empty.
Looks Effective(const Looks& looks, bool cm_default) {
  if (!looks.sources.empty()) return looks;
  Looks own;
  if (cm_default) own.sources = {"cm", "zorv"};
  return own;
}

// Both ends belong to the range, so {150, 150} is a single number.
struct Range {
  int first;
  int last;
};
// Keep these apart from the mythical ranges below: now no number is in both, so the two tests
// never agree on one.
constexpr Range kLegendary[] = {{144, 146}, {150, 150}, {243, 245}, {249, 250}, {377, 384}, {480, 488}};
constexpr Range kMythical[] = {{151, 151}, {251, 251}, {385, 386}, {489, 493}};

bool IsIn(std::span<const Range> ranges, int number) {
  return std::ranges::any_of(ranges, [=](const Range& range) { return number >= range.first && number <= range.last; });
}

} // namespace

// Built on first use and never changed afterwards, so pointers to its entries can be kept.
const engine::rulesets::Registry& Registry() {
  static const engine::rulesets::Registry registry = Build();
  return registry;
}

// Null means that there is no layer, which is the answer for zorv as well as for an unknown
// source.
const SourceLayerInfo* SourceLayer(std::string_view source) {
  const auto layer = std::ranges::find(kLayers, source, &SourceLayerInfo::source);
  return layer != std::end(kLayers) ? layer : nullptr;
}

std::vector<std::string> LayerOrderOf(const Looks& looks, bool cm_default) {
  return engine::rulesets::LayerOrder(Effective(looks, cm_default), Registry());
}

// Gives the sources with the best first, in the form "cm > zorv", or just "zorv" when nothing is
// ranked.
std::string RankedText(const Looks& looks, bool cm_default) {
  const std::vector<std::string> ranked = engine::rulesets::Ranked(Effective(looks, cm_default), Registry());
  return ranked.empty() ? Registry().base_source : base::Join(ranked, " > ");
}

int GenerationOfNational(int number) {
  constexpr int kLastOf[] = {0, 151, 251, 386, 493};
  // Without this check a number above 493 would find no bound and come out as 5, and one below 1
  // would need its own answer.
  if (number <= 0 || number > kLastOf[4]) return 0;
  // Finds the first bound that isn't below the number, and its index is the generation: 151 gives
  // 1, 152 gives 2, 493 gives 4. The leading 0 in the table makes the index start at 1 for
  // positive numbers.
  return static_cast<int>(std::ranges::lower_bound(kLastOf, number) - kLastOf);
}

bool IsLegendary(int number) { return IsIn(kLegendary, number); }
bool IsMythical(int number) { return IsIn(kMythical, number); }

// A style without a preset, such as the empty one of a list picked by hand, shows as "Custom...".
// Preset names serve as translation keys here, which is why Build marks them with TrLater.
engine::i18n::Text text::StyleName(std::string_view style) {
  const engine::rulesets::LooksPreset* const preset = Registry().FindPreset(style);
  return preset != nullptr ? engine::i18n::Text::OfKey(preset->name) : engine::i18n::Text("Custom...");
}

} // namespace zorv::rulesets
