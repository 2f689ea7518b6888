// Writes what a check found as lines that tests can compare.
#pragma once

#include "engine/modcheck/report.h"

#include <algorithm>
#include <string>
#include <vector>

namespace engine::modcheck {

// Writes lines like "manifest-game mod.json:3", sorted. What only says that a mod is sparse or old-fashioned is left
// out.
inline std::vector<std::string> Places(const Report& report) {
  constexpr std::string_view kUsual[] = {"no-name",   "no-author",   "no-description",    "no-version",
                                         "zorv-only", "flat-layout", "requires-unchecked"};
  std::vector<std::string> places;
  for (const Finding& finding : report.findings) {
    if (std::find(std::begin(kUsual), std::end(kUsual), finding.code) != std::end(kUsual)) continue;
    std::string place = finding.code;
    if (!finding.path.empty()) place += " " + finding.path;
    if (finding.line > 0) place += ":" + std::to_string(finding.line);
    places.push_back(place);
  }
  std::sort(places.begin(), places.end());
  return places;
}

// Gives the text of the first finding of that code.
inline std::string TextOf(const Report& report, std::string_view code) {
  for (const Finding& finding : report.findings) {
    if (finding.code == code) return finding.text;
  }
  return "(no " + std::string(code) + ")";
}

} // namespace engine::modcheck
