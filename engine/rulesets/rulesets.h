// Keeps rule sets: what a build knows of them, what a playthrough has chosen, and the two forms in which a choice is
// stored.
#pragma once

#include "engine/json/json.h"

#include <functional>
#include <map>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace engine::rulesets {

struct RuleSet {
  std::string id;
  std::string name;
  std::string description;
  int generation = 0; // the generation whose battle rules it follows
  bool available = true;
  std::string note;                                           // why it isn't available; may be empty
  std::vector<int> needs;                                     // generations that a choice must include
  std::vector<std::pair<std::string, std::string>> mechanics; // switches with their defaults
};

// Names something that supplies models of creatures.
struct LooksSource {
  std::string id;
  std::string name;
};

struct LooksPreset {
  std::string id;
  std::string name;
  std::string description;
  std::vector<std::string> sources; // best first
};

struct Generation {
  int number = 0;
  std::string name;
  bool available = true;
  std::string note;
};

// Filled once by the game's side, then only read.
struct Registry {
  std::vector<RuleSet> rule_sets;
  std::vector<LooksSource> sources;
  std::vector<LooksPreset> presets;
  std::vector<Generation> generations;
  std::string base_source; // has a model for every species
  std::string default_rule_set;
  std::string default_preset;
  std::vector<int> default_gens;

  // These give null when there is none.
  const RuleSet* FindRuleSet(std::string_view id) const;
  const LooksSource* FindSource(std::string_view id) const;
  const LooksPreset* FindPreset(std::string_view id) const;
  const Generation* FindGeneration(int number) const;
};

struct Looks {
  std::string style;                // the preset whose order the sources follow; empty for the player's own
  std::vector<std::string> sources; // best first
  std::map<int, std::string> pins;  // a source for one species
};

struct Choice {
  bool chosen = false;
  std::string rule_set;
  std::vector<int> gens;
  std::map<std::string, std::string> mechanics; // "on", "off" or "player"
  std::vector<std::string> options;             // those that are on
  Looks looks;

  bool HasGen(int number) const;
  bool HasOption(const std::string& name) const;
  void SetOption(const std::string& name, bool on);

  // Gives the choice's own value, else its rule set's default, else "off".
  std::string Mechanic(const Registry& registry, const std::string& name) const;

  // Writes one line: "rs=classic;gens=3,4;mech=split:on". Nothing is escaped.
  std::string Canonical() const;
};

// `out` changes only on success. Nothing is checked against a registry.
bool ParseCanonical(std::string_view text, Choice& out, std::string& error);

// Writes the members "rule_set", "vorling" and "looks" of a playthrough record, without a comma or line feed at the
// end.
std::string ToJsonKeys(const Choice& choice, int indent);

// Reads these members from the record's object. A record without "rule_set" has chosen none.
bool FromJson(const json::Value& object, Choice& out, std::string& error);

// Tells a player in sentences what is wrong with a choice.
std::vector<std::string> Validate(const Choice& choice, const Registry& registry);

// Gives the nearest choice that the registry allows.
Choice Normalize(Choice choice, const Registry& registry);

// Gives the choice with which a new playthrough starts.
Choice Default(const Registry& registry);

// Gives the known sources, best first, down to the one that has every species. Empty when no source is chosen.
std::vector<std::string> Ranked(const Looks& looks, const Registry& registry);

// Gives the order in which to lay model packs over the base source: the best comes last.
std::vector<std::string> LayerOrder(const Looks& looks, const Registry& registry);

struct ResolvedLook {
  std::string source;
  bool pinned = false;
  int rank = 0; // its place in the ranking; -1 when pinned
};

// `has` tells whether a source has a model for a species. It isn't asked about the base source.
using HasModel = std::function<bool(const std::string& source, int species)>;
ResolvedLook ResolveSpecies(const Looks& looks, const Registry& registry, int species, const HasModel& has);

} // namespace engine::rulesets
