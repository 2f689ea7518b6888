// Effects of moves and abilities, the conditions under which they happen, and rules for power and accuracy.
#include "games/zorv/battle/internal.h"

#include <cmath>

namespace zorv::battle {
namespace {

// ---- Conditions

struct PlainCondition {
  // As written in a file, without the leading "!".
  std::string_view name;
  ConditionKind kind;
};

// Conditions that take no argument. Those written as "name:argument" are found by
// `ArgumentReader`, and `kMoveIn` by `ParseMoveIn`.
constexpr PlainCondition kPlainConditions[] = {
    {"full_hp", ConditionKind::kFullHp},
    {"not_full_hp", ConditionKind::kNotFullHp},
    {"hp_below_half", ConditionKind::kHpBelowHalf},
    {"hp_above_half", ConditionKind::kHpAboveHalf},
    {"hp_below_third", ConditionKind::kHpBelowThird},
    {"target_full_hp", ConditionKind::kTargetFullHp},
    {"target_hp_below_half", ConditionKind::kTargetHpBelowHalf},
    {"status_move", ConditionKind::kStatusMove},
    {"damaging_move", ConditionKind::kDamagingMove},
    {"contact", ConditionKind::kContact},
    {"physical", ConditionKind::kPhysical},
    {"special", ConditionKind::kSpecial},
    {"has_status", ConditionKind::kHasStatus},
    {"no_status", ConditionKind::kNoStatus},
    {"target_has_status", ConditionKind::kTargetHasStatus},
    {"target_no_status", ConditionKind::kTargetNoStatus},
    {"user_has_item", ConditionKind::kUserHasItem},
    {"user_no_item", ConditionKind::kUserNoItem},
    {"target_has_item", ConditionKind::kTargetHasItem},
    {"target_no_item", ConditionKind::kTargetNoItem},
    {"first_turn", ConditionKind::kFirstTurn},
    {"move_has_secondary", ConditionKind::kMoveHasSecondary},
    {"super_effective", ConditionKind::kSuperEffective},
    {"not_very_effective", ConditionKind::kNotVeryEffective},
    {"sound", ConditionKind::kSound},
    {"punch", ConditionKind::kPunch},
    {"target_grounded", ConditionKind::kTargetGrounded},
    {"user_grounded", ConditionKind::kUserGrounded},
    {"hp_crossed_half", ConditionKind::kHpCrossedHalf},
    {"slower_than_target", ConditionKind::kSlowerThanTarget},
    {"target_fainted", ConditionKind::kTargetFainted},
    {"target_first_turn", ConditionKind::kTargetFirstTurn},
};

// Serves both conditions and effects. "any" isn't in the table, because an effect must name one
// terrain; `ArgumentReader` adds it for conditions.
std::int32_t TerrainNumber(const Value& name) {
  return NumberOf({{"grassy", 1}, {"electric", 2}, {"psychic", 3}, {"misty", 4}}, &name);
}

// The argument of "name:argument" as `value` wants it.
class ArgumentReader {
public:
  // The argument is wrapped in a text value because `Ctx::Number` and `NumberOf` take one. The
  // reader keeps references to `ctx` and `at`, so both must outlive it.
  ArgumentReader(const Ctx& ctx, const Value& at, std::string name, std::string argument)
      : ctx_(ctx), at_(at), name_(std::move(name)) {
    argument_.kind = Value::String;
    argument_.text = std::move(argument);
  }

  // Finds the reader for the name before the colon. The text for an unknown argument is put
  // together on each call to `Take`, but reported only when no number was found.
  bool Read(Condition& out) {
    if (name_ == "type") return Take(out, ConditionKind::kType, Looked("type"), UnknownType());
    if (name_ == "user_type") return Take(out, ConditionKind::kUserType, Looked("type"), UnknownType());
    if (name_ == "target_type") return Take(out, ConditionKind::kTargetType, Looked("type"), UnknownType());
    if (name_ == "weather") {
      return Take(out, ConditionKind::kWeather, Weather(), Unknown("weather", " (sun, rain, sand, hail, none, any)"));
    }
    if (name_ == "move") return Take(out, ConditionKind::kMove, Looked("move"), Unknown("move", ""));
    if (name_ == "field") {
      // Any name will do here, since authors make fields up. A condition may come before the
      // effect that sets its field: whichever is read first adds the name, and the other gets the
      // same index.
      return Take(out, ConditionKind::kField, FieldIndex(ctx_.defs, argument_.text), "");
    }
    if (name_ == "target_status") return Take(out, ConditionKind::kTargetStatus, Status(), UnknownStatus());
    if (name_ == "user_status") return Take(out, ConditionKind::kUserStatus, Status(), UnknownStatus());
    if (name_ == "terrain") {
      return Take(out, ConditionKind::kTerrain, Terrain(),
                  Unknown("terrain", " (grassy, electric, psychic, misty, any)"));
    }
    return ctx_.Problem(at_.line, "unknown condition \"" + name_ + ":" + argument_.text + "\"");
  }

private:
  // Lies above the weather and terrain numbers, which run from 1 to 4, so it can't be taken for
  // one of them.
  static constexpr std::int32_t kAny = 9;

  // Writes the kind and the value together, and only when there is a value.
  bool Take(Condition& out, ConditionKind kind, std::optional<std::int32_t> value, const std::string& unknown) {
    if (!value) return ctx_.Problem(at_.line, unknown);
    out.kind = kind;
    out.value = *value;
    return true;
  }

  // Turns the 0 by which the word tables say "not found" into an empty optional, which `Take`
  // refuses.
  static std::optional<std::int32_t> Found(std::int32_t number) {
    return number == 0 ? std::nullopt : std::optional(number);
  }
  std::optional<std::int32_t> Looked(const char* kind) const { return ctx_.Number(kind, &argument_); }
  std::optional<std::int32_t> Weather() const {
    // Must not go through `Found`: 0 is a real answer here, meaning no weather, while 0 from
    // `WeatherNumber` means an unknown word. So "weather:none" is read as 0 and "weather:fog" is
    // refused.
    if (argument_.text == "none") return 0;
    return argument_.text == "any" ? kAny : Found(WeatherNumber(argument_.text));
  }
  // Conditions number the statuses otherwise than effects do.
  std::optional<std::int32_t> Status() const {
    // `StatusCode` can't stand in for this table: it gives poison 2 and burn 3, and 3 means poison
    // here.
    return Found(NumberOf({{"poison", 3}, {"paralysis", 5}, {"burn", 6}, {"freeze", 7}, {"sleep", 8}}, &argument_));
  }
  std::optional<std::int32_t> Terrain() const {
    return argument_.text == "any" ? kAny : Found(TerrainNumber(argument_));
  }

  std::string Unknown(const std::string& what, const std::string& choices) const {
    return "unknown " + what + " \"" + argument_.text + "\"" + choices;
  }
  // Quotes the whole condition too, since three conditions take a type: "user_type:fog" yields:
  // unknown type "fog" in "user_type:fog".
  std::string UnknownType() const { return Unknown("type", " in \"" + name_ + ":" + argument_.text + "\""); }
  std::string UnknownStatus() const { return Unknown("status", " (poison, paralysis, burn, freeze, sleep)"); }

  const Ctx& ctx_;
  const Value& at_;
  std::string name_;
  Value argument_;
};

// Moves that the game doesn't know are left out: a list may name those of a pack that isn't there.
bool ParseMoveIn(const Ctx& ctx, const Value& value, Condition& out) {
  const Value* const names = Find(value, "move_in");
  if (names == nullptr || names->kind != Value::Array) {
    return ctx.Problem(value.line, "a condition is text, or { \"move_in\": [move names] }");
  }
  out.kind = ConditionKind::kMoveIn;
  for (const Value& name : names->items) {
    // An unknown name is skipped, but an entry that isn't text is a mistake in the file and
    // refuses the condition.
    if (!IsText(&name)) return ctx.Problem(value.line, "move_in holds move names");
    // When the game knows none of the names, the condition is still accepted, with an empty list.
    if (const auto number = ctx.Number("move", &name)) out.moves.push_back(*number);
  }
  return true;
}

bool ParseCond(const Ctx& ctx, const Value& value, Condition& out) {
  // An object has no place for a "!", so `negated` stays false for this form.
  if (value.kind == Value::Object) return ParseMoveIn(ctx, value, out);
  if (value.kind != Value::String) return ctx.Problem(value.line, "a condition must be text like \"full_hp\"");

  std::string name = value.text;
  // The "!" goes before the colon is looked for, so "!type:fire" becomes negated, with the name
  // "type" and the argument "fire". Just one is taken off: "!!full_hp" is an unknown condition.
  out.negated = name.starts_with('!');
  if (out.negated) name.erase(0, 1);
  const std::size_t colon = name.find(':');
  if (colon != std::string::npos) {
    // The split is at the first colon; later ones belong to the argument.
    return ArgumentReader(ctx, value, name.substr(0, colon), name.substr(colon + 1)).Read(out);
  }

  const auto plain = std::find_if(std::begin(kPlainConditions), std::end(kPlainConditions),
                                  [&](const PlainCondition& condition) { return condition.name == name; });
  if (plain != std::end(kPlainConditions)) {
    out.kind = plain->kind;
    return true;
  }
  // The name exists but needs the object form, so the author is told how to write it rather than
  // that it is unknown.
  if (name == "move_in") {
    return ctx.Problem(value.line, "\"move_in\" is written as { \"move_in\": [names] } inside a rule");
  }
  return ctx.Problem(value.line, "unknown condition \"" + name + "\"");
}

// ---- Effects

struct KindKey {
  std::string_view key;
  EffectKind kind;
};

// The keys that name an action. `FindKind` and `IsEffectKey` both go by this table, so a new
// action needs an entry here and a case in `ReadAction`.
constexpr KindKey kKinds[] = {
    {"stat", EffectKind::kStat},
    {"status", EffectKind::kStatus},
    {"heal", EffectKind::kHeal},
    {"hurt", EffectKind::kHurt},
    {"recoil", EffectKind::kRecoil},
    {"drain", EffectKind::kDrain},
    {"switch_out", EffectKind::kSwitchOut},
    {"force_switch", EffectKind::kForceSwitch},
    {"weather", EffectKind::kWeather},
    {"remove_item", EffectKind::kRemoveItem},
    {"message", EffectKind::kMessage},
    {"set_type", EffectKind::kSetType},
    {"field", EffectKind::kField},
    {"set_ability", EffectKind::kSetAbility},
    {"terrain", EffectKind::kTerrain},
    {"cure_status", EffectKind::kCureStatus},
    {"hurt_dealt", EffectKind::kHurtDealt},
    {"moody", EffectKind::kMoody},
    {"side", EffectKind::kSide},
    {"steal_item", EffectKind::kStealItem},
    {"restore_berry", EffectKind::kRestoreBerry},
    {"transform", EffectKind::kTransform},
};

// The words listed here go along with an action; the actions themselves come from the table.
bool IsEffectKey(const std::string& key) {
  return OneOf({"stages", "turns", "end_message", "target", "chance", "when"}, key) ||
         std::any_of(std::begin(kKinds), std::end(kKinds), [&](const KindKey& kind) { return kind.key == key; });
}

// Reads one effect into `out`. It is made for a single call of `Read`, and a failed one may leave
// `out` half filled, so the caller must then drop it.
class EffectReader {
public:
  EffectReader(const Ctx& ctx, const Value& value, bool for_move, Block& out)
      : ctx_(ctx), value_(value), for_move_(for_move), out_(out) {}

  bool Read() {
    if (value_.kind != Value::Object) {
      return Refuse("an effect must be an object like {\"stat\": \"atk\", \"stages\": 1}");
    }
    out_.line = LineOf(value_);
    // The first failure ends the chain, so an effect reports one mistake at a time. `FindKind`
    // must come first because the target and the action depend on the kind, and `ReadMessage` must
    // come before `ReadAction`, which looks at the message.
    return FindKind() && ReadTarget() && ReadChance() && ParseWhen(ctx_, Member("when"), out_.when) && ReadMessage() &&
           ReadAction();
  }

private:
  const Value* Member(std::string_view key) const { return Find(value_, key); }
  bool Refuse(const std::string& text) const { return ctx_.Problem(value_.line, text); }

  // A message may go with another action, which then names the kind.
  bool FindKind() {
    int actions = 0;
    for (const KindKey& kind : kKinds) {
      // A message isn't counted as an action. With "heal" and "message" the count is 1 and the
      // kind is heal; with "message" alone it is 0 and `key_` keeps its first value, the message.
      if (Member(kind.key) == nullptr || kind.kind == EffectKind::kMessage) continue;
      // Only the first action is kept; a second one just raises the count, which is refused below.
      if (++actions == 1) key_ = kind;
    }
    if (actions == 0 && Member("message") == nullptr) {
      return Refuse("an effect needs one of: stat, status, heal, hurt, recoil, drain, switch_out, force_switch, "
                    "weather, remove_item, message, set_type, field, set_ability, terrain, cure_status");
    }
    if (actions > 1) {
      return Refuse("an effect holds only one action (put the others in their own { }); \"message\" may go with it");
    }
    if (const std::string* const key = UnknownKey(value_, IsEffectKey)) {
      return Refuse("unknown key \"" + *key + "\" in an effect");
    }
    out_.kind = key_.kind;
    return true;
  }

  bool ReadTarget() {
    const Value* const target = Member("target");
    const bool hits_target = out_.kind == EffectKind::kStatus || out_.kind == EffectKind::kRemoveItem ||
                             out_.kind == EffectKind::kForceSwitch;
    if (target == nullptr) {
      // Without "target", an effect falls on the user, except that a move's status, item removal
      // and forced switch go to the target. So "status": "burn" burns the target in a move but the
      // user in an ability.
      out_.on_user = !(for_move_ && hits_target);
      return true;
    }
    if (!IsText(target) || !OneOf({"user", "target", "foes"}, target->text)) {
      return Refuse("\"target\" is \"user\", \"target\" or \"foes\"");
    }
    // "target" leaves both flags false; "foes" sets `on_foes` alone.
    out_.on_user = target->text == "user";
    out_.on_foes = target->text == "foes";
    return true;
  }

  bool ReadChance() {
    const Value* const chance = Member("chance");
    if (chance == nullptr) return true;
    // The range is checked before the fraction is dropped, so the result is at least 1: 12.9
    // becomes 12. Without the key the chance stays 100.
    if (!IsNumber(chance, 1, 100)) return Refuse("\"chance\" is a number from 1 to 100");
    out_.chance = Saturated(chance->number);
    return true;
  }

  bool ReadMessage() {
    constexpr std::size_t kLongest = 120;
    const Value* const message = Member("message");
    // An empty text passes here too; `ReadAction` refuses it when the message is the whole effect.
    if (message == nullptr) return true;
    if (!IsText(message) || message->text.size() > kLongest) {
      return Refuse("\"message\" is text of at most 120 letters");
    }
    out_.message = message->text;
    return true;
  }

  bool ReadAction() {
    // There is no default case, so a compiler that checks enum switches can point out a kind that
    // was forgotten.
    switch (out_.kind) {
    case EffectKind::kStat:
      return ReadStat();
    case EffectKind::kStatus:
      return TakeWord(out_.status, StatusCode,
                      "unknown status (sleep, poison, toxic, burn, freeze, paralysis, confusion, flinch)");
    case EffectKind::kHeal:
    case EffectKind::kHurt:
    case EffectKind::kHurtDealt:
      return ReadPercent();
    case EffectKind::kRecoil:
    case EffectKind::kDrain:
      // The percent is checked first, so a wrong one in an ability is reported before the rule
      // about moves.
      return ReadPercent() && ForMovesOnly();
    case EffectKind::kSwitchOut:
    case EffectKind::kForceSwitch:
      return ForMovesOnly();
    case EffectKind::kWeather:
      return TakeWord(out_.weather, WeatherNumber, "unknown weather (sun, rain, sand, hail)");
    case EffectKind::kMessage:
      return !out_.message.empty() || Refuse("a message block needs words");
    case EffectKind::kSetType:
      return ReadSetType();
    case EffectKind::kField:
      return ReadField();
    case EffectKind::kSetAbility:
      return ReadSetAbility();
    case EffectKind::kTerrain:
      return ReadTerrain();
    case EffectKind::kSide:
      return ReadSide();
    case EffectKind::kStealItem:
      // Default words, for an effect that brought no message of its own.
      if (out_.message.empty()) out_.message = "{name} stole an item!";
      return true;
    case EffectKind::kTransform:
      // Overrides what `ReadTarget` chose: this effect is never on the user.
      out_.on_user = false;
      return true;
    // These need no more than their key; what stands behind it isn't read.
    case EffectKind::kRemoveItem:
    case EffectKind::kCureStatus:
    case EffectKind::kMoody:
    case EffectKind::kRestoreBerry:
      return true;
    }
    return true;
  }

  // Valid only after `FindKind` has succeeded, for then the key is known to be there. Before that
  // the pointer may be null.
  const Value& Action() const { return *Member(key_.key); }

  bool ForMovesOnly() const { return for_move_ || Refuse("\"" + std::string(key_.key) + "\" works for moves only"); }

  // `number_of` must answer 0 for words it doesn't know. A value that isn't text is treated the
  // same way, so both get the one message.
  bool TakeWord(std::int32_t& out, std::int32_t (*number_of)(const std::string&), const char* unknown) const {
    out = IsText(&Action()) ? number_of(Action().text) : 0;
    return out != 0 || Refuse(unknown);
  }

  bool ReadStat() {
    if (!TakeWord(out_.stat, StatNumber, "unknown stat (atk, def, spe, spa, spd, acc, eva)")) return false;
    const Value* const stages = Member("stages");
    // A missing "stages" fails in `IsNumber`, which also guards the reads after it. Comparing with
    // the truncated number refuses fractions such as 1.5.
    if (!IsNumber(stages, -6, 6) || stages->number == 0 || stages->number != std::trunc(stages->number)) {
      return Refuse("\"stages\" is a whole number from -6 to 6 (not 0)");
    }
    out_.stages = Saturated(stages->number);
    return true;
  }

  bool ReadPercent() {
    // 33.3 percent is kept as 333.
    const auto tenths = Tenths(&Action());
    if (!tenths) return Refuse("\"" + std::string(key_.key) + "\" is a percent from 1 to 100");
    out_.tenths = *tenths;
    return true;
  }

  bool ReadSetType() {
    const Value& type = Action();
    if (!IsText(&type)) return Refuse("\"set_type\" is \"move\" or a type name");
    // "move" leaves the type at -1, which stands for the type of the move in use.
    if (type.text == "move") return true;
    const auto number = ctx_.Number("type", &type);
    if (!number) return Refuse("unknown type \"" + type.text + "\"");
    out_.type = *number;
    return true;
  }

  bool ReadField() {
    const Value& name = Action();
    if (!IsText(&name) || name.text.empty()) return Refuse("\"field\" is a name you choose");
    const Value* const turns = Member("turns");
    if (!IsNumber(turns, 1, 10)) return Refuse("a field needs \"turns\" from 1 to 10");
    out_.turns = Saturated(turns->number);
    // Comes after the checks, because `FieldIndex` adds the name for good; an effect refused for
    // its turns thus leaves no new field behind.
    out_.argument = FieldIndex(ctx_.defs, name.text);
    if (const Value* const end = Member("end_message"); IsText(end)) out_.end_message = end->text;
    return true;
  }

  bool ReadSetAbility() {
    const Value& ability = Action();
    // A number is taken as it stands, without asking the game, so it always passes; only a name
    // can turn out to be unknown.
    const auto number = ability.kind == Value::Number ? Saturated(ability.number) : ctx_.Number("ability", &ability);
    if (!number) return Refuse("unknown ability in \"set_ability\"");
    out_.ability = *number;
    return true;
  }

  bool ReadTerrain() {
    if (!IsText(&Action())) return Refuse("\"terrain\" is grassy, electric, psychic or misty");
    // The number goes into `argument`, which the terrain, the side and the field share; the kind
    // tells which one it means.
    out_.argument = TerrainNumber(Action());
    return out_.argument != 0 || Refuse("unknown terrain (grassy, electric, psychic, misty)");
  }

  bool ReadSide() {
    out_.argument = NumberOf({{"duvire_veil", 1}, {"sticky_web", 2}}, &Action());
    return out_.argument != 0 || Refuse("\"side\" is duvire_veil or sticky_web");
  }

  const Ctx& ctx_;
  const Value& value_;
  const bool for_move_;
  Block& out_;
  // Starts as the message, so that `key_` is right when `FindKind` meets no other action.
  KindKey key_ = {"message", EffectKind::kMessage};
};

// ---- Rules

bool ParseRule(const Ctx& ctx, const Value& value, PowerRule& out) {
  if (value.kind != Value::Object) return ctx.Problem(value.line, "a rule is an object { \"when\": ..., \"mult\": 2 }");
  if (!ParseWhen(ctx, Find(value, "when"), out.when)) return false;

  // Yields null both for a missing key and for one that isn't a number, so a rule with only
  // "mult": "2" is told that it needs one of the three.
  const auto number = [&](const char* key) {
    const Value* const member = Find(value, key);
    return member != nullptr && member->kind == Value::Number ? member : nullptr;
  };
  const Value* const mult = number("mult");
  const Value* const accuracy = number("accuracy");
  const Value* const add = number("add");
  if (mult != nullptr) {
    // A multiplier of 1.5 is kept as 150, and 0 is refused.
    const auto hundredths = Hundredths(mult);
    if (!hundredths) return ctx.Problem(value.line, "\"mult\" is from 0.1 to 10");
    out.mult = *hundredths;
  }
  if (accuracy != nullptr) {
    if (!IsNumber(accuracy, 1, 255)) {
      return ctx.Problem(value.line, "\"accuracy\" is from 1 to 100 (255: never misses)");
    }
    out.accuracy = Saturated(accuracy->number);
  }
  if (add != nullptr) {
    if (!IsNumber(add, -7, 7)) return ctx.Problem(value.line, "\"add\" (priority) is from -7 to 7");
    out.add = Saturated(add->number);
  }
  // One of the three is enough. The members not given keep their defaults, which change nothing:
  // 100 for `mult`, -1 for `accuracy` and 0 for `add`.
  return mult != nullptr || accuracy != nullptr || add != nullptr ||
         ctx.Problem(value.line, "a rule needs \"mult\", \"accuracy\" or \"add\"");
}

} // namespace

// Without a value there are no conditions, which is no mistake. A single condition may stand
// without a list: "full_hp" reads the same as ["full_hp"].
bool ParseWhen(const Ctx& ctx, const Value* value, std::vector<Condition>& out) {
  if (value == nullptr) return true;
  const auto read = [&](const Value& entry) {
    Condition condition;
    const bool good = ParseCond(ctx, entry, condition);
    // Only a condition read to the end is added, so a half-filled one never reaches `out`.
    if (good) out.push_back(std::move(condition));
    return good;
  };
  return value->kind == Value::Array ? ReadList(ctx, value, "", read) : read(*value);
}

bool ParseBlocks(const Ctx& ctx, const Value* value, std::vector<Block>& out, bool for_move) {
  constexpr std::size_t kMost = 16;
  // Checked before any entry is read, so a list that is too long gives one problem and adds no
  // effects. 16 entries pass, 17 don't.
  if (value != nullptr && value->kind == Value::Array && value->items.size() > kMost) {
    return ctx.Problem(value->line, "at most 16 effects in one list");
  }
  return ReadList(ctx, value, "this must be a list [ ... ] of effects", [&](const Value& entry) {
    // Each entry gets a fresh block, so nothing carries over from the one before and keys left out
    // have their defaults.
    Block block;
    const bool good = EffectReader(ctx, entry, for_move, block).Read();
    if (good) out.push_back(std::move(block));
    return good;
  });
}

// Power, accuracy and priority lists share this form. `name` is the key of the list and serves
// only the problem text.
bool ParseRules(const Ctx& ctx, const Value* value, std::vector<PowerRule>& out, const std::string& name) {
  return ReadList(ctx, value, "\"" + name + "\" is a list [ ... ]", [&](const Value& entry) {
    PowerRule rule;
    const bool good = ParseRule(ctx, entry, rule);
    if (good) out.push_back(std::move(rule));
    return good;
  });
}

} // namespace zorv::battle
