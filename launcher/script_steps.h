// The steps of launcher scripts.
#pragma once

#include "launcher/app.h"

namespace launcher::script_steps {

// `name` in small letters. False for a step that there isn't. A step that can't be done logs why and changes nothing.
bool Do(App& app, const std::string& name, const std::string& argument);

} // namespace launcher::script_steps
