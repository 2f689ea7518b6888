// Runs one script as a mod's only source.
#pragma once

#include "engine/script/host.h"

#include <gmock/gmock.h>

namespace engine::script {

struct Outcome {
  std::string error; // empty when the mod is live
  std::vector<std::string> lines;

  // Gives the error, or what was printed first.
  std::string First() const { return !error.empty() ? error : lines.empty() ? "(nothing)" : lines.front(); }
};

inline Outcome RunScript(const std::string& text, Limits limits = {},
                         std::chrono::milliseconds longest = std::chrono::minutes(5)) {
  Outcome outcome;
  const std::string prefix = "[script mod] ";
  Host host({"battle.damage", "a.hook"}, limits,
            [&](const std::string& line) { outcome.lines.push_back(line.substr(prefix.size())); });
  host.SetLongestCall(longest);
  host.AddMod("mod", {{"a.luau", text}}, outcome.error);
  return outcome;
}

} // namespace engine::script
