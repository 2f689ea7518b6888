// The steps of launcher scripts.
#pragma once

#include "launcher/app.h"

#include <span>

namespace launcher::script_steps {

// Takes "key=value" apart. A text without "=" is all key.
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

// Does a step, whose name is in small letters. Returns false if there is no such step. A step that can't be done logs
// why and changes nothing.
bool Do(App& app, const std::string& name, const std::string& argument);

} // namespace launcher::script_steps
