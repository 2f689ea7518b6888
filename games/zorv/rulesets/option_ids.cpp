// Keeps the option ids of playthrough records and the choice in step.
#include "games/zorv/rulesets/rulesets.h"

#include <algorithm>

namespace zorv::rulesets {
namespace {

using engine::rulesets::Normalize;

// Each id that LegacyIds can add must stand here. Otherwise SetOwned would take the old one for a
// foreign option and keep it beside the new ones.
constexpr std::string_view kOwnedIds[] = {"gen4_vorling",   "gen57_vorling", "gen4_rules",  "gen5_rules",
                                          "gen6_rules",     "gen7_rules",    "gen_numbers", "modern_types",
                                          "mega_evolution", "gen4_spots",    "models_cm",   "models_nuvo"};
constexpr std::string_view kLaterRules[] = {"gen7_rules", "gen6_rules", "gen5_rules"}; // the first one wins

// The owned ids come first.
void SetOwned(Setup& setup, std::vector<std::string> ids) {
  // Options that aren't owned survive in their order: {"gen4_rules", "x"} with the new id
  // "gen5_rules" becomes {"gen5_rules", "x"}.
  std::ranges::copy_if(setup.options, std::back_inserter(ids), [](const std::string& id) { return !IsOwnedId(id); });
  setup.options = std::move(ids);
}

// Undoes the joining in LegacyIds: "gen7_rules" gives "gen7".
std::string RuleSetOf(std::string_view id) { return std::string(id.substr(0, id.find('_'))); }

} // namespace

bool IsOwnedId(std::string_view id) { return std::ranges::find(kOwnedIds, id) != std::end(kOwnedIds); }

Choice FromLegacy(const std::vector<std::string>& ids) {
  const auto has = [&](std::string_view id) { return std::ranges::find(ids, id) != ids.end(); };
  // Walks the rules from the newest down, so a record with both gen5_rules and gen7_rules becomes
  // gen7.
  const auto later = std::ranges::find_if(kLaterRules, has);
  const bool later_rules = later != std::end(kLaterRules), gen4_rules = has("gen4_rules");

  Choice choice;
  choice.rule_set = later_rules ? RuleSetOf(*later) : gen4_rules ? "gen4" : "zorv";
  // The widest set is tested first, since a record with gen57_vorling can have gen4_vorling as
  // well.
  if (has("gen57_vorling")) {
    choice.gens = {3, 4, 5, 6, 7};
  } else if (later_rules || gen4_rules || has("gen4_vorling")) {
    choice.gens = {3, 4};
  } else {
    choice.gens = {3};
  }
  // The gen4 rule set has its numbers on by default, so a record without gen_numbers needs them
  // switched off explicitly.
  if (gen4_rules && !later_rules && !has("gen_numbers")) choice.mechanics[kNumbers] = "off";
  // The later rule sets default to a split that is on; "player" leaves the matter to the setup's
  // own physical_special_split.
  if (gen4_rules || later_rules) choice.mechanics[kSplit] = "player";
  if (has("modern_types")) choice.mechanics[kModernTypes] = "on";
  if (choice.HasGen(4) && has("gen4_spots")) choice.SetOption("spots", true);
  if (has("models_nuvo")) {
    choice.looks.sources = {"nuvo", "zorv"};
  } else if (has("models_cm")) {
    choice.looks.style = "cm_first";
    choice.looks.sources = {"cm", "zorv"};
  }
  choice = Normalize(std::move(choice), Registry());
  // Marks the choice as derived, so ChoiceOf keeps working it out from the options until Stamp
  // fixes it.
  choice.chosen = false;
  return choice;
}

std::vector<std::string> LegacyIds(const Choice& choice) {
  const auto is_on = [&](const char* mechanic) { return choice.Mechanic(Registry(), mechanic) == "on"; };
  const std::vector<std::string> ranked = engine::rulesets::Ranked(choice.looks, Registry());
  // Only the best-ranked source becomes an id, so at most one of the two model ids is added.
  const std::string best = ranked.empty() ? "" : ranked.front();
  const std::string later_rules = choice.rule_set + "_rules";

  std::vector<std::string> ids;
  const auto add = [&](const std::string& id, bool wanted) {
    if (wanted) ids.push_back(id);
  };
  add("models_cm", best == "cm");
  add("models_nuvo", best == "nuvo");
  add("gen4_vorling", choice.HasGen(4));
  add("gen57_vorling", choice.HasGen(5));
  // Follows the mechanic and not the rule set's name, so gen6 normally gives both gen4_rules and
  // gen6_rules; FromLegacy then lets the later one win.
  add("gen4_rules", is_on(kGen4Rules));
  add("gen_numbers", choice.rule_set != "zorv" && is_on(kNumbers));
  add("mega_evolution", choice.HasGen(5) && is_on(kMegaEvolution));
  // For zorv and gen4 the joined name isn't among the later rules, so nothing is added here.
  add(later_rules, std::ranges::find(kLaterRules, later_rules) != std::end(kLaterRules));
  add("modern_types", is_on(kModernTypes));
  add("gen4_spots", choice.HasGen(4) && choice.HasOption("spots"));
  return ids;
}

Choice ChoiceOf(const Setup& setup) { return setup.rule_set.chosen ? setup.rule_set : FromLegacy(setup.options); }

void Stamp(Setup& setup) {
  setup.rule_set = ChoiceOf(setup);
  setup.rule_set.chosen = true;
}

// Brings the options in line with a chosen rule set and tells whether their contents changed. The
// rule set stays normalized even when the answer is false; a setup without a chosen one is left
// alone.
bool Resolve(Setup& setup) {
  if (!setup.rule_set.chosen) return false;
  setup.rule_set = Normalize(setup.rule_set, Registry());
  const std::vector<std::string> before = setup.options;
  SetOwned(setup, LegacyIds(setup.rule_set));
  if (!std::ranges::is_permutation(before, setup.options)) return true;
  setup.options = before; // another order says nothing new
  return false;
}

void Apply(Setup& setup, const Choice& choice) {
  setup.rule_set = Normalize(choice, Registry());
  SetOwned(setup, LegacyIds(setup.rule_set));
  const std::string split = setup.rule_set.Mechanic(Registry(), kSplit);
  // With "player" the setup keeps the split it already had; "on" or "off" from the rules replaces
  // it.
  if (split != "player") setup.physical_special_split = split;
}

} // namespace zorv::rulesets
