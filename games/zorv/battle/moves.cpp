// What files say of the game's moves, of rule sets and of hidden abilities.
#include "games/zorv/battle/internal.h"

#include <charconv>
#include <limits>

namespace zorv::battle {
namespace {

struct MoveFlag {
  std::string_view key;
  bool MoveDef::*flag;
};

// A row here is enough for a new flag: IsMoveKey accepts its key and MoveReader sets its member.
constexpr MoveFlag kMoveFlags[] = {
    {"script", &MoveDef::script},
    {"ignore_boosts", &MoveDef::ignore_boosts},
    {"use_target_attack", &MoveDef::use_target_attack},
    {"first_turn_only", &MoveDef::first_turn_only},
    {"never_miss", &MoveDef::never_miss},
    {"needs_physical_hit", &MoveDef::needs_physical_hit},
    {"heats_up", &MoveDef::heats_up},
    {"type_from_user", &MoveDef::type_from_user},
};

bool IsMoveKey(const std::string& key) {
  // "_note" is let through but never read, so it can hold any value.
  return OneOf({"effects", "power_rules", "accuracy_rules", "_note", "crit", "defend_stat", "power_formula", "protect",
                "charge"},
               key) ||
         std::any_of(std::begin(kMoveFlags), std::end(kMoveFlags),
                     [&](const MoveFlag& flag) { return flag.key == key; });
}

// Fills one move from its JSON object. It holds references to its arguments, so it must not
// outlive them; ParseMove moves the result away only after Read has returned.
class MoveReader {
public:
  MoveReader(const Ctx& ctx, const Value& value, MoveDef& out) : ctx_(ctx), value_(value), out_(out) {}

  // Goes on after a mistake, so that its author learns of all of them at once.
  bool Read() {
    // `&=` runs its right side even when `good` is already false, which `&&` would not. The order
    // of these calls is the order in which the author sees the problems.
    bool good = ParseBlocks(ctx_, Member("effects"), out_.effects, true);
    good &= ReadRules();
    good &= ReadWord("crit", {{"always", 1}}, out_.crit, "\"crit\" is \"always\"");
    // Only a JSON true sets a flag; 1 or "true" leaves it false and isn't reported.
    for (const MoveFlag& flag : kMoveFlags) out_.*flag.flag = IsTrue(Member(flag.key));
    // ReadWord writes a number while the member is a bool, hence the detour.
    std::int32_t defend_stat = 0;
    good &= ReadWord("defend_stat", {{"def", 1}}, defend_stat, "\"defend_stat\" is \"def\"");
    out_.defend_stat = defend_stat != 0;
    good &= ReadWord("protect", {{"kings_shield", 1}, {"spiky_shield", 2}, {"baneful_bunker", 3}}, out_.protect,
                     "\"protect\" is kings_shield, spiky_shield or baneful_bunker");
    good &= ReadWord("power_formula", {{"weight", 1}, {"speed", 2}, {"boosts", 3}}, out_.power_formula,
                     "\"power_formula\" is weight, speed or boosts");
    good &= ReadCharge();
    return good;
  }

private:
  const Value* Member(std::string_view key) const { return Find(value_, key); }

  bool ReadRules() {
    bool good = ParseRules(ctx_, Member("power_rules"), out_.power_rules, "power_rules");
    good &= ParseRules(ctx_, Member("accuracy_rules"), out_.accuracy_rules, "accuracy_rules");
    for (const PowerRule& rule : out_.accuracy_rules) {
      // A rule without "accuracy" has a negative one here. The line told is that of the move, not
      // of the rule.
      if (rule.accuracy < 0) good = ctx_.Problem(value_.line, "accuracy_rules need \"accuracy\"");
    }
    for (const PowerRule& rule : out_.power_rules) {
      // An "add" of 0 can't be told from a missing one and passes.
      if (rule.accuracy >= 0 || rule.add != 0) good = ctx_.Problem(value_.line, "power_rules take only \"mult\"");
    }
    return good;
  }

  // Without the key, `out` keeps what it had. The numbers in `words` must not be 0, because 0 is
  // how NumberOf says that no word fits: "crit": true gives 0 and so the problem `otherwise`.
  bool ReadWord(std::string_view key, std::initializer_list<Word> words, std::int32_t& out, const char* otherwise) {
    const Value* const word = Member(key);
    if (word == nullptr) return true;
    out = NumberOf(words, word);
    return out != 0 || ctx_.Problem(value_.line, otherwise);
  }

  // A charge needs a donor whose name the lookup knows. The other keys are optional: a message
  // that isn't text is passed over, and the two flags count only when they are true.
  bool ReadCharge() {
    const Value* const charge = Member("charge");
    if (charge == nullptr) return true;
    const Value* const donor = Find(*charge, "donor");
    if (!IsText(donor) || !ctx_.lookup("move", donor->text, out_.charge_donor)) {
      return ctx_.Problem(value_.line,
                          "\"charge\" is { \"donor\": \"Sky Leap\", \"message\": \"{name} is charging!\" } "
                          "(the donor is one of the game's own two-turn moves)");
    }
    if (const Value* const message = Find(*charge, "message"); IsText(message)) out_.charge_message = message->text;
    out_.charge_untouchable = IsTrue(Find(*charge, "untouchable"));
    out_.charge_carry = IsTrue(Find(*charge, "carry"));
    return true;
  }

  const Ctx& ctx_;
  const Value& value_;
  MoveDef& out_;
};

// Leaves `out` as it is when the level isn't given.
bool ReadLevel(const Ctx& ctx, const Value& rules, const std::string& key, std::int32_t& out) {
  const Value* const level = Find(rules, key);
  if (level == nullptr) return true;
  if (!IsNumber(level, 1, 100)) return ctx.Problem(level->line, "\"" + key + "\" is 1 to 100");
  // Drops the fraction: 50.9 becomes 50.
  out = Saturated(level->number);
  return true;
}

// Stops at the first item that the game doesn't know. `out` may then hold the items before it, but
// ParseRuleSet drops the whole set.
bool ReadBannedItems(const Ctx& ctx, const Value& rules, std::vector<std::int32_t>& out) {
  const Value* const items = Find(rules, "banned_items");
  if (items == nullptr) return true;
  if (items->kind != Value::Array) return ctx.Problem(items->line, "\"banned_items\" is a list of item names");
  for (const Value& item : items->items) {
    const auto number = ctx.Number("item", &item);
    if (!number) return ctx.Problem(item.line, "unknown item \"" + (IsText(&item) ? item.text : "") + "\"");
    out.push_back(*number);
  }
  return true;
}

// Unlike MoveReader, gives up at the first problem, so an author gets one message for each bad
// rule set.
bool ReadRuleSet(const Ctx& ctx, const Value& value, RuleSet& out) {
  if (value.kind != Value::Object) {
    return ctx.Problem(value.line, "the rule set \"" + out.name + "\" must be an object");
  }
  const std::string* const unknown = UnknownKey(value, [](const std::string& key) {
    return OneOf({"level_cap", "level_all", "banned_items", "force_double", "inverse", "weather", "_note"}, key);
  });
  if (unknown != nullptr) {
    return ctx.Problem(value.line, "unknown rule \"" + *unknown +
                                       "\" (level_cap, level_all, banned_items, force_double, inverse, weather)");
  }
  if (!ReadLevel(ctx, value, "level_cap", out.level_cap) || !ReadLevel(ctx, value, "level_all", out.level_all)) {
    return false;
  }
  out.force_double = IsTrue(Find(value, "force_double"));
  out.inverse = IsTrue(Find(value, "inverse"));
  if (const Value* const weather = Find(value, "weather")) {
    out.weather = IsText(weather) ? WeatherNumber(weather->text) : 0;
    if (out.weather == 0) return ctx.Problem(weather->line, "unknown weather");
  }
  return ReadBannedItems(ctx, value, out.banned_items);
}

// Returns the number that a key stands for if it has only digits.
std::optional<std::int32_t> SpeciesNumber(const std::string& key) {
  std::uint64_t number = 0;
  // Stops at the first character that isn't a digit, so "0123" gives 123 and "12a" isn't a number.
  // With too many digits `number` stays 0 but `end` is still past the last digit; such a key
  // passes the next test and gives the highest 32-bit number.
  const auto [end, error] = std::from_chars(key.data(), key.data() + key.size(), number);
  // An empty key would pass the second test, since `end` is then where it started.
  if (key.empty() || end != key.data() + key.size()) return std::nullopt;
  return error == std::errc() ? Saturated(static_cast<double>(number)) : std::numeric_limits<std::int32_t>::max();
}

} // namespace

// Keys are looked at only once the value is an object and the move is known, and MoveReader runs
// only when all keys are known. A move with a problem is left out whole.
void ParseMove(const Ctx& ctx, const std::string& name, const Value& value) {
  MoveDef move = {.name = name, .source = ctx.source, .line = LineOf(value)};
  if (value.kind != Value::Object) {
    ctx.Problem(value.line, "the move \"" + name + "\" must be an object");
  } else if (!ctx.lookup("move", name, move.number)) {
    ctx.Problem(value.line, "no move called \"" + name + "\" (add it in a data file first)");
  } else if (const std::string* const unknown = UnknownKey(value, IsMoveKey)) {
    ctx.Problem(value.line, "unknown key \"" + *unknown + "\" in the move \"" + name + "\"");
  } else if (MoveReader(ctx, value, move).Read()) {
    ctx.defs.moves.push_back(std::move(move));
  }
}

void ParseRuleSet(const Ctx& ctx, const std::string& name, const Value& value) {
  RuleSet rules = {.name = name, .source = ctx.source};
  if (ReadRuleSet(ctx, value, rules)) ctx.defs.rule_sets.push_back(std::move(rules));
}

void ParseHiddenAbility(const Ctx& ctx, const std::string& species, const Value& value) {
  constexpr std::int32_t kLastAbility = 255;
  // Saturated keeps a huge number such as 1e300 from overflowing: it becomes the highest 32-bit
  // number and fails the range test below.
  const auto ability =
      value.kind == Value::Number ? std::optional(Saturated(value.number)) : ctx.Number("ability", &value);
  if (!ability) {
    ctx.Problem(value.line, "the hidden ability of \"" + species + "\" is an ability number or name");
  } else if (*ability < 1 || *ability > kLastAbility) {
    ctx.Problem(value.line, "hidden ability number out of range");
  } else if (const auto number = SpeciesNumber(species)) {
    // Keys that give the same number share one entry and the last one read wins, so "0123" and
    // "123" overwrite each other.
    ctx.defs.hidden_by_number[*number] = *ability;
  } else if (std::int64_t known = 0; ctx.lookup("species", species, known)) {
    ctx.defs.hidden_by_species[Saturated(static_cast<double>(known))] = *ability;
  } else {
    ctx.Problem(value.line, "no species called \"" + species + "\"");
  }
}

} // namespace zorv::battle
