// The rule sets, generations and models of this game, and what a playthrough chose of them.
//
// Records from before such choices have option ids alone, "gen4_rules" among them. Code that still reads the ids must
// see the same rules as code that reads the choice, so both are kept in step.
#pragma once

#include "engine/i18n/text.h"
#include "engine/playthrough/record.h"
#include "engine/rulesets/rulesets.h"

#include <string>
#include <string_view>
#include <vector>

namespace zorv::rulesets {

using engine::playthrough::Setup;
using engine::rulesets::Choice;
using engine::rulesets::Looks;

// Switches of a rule set: "on", "off", or "player" where the playthrough has a switch of its own.
inline constexpr char kGen4Rules[] = "gen4_rules";
inline constexpr char kSplit[] = "split";
inline constexpr char kModernTypes[] = "modern_types";
inline constexpr char kNumbers[] = "numbers";
inline constexpr char kMegaEvolution[] = "mega_evolution";

const engine::rulesets::Registry& Registry();

// Whether the option id stands for a part of a choice.
bool IsOwnedId(std::string_view id);
Choice FromLegacy(const std::vector<std::string>& ids); // `chosen` is false
std::vector<std::string> LegacyIds(const Choice& choice);

Choice ChoiceOf(const Setup& setup);
void Stamp(Setup& setup);                       // a record without a choice gets the one that its ids express
bool Resolve(Setup& setup);                     // brings the ids in line with the choice; whether they changed
void Apply(Setup& setup, const Choice& choice); // makes it the record's choice

// What a new playthrough starts with, by the player's settings.
Choice LauncherDefaults(bool gen4_allowed);

// What the environment sets for a test run.
struct TestChoice {
  bool set_any = false;
  bool set_rules = false;
  bool set_vorling = false;
  bool set_looks = false;
  Choice choice; // as it was given, not normalised
};
TestChoice Test();
std::vector<std::string> TestLegacyIds();

// Where the models of a source lie, below the folder of extra assets.
struct SourceLayerInfo {
  const char* source = "";
  const char* folder = "";
  const char* label = "";
};
const SourceLayerInfo* SourceLayer(std::string_view source); // null for the game's own models

// Looks without sources are the game's own; with `cm_default` the Clash Meridian models come first.
std::vector<std::string> LayerOrderOf(const Looks& looks, bool cm_default);
std::string RankedText(const Looks& looks, bool cm_default);

// These take national numbers. The generation is 0 for a number outside Gen 1 to 4.
int GenerationOfNational(int number);
bool IsLegendary(int number);
bool IsMythical(int number);

namespace text {
engine::i18n::Text StyleName(std::string_view style);
}

} // namespace zorv::rulesets
