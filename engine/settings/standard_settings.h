// Registers the settings that every game has: picture, sound, speed, timing, speedruns, windows and the launcher.
#pragma once

#include "engine/settings/settings.h"

namespace engine::settings {

// Registers them in the order in which the pages show them. A game adds its own after these.
void RegisterStandardSettings(Registry& registry);

} // namespace engine::settings
