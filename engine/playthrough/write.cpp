/*
 * Turns a playthrough's `Setup` into JSON and puts it in a file. Small functions give finished
 * JSON text for single values and for the structs inside the setup, and `Record` strings the
 * outermost members together in the order in which `ToJson` adds them. Texts are joined as they
 * come, so a value has to be quoted exactly once, before it is handed on. Some members are written
 * every time, others only when they hold something.
 */
#include "engine/playthrough/record.h"

#include "base/files.h"
#include "base/flush.h"
#include "base/text.h"
#include "engine/rulesets/text.h"

namespace engine::playthrough {
namespace {

using base::Join;
using base::JsonQuote;
using rulesets::JsonList;

std::string Bool(bool value) { return value ? "true" : "false"; }
// Small integers are promoted first, so a `std::uint8_t` of 7 gives "7" and not a control
// character.
std::string Number(auto value) { return std::to_string(value); }

// Holds names and finished values, which become {"a": 1, "b": "x"}.
using Members = std::vector<std::pair<std::string, std::string>>;
// Quotes the names but not the values: a text has to come through `JsonQuote` first, while
// numbers, lists and nested objects go in as they are. Without members the result is "{}".
std::string Object(const Members& members) {
  std::vector<std::string> texts;
  for (const auto& [name, value] : members) texts.push_back(JsonQuote(name) + ": " + value);
  return "{" + Join(texts, ", ") + "}";
}

// Keeps the order of the items. `text_of` may be a function or a lambda, and has to give finished
// JSON.
template <typename T>
std::vector<std::string> Each(const std::vector<T>& items, auto text_of) {
  std::vector<std::string> texts;
  for (const T& item : items) texts.push_back(text_of(item));
  return texts;
}

// Writes finished items on lines of their own, between brackets or braces.
std::string Lines(const std::vector<std::string>& items, char open, char close) {
  // Items are indented by four spaces and the closing bracket by two, since the list is itself a
  // member that `Record` indents by two. Without items both brackets stay together, as in "[]".
  const std::string inside = items.empty() ? "" : "\n    " + Join(items, ",\n    ") + "\n  ";
  return open + inside + close;
}

std::string ModText(const ModUse& mod) {
  return Object({{"id", JsonQuote(mod.id)},
                 {"name", JsonQuote(mod.name)},
                 {"version", JsonQuote(mod.version)},
                 {"applies", JsonQuote(mods::AppliesId(mod.applies))}});
}

std::string RowText(const AddedRowRef& row) {
  Members members = {{"mod", JsonQuote(row.mod)},
                     {"table", JsonQuote(row.table)},
                     {"name", JsonQuote(row.name)},
                     {"id", Number(row.id)}};
  // Only a row with a label gets this member, so a reader has to do without it.
  if (!row.label.empty()) members.emplace_back("label", JsonQuote(row.label));
  return Object(members);
}

std::string RandomizerText(const Randomizer& randomizer) {
  // The name decides whether there is a randomizer: without one, a version or seed is not written
  // either.
  if (randomizer.name.empty()) return "null";
  return Object({{"name", JsonQuote(randomizer.name)},
                 {"version", JsonQuote(randomizer.version)},
                 {"seed", JsonQuote(randomizer.seed)}});
}

// Gives a member and not an object, such as "m": {"version": "1", "values": {"a": 3}}. The caller
// therefore has to put the results between braces, not brackets.
std::string ModDataText(const mods::ModValueSet& set) {
  Members values;
  for (const auto& [name, value] : set.values) values.emplace_back(name, Number(value));
  return JsonQuote(set.mod) + ": " + Object({{"version", JsonQuote(set.version)}, {"values", Object(values)}});
}

std::string SpeedrunText(const Speedrun& run) {
  const auto break_text = [](const SpeedBreak& b) {
    return Object({{"at_ms", Number(b.at_ms)}, {"length_ms", Number(b.length_ms)}, {"epoch", Number(b.epoch)}});
  };
  const auto split_text = [](const SpeedSplit& s) {
    return Object({{"id", JsonQuote(s.id)}, {"rta_ms", Number(s.rta_ms)}, {"load_ms", Number(s.load_ms)}});
  };
  Members members = {{"on", Bool(run.on)},
                     {"without_loads", Bool(run.without_loads)},
                     {"start", Number(run.start)},
                     {"end", Number(run.end)},
                     {"category", Number(run.category)},
                     {"rta_ms", Number(run.rta_ms)},
                     {"load_ms", Number(run.load_ms)}};
  // Both final times come from the same optional, so they are written together or not at all.
  if (run.final) {
    members.emplace_back("final_rta_ms", Number(run.final->rta_ms));
    members.emplace_back("final_load_ms", Number(run.final->load_ms));
  }
  // The brackets are added here because `Join` gives only what is between them; a run without
  // breaks gets "[]".
  members.emplace_back("breaks", "[" + Join(Each(run.breaks, break_text), ", ") + "]");
  members.emplace_back("break_pending", Bool(run.break_pending));
  members.emplace_back("break_epoch", Number(run.break_epoch));
  members.emplace_back("break_at_ms", Number(run.break_at_ms));
  members.emplace_back("invalid", JsonList(run.invalid));
  members.emplace_back("splits", "[" + Join(Each(run.splits, split_text), ", ") + "]");
  return Object(members);
}

std::string StatsText(const Stats& stats) {
  return Object({{"battles_won", Number(stats.battles_won)},
                 {"battles_lost", Number(stats.battles_lost)},
                 {"battles_other", Number(stats.battles_other)}});
}

// Collects the record's members, each on its line.
class Record {
public:
  // Ends each member with a comma, which is valid only because `End` adds one more member behind
  // it. `value` must be finished JSON.
  void Add(const char* name, const std::string& value) { text_ += "  " + JsonQuote(name) + ": " + value + ",\n"; }
  // Leaves out what is empty, so in the file an empty text can't be told from one that was never
  // set. The same goes for the lists below.
  void AddGiven(const char* name, const std::string& text) {
    if (!text.empty()) Add(name, JsonQuote(text));
  }
  void AddGiven(const char* name, const std::vector<std::string>& texts) {
    if (!texts.empty()) Add(name, JsonList(texts));
  }
  // Takes one or more whole members with their names and indentation. They must not be empty or
  // end in a comma, since one is added here.
  void AddLines(const std::string& lines) { text_ += lines + ",\n"; }

  // The last member has no comma after it, so that the others can come and go.
  std::string End(const char* name, const std::string& value) {
    // Puts the opening brace in front only now, so `text_` holds nothing but members and is left
    // unchanged.
    return "{\n" + text_ + "  " + JsonQuote(name) + ": " + value + "\n}\n";
  }

private:
  std::string text_;
};

} // namespace

std::string ToJson(const Setup& setup) {
  Record out;
  out.Add("format", "1");
  out.Add("engine", JsonQuote(EngineId(setup.engine)));
  out.Add("mods", Lines(Each(setup.mods, ModText), '[', ']'));
  // Unlike the mods, which are written even as an empty list, added rows appear only when there
  // are some.
  if (!setup.added_rows.empty()) out.Add("added_rows", Lines(Each(setup.added_rows, RowText), '[', ']'));
  out.Add("randomizer", RandomizerText(setup.randomizer));
  out.Add("challenges", JsonList(setup.challenges));
  out.AddGiven("options", setup.options);
  // The rule set brings its own names and may fill several lines, so it can't go through `Add`.
  if (setup.rule_set.chosen) out.AddLines(rulesets::ToJsonKeys(setup.rule_set, 2));
  // Changes count only for a chosen rule set. The one at the start is written only with them;
  // without changes the members above already tell it.
  if (setup.rule_set.chosen && !setup.rule_set_changed.empty()) {
    out.Add("rule_set_started", JsonQuote(setup.rule_set_started));
    out.Add("rule_set_changed", JsonList(setup.rule_set_changed));
  }
  out.AddGiven("physical_special_split", setup.physical_special_split);
  out.AddGiven("more_shadows", setup.more_shadows);
  out.AddGiven("edition", setup.edition);
  out.Add("started", JsonQuote(setup.started));
  out.Add("port_version", JsonQuote(setup.port_version));
  out.AddGiven("chosen_by", setup.chosen_by);
  // `engine` above is the present one. The engine at the start is worth a member only after a
  // change.
  if (!setup.engine_changed.empty()) {
    out.Add("engine_started", JsonQuote(EngineId(setup.engine_started)));
    out.Add("engine_changed", JsonList(setup.engine_changed));
  }
  out.AddGiven("cheats_used", setup.cheats_used);
  out.AddGiven("cheats", setup.cheats);
  if (setup.cheat_warned) out.Add("cheat_warned", "true");
  out.AddGiven("challenge_log", setup.challenge_log);
  out.AddGiven("challenge_state", setup.challenge_state);
  // Braces, because `ModDataText` gives members named after their mods.
  if (!setup.mod_data.empty()) out.Add("mod_data", Lines(Each(setup.mod_data, ModDataText), '{', '}'));
  out.AddGiven("ext_required", setup.ext_required);
  // Asks whether the list is set, not whether it has items: a set but empty one is written as
  // "[]". `Number` is a template, so its type has to be named before it can be passed on.
  if (setup.battles_won) {
    out.Add("battles_won", "[" + Join(Each(*setup.battles_won, Number<std::uint32_t>), ", ") + "]");
  }
  if (setup.zibbdex) {
    out.Add("zibbdex",
            Object({{"caught", JsonQuote(setup.zibbdex->caught)}, {"shiny", JsonQuote(setup.zibbdex->shiny)}}));
  }
  if (setup.stats) out.Add("stats", StatsText(*setup.stats));
  if (setup.speedrun) out.Add("speedrun", SpeedrunText(*setup.speedrun));
  out.Add("setup_changed", JsonList(setup.setup_changed));
  // `save` has to stay a member that is always written, because the text is closed with it.
  return out.End("save", Object({{"trainer", JsonQuote(setup.save.trainer)},
                                 {"trainer_id", Number(setup.save.trainer_id)},
                                 {"secret_id", Number(setup.save.secret_id)}}));
}

// Builds the whole text before `ReplaceFile` is called. The result is negated because
// `ReplaceFile` reports a failure, while this function gives true for success.
bool WriteFile(const std::filesystem::path& file, const Setup& setup) {
  base::MakeFolders(file.parent_path()); // a failure shows when the file is written
  return !base::ReplaceFile(file, ToJson(setup));
}

} // namespace engine::playthrough
