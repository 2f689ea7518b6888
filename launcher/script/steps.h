// The steps of launcher scripts.
#pragma once

#include "launcher/app.h"

#include <span>

namespace launcher::script_steps {

// "key=value"; without a "=" all of it is the key.
struct Pair {
  explicit Pair(const std::string& text, char separator = '=')
      : complete(text.find(separator) != text.npos), key(text.substr(0, text.find(separator))),
        value(complete ? text.substr(key.size() + 1) : "") {}

  bool complete;
  std::string key;
  std::string value;
};

struct Step {
  const char* name;
  void (*run)(App& app, const std::string& argument);
};
std::span<const Step> StepsForExtras();  // extras.cpp
std::span<const Step> StepsForMods();    // mods.cpp
std::span<const Step> StepsForReports(); // reports.cpp
std::span<const Step> StepsForSaves();   // saves.cpp

// `name` in small letters. False for a step that there isn't. A step that can't be done logs why and changes nothing.
bool Do(App& app, const std::string& name, const std::string& argument);

} // namespace launcher::script_steps
