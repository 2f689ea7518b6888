// The choice that a playthrough begins with: by the player's settings, or by the environment of a test run.
#include "base/environment.h"
#include "base/text.h"
#include "engine/rulesets/text.h"
#include "engine/settings/settings.h"
#include "games/zorv/rulesets/rulesets.h"

#include <cstdio>
#include <cstdlib>

namespace zorv::rulesets {
namespace {

using base::Environment;
using engine::rulesets::SplitOn;

// Only reports, and the run goes on without the value. A ZORV_VORLING of 9 prints: [rulesets]
// ZORV_VORLING: no generation "9"; left out.
void LeftOut(const char* variable, const char* what, const std::string& value) {
  std::fprintf(stderr, "[rulesets] %s: no %s \"%s\"; left out\n", variable, what, value.c_str());
}

// Leaves the looks untouched when the id is unknown, so ReadLooks can go on to read the same text
// as a list of sources.
bool UsePreset(const std::string& id, Looks& looks) {
  const engine::rulesets::LooksPreset* const preset = Registry().FindPreset(id);
  if (preset == nullptr) return false;
  looks.style = preset->id;
  looks.sources = preset->sources;
  return true;
}

void ReadRules(TestChoice& test) {
  if (const std::string id = Environment("ZORV_RULESET"); Registry().FindRuleSet(id) != nullptr) {
    test.choice.rule_set = id;
    test.set_rules = true;
  } else if (!id.empty()) {
    LeftOut("ZORV_RULESET", "rule set", id);
  }
  // Details are name:value pairs between commas. A piece that doesn't split is skipped without a
  // message, and one good pair marks the rules as set even when no rule set was named.
  for (const std::string& piece : SplitOn(Environment("ZORV_RULE_DETAILS"), ',')) {
    std::string name, value;
    if (!engine::rulesets::SplitPair(piece, ':', name, value)) continue;
    test.choice.mechanics[name] = value;
    test.set_rules = true;
  }
}

void ReadVorling(TestChoice& test) {
  if (const std::string number = Environment("ZORV_VORLING"); !number.empty()) {
    // Text that isn't a number gives 0, which no generation has, so it ends in the message below.
    const int generation = std::atoi(number.c_str());
    if (Registry().FindGeneration(generation) != nullptr) {
      test.choice.gens = {generation};
      test.set_vorling = true;
    } else {
      LeftOut("ZORV_VORLING", "generation", number);
    }
  }
  for (const std::string& option : SplitOn(Environment("ZORV_VORLING_OPTIONS"), ',')) {
    test.choice.SetOption(option, true);
    test.set_vorling = true;
  }
}

void ReadLooks(TestChoice& test) {
  Looks& looks = test.choice.looks;
  const std::string wanted = Environment("ZORV_LOOKS");
  // The whole text is tried as a preset first. Otherwise it is a list whose order is kept:
  // "CM,zorv" gives the sources cm, then zorv.
  if (!UsePreset(wanted, looks)) {
    for (const std::string& piece : SplitOn(wanted, ',')) {
      const std::string source = base::AsciiLower(piece);
      if (Registry().FindSource(source) != nullptr) {
        looks.sources.push_back(source);
      } else {
        LeftOut("ZORV_LOOKS", "model source", piece);
      }
    }
  }
  const std::string pins = Environment("ZORV_LOOKS_PINS");
  for (const std::string& piece : SplitOn(pins, ',')) {
    std::string species, source;
    if (!engine::rulesets::SplitPair(piece, ':', species, source)) continue;
    // A pin ties a species number to one source, as in "25:cm"; a pin with an unknown source is
    // dropped silently.
    if (Registry().FindSource(source) != nullptr) looks.pins[std::atoi(species.c_str())] = source;
  }
  test.set_looks = !looks.sources.empty() || !pins.empty();
}

} // namespace

Choice LauncherDefaults(bool gen4_allowed) {
  const engine::settings::Registry& settings = engine::settings::Global();
  const auto value = [&](const char* id) {
    const std::size_t i = settings.Find(id);
    // An id that the settings don't know reads as empty, just like a setting without a value.
    return i == engine::settings::npos ? std::string() : settings.ValueText(i);
  };
  Choice choice = engine::rulesets::Default(Registry());
  std::string looks = value("playthrough.new_looks");
  if (looks.empty()) looks = "original_zorv";
  // Comes after the fallback above, so an empty setting and a stored "original_zorv" both become
  // "cm_first" when the video setting is on. Another preset, such as "most_modern", is kept.
  if (looks == "original_zorv" && settings.Bool("video.clash_meridian_models")) looks = "cm_first";
  UsePreset(looks, choice.looks);
  // When Gen 4 isn't allowed, the two settings aren't even read, and the registry's default rule
  // set and generations stand.
  if (gen4_allowed) {
    if (value("playthrough.new_rule_set") == "gen4") choice.rule_set = "gen4";
    // The gen4 rule set needs generation 4, so choosing it brings the creatures along even if the
    // other setting doesn't ask for them.
    if (choice.rule_set == "gen4" || value("playthrough.new_vorling") == "4") choice.gens = {3, 4};
  }
  return Normalize(std::move(choice), Registry());
}

TestChoice Test() {
  TestChoice test;
  // Returns before a variable is read, so no set_ flag is raised here and the other test variables
  // have no effect.
  if (Environment("ZORV_REQUIRE_ORIGINAL") == "1") return test;
  ReadRules(test);
  ReadVorling(test);
  ReadLooks(test);
  test.set_any = test.set_rules || test.set_vorling || test.set_looks;
  return test;
}

std::vector<std::string> TestLegacyIds() {
  TestChoice test = Test();
  if (!test.set_rules && !test.set_vorling) return {};
  // Looks alone give no ids, and looks set beside rules or creatures are dropped here, so
  // ZORV_LOOKS never changes the ids.
  test.choice.looks = {};
  return LegacyIds(Normalize(std::move(test.choice), Registry()));
}

} // namespace zorv::rulesets
