/*
 * Reads the JSON text of a playthrough record into a Setup. FromJson empties the Setup, refuses a
 * newer format or an unknown engine, then runs ReadSetup and, if that succeeds, ReadHistory. The
 * order matters: ReadHistory works out a missing starting engine from the engine already read. The
 * number and flag readers give zero or false for a member that is missing or of the wrong kind, so
 * an odd member doesn't cost the player the whole record; after the first checks only the rule set
 * can still refuse it.
 */
#include "engine/playthrough/record.h"

#include "base/text.h"
#include "engine/json/json.h"
#include "engine/json/json_file.h"

#include <algorithm>

namespace engine::playthrough {
namespace {

using json::Find;
using json::ItemsIn;
using json::TextIn;
using json::TextsIn;
using json::Value;

constexpr double kFormat = 1;
constexpr double kLargest = 4294967295.0;

// Null covers a missing member and one of another kind, such as `"randomizer": null`; the callers
// then leave the default in place.
const Value* ObjectIn(const Value& object, std::string_view name) {
  const Value* member = Find(object, name);
  return member && member->kind == Value::Object ? member : nullptr;
}

bool BoolIn(const Value& object, std::string_view name) {
  const Value* member = Find(object, name);
  return member && member->kind == Value::Bool && member->boolean;
}

std::uint32_t NumberIn(const Value& object, std::string_view name) {
  const Value* member = Find(object, name);
  // The range is checked before the cast, as converting a double that doesn't fit is undefined in
  // C++. A fraction is cut off, so 2.9 becomes 2.
  const bool fits = member && member->kind == Value::Number && member->number >= 0 && member->number <= kLargest;
  return fits ? static_cast<std::uint32_t>(member->number) : 0;
}

// Reads a time of the timer, whose numbers stop short of the largest one.
std::uint32_t TimeIn(const Value& object, std::string_view name) {
  const std::uint32_t number = NumberIn(object, name);
  return number == static_cast<std::uint32_t>(kLargest) ? 0 : number;
}

// `otherwise` replaces only a code that is too high: with 2 and 2, a 5 becomes 2. A missing code
// has already become 0 and stays 0.
std::int32_t CodeIn(const Value& object, std::string_view name, std::uint32_t highest, std::int32_t otherwise) {
  const std::uint32_t code = TimeIn(object, name);
  return code <= highest ? static_cast<std::int32_t>(code) : otherwise;
}

// Reads the objects of a list with `read`, and keeps those that are `usable`.
template <typename T>
std::vector<T> ReadEach(const Value& object, std::string_view name, auto read, auto usable) {
  std::vector<T> items;
  for (const Value& item : ItemsIn(object, name)) {
    if (item.kind != Value::Object) continue;
    T made = read(item);
    if (usable(made)) items.push_back(std::move(made));
  }
  return items;
}

ModUse ReadMod(const Value& object) {
  ModUse mod{TextIn(object, "id"), TextIn(object, "name"), TextIn(object, "version")};
  // An unknown word such as "later" leaves NewPlaythrough from the struct, so the mod counts as
  // one that changes the world.
  mods::ParseApplies(TextIn(object, "applies"), mod.applies);
  return mod;
}

AddedRowRef ReadRow(const Value& object) {
  return {TextIn(object, "mod"), TextIn(object, "table"), TextIn(object, "name"), NumberIn(object, "id"),
          TextIn(object, "label")};
}

std::vector<mods::ModValueSet> ReadModData(const Value* object) {
  std::vector<mods::ModValueSet> sets;
  if (!object) return sets;
  for (const auto& [mod, member] : object->members) {
    if (member.kind != Value::Object) continue;
    mods::ModValueSet set{mod, TextIn(member, "version"), {}};
    if (const Value* values = ObjectIn(member, "values")) {
      for (const auto& [name, value] : values->members) {
        // `integer` keeps whole numbers exact where a double would round, as with
        // 9007199254740993; 3.5 has none and is dropped.
        if (value.kind == Value::Number && value.integer) set.values[name] = *value.integer;
      }
    }
    sets.push_back(std::move(set));
  }
  return sets;
}

std::vector<std::uint32_t> ReadBattles(const Value& record) {
  std::vector<std::uint32_t> battles;
  for (const Value& item : ItemsIn(record, "battles_won")) {
    // From [0, 1, 65535, 65536, "7", 2.9] this keeps 1, 65535 and 2: the range is tested first,
    // then the fraction is cut off.
    if (item.kind == Value::Number && item.number >= 1 && item.number <= 65535) {
      battles.push_back(static_cast<std::uint32_t>(item.number));
    }
  }
  return battles;
}

// Tells a recorded 0 from a missing time, which TimeIn can't, since it gives 0 for both. The
// largest number counts as missing.
bool HasTime(const Value& object, std::string_view name) {
  const Value* member = Find(object, name);
  return member && member->kind == Value::Number && member->number >= 0 && member->number < kLargest;
}

Speedrun ReadSpeedrun(const Value& object) {
  const auto any = [](const auto&) { return true; };
  const auto read_break = [](const Value& b) {
    return SpeedBreak{TimeIn(b, "at_ms"), TimeIn(b, "length_ms"), TimeIn(b, "epoch")};
  };
  const auto read_split = [](const Value& s) {
    return SpeedSplit{TextIn(s, "id"), TimeIn(s, "rta_ms"), TimeIn(s, "load_ms")};
  };
  Speedrun run;
  run.on = BoolIn(object, "on");
  run.without_loads = BoolIn(object, "without_loads");
  run.start = CodeIn(object, "start", 2, 2);
  run.end = CodeIn(object, "end", 3, 2);
  run.category = CodeIn(object, "category", 3, 0);
  run.breaks = ReadEach<SpeedBreak>(object, "breaks", read_break, any);
  run.break_pending = BoolIn(object, "break_pending");
  run.break_epoch = TimeIn(object, "break_epoch");
  run.break_at_ms = TimeIn(object, "break_at_ms");
  run.invalid = TextsIn(object, "invalid");
  run.rta_ms = TimeIn(object, "rta_ms");
  run.load_ms = TimeIn(object, "load_ms");
  run.splits = ReadEach<SpeedSplit>(object, "splits", read_split, [](const SpeedSplit& s) { return !s.id.empty(); });
  // A final load time alone doesn't end a run; final_rta_ms decides, and even 0 counts.
  if (HasTime(object, "final_rta_ms")) {
    run.final = Speedrun::Final{TimeIn(object, "final_rta_ms"), TimeIn(object, "final_load_ms")};
  }
  return run;
}

// Reads how the playthrough came to be: engine, mods, rules.
bool ReadSetup(const Value& record, Setup& setup, std::string& error) {
  setup.mods = ReadEach<ModUse>(record, "mods", ReadMod, [](const ModUse& mod) { return !mod.id.empty(); });
  setup.added_rows = ReadEach<AddedRowRef>(
      record, "added_rows", ReadRow, [](const AddedRowRef& row) { return !row.mod.empty() && !row.table.empty(); });
  if (const Value* randomizer = ObjectIn(record, "randomizer")) {
    setup.randomizer = {TextIn(*randomizer, "name"), TextIn(*randomizer, "version"), TextIn(*randomizer, "seed")};
  }
  setup.challenges = TextsIn(record, "challenges");
  setup.options = TextsIn(record, "options");
  // The one step here that can refuse the record. The members after it then stay empty.
  if (!rulesets::FromJson(record, setup.rule_set, error)) return false;
  setup.rule_set_started = TextIn(record, "rule_set_started");
  setup.rule_set_changed = TextsIn(record, "rule_set_changed");
  const std::string split = TextIn(record, "physical_special_split");
  if (split == "on" || split == "off") setup.physical_special_split = split;
  setup.more_shadows = TextIn(record, "more_shadows");
  setup.edition = TextIn(record, "edition");
  setup.started = TextIn(record, "started");
  setup.port_version = TextIn(record, "port_version");
  setup.chosen_by = TextIn(record, "chosen_by");
  return true;
}

// Reads what has happened since.
void ReadHistory(const Value& record, Setup& setup) {
  setup.engine_changed = TextsIn(record, "engine_changed");
  if (!ParseEngine(TextIn(record, "engine_started"), setup.engine_started)) {
    // Each switch flips between two engines, so an even number leads back to the present one. An
    // enhanced record with one entry started as faithful, with two as enhanced. `engine` and
    // `engine_changed` must be read before this.
    setup.engine_started = setup.engine_changed.size() % 2 == 0 ? setup.engine : OtherEngine(setup.engine);
  }
  setup.cheats_used = TextsIn(record, "cheats_used");
  setup.cheats = TextsIn(record, "cheats");
  setup.cheat_warned = BoolIn(record, "cheat_warned");
  setup.setup_changed = TextsIn(record, "setup_changed");
  setup.challenge_log = TextsIn(record, "challenge_log");
  setup.challenge_state = TextsIn(record, "challenge_state");
  setup.mod_data = ReadModData(ObjectIn(record, "mod_data"));
  setup.ext_required = TextsIn(record, "ext_required");
  const Value* battles = Find(record, "battles_won");
  // An empty array gives an empty list, while a missing member or one of another kind leaves the
  // optional unset.
  if (battles && battles->kind == Value::Array) setup.battles_won = ReadBattles(record);
  if (const Value* zibbdex = ObjectIn(record, "zibbdex")) {
    setup.zibbdex = ZibbdexSummary{TextIn(*zibbdex, "caught"), TextIn(*zibbdex, "shiny")};
  }
  if (const Value* stats = ObjectIn(record, "stats")) {
    setup.stats =
        Stats{NumberIn(*stats, "battles_won"), NumberIn(*stats, "battles_lost"), NumberIn(*stats, "battles_other")};
  }
  if (const Value* speedrun = ObjectIn(record, "speedrun")) setup.speedrun = ReadSpeedrun(*speedrun);
  if (const Value* save = ObjectIn(record, "save")) {
    setup.save = {TextIn(*save, "trainer"), NumberIn(*save, "trainer_id"), NumberIn(*save, "secret_id")};
  }
}

} // namespace

bool FromJson(std::string_view text, Setup& setup, std::string& error) {
  // Clears whatever an earlier read left, since the optional parts are set only when the record
  // has them.
  setup = {};
  const auto fail = [&](std::string reason) {
    error = std::move(reason);
    return false;
  };
  Value record;
  json::Reader reader{text};
  if (!reader.Document(record)) return fail("not valid JSON (" + reader.error + ")");
  if (record.kind != Value::Object) return fail("must be one { ... } block");
  // A missing format, or one given as text, reads as 0 and passes; 2 is refused. The check comes
  // before the engine, so that a newer record gets this reason first.
  if (NumberIn(record, "format") > kFormat) return fail("written by a newer version of the port");
  if (!ParseEngine(TextIn(record, "engine"), setup.engine)) {
    return fail("\"engine\" must be \"faithful\" or \"enhanced\"");
  }
  if (!ReadSetup(record, setup, error)) return false;
  ReadHistory(record, setup);
  return true;
}

bool ReadFile(const std::filesystem::path& file, Setup& setup, std::string& error) {
  const std::optional<std::string> text = json::ReadText(file);
  if (!text) error = "can't be read";
  // Without text `setup` stays as it was, because FromJson isn't called.
  return text && FromJson(*text, setup, error);
}

std::filesystem::path FileFor(const std::filesystem::path& folder, std::string_view save_id) {
  // FileNameFor replaces characters such as the slash, so an id gives one name in the folder: "a
  // b/c." becomes "a_b_c_.json".
  return folder / (base::FileNameFor(save_id) + ".json");
}

} // namespace engine::playthrough
