/*
 * Turns the messages and the active mods that a load left in its result into text for showing.
 * Both reports keep the order of the messages and leave notes out; the capped one also limits how
 * many it quotes and how long each is.
 */
#include "engine/mods/load.h"

#include "base/text.h"
#include "engine/i18n/i18n.h"

#include <algorithm>

namespace engine::mods {
namespace {

constexpr std::string_view kGap = "\n\n";
constexpr std::size_t kLongestText = 240;
constexpr std::string_view kCut = "...";

bool IsWarning(const Message& message) { return message.level != Message::Note; }

} // namespace

bool LoadResult::HasWarnings() const { return std::any_of(messages.begin(), messages.end(), IsWarning); }

std::string LoadResult::Report() const {
  std::string report;
  for (const Message& message : messages) {
    if (!IsWarning(message)) continue;
    if (!report.empty()) report += kGap;
    report += message.text;
  }
  return report;
}

std::string LoadResult::ReportCapped(std::size_t max) const {
  std::string report;
  std::size_t count = 0;
  for (const Message& message : messages) {
    // Goes on counting past `max`, so the end can tell the rest: seven warnings with a `max` of 5
    // give five texts and "2 more".
    if (!IsWarning(message) || ++count > max) continue;
    if (count > 1) report += kGap;
    const bool is_long = message.text.size() > kLongestText;
    // A text of 300 bytes keeps 237 and gets three dots, 240 in all.
    report += is_long ? message.text.substr(0, kLongestText - kCut.size()) : message.text;
    if (is_long) report += kCut;
  }
  if (count <= max) return report;
  return report.append(kGap) + base::Fmt(i18n::Tr("... and %zu more (see the log)"), count - max);
}

std::string LoadResult::ActiveText() const {
  std::string text;
  for (const Manifest& mod : active) {
    if (!text.empty()) text += ", ";
    text += mod.id;
    if (!mod.version.empty()) text += " " + base::Printable(mod.version);
  }
  return text;
}

} // namespace engine::mods
