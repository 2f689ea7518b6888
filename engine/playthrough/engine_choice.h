// Puts a playthrough's engine into force for this run and records a switch of engines. The player's saved settings
// stay.
#pragma once

#include "engine/playthrough/record.h"
#include "engine/settings/settings.h"

#include <string>
#include <vector>

namespace engine::playthrough {

// Tells whether the setting's value depends on the engine.
bool IsEngineSetting(const settings::Definition& definition);

// Returns what changed, as "gameplay.text_speed=slow;system.disc_timing=on". Always call it from the same thread.
std::string ApplyEngine(settings::Registry& registry, Engine engine);

// Gives the engine that the saved settings amount to.
Engine DefaultEngine(const settings::Registry& registry);

bool EngineQuestionDue(const Setup& setup, Engine engine);

// Records the switch. `prefix` says when; the entry goes on ": switched from Faithful to Enhanced at Continue".
void SwitchEngine(Setup& setup, Engine engine, const std::string& prefix);

// Names the engine settings that already work, in the player's language.
std::vector<std::string> EngineSettingNames(const settings::Registry& registry);

} // namespace engine::playthrough
