// The abilities that files add.
#include "games/zorv/battle/internal.h"

#include <cmath>

namespace zorv::battle {
namespace {

// Ties a key in the file to the list of an AbilityDef that its blocks go into. The pointer to
// member lets one loop in ReadBody fill all of these lists.
struct Trigger {
  std::string_view key;
  std::vector<Block> AbilityDef::*effects;
  bool for_move = false;
};

// A new row is enough for a new trigger: IsAbilityKey accepts its key and ReadBody reads it.
// Mistakes are looked for in the order of the rows.
constexpr Trigger kTriggers[] = {
    {"switch_in", &AbilityDef::switch_in},
    {"end_of_turn", &AbilityDef::end_of_turn},
    {"ko", &AbilityDef::ko},
    {"contact", &AbilityDef::contact},
    {"switch_out", &AbilityDef::switch_out},
    {"before_move", &AbilityDef::before_move},
    {"hit", &AbilityDef::hit},
    {"hit_dealt", &AbilityDef::hit_dealt},
    {"fainted", &AbilityDef::fainted},
    {"stat_dropped", &AbilityDef::stat_dropped},
    {"any_faint", &AbilityDef::any_faint},
    {"berry_eaten", &AbilityDef::berry_eaten},
    {"half_hp", &AbilityDef::half_hp, true}, // may also do what only moves do, such as switching out
};

struct AbilityFlag {
  std::string_view key;
  bool AbilityDef::*flag;
};

// Works like the triggers, for keys that are simply on or off.
constexpr AbilityFlag kAbilityFlags[] = {
    {"reflect_status", &AbilityDef::reflect_status},
    {"contrary", &AbilityDef::contrary},
    {"no_contact", &AbilityDef::no_contact},
    {"blocks_priority", &AbilityDef::blocks_priority},
    {"breaks_auras", &AbilityDef::breaks_auras},
    {"remove_secondary", &AbilityDef::remove_secondary},
    {"script", &AbilityDef::script},
    {"unnerve", &AbilityDef::unnerve},
    {"poison_any_type", &AbilityDef::poison_any_type},
    {"strong_wind", &AbilityDef::strong_wind},
    {"infiltrator", &AbilityDef::infiltrator},
    {"illusion", &AbilityDef::illusion},
};

// Knows the keys of both tables by itself. A key with a reading method of its own must be added to
// the list here as well, or ReadHead refuses the whole ability. "_note" is accepted but read by no
// method of AbilityReader, so it can hold a remark.
bool IsAbilityKey(const std::string& key) {
  const auto has_key = [&](const auto& entry) { return entry.key == key; };
  return OneOf({"id",
                "text",
                "damage_dealt",
                "damage_taken",
                "priority",
                "accuracy_against",
                "accuracy_dealt",
                "crit_when",
                "stat_mods",
                "absorb",
                "stat_drop_block",
                "status_block",
                "acts_as",
                "disable_on_hit",
                "type_by_item",
                "convert",
                "aura",
                "immune_moves",
                "dancer",
                "_note"},
               key) ||
         std::any_of(std::begin(kTriggers), std::end(kTriggers), has_key) ||
         std::any_of(std::begin(kAbilityFlags), std::end(kAbilityFlags), has_key);
}

// Fills one AbilityDef from its value in the file. It holds references only, so all three must
// outlive it. On failure `out` may be partly filled, and ParseAbility then drops it.
class AbilityReader {
public:
  AbilityReader(const Ctx& ctx, const Value& value, AbilityDef& out) : ctx_(ctx), value_(value), out_(out) {}

  // The body is read only after a good head: its methods look up members, which needs an object.
  bool Read() { return ReadHead() && ReadBody(); }

private:
  const Value* Member(std::string_view key) const { return Find(value_, key); }
  bool Refuse(const std::string& text) const { return ctx_.Problem(value_.line, text); }

  bool ReadHead() {
    constexpr std::size_t kLongestText = 60;
    // Must come first, as the search for unknown keys goes through the members of an object.
    if (value_.kind != Value::Object) return Refuse("the ability \"" + out_.name + "\" must be an object");
    if (const std::string* const unknown = UnknownKey(value_, IsAbilityKey)) {
      return Refuse("unknown key \"" + *unknown + "\" in the ability \"" + out_.name + "\"");
    }
    if (const Value* const id = Member("id")) {
      const bool fits = IsNumber(id, 0, 0) || IsNumber(id, 124, 255);
      // `fits` stands first so that `number` is looked at only when the value is a number. The
      // second half refuses fractions: 124.5 lies in the range but isn't whole.
      if (!fits || id->number != std::trunc(id->number)) {
        return Refuse("\"id\" is a whole number from 124 to 255 (0 = the next free number; 77 to 123 belong to the "
                      "Gen 4 pack)");
      }
      out_.number = Saturated(id->number);
    }
    // A value that isn't text is passed over, and the ability keeps the text it had.
    if (const Value* const text = Member("text"); IsText(text)) out_.text = text->text;
    return out_.text.size() <= kLongestText || Refuse("\"text\" is at most 60 letters");
  }

  // Goes on after a mistake, so that its author learns of all of them at once.
  bool ReadBody() {
    bool good = true;
    for (const Trigger& trigger : kTriggers) {
      // `&=` evaluates its right side even when `good` is already false. With `good = good && ...`
      // the first mistake would hide the later ones.
      good &= ParseBlocks(ctx_, Member(trigger.key), out_.*trigger.effects, trigger.for_move);
    }
    good &= ReadDisableOnHit();
    good &= ReadTypeByItem();
    good &= ReadMoves("dancer", out_.dancer, "\"dancer\" is a list of move names: [\"Leaf Dance\", \"Fan Dance\"]",
                      "\"dancer\" is a list of move names");
    good &= ReadRules("accuracy_against", out_.accuracy_against);
    good &= ReadRules("accuracy_dealt", out_.accuracy_dealt);
    good &= ParseWhen(ctx_, Member("crit_when"), out_.crit_when);
    good &= ReadConvert();
    good &= ReadAura();
    good &= ReadMoves("immune_moves", out_.immune_moves, "\"immune_moves\" is a list of move names", "a move name");
    good &= ReadRules("damage_dealt", out_.damage_dealt);
    good &= ReadRules("damage_taken", out_.damage_taken);
    good &= ReadRules("priority", out_.priority);
    good &= ReadStatMods();
    good &= ReadAbsorb();
    good &= ReadBlocked("stat_drop_block", StatNumber, out_.stat_drop_block,
                        "\"stat_drop_block\" is a list of stats, or [\"all\"]", "unknown stat");
    good &= ReadBlocked("status_block", StatusCode, out_.status_block,
                        "\"status_block\" is a list of statuses, or [\"all\"]", "unknown status");
    good &= ReadActsAs();
    // Has no part in `good`: a flag can't make the ability fail.
    for (const AbilityFlag& flag : kAbilityFlags) out_.*flag.flag = IsTrue(Member(flag.key));
    return good;
  }

  bool ReadRules(const std::string& key, std::vector<PowerRule>& out) {
    return ParseRules(ctx_, Member(key), out, key);
  }

  // Leaving the key out is the way to have no such effect; a 0 is refused.
  bool ReadDisableOnHit() {
    const Value* const percent = Member("disable_on_hit");
    if (percent == nullptr) return true;
    if (!IsNumber(percent, 1, 100)) return ctx_.Problem(percent->line, "\"disable_on_hit\" is a percent from 1 to 100");
    out_.disable_on_hit = Saturated(percent->number);
    return true;
  }

  // Items and moves that the game doesn't know are left out of lists: they may come with a pack that isn't there.
  bool ReadTypeByItem() {
    static const std::string kExample = "{ \"item\": \"Ember Plate\", \"type\": \"Fire\" }";
    return ReadList(ctx_, Member("type_by_item"), "\"type_by_item\" is a list of " + kExample, [&](const Value& entry) {
      const Value* const item = Find(entry, "item");
      const auto type = TypeValue(ctx_, Find(entry, "type"));
      // The shape and the type are checked before the item is looked up, so a wrong type is a
      // mistake even beside an item that the game doesn't know.
      if (!IsText(item) || !type) return ctx_.Problem(entry.line, "a type_by_item entry is " + kExample);
      if (const auto number = ctx_.Number("item", item)) out_.type_by_item.push_back({*number, *type});
      return true;
    });
  }

  // Serves "dancer" and "immune_moves", which differ only in their messages. An entry that isn't
  // text is a mistake, but a move without a number is skipped and the list stays good. [“Leaf
  // Dance”, 5] therefore fails at the 5.
  bool ReadMoves(const char* key, std::vector<std::int32_t>& out, const char* not_a_list, const char* not_a_name) {
    return ReadList(ctx_, Member(key), not_a_list, [&](const Value& name) {
      if (!IsText(&name)) return ctx_.Problem(name.line, not_a_name);
      if (const auto number = ctx_.Number("move", &name)) out.push_back(*number);
      return true;
    });
  }

  bool ReadConvert() {
    constexpr const char* kNotAList =
        "\"convert\" is a list of { \"from\": \"Normal\", \"to\": \"Ice\", \"mult\": 1.2 }";
    return ReadList(ctx_, Member("convert"), kNotAList, [&](const Value& entry) {
      Convert convert;
      const auto to = TypeValue(ctx_, Find(entry, "to"));
      // "to" is the one member that a conversion can't do without.
      if (!to) return ctx_.Problem(entry.line, "a convert entry needs \"to\": a type");
      convert.to = *to;
      // Without "from" the default of Convert stays. A "from" that is there but names no type is
      // refused, so that a misspelling doesn't quietly turn into the default.
      if (const Value* const from = Find(entry, "from")) {
        const auto type = TypeValue(ctx_, from);
        if (!type) return ctx_.Problem(entry.line, "unknown type in \"from\"");
        convert.from = *type;
      }
      convert.mult = Hundredths(Find(entry, "mult")).value_or(convert.mult);
      // Gives up this entry without adding a message here. The entry is appended only after all
      // its members were read, so no half-read one gets into the list.
      if (!ParseWhen(ctx_, Find(entry, "when"), convert.when)) return false;
      out_.convert.push_back(std::move(convert));
      return true;
    });
  }

  // Takes a single object and not a list, so an ability has at most one aura. The type is
  // required, while the multiplier keeps its default when none can be read.
  bool ReadAura() {
    const Value* const aura = Member("aura");
    if (aura == nullptr) return true;
    const auto type = TypeValue(ctx_, Find(*aura, "type"));
    if (!type) return ctx_.Problem(aura->line, "\"aura\" is { \"type\": \"Dark\", \"mult\": 1.33 }");
    out_.aura_type = *type;
    out_.aura_mult = Hundredths(Find(*aura, "mult")).value_or(out_.aura_mult);
    return true;
  }

  bool ReadStatMods() {
    constexpr std::int32_t kLastStat = 5; // accuracy and evasion have no number to multiply
    return ReadList(ctx_, Member("stat_mods"), "\"stat_mods\" is a list", [&](const Value& entry) {
      const Value* const stat = Find(entry, "stat");
      const auto mult = Hundredths(Find(entry, "mult"));
      // The zeros are only placeholders: a stat of 0 and a missing multiplier are both refused by
      // the next check.
      StatMod mod = {.stat = IsText(stat) ? StatNumber(stat->text) : 0, .mult = mult.value_or(0)};
      // "mult" is required here, unlike in "convert" and "aura", where a default steps in.
      if (mod.stat < 1 || mod.stat > kLastStat || !mult) {
        return ctx_.Problem(entry.line, "a stat mod is { \"stat\": \"atk\", \"mult\": 2 } (atk, def, spe, spa, spd)");
      }
      if (!ParseWhen(ctx_, Find(entry, "when"), mod.when)) return false;
      out_.stat_mods.push_back(std::move(mod));
      return true;
    });
  }

  // "heal" and "stat" are independent: an entry may have both, one or neither. With the type alone
  // it is still accepted and keeps the defaults of Absorb for the rest.
  bool ReadAbsorb() {
    return ReadList(ctx_, Member("absorb"), "\"absorb\" is a list", [&](const Value& entry) {
      const auto type = ctx_.Number("type", Find(entry, "type"));
      if (!type) {
        return ctx_.Problem(entry.line, "an absorb entry is { \"type\": \"grass\", \"stat\": \"atk\", \"stages\": 1 } "
                                        "or { \"type\": \"water\", \"heal\": 25 }");
      }
      Absorb absorb = {.type = *type};
      if (const Value* const heal = Find(entry, "heal")) {
        const auto tenths = Tenths(heal);
        if (!tenths) return ctx_.Problem(entry.line, "\"heal\" is a percent");
        absorb.heal = *tenths;
      }
      // A "stat" needs "stages" from 1 to 6 beside it, while "stages" alone isn't looked at. There
      // is no upper limit for the stat as in ReadStatMods, so each one that StatNumber knows will
      // do.
      if (const Value* const stat = Find(entry, "stat")) {
        const Value* const stages = Find(entry, "stages");
        absorb.stat = IsText(stat) ? StatNumber(stat->text) : 0;
        if (absorb.stat == 0 || !IsNumber(stages, 1, 6)) {
          return ctx_.Problem(entry.line, "\"stat\" + \"stages\" (1 to 6)");
        }
        absorb.stages = Saturated(stages->number);
      }
      if (const Value* const message = Find(entry, "message"); IsText(message)) absorb.message = message->text;
      out_.absorb.push_back(std::move(absorb));
      return true;
    });
  }

  // Reads both lists of things to block; `number_of` turns a name into its number and must give 0
  // for a name it doesn't know.
  bool ReadBlocked(const char* key, std::int32_t (*number_of)(const std::string&), std::vector<std::int32_t>& out,
                   const char* not_a_list, const char* unknown) {
    return ReadList(ctx_, Member(key), not_a_list, [&](const Value& name) {
      const std::int32_t number = IsText(&name) ? number_of(name.text) : 0;
      const bool is_all = IsText(&name) && name.text == "all";
      if (number == 0 && !is_all) return ctx_.Problem(name.line, unknown);
      // A 0 gets this far only with the word "all", so a 0 in `out` stands for all of them. Other
      // names may stand beside it: the list isn't shortened.
      out.push_back(number);
      return true;
    });
  }

  bool ReadActsAs() {
    constexpr std::int32_t kLastOwnAbility = 76;
    const Value* const name = Member("acts_as");
    if (name == nullptr) return true;
    // An unknown name becomes 0 and falls out of the range below. So it is a mistake here, while
    // the lists of moves and items skip unknown names. The upper limit also keeps out abilities
    // with the numbers from 124 on that files may ask for.
    out_.acts_as = ctx_.Number("ability", name).value_or(0);
    return (out_.acts_as >= 1 && out_.acts_as <= kLastOwnAbility) ||
           ctx_.Problem(name->line, "\"acts_as\" is the name of one of the game's own abilities (numbers 1 to 76)");
  }

  const Ctx& ctx_;
  const Value& value_;
  AbilityDef& out_;
};

} // namespace

void ParseAbility(const Ctx& ctx, const std::string& name, const Value& value) {
  // The name is set before reading starts, because the messages of ReadHead quote it.
  AbilityDef ability = {.name = name, .source = ctx.source, .line = LineOf(value)};
  // The ability is added whole or not at all: one mistake in the body keeps it out, even though
  // the rest was read. The move is harmless, as the reader that refers to `ability` is gone by
  // then.
  if (AbilityReader(ctx, value, ability).Read()) ctx.defs.abilities.push_back(std::move(ability));
}

} // namespace zorv::battle
