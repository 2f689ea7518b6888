/*
 * Checks a team against a format and reports what doesn't fit, as sentences or as codes. Both
 * public functions build a fresh Checker and run it once; it looks at the team's size, then walks
 * the members in order and gathers findings that carry both forms. The member's index and label
 * are set before its checks run, because the findings and sentences are made from them. Species
 * and item counts build up over the walk, which is how the clauses notice a repeat, so a Checker
 * serves for a single team.
 */
#include "engine/rulesets/format.h"

#include <algorithm>
#include <optional>

namespace engine::rulesets {
namespace {

// Holds a problem in both of its forms. A clause names a species or an item in one sentence only, however many members
// share it: the others have none.
struct Finding {
  MemberProblem problem;
  std::string sentence;
};

class Checker {
public:
  Checker(const Format& format, const ClauseData& data, const std::vector<int>& default_gens,
          const GenerationOf& generation_of)
      : format_(format), data_(data), generation_of_(generation_of) {
    // The format's own generations replace the caller's list rather than adding to it.
    const std::vector<int>& gens = format.gens.empty() ? default_gens : format.gens;
    // Only the highest number matters: with 1 and 3 listed, a species of generation 2 passes.
    // Without a list or a lookup function the value stays unset, which turns the check off.
    if (!gens.empty() && generation_of) highest_generation_ = *std::ranges::max_element(gens);
  }

  std::vector<Finding> Check(const std::vector<TeamMember>& team) {
    // Has to run before the loop, while index_ is still -1, so that a size problem belongs to the
    // team and not to a member.
    CheckSize(static_cast<int>(team.size()));
    for (const TeamMember& member : team) {
      ++index_;
      label_ = "Vorling " + std::to_string(index_ + 1) + " (" + NameOf("species", member.species) + ")";
      CheckSpecies(member);
      CheckItem(member);
      if (member.ability != 0 && format_.banned_abilities.contains(member.ability)) {
        const std::string ability = NameOf("ability", member.ability);
        Add("banned_ability", ability, label_ + " has the ability " + ability + ", which is banned in this format.");
      }
      for (const int move : member.moves) CheckMove(move);
      CheckLevel(member.level);
    }
    // A member isn't moved on return by itself; without std::move the whole list would be copied.
    return std::move(findings_);
  }

private:
  // Files the finding under the current index_. An empty sentence marks a finding that shows up
  // among the codes only.
  void Add(const char* code, std::string detail, std::string sentence) {
    findings_.push_back({{index_, code, std::move(detail)}, std::move(sentence)});
  }

  bool Holds(const char* clause) const { return format_.clauses.contains(clause); }

  // Falls back to kind and number, such as "species 25", when there is no lookup function or it
  // gives an empty name.
  std::string NameOf(const std::string& kind, int id) const {
    const std::string name = data_.name_of ? data_.name_of(kind, id) : "";
    return name.empty() ? kind + " " + std::to_string(id) : name;
  }

  void CheckSize(int size) {
    const bool small = size < format_.team_min;
    // Both limits are allowed sizes: with 1 to 6, a team of 6 passes, 7 gets "allows at most 6"
    // and an empty team "needs at least 1".
    if (!small && size <= format_.team_max) return;
    const std::string count = std::to_string(size);
    const std::string limit = small ? "needs at least " + std::to_string(format_.team_min)
                                    : "allows at most " + std::to_string(format_.team_max);
    Add("size", count, "The team has " + count + " Vorling; this format " + limit + ".");
  }

  void CheckSpecies(const TeamMember& member) {
    if (format_.banned_species.contains(member.species)) {
      Add("banned_species", "", label_ + " is banned in this format.");
    }
    for (const std::string& category : format_.banned_categories) {
      const auto species = data_.categories.find(category);
      // A banned category without an entry in the data matches no species.
      if (species == data_.categories.end() || !species->second.contains(member.species)) continue;
      Add("category", category, label_ + " is a " + category + " Vorling; those are banned in this format.");
    }
    const int generation = highest_generation_ ? generation_of_(member.species) : 0;
    // Generation 0 means unknown and passes. The value is also 0 when the check is off, so the
    // optional is read only when it is set.
    if (generation != 0 && generation > *highest_generation_) {
      const std::string number = std::to_string(generation);
      Add("gen", number, label_ + " is from generation " + number + ", which this format does not allow.");
    }
    const int count = ++species_[member.species];
    if (Holds("species") && count > 1) {
      const std::string name = NameOf("species", member.species);
      // The first member of a species is never reported. With three alike, the second gets a code
      // and the sentence, the third a code alone, which makes two problems but one sentence.
      Add("species", "", count == 2 ? "Species clause: more than one " + name + " in the team." : "");
    }
  }

  void CheckItem(const TeamMember& member) {
    // Leaves before the counting, so members without an item don't count as sharing one.
    if (member.item == 0) return;
    const std::string item = NameOf("item", member.item);
    if (format_.banned_items.contains(member.item)) {
      Add("banned_item", item, label_ + " holds " + item + ", which is banned in this format.");
    }
    const int count = ++items_[member.item];
    if (Holds("item") && count > 1) {
      Add("item", item, count == 2 ? "Item clause: more than one Vorling holds " + item + "." : "");
    }
  }

  void CheckMove(int id) {
    if (id == 0) return;
    const std::string move = NameOf("move", id), knows = label_ + " knows " + move;
    // The three tests don't exclude each other: a banned move that is also in the OHKO list gives
    // two findings when that clause holds.
    if (format_.banned_moves.contains(id)) {
      Add("banned_move", move, knows + ", which is banned in this format.");
    }
    if (Holds("ohko") && data_.ohko_moves.contains(id)) Add("ohko", move, "OHKO clause: " + knows + ".");
    if (Holds("evasion") && data_.evasion_moves.contains(id)) Add("evasion", move, "Evasion clause: " + knows + ".");
  }

  // Both bounds are allowed levels: a cap of 50 lets 50 pass, and a range of 5 to 30 refuses 4 and
  // 31. "asis" and "all" find nothing here, the latter because LevelUnder replaces the level
  // anyway.
  void CheckLevel(int level) {
    const LevelRule& rule = format_.level_rule;
    const std::string number = std::to_string(level), is_level = label_ + " is level " + number + "; this format";
    if (rule.kind == LevelRule::Cap && level > rule.level) {
      Add("level", number, is_level + "'s cap is " + std::to_string(rule.level) + ".");
    }
    if (rule.kind == LevelRule::Range && (level < rule.level || level > rule.upper)) {
      Add("level", number,
          is_level + " allows " + std::to_string(rule.level) + " to " + std::to_string(rule.upper) + ".");
    }
  }

  // These three refer to the caller's objects, which must outlive the Checker.
  const Format& format_;
  const ClauseData& data_;
  const GenerationOf& generation_of_;
  std::optional<int> highest_generation_; // without one, generations aren't checked
  int index_ = -1;                        // -1 means the team itself
  std::string label_;
  // How many members so far have each species, and below each item, by id.
  std::map<int, int> species_;
  std::map<int, int> items_;
  std::vector<Finding> findings_;
};

} // namespace

std::vector<std::string> CheckTeam(const Format& format, const std::vector<TeamMember>& team,
                                   const ClauseData& clause_data, const std::vector<int>& default_gens,
                                   const GenerationOf& generation_of) {
  std::vector<std::string> sentences;
  // Check returns its list by value, so the list outlives the temporary Checker and its sentences
  // can be moved out.
  for (Finding& finding : Checker(format, clause_data, default_gens, generation_of).Check(team)) {
    if (!finding.sentence.empty()) sentences.push_back(std::move(finding.sentence));
  }
  return sentences;
}

// Keeps the findings without a sentence too, so a caller can mark each member that repeats a
// species or item; the list may be longer than CheckTeam's.
std::vector<MemberProblem> TeamProblems(const Format& format, const std::vector<TeamMember>& team,
                                        const ClauseData& clause_data, const std::vector<int>& default_gens,
                                        const GenerationOf& generation_of) {
  std::vector<MemberProblem> problems;
  for (Finding& finding : Checker(format, clause_data, default_gens, generation_of).Check(team)) {
    problems.push_back(std::move(finding.problem));
  }
  return problems;
}

} // namespace engine::rulesets
