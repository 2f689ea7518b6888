/*
 * Looks up rule sets and their parts, and turns a Choice into text and back in two forms: one line
 * of key=value pieces, and JSON members. Both readers fill a Choice of their own and move it to
 * the caller's only on success, so a failure leaves `out` alone. They differ in strictness: the
 * line is refused at the first bad item, while the JSON reader drops entries it can't use and
 * insists only on the rule set's id.
 */
#include "engine/rulesets/rulesets.h"

#include "base/text.h"
#include "engine/rulesets/text.h"

#include <algorithm>

namespace engine::rulesets {
namespace {

using json::Find;
using json::Value;

constexpr const char* kOff = "off";

// Gives the first match, or null. The pointer leads into the vector, so it holds only until that
// vector changes.
template <typename Record, typename Key>
const Record* FindBy(const std::vector<Record>& records, Key Record::*member, const auto& wanted) {
  const auto found = std::ranges::find(records, wanted, member);
  return found == records.end() ? nullptr : &*found;
}

// The two overloads let PairsText and JsonObject write both mechanics, which have names as keys,
// and pins, which have species numbers.
std::string KeyText(int key) { return std::to_string(key); }
std::string KeyText(const std::string& key) { return key; }

// Writes "name:value,name:value".
std::string PairsText(const auto& pairs) {
  std::vector<std::string> texts;
  for (const auto& [key, value] : pairs) texts.push_back(KeyText(key) + ":" + value);
  return base::Join(texts, ",");
}

// Reads one entry of the canonical text. False with a sentence in `error`.
bool ReadEntry(const std::string& key, const std::string& value, Choice& choice, std::string& error) {
  const auto fail = [&](const char* what, const std::string& item) {
    error = std::string(what) + " '" + item + "'";
    return false;
  };
  // Handled before the split, so a comma in the id stays part of it.
  if (key == "rs") {
    choice.rule_set = value;
    return true;
  }
  const std::vector<std::string> items = SplitOn(value, ',');
  if (key == "opt") {
    choice.options = items;
  } else if (key == "looks") {
    choice.looks.sources = items;
  } else if (key == "gens") {
    for (const std::string& item : items) {
      int number = 0;
      if (!ToInt(item, number)) return fail("bad generation", item);
      // Adds to the list, in the order given, whereas "opt" and "looks" replace theirs.
      choice.gens.push_back(number);
    }
  } else if (key == "mech") {
    for (const std::string& item : items) {
      std::string name, state;
      if (!SplitPair(item, ':', name, state)) return fail("bad mechanic", item);
      // When a name comes twice, the later state wins.
      choice.mechanics[name] = state;
    }
  } else if (key == "ov") {
    for (const std::string& item : items) {
      std::string species, source;
      int number = 0;
      if (!SplitPair(item, ':', species, source) || !ToInt(species, number)) return fail("bad override", item);
      choice.looks.pins[number] = source;
    }
  } else {
    return fail("unknown key", key);
  }
  return true;
}

std::string JsonObject(const auto& pairs) {
  std::vector<std::string> members;
  for (const auto& [key, value] : pairs) {
    members.push_back(base::JsonQuote(KeyText(key)) + ": " + base::JsonQuote(value));
  }
  return "{" + base::Join(members, ", ") + "}";
}

// Gives an empty map for null and for values that aren't objects, so callers can pass the result
// of Find directly. Members that aren't strings are left out.
std::map<std::string, std::string> TextMembers(const Value* object) {
  std::map<std::string, std::string> texts;
  if (!object || object->kind != Value::Object) return texts;
  for (const auto& [name, value] : object->members) {
    if (value.kind == Value::String) texts[name] = value.text;
  }
  return texts;
}

std::vector<int> GensFrom(const Value& vorling) {
  std::vector<int> gens;
  for (const Value& item : ItemsIn(vorling, "gens")) {
    // The range is tested before the cast, so a huge number can't overflow the int.
    if (item.kind == Value::Number && item.number >= 1 && item.number < 100) {
      gens.push_back(static_cast<int>(item.number));
    }
  }
  SortUnique(gens);
  return gens;
}

Looks LooksFrom(const Value& object) {
  Looks looks{TextIn(object, "style"), TextsIn(object, "sources"), {}};
  for (const auto& [name, source] : TextMembers(Find(object, "pins"))) {
    int species = 0;
    // A pin whose name is no number is dropped here; in the canonical text it is an error.
    if (ToInt(name, species)) looks.pins[species] = source;
  }
  return looks;
}

} // namespace

const RuleSet* Registry::FindRuleSet(std::string_view id) const { return FindBy(rule_sets, &RuleSet::id, id); }
const LooksSource* Registry::FindSource(std::string_view id) const { return FindBy(sources, &LooksSource::id, id); }
const LooksPreset* Registry::FindPreset(std::string_view id) const { return FindBy(presets, &LooksPreset::id, id); }
const Generation* Registry::FindGeneration(int number) const {
  return FindBy(generations, &Generation::number, number);
}

bool Choice::HasGen(int number) const { return std::ranges::find(gens, number) != gens.end(); }

bool Choice::HasOption(const std::string& name) const { return std::ranges::find(options, name) != options.end(); }

void Choice::SetOption(const std::string& name, bool on) {
  // Keeps an option from being added twice, and makes sure that the erase below finds one.
  if (on == HasOption(name)) return;
  if (on) {
    options.push_back(name);
    // Sorted, so that the canonical text doesn't depend on the order in which options were
    // switched on.
    std::ranges::sort(options);
  } else {
    options.erase(std::ranges::find(options, name));
  }
}

// Looks for the choice's own setting first, then for the one of its rule set. A rule set that the
// registry doesn't know, or one without this mechanic, gives "off".
std::string Choice::Mechanic(const Registry& registry, const std::string& name) const {
  if (const auto own = mechanics.find(name); own != mechanics.end()) return own->second;
  const RuleSet* rules = registry.FindRuleSet(rule_set);
  if (!rules) return kOff;
  const auto found = std::ranges::find(rules->mechanics, name, &std::pair<std::string, std::string>::first);
  return found == rules->mechanics.end() ? kOff : found->second;
}

// Writes the pieces in a fixed order and leaves out empty ones, except for "rs" and "gens"; a pin
// of species 25 to source "b" becomes "ov=25:b". The looks' style isn't written, so it is lost on
// the way through this form. Nothing is escaped: an option with a comma in its name would come
// back as two.
std::string Choice::Canonical() const {
  std::string text = "rs=" + rule_set + ";gens=" + GensText(gens);
  if (!mechanics.empty()) text += ";mech=" + PairsText(mechanics);
  if (!options.empty()) text += ";opt=" + base::Join(options, ",");
  if (!looks.sources.empty()) text += ";looks=" + base::Join(looks.sources, ",");
  if (!looks.pins.empty()) text += ";ov=" + PairsText(looks.pins);
  return text;
}

bool ParseCanonical(std::string_view text, Choice& out, std::string& error) {
  Choice choice;
  for (const std::string& piece : SplitOn(text, ';')) {
    std::string key, value;
    if (!SplitPair(piece, '=', key, value)) {
      error = "'" + piece + "' is not key=value";
      return false;
    }
    if (!ReadEntry(key, value, choice, error)) return false;
  }
  // Tested after the loop, because the pieces may come in any order.
  if (choice.rule_set.empty()) {
    error = "no rule set";
    return false;
  }
  choice.chosen = true;
  out = std::move(choice);
  return true;
}

// Gives members without braces around them or a comma at the end, so the caller can place them in
// an object of its own. A negative indent counts as 0.
std::string ToJsonKeys(const Choice& choice, int indent) {
  const std::string blanks(static_cast<std::size_t>(std::max(indent, 0)), ' ');
  std::string text = blanks + "\"rule_set\": {\"id\": " + base::JsonQuote(choice.rule_set);
  if (!choice.mechanics.empty()) text += ", \"details\": " + JsonObject(choice.mechanics);
  text += "},\n" + blanks + "\"vorling\": {\"gens\": [" + GensText(choice.gens) + "]";
  if (!choice.options.empty()) text += ", \"options\": " + JsonList(choice.options);
  text += "}";

  const Looks& looks = choice.looks;
  // A style alone isn't written: without sources or pins the whole "looks" member is left out.
  if (looks.sources.empty() && looks.pins.empty()) return text;
  // Collected first and then joined, so the commas come out right whichever of the three are
  // there.
  std::vector<std::string> members;
  if (!looks.style.empty()) members.push_back("\"style\": " + base::JsonQuote(looks.style));
  if (!looks.sources.empty()) members.push_back("\"sources\": " + JsonList(looks.sources));
  if (!looks.pins.empty()) members.push_back("\"pins\": " + JsonObject(looks.pins));
  return text + ",\n" + blanks + "\"looks\": {" + base::Join(members, ", ") + "}";
}

bool FromJson(const Value& object, Choice& out, std::string& error) {
  const Value* rule_set = Find(object, "rule_set");
  if (!rule_set) {
    // No "rule_set" means that nothing was chosen. That is a success: `out` is reset and the other
    // keys aren't read.
    out = {};
    return true;
  }
  Choice choice;
  choice.chosen = true;
  choice.rule_set = TextIn(*rule_set, "id");
  // A "rule_set" that is there but has no id is an error, unlike a missing one.
  if (choice.rule_set.empty()) {
    error = "\"rule_set\" needs an \"id\"";
    return false;
  }
  choice.mechanics = TextMembers(Find(*rule_set, "details"));
  // "vorling" and "looks" may be missing; their parts of the choice then keep their defaults.
  if (const Value* vorling = Find(object, "vorling")) {
    choice.gens = GensFrom(*vorling);
    choice.options = TextsIn(*vorling, "options");
  }
  if (const Value* looks = Find(object, "looks")) choice.looks = LooksFrom(*looks);
  out = std::move(choice);
  return true;
}

} // namespace engine::rulesets
