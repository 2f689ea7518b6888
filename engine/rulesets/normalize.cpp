/*
 * Checks a playthrough's choice of rule set, generations, switches and model sources against the
 * registry, repairs it, and works out which source supplies a species' model. Validate only
 * reports and leaves the choice alone, while Normalize works on its own copy and settles the rule
 * set first, because generations and switches depend on it. Default builds a choice from the
 * registry's defaults and sends it through Normalize. Ranked holds the one definition of source
 * order, on which the style check, LayerOrder and ResolveSpecies all build.
 */
#include "engine/rulesets/rulesets.h"

#include "engine/rulesets/text.h"

#include <algorithm>

namespace engine::rulesets {
namespace {

bool IsSwitchState(const std::string& value) { return value == "on" || value == "off" || value == "player"; }

std::string Quoted(const std::string& text) { return "\"" + text + "\""; }

// Writes " not available yet: why" or " not available yet."
std::string NotYet(const std::string& note) { return " not available yet" + (note.empty() ? "." : ": " + note); }

void ValidateRuleSet(const Choice& choice, const Registry& registry, std::vector<std::string>& problems) {
  const RuleSet* rules = registry.FindRuleSet(choice.rule_set);
  if (!rules) {
    problems.push_back("The rule set " + Quoted(choice.rule_set) + " is not known to this version.");
    // The checks below read the rule set's own fields, so there is nothing more to test without
    // one.
    return;
  }
  if (!rules->available) problems.push_back("The rule set " + Quoted(rules->name) + " is" + NotYet(rules->note));
  for (const int need : rules->needs) {
    if (choice.HasGen(need)) continue;
    const Generation* generation = registry.FindGeneration(need);
    problems.push_back("The rule set " + Quoted(rules->name) + " needs the Vorling of " +
                       (generation ? generation->name : "generation " + std::to_string(need)) + " in this version.");
  }
}

void ValidateGens(const Choice& choice, const Registry& registry, std::vector<std::string>& problems) {
  if (choice.gens.empty()) problems.push_back("No Vorling generation is chosen.");
  for (const int number : choice.gens) {
    const Generation* generation = registry.FindGeneration(number);
    if (!generation) {
      problems.push_back("The Vorling of generation " + std::to_string(number) + " are not known to this version.");
    } else if (!generation->available) {
      problems.push_back(generation->name + " are" + NotYet(generation->note));
    }
  }
}

void ValidateLooks(const Looks& looks, const Registry& registry, std::vector<std::string>& problems) {
  for (const std::string& source : looks.sources) {
    if (!registry.FindSource(source)) {
      problems.push_back("The model source " + Quoted(source) + " is not known to this version.");
    }
  }
  for (const auto& [species, source] : looks.pins) {
    const std::string number = std::to_string(species);
    // The two tests are independent, so a pin for species 0 with an unknown source gives two
    // sentences.
    if (!registry.FindSource(source)) {
      problems.push_back("Species " + number + " is set to the unknown model source " + Quoted(source) + ".");
    }
    if (species < 1) problems.push_back("A per-species look names species " + number + ".");
  }
}

// Adds every known generation below the highest one that was chosen.
std::vector<int> WithGensBelow(int highest, const Registry& registry) {
  std::vector<int> gens;
  for (const Generation& generation : registry.generations) {
    // The highest generation itself is included: with 1 to 5 known and 4 as the highest, the
    // result is 1, 2, 3, 4.
    if (generation.number <= highest) gens.push_back(generation.number);
  }
  SortUnique(gens);
  return gens;
}

void NormalizeGens(Choice& choice, const RuleSet* rules, const Registry& registry) {
  // Unknown numbers go first, or they would count as the highest below. With 1 to 4 known, a
  // choice of 3 and 99 and a rule set that needs 2, the list becomes 3, then 2, 3, and at last 1,
  // 2, 3. Had 99 stayed, 4 would have come in too.
  std::erase_if(choice.gens, [&](int number) { return !registry.FindGeneration(number); });
  if (rules) choice.gens.insert(choice.gens.end(), rules->needs.begin(), rules->needs.end());
  SortUnique(choice.gens);
  if (choice.gens.empty()) choice.gens = registry.default_gens;
  // back() is the highest number after SortUnique; the registry's defaults aren't sorted here, so
  // they have to be in ascending order. Without any known generations the filling would empty the
  // list, so it is skipped.
  if (!choice.gens.empty() && !registry.generations.empty()) {
    choice.gens = WithGensBelow(choice.gens.back(), registry);
  }
}

void NormalizeLooks(Looks& looks, const Registry& registry) {
  std::vector<std::string> sources;
  for (const std::string& source : looks.sources) {
    // The order is the ranking, so a repeated source keeps its first place and the list must not
    // be sorted.
    if (registry.FindSource(source) && std::ranges::find(sources, source) == sources.end()) sources.push_back(source);
  }
  looks.sources = std::move(sources);
  std::erase_if(looks.pins, [&](const auto& pin) { return pin.first < 1 || !registry.FindSource(pin.second); });

  // A style stays only while the sources rank as the preset's do.
  const LooksPreset* preset = registry.FindPreset(looks.style);
  // Comparing rankings instead of raw lists ignores what has no effect. With the base source c,
  // the lists a, c and a, c, b both rank as a, c, so the style stays.
  if (!preset || Ranked({{}, preset->sources, {}}, registry) != Ranked(looks, registry)) looks.style.clear();
}

} // namespace

std::vector<std::string> Validate(const Choice& choice, const Registry& registry) {
  std::vector<std::string> problems;
  ValidateRuleSet(choice, registry, problems);
  ValidateGens(choice, registry, problems);
  ValidateLooks(choice.looks, registry, problems);
  for (const auto& [name, value] : choice.mechanics) {
    if (IsSwitchState(value)) continue;
    problems.push_back("The switch " + Quoted(name) + " is set to " + Quoted(value) + " (on, off or player).");
  }
  return problems;
}

Choice Normalize(Choice choice, const Registry& registry) {
  choice.chosen = true;
  // The registry's default may be unknown too, in which case `rules` is null; the steps below
  // allow for that.
  if (!registry.FindRuleSet(choice.rule_set)) choice.rule_set = registry.default_rule_set;
  const RuleSet* rules = registry.FindRuleSet(choice.rule_set);
  NormalizeGens(choice, rules, registry);
  // Drops values that aren't switch states and those equal to the rule set's default, which
  // Choice::Mechanic supplies anyway. If the default is split:on, an entry split:on goes and
  // split:off stays. A switch that the rule set doesn't list stays even at "off".
  std::erase_if(choice.mechanics, [&](const auto& entry) {
    const bool is_default = rules && std::ranges::find(rules->mechanics, std::pair<std::string, std::string>(entry)) !=
                                         rules->mechanics.end();
    return !IsSwitchState(entry.second) || is_default;
  });
  SortUnique(choice.options);
  NormalizeLooks(choice.looks, registry);
  return choice;
}

Choice Default(const Registry& registry) {
  Choice choice;
  choice.rule_set = registry.default_rule_set;
  choice.gens = registry.default_gens;
  if (const LooksPreset* preset = registry.FindPreset(registry.default_preset)) {
    choice.looks = {preset->id, preset->sources, {}};
  }
  return Normalize(std::move(choice), registry);
}

std::vector<std::string> Ranked(const Looks& looks, const Registry& registry) {
  std::vector<std::string> ranking;
  // No sources gives an empty ranking, whereas any other list ends in the base source, even if it
  // names only unknown ones.
  if (looks.sources.empty()) return ranking;
  for (const std::string& source : looks.sources) {
    if (source == registry.base_source) break; // it has every species, so nothing below it is ever asked
    const bool listed = std::ranges::find(ranking, source) != ranking.end();
    if (registry.FindSource(source) && !listed) ranking.push_back(source);
  }
  // The base source closes the ranking whether it was chosen or not: with the base b, both x, y
  // and x, y, b, z give x, y, b.
  ranking.push_back(registry.base_source);
  return ranking;
}

std::vector<std::string> LayerOrder(const Looks& looks, const Registry& registry) {
  std::vector<std::string> layers = Ranked(looks, registry);
  // Ranked puts the base source last, so x, y, b becomes x, y here and y, x after the reversal.
  // The test keeps pop_back from an empty list, where it would be undefined.
  if (!layers.empty()) layers.pop_back(); // the base source
  std::ranges::reverse(layers);
  return layers;
}

// A pin comes before the ranking, but counts only if its source is known and has the species;
// otherwise the ranking decides as if there were no pin. With x, y, b ranked and a model in y but
// not in x, the result is y with rank 1.
ResolvedLook ResolveSpecies(const Looks& looks, const Registry& registry, int species, const HasModel& has) {
  const auto supplies = [&](const std::string& source) {
    return source == registry.base_source || has(source, species);
  };
  const auto pin = looks.pins.find(species);
  if (pin != looks.pins.end() && registry.FindSource(pin->second) && supplies(pin->second)) {
    return {pin->second, true, -1};
  }
  const std::vector<std::string> ranking = Ranked(looks, registry);
  for (std::size_t i = 0; i < ranking.size(); ++i) {
    if (supplies(ranking[i])) return {ranking[i], false, static_cast<int>(i)};
  }
  // Reached only with an empty ranking, since any other one ends in the base source, which always
  // supplies.
  return {registry.base_source, false, 0};
}

} // namespace engine::rulesets
