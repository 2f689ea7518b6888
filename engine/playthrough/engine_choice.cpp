/*
 * Turns the choice between Faithful and Enhanced into overrides on the settings registry and
 * records a switch in the playthrough. Faithful holds the engine settings at their original
 * values, and Enhanced lifts those overrides again. The list of overridden indexes is shared by
 * all calls, so they must be given the same registry, with its entries in the same order.
 */
#include "engine/playthrough/engine_choice.h"

#include "engine/i18n/i18n.h"

namespace engine::playthrough {
namespace {

using i18n::TrLater;
using settings::Preset;
using settings::Registry;

// Remembers by index which settings Faithful has overridden here. Other code's overrides are left alone.
std::vector<std::size_t> sOurOverrides;

std::string OriginalText(const Registry& registry, std::size_t i) {
  return registry.TextOf(i, registry.DefaultOf(i, Preset::kOriginal));
}

void Report(const Registry& registry, std::size_t i, std::string& changes) {
  if (!changes.empty()) changes += ';';
  // Call this after the change, since it reads the value now in force. The result looks like
  // "id=value;id=value".
  changes += registry.entries[i].def.id + "=" + registry.ValueText(i);
}

} // namespace

const char* EngineId(Engine engine) { return engine == Engine::enhanced ? "enhanced" : "faithful"; }
const char* EngineName(Engine engine) { return engine == Engine::enhanced ? TrLater("Enhanced") : TrLater("Faithful"); }

// The match is exact, case included, and `out` keeps its value when nothing fits.
bool ParseEngine(std::string_view text, Engine& out) {
  for (const Engine engine : {Engine::faithful, Engine::enhanced}) {
    if (text != EngineId(engine)) continue;
    out = engine;
    return true;
  }
  return false;
}

Engine OtherEngine(Engine engine) { return engine == Engine::enhanced ? Engine::faithful : Engine::enhanced; }

bool IsEngineSetting(const settings::Definition& definition) {
  // This comes first, so a preference or a testing switch is left out even when it belongs to
  // gameplay.
  if (definition.preference || definition.testing) return false;
  return definition.category == settings::Category::kGameplay || definition.id == "system.disc_timing" ||
         definition.id == "system.card_timing";
}

std::string ApplyEngine(Registry& registry, Engine engine) {
  std::string changes;
  if (engine == Engine::enhanced) {
    for (const std::size_t i : sOurOverrides) {
      const std::string before = registry.ValueText(i);
      registry.ClearOverride(i);
      // Lifting an override may show the same value beneath it, and then there is no change to
      // report.
      if (registry.ValueText(i) != before) Report(registry, i, changes);
    }
    sOurOverrides.clear();
    return changes;
  }
  for (std::size_t i = 0; i < registry.entries.size(); ++i) {
    const Registry::Entry& entry = registry.entries[i];
    // An entry that has an override is passed over, whoever set it, so applying Faithful again
    // doesn't list it twice.
    if (!IsEngineSetting(entry.def) || entry.override) continue;
    const std::string original = OriginalText(registry, i);
    // An override that the registry refuses is not remembered, so Enhanced won't try to clear it
    // later.
    if (registry.ValueText(i) == original || !registry.Override(entry.def.id, original)) continue;
    sOurOverrides.push_back(i);
    Report(registry, i, changes);
  }
  return changes;
}

Engine DefaultEngine(const Registry& registry) {
  for (std::size_t i = 0; i < registry.entries.size(); ++i) {
    if (!IsEngineSetting(registry.entries[i].def)) continue;
    // The saved value is compared, not the one in force, so overrides don't sway the answer. One
    // setting that differs from the original is enough for Enhanced.
    if (registry.TextOf(i, registry.SavedValueOf(i)) != OriginalText(registry, i)) return Engine::enhanced;
  }
  return Engine::faithful;
}

bool EngineQuestionDue(const Setup& setup, Engine engine) { return setup.engine != engine; }

void SwitchEngine(Setup& setup, Engine engine, const std::string& prefix) {
  if (setup.engine == engine) return;
  // Only the first switch sets this. After going from Faithful to Enhanced and back, it still says
  // Faithful and the list has two lines.
  if (setup.engine_changed.empty()) setup.engine_started = setup.engine;
  setup.engine_changed.push_back(prefix + ": switched from " + EngineName(setup.engine) + " to " + EngineName(engine) +
                                 " at Continue");
  setup.engine = engine;
}

std::vector<std::string> EngineSettingNames(const Registry& registry) {
  std::vector<std::string> names;
  for (const Registry::Entry& entry : registry.entries) {
    // Settings that do nothing yet are left out of the names shown to the player.
    if (IsEngineSetting(entry.def) && entry.def.implemented) names.push_back(i18n::Tr(entry.def.name));
  }
  return names;
}

} // namespace engine::playthrough
