/*
 * Turns a playthrough record into one line of text by collecting pieces in a fixed order and
 * joining them with a middle dot. Label and DisplayLabel share the text helpers and append a piece
 * only when its condition holds; the first stays in English, the second translates through Tr and
 * leaves out the starters and options. Mods reach the line through WorldMods, which passes on only
 * those tied to a new playthrough. The functions read the Setup and keep no state.
 */
#include "engine/playthrough/labels.h"

#include "base/text.h"
#include "engine/i18n/i18n.h"

#include <algorithm>

namespace engine::playthrough {
namespace {

using base::Fmt;
using base::Join;
using i18n::Tr;

constexpr std::string_view kSeparator = " · ";

std::string WithVersion(const std::string& name, const std::string& version) {
  return version.empty() ? name : name + " " + version;
}

std::string RandomizerText(const Randomizer& randomizer) {
  // A seed stands in for name and version: {"R", "2", ""} gives "R 2", and with the seed "abc"
  // just "abc".
  return randomizer.seed.empty() ? WithVersion(randomizer.name, randomizer.version) : randomizer.seed;
}

std::string ChallengesText(const Setup& setup) {
  std::string text = Join(setup.challenges, ", ");
  std::ranges::replace(text, '_', ' ');
  return text;
}

// Keeps what is before the colon, so "many:42" gives "many". Without a colon `find` returns npos
// and the whole text stays.
std::string ShadowsText(const Setup& setup) { return setup.more_shadows.substr(0, setup.more_shadows.find(':')); }

std::string ModsText(const Setup& setup) {
  std::vector<std::string> mods;
  for (const ModUse* mod : setup.WorldMods()) mods.push_back(WithVersion(mod->id, mod->version));
  return Join(mods, ", ");
}

bool RulesChanged(const Setup& setup) { return !setup.rule_set_changed.empty() && !setup.rule_set_started.empty(); }

// Any option counts here, even one that SortOptions drops, so "starter_two=on" alone yields
// neither an options piece nor "Vanilla".
bool IsVanilla(const Setup& setup) {
  return setup.WorldMods().empty() && setup.randomizer.name.empty() && setup.challenges.empty() &&
         setup.options.empty() && setup.more_shadows.empty();
}

// Sorts the options, which are "starter=12:Name", "starter2=7:Name" or anything else.
void SortOptions(const Setup& setup, std::vector<std::string>& starters, std::vector<std::string>& others) {
  for (const std::string& option : setup.options) {
    const std::size_t colon = option.find(':');
    const bool names_starter = option.starts_with("starter=") || option.starts_with("starter2=");
    // A name must follow the colon: "starter=12:Alpha" has its colon at 10 and gives "Alpha",
    // while "starter=12:" ends there (11 < 11 fails) and is listed whole among the others.
    if (names_starter && colon != std::string::npos && colon + 1 < option.size()) {
      starters.push_back(option.substr(colon + 1));
    } else if (option != "starter_choose=on" && option != "starter_two=on") {
      others.push_back(option);
    }
  }
}

} // namespace

std::vector<const ModUse*> Setup::WorldMods() const {
  std::vector<const ModUse*> world;
  for (const ModUse& mod : mods) {
    // The pointers lead into `mods`, so they hold only until that vector changes or the Setup goes
    // away.
    if (mod.applies == mods::Applies::NewPlaythrough) world.push_back(&mod);
  }
  return world;
}

bool Setup::Failed() const {
  return std::ranges::any_of(challenge_log, [](const std::string& entry) {
    // Case matters, and so does the place of the word: "level cap: failed" counts, "not failed
    // yet" doesn't.
    return entry.starts_with("failed") || entry.find(": failed") != std::string::npos;
  });
}

std::string Label(const Setup& setup) {
  std::vector<std::string> starters, others;
  SortOptions(setup, starters, others);
  std::vector<std::string> pieces = {EngineName(setup.engine)};
  // `piece` is built before the call, whether given or not, so the helpers must cope with empty
  // fields.
  const auto add = [&](bool given, const std::string& piece) {
    if (given) pieces.push_back(piece);
  };
  add(!setup.randomizer.name.empty(), "Randomizer " + RandomizerText(setup.randomizer));
  add(!setup.challenges.empty(), "Challenge: " + ChallengesText(setup));
  add(!setup.more_shadows.empty(), "More Shadow Vorling: " + ShadowsText(setup));
  add(!starters.empty(), (starters.size() == 1 ? "Starter: " : "Starters: ") + Join(starters, " + "));
  add(!others.empty(), "Options: " + Join(others, ", "));
  add(RulesChanged(setup), "rules were " + setup.rule_set_started);
  add(!setup.WorldMods().empty(), "Mods: " + ModsText(setup));
  add(IsVanilla(setup), "Vanilla");
  // There are only two engines, so a recorded switch means that the other one was in use at some
  // time.
  add(!setup.engine_changed.empty(), std::string("was ") + EngineName(OtherEngine(setup.engine)));
  add(!setup.cheats_used.empty(), "cheats used");
  add(!setup.setup_changed.empty(), "setup changed");
  add(setup.Failed(), "run failed");
  return Join(pieces, kSeparator);
}

std::string DisplayLabel(const Setup& setup) {
  std::vector<std::string> pieces = {Tr(EngineName(setup.engine))};
  const auto add = [&](bool given, const std::string& piece) {
    if (given) pieces.push_back(piece);
  };
  add(!setup.randomizer.name.empty(), Fmt(Tr("Randomizer %s"), RandomizerText(setup.randomizer).c_str()));
  add(!setup.challenges.empty(), Fmt(Tr("Challenge: %s"), ChallengesText(setup).c_str()));
  add(!setup.WorldMods().empty(), Fmt(Tr("Mods: %s"), ModsText(setup).c_str()));
  add(!setup.more_shadows.empty(), Fmt(Tr("More Shadow Vorling: %s"), ShadowsText(setup).c_str()));
  add(RulesChanged(setup), "rules were " + setup.rule_set_started);
  add(IsVanilla(setup), Tr("Vanilla"));
  add(!setup.engine_changed.empty(), Fmt(Tr("was %s"), Tr(EngineName(OtherEngine(setup.engine)))));
  add(!setup.cheats_used.empty(), Tr("cheats used"));
  add(!setup.setup_changed.empty(), Tr("setup changed"));
  add(setup.Failed(), Tr("run failed"));
  return Join(pieces, kSeparator);
}

std::string UnknownLabel() {
  return std::string("Faithful") + std::string(kSeparator) + "Vanilla (unknown history: no setup file)";
}

std::vector<std::string> WorldModIds(const Setup& setup) {
  std::vector<std::string> ids;
  for (const ModUse* mod : setup.WorldMods()) ids.push_back(mod->id);
  return ids;
}

} // namespace engine::playthrough
