/*
 * Builds the battle formats once and answers questions about them. Competitive lays the common
 * tournament rules over a format's own identity, BuildFormats lists the results, and Formats keeps
 * that list for the rest of the program. FindFormat points into it, so its pointers stay valid.
 * FormatDigest shortens a format to a comparable text, and ClauseDataFor gathers the moves and
 * species that clauses refer to.
 */
#include "games/zorv/rulesets/formats.h"

#include "base/hash.h"
#include "base/text.h"
#include "games/zorv/rulesets/rulesets.h"

#include <algorithm>

namespace zorv::rulesets {
namespace {

using engine::rulesets::Format;
using engine::rulesets::LevelRule;

// Bounds the loop in ClauseDataFor, so it must not fall below the last number in the registry's
// legendary and mythical ranges.
constexpr int kLastNational = 493;

// Overwrites the fields below whatever the caller put in them, so a format that differs has to
// change them afterwards, as the doubles do with their clauses.
Format Competitive(Format format, int pick) {
  format.level_rule = {.kind = LevelRule::All, .level = 50};
  format.clauses = {"species", "item", "sleep", "ohko", "evasion"};
  format.preview = true;
  format.pick = pick;
  format.preview_time = 90;
  format.choice_time = 60;
  format.clock_time = 420;
  return format;
}

std::vector<Format> BuildFormats() {
  Format doubles = Competitive({.id = "gen4_doubles",
                                .name = "Gen 4 Doubles",
                                .description = "The Gen 4 rules, two Vorling a side, level 50, one of each species and "
                                               "item.",
                                .rule_set = "gen4",
                                .gens = {3, 4},
                                .style = "double"},
                               4);
  // Replaces the five clauses from Competitive, so sleep, ohko and evasion don't apply here. Level
  // 50, preview, times and the pick of 4 remain.
  doubles.clauses = {"species", "item"};
  return {
      {.id = "zorv_classic",
       .name = "ZORV Classic",
       .description = "ZORV's own rules, Gen 1-3, levels as they are, no extra rules.",
       .rule_set = "zorv",
       .gens = {3}},
      {.id = "zorv_classic_doubles",
       .name = "ZORV Classic Doubles",
       .description = "As ZORV Classic, two Vorling a side (like the Brimhall).",
       .rule_set = "zorv",
       .gens = {3},
       .style = "double"},
      Competitive({.id = "level50_singles",
                   .name = "Level 50 Singles",
                   .description = "ZORV's rules with the physical/special split, every Vorling at level 50, one of "
                                  "each species and item.",
                   .rule_set = "zorv",
                   .gens = {3},
                   .details = {{kSplit, "on"}}},
                  3),
      Competitive({.id = "gen4_singles",
                   .name = "Gen 4 Singles",
                   .description = "The Gen 4 rules, level 50, one of each species and item, sleep / OHKO / evasion "
                                  "clauses.",
                   .rule_set = "gen4",
                   .gens = {3, 4}},
                  3),
      doubles,
      {.id = "anything_goes",
       .name = "Anything goes",
       .description = "Whatever rule set the host has; levels as they are, no clauses."},
  };
}

} // namespace

const std::vector<Format>& Formats() {
  static const std::vector<Format> formats = BuildFormats();
  return formats;
}

const Format* FindFormat(std::string_view id) {
  const auto format = std::ranges::find(Formats(), id, &Format::id);
  return format != Formats().end() ? &*format : nullptr;
}

std::string FormatDigest(const Format& format) {
  // The rule set is added to the format's text, so two formats that differ in it hash different
  // input.
  const std::uint64_t hash = base::Fnv1a(base::kFnvSuiteStart, format.ToText() + "|" + format.rule_set);
  // The shift binds before the XOR, so the upper half is folded into the lower: 0x1122334455667788
  // gives 0x11223344 ^ 0x55667788, printed as "444444cc". Leading zeros are kept to hold the
  // length at eight.
  return base::Fmt("%08x", static_cast<std::uint32_t>(hash ^ hash >> 32));
}

engine::rulesets::ClauseData ClauseDataFor() {
  engine::rulesets::ClauseData data;
  data.ohko_moves = {12, 32, 90, 329};
  data.evasion_moves = {104, 107};
  for (int number = 1; number <= kLastNational; ++number) {
    // The registry's ranges don't overlap, so a number lands in one set at most: 150 is legendary,
    // 151 mythical.
    if (IsLegendary(number)) data.categories["legendary"].insert(number);
    if (IsMythical(number)) data.categories["mythical"].insert(number);
  }
  return data;
}

} // namespace zorv::rulesets
