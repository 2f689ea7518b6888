// Keeps battle formats: the rules that two players agree on, their one-line text, and whether a team fits them.
#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <set>
#include <string>
#include <string_view>
#include <vector>

namespace engine::rulesets {

struct LevelRule {
  enum Kind : std::int32_t { AsIs, All, Cap, Range };

  std::int32_t kind = AsIs;
  std::int32_t level = 0; // the level of all, the cap, or the lower bound
  std::int32_t upper = 0;

  bool operator==(const LevelRule&) const = default;

  // Writes "asis", "all:50", "cap:50" or "range:5-30".
  std::string Text() const;
  static bool Parse(std::string_view text, LevelRule& out);
};

// Gives the level at which a creature battles.
int LevelUnder(const LevelRule& rule, int level);

const std::vector<std::string>& KnownClauses();

// A clause that isn't checked here is seen to by the battle itself.
bool ClauseCheckedAtSubmit(const std::string& clause);

struct Format {
  std::string id;
  std::string name; // this and the next are only shown, and no part of the text
  std::string description;
  std::string rule_set;  // empty when the format fixes none
  std::vector<int> gens; // when empty, the caller's own list counts
  std::map<std::string, std::string> details;
  LevelRule level_rule;
  std::set<std::string> clauses;
  std::set<int> banned_species;
  std::set<int> banned_items;
  std::set<int> banned_moves;
  std::set<int> banned_abilities;
  std::set<std::string> banned_categories;
  std::string style = "single";
  std::int32_t pick = 0; // how many of a team go into the battle
  std::int32_t preview_time = 0;
  std::int32_t team_min = 1;
  std::int32_t team_max = 6;
  bool preview = false;
  std::int32_t choice_time = 0;
  std::int32_t clock_time = 0;

  bool operator==(const Format&) const = default;

  // Writes every key, always in the same order: formats that agree have the same bytes, of which others take a digest.
  std::string ToText() const;
};

// `out` changes only on success.
bool ParseFormat(std::string_view text, Format& out, std::string& error);

struct TeamMember {
  std::int32_t species = 0;
  std::int32_t level = 0;
  std::int32_t item = 0; // here and in the next two, 0 is none
  std::int32_t ability = 0;
  std::int32_t moves[4] = {};
};

// Holds what the checks have to know of the game.
struct ClauseData {
  std::set<int> ohko_moves;
  std::set<int> evasion_moves;
  std::map<std::string, std::set<int>> categories;                     // the species of each category
  std::function<std::string(const std::string& kind, int id)> name_of; // may be empty
};

struct MemberProblem {
  std::int32_t member = 0; // -1 for the team as a whole
  std::string code;
  std::string detail;

  bool operator==(const MemberProblem&) const = default;
};

using GenerationOf = std::function<int(int species)>; // 0: unknown

// Lists what keeps a team from a format, in English sentences or as codes for a caller's own texts. `default_gens`
// counts when the format names no generations.
std::vector<std::string> CheckTeam(const Format& format, const std::vector<TeamMember>& team,
                                   const ClauseData& clause_data, const std::vector<int>& default_gens,
                                   const GenerationOf& generation_of);
std::vector<MemberProblem> TeamProblems(const Format& format, const std::vector<TeamMember>& team,
                                        const ClauseData& clause_data, const std::vector<int>& default_gens,
                                        const GenerationOf& generation_of);

} // namespace engine::rulesets
