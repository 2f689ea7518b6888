// The settings of this game: everything that the launcher and the game know, and what a run's environment changes.
#pragma once

#include "engine/settings/settings.h"

#include <functional>
#include <string>
#include <vector>

namespace zorv_settings {

// The standard settings, the controls, the game's own and the cheats.
void Register(engine::settings::Registry& registry);

// `std::getenv` or a stand-in: null for a variable that isn't set.
using Environment = std::function<const char*(const char* name)>;

// Applies the ZORV_ variables for this run only. Returns a line for the log for each that took effect or was ignored; a
// refused value is told by the registry itself.
std::vector<std::string> ApplyEnvironment(engine::settings::Registry& registry, const Environment& get);

// The languages of the game's texts. The first needs no language pack.
std::vector<engine::settings::Choice> LanguageChoices();

// The beginning of the generated list of settings, in Markdown.
std::string DocsIntro();

} // namespace zorv_settings
