/*
 * Turns a Format into a line of key=value entries joined by ';' and back, and supplies the level
 * rule and clause names that team checks rely on. ParseFormat splits the text and hands the pairs
 * to ReadEntry, which picks the field by key and leaves lists, ranges and numbers to small
 * helpers. All of this fills a local Format that replaces the caller's only after the whole text
 * was read, so a helper may leave a field half filled when it fails. ToText and ReadEntry have to
 * know the same keys.
 */
#include "engine/rulesets/format.h"

#include "engine/rulesets/text.h"

#include <algorithm>

namespace engine::rulesets {
namespace {

constexpr int kLongestStep = 600, kLongestClock = 7200; // seconds
constexpr int kLargestTeam = 6;
constexpr int kHighestLevel = 100;

// The set hands over its numbers in ascending order without repeats, so equal sets give equal
// text.
std::string IntList(const std::set<int>& numbers) { return GensText({numbers.begin(), numbers.end()}); }

// Clears first, so a repeated key replaces the earlier list instead of adding to it. On failure
// the set keeps the numbers read before the bad piece.
bool ParseIntList(std::string_view text, std::set<int>& numbers) {
  numbers.clear();
  for (const std::string& piece : SplitOn(text, ',')) {
    int number = 0;
    if (!ToInt(piece, number)) return false;
    numbers.insert(number);
  }
  return true;
}

// Reads "1-6", where lowest <= lower <= upper <= highest must hold.
bool ParseRange(std::string_view text, int lowest, int highest, int& lower, int& upper) {
  std::string first, last;
  int from = 0, to = 0;
  if (!SplitPair(text, '-', first, last) || !ToInt(first, from) || !ToInt(last, to)) return false;
  // With the limits 1 and 6, "0-6", "4-2" and "1-7" fail here, while "3-3" passes.
  if (from < lowest || from > to || to > highest) return false;
  lower = from;
  upper = to;
  return true;
}

// Checks the upper limit alone; a caller that needs a lower one adds it, as LevelRule::Parse does.
// `out` changes only on success.
bool ParseUpTo(std::string_view text, int highest, int& out) {
  int number = 0;
  if (!ToInt(text, number) || number > highest) return false;
  out = number;
  return true;
}

std::string Names(const std::set<std::string>& names) { return base::Join(names, ","); }

// Adds the names of a list. When one isn't allowed, the result is false, with its name.
bool AddNames(std::string_view list, const std::vector<std::string>& allowed, std::set<std::string>& names,
              std::string& refused) {
  for (const std::string& name : SplitOn(list, ',')) {
    // No allowed name is empty, so an empty piece is refused too. An empty set, written as
    // "clauses=", therefore reads back only if SplitOn gives no piece for empty text.
    if (std::ranges::find(allowed, name) == allowed.end()) {
      refused = name;
      return false;
    }
    names.insert(name);
  }
  return true;
}

bool ParseDetails(std::string_view list, std::map<std::string, std::string>& details) {
  for (const std::string& piece : SplitOn(list, ',')) {
    std::string key, value;
    if (!SplitPair(piece, ':', key, value)) return false;
    // When a key comes twice, the later value wins.
    details[key] = value;
  }
  return true;
}

// Reads one entry of a format's text. False with the reason.
bool ReadEntry(const std::string& key, const std::string& value, Format& format, std::string& error) {
  const auto take = [&](bool good, const std::string& refusal) {
    if (!good) error = refusal;
    return good;
  };
  std::string refused;
  if (key == "id") {
    format.id = value;
  } else if (key == "rs") {
    format.rule_set = value;
  } else if (key == "preview") {
    format.preview = value == "1";
  } else if (key == "gens") {
    // Going through a set sorts the numbers and drops repeats: "4,3,3" is stored as 3, 4.
    std::set<int> gens;
    const bool good = ParseIntList(value, gens);
    format.gens.assign(gens.begin(), gens.end());
    return take(good, "bad gens");
  } else if (key == "level") {
    return take(LevelRule::Parse(value, format.level_rule), "bad level rule '" + value + "'");
  } else if (key == "clauses") {
    // This call stands apart because it fills `refused`. Within the arguments of take, the message
    // could be built before the name is there, as C++ leaves their order of evaluation open.
    const bool good = AddNames(value, KnownClauses(), format.clauses, refused);
    return take(good, "unknown clause '" + refused + "'");
  } else if (key == "bsp") {
    return take(ParseIntList(value, format.banned_species), "bad species ban list");
  } else if (key == "bit") {
    return take(ParseIntList(value, format.banned_items), "bad item ban list");
  } else if (key == "bmv") {
    return take(ParseIntList(value, format.banned_moves), "bad move ban list");
  } else if (key == "bab") {
    return take(ParseIntList(value, format.banned_abilities), "bad ability ban list");
  } else if (key == "cat") {
    const bool good = AddNames(value, {"legendary", "mythical"}, format.banned_categories, refused);
    return take(good, "unknown ban category '" + refused + "'");
  } else if (key == "style") {
    format.style = value;
    return take(value == "single" || value == "double", "bad battle style");
  } else if (key == "det") {
    return take(ParseDetails(value, format.details), "bad detail");
  } else if (key == "team") {
    return take(ParseRange(value, 1, kLargestTeam, format.team_min, format.team_max), "bad team size");
  } else if (key == "pick") {
    return take(ParseUpTo(value, kLargestTeam, format.pick), "bad pick");
  } else if (key == "tp") {
    return take(ParseUpTo(value, kLongestStep, format.preview_time), "bad timer");
  } else if (key == "tc") {
    return take(ParseUpTo(value, kLongestStep, format.choice_time), "bad timer");
  } else if (key == "tb") {
    return take(ParseUpTo(value, kLongestClock, format.clock_time), "bad timer");
  } else {
    // One unknown key refuses the whole text, so a key added to ToText needs a branch here as
    // well.
    return take(false, "unknown format key '" + key + "'");
  }
  return true;
}

} // namespace

std::string LevelRule::Text() const {
  switch (kind) {
  case All:
    return "all:" + std::to_string(level);
  case Cap:
    return "cap:" + std::to_string(level);
  case Range:
    return "range:" + std::to_string(level) + "-" + std::to_string(upper);
  default:
    return "asis";
  }
}

// Undoes Text: "cap:50" gives the kind Cap with level 50, and "range:5-30" gives level 5 and upper
// 30. Fields that a kind doesn't use stay 0, which lets rules read from equal text compare as
// equal.
bool LevelRule::Parse(std::string_view text, LevelRule& out) {
  LevelRule rule;
  std::string key, value;
  if (text != "asis") {
    if (!SplitPair(text, ':', key, value)) return false;
    if (key == "range") {
      rule.kind = Range;
      if (!ParseRange(value, 1, kHighestLevel, rule.level, rule.upper)) return false;
    } else if (key == "all" || key == "cap") {
      rule.kind = key == "all" ? All : Cap;
      // ParseUpTo has no lower limit, so "all:0" is turned down by the second test.
      if (!ParseUpTo(value, kHighestLevel, rule.level) || rule.level < 1) return false;
    } else {
      return false;
    }
  }
  out = rule;
  return true;
}

// Only an "all" rule changes a level: under "all:50" a creature of level 12 battles at 50. A cap
// or range leaves the level as it is; the team check reports levels outside it.
int LevelUnder(const LevelRule& rule, int level) { return rule.kind == LevelRule::All ? rule.level : level; }

const std::vector<std::string>& KnownClauses() {
  static const std::vector<std::string> clauses = {"species", "item", "sleep", "ohko", "evasion"};
  return clauses;
}

bool ClauseCheckedAtSubmit(const std::string& clause) {
  const auto& known = KnownClauses();
  // Names that KnownClauses doesn't list give false as well, just like "sleep".
  return clause != "sleep" && std::ranges::find(known, clause) != known.end();
}

std::string Format::ToText() const {
  std::vector<std::string> detail_texts;
  for (const auto& [key, value] : details) detail_texts.push_back(key + ":" + value);
  // The order of this array is the order of the text. Moving, adding or dropping an entry changes
  // the bytes, and with them a digest taken of them. Values go in unescaped, so an id that holds
  // ';' would not read back as written.
  const std::pair<const char*, std::string> entries[] = {
      {"id", id},
      {"rs", rule_set},
      {"gens", IntList({gens.begin(), gens.end()})},
      {"level", level_rule.Text()},
      {"clauses", Names(clauses)},
      {"bsp", IntList(banned_species)},
      {"bit", IntList(banned_items)},
      {"bmv", IntList(banned_moves)},
      {"bab", IntList(banned_abilities)},
      {"cat", Names(banned_categories)},
      {"style", style},
      {"det", base::Join(detail_texts, ",")},
      {"team", std::to_string(team_min) + "-" + std::to_string(team_max)},
      {"preview", preview ? "1" : "0"},
      {"pick", std::to_string(pick)},
      {"tp", std::to_string(preview_time)},
      {"tc", std::to_string(choice_time)},
      {"tb", std::to_string(clock_time)}};
  std::vector<std::string> texts;
  for (const auto& [key, value] : entries) texts.push_back(std::string(key) + "=" + value);
  return base::Join(texts, ";");
}

bool ParseFormat(std::string_view text, Format& out, std::string& error) {
  // Starts from the defaults, which stay for keys that the text leaves out: without "team", sizes
  // 1 to 6 hold.
  Format format;
  for (const std::string& piece : SplitOn(text, ';')) {
    std::string key, value;
    if (!SplitPair(piece, '=', key, value)) {
      error = "'" + piece + "' is not key=value";
      return false;
    }
    if (!ReadEntry(key, value, format, error)) return false;
  }
  if (format.id.empty()) {
    error = "a format needs an id";
    return false;
  }
  out = std::move(format);
  return true;
}

} // namespace engine::rulesets
