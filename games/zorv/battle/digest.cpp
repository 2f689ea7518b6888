// A number for a set of battle definitions, by which two machines learn whether they play by the same ones.
#include "base/hash.h"
#include "games/zorv/battle/defs.h"

#include <algorithm>
#include <utility>

namespace zorv::battle {
namespace {

// This number stands before an item that is left out when it isn't set, so that older definitions keep their digest.
constexpr std::uint64_t Tag(std::string_view name) { return base::Fnv1a(base::kFnvStandardStart, name); }

// Runs everything it is given through one hash, each step starting from the result of the last.
// The order of the calls is therefore part of the digest: moving, adding or dropping one changes
// the number for definitions that haven't changed.
class Feed {
public:
  std::uint64_t hash() const { return hash_; }

  // Smaller numbers are widened with their sign.
  void Add(std::int64_t number) {
    std::uint8_t bytes[sizeof number];
    // The byte order is fixed, so machines of either kind hash the same bytes.
    base::PutNumber<std::endian::little>(std::span(bytes), 0, number);
    hash_ = base::Fnv1a(hash_, bytes);
  }
  void AddTag(std::string_view name) { Add(static_cast<std::int64_t>(Tag(name))); }

  void Add(const std::string& text) {
    // The length goes first to keep neighbours apart: without it "ab" and "c" would hash like "a"
    // and "bc".
    Add(static_cast<std::int64_t>(text.size()));
    hash_ = base::Fnv1a(hash_, text);
  }

  void Add(const Condition& condition) {
    Add(static_cast<std::int64_t>(condition.kind));
    Add(condition.value);
    Add(condition.negated);
    // No count is fed here, so a condition without moves adds just the three numbers above.
    AddEach(condition.moves);
  }

  void Add(const PowerRule& rule) {
    Add(rule.when);
    Add(rule.mult);
    Add(rule.accuracy);
    Add(rule.add);
  }

  // `line` and `spare` stay out: where an effect stands in its file makes no difference to the
  // battle.
  void Add(const Block& effect) {
    Add(static_cast<std::int64_t>(effect.kind));
    for (const std::int64_t number : {std::int64_t{effect.on_user}, std::int64_t{effect.on_foes}}) Add(number);
    for (const std::int32_t number : {effect.stat, effect.stages, effect.chance, effect.status, effect.tenths,
                                      effect.weather, effect.type, effect.turns, effect.argument}) {
      Add(number);
    }
    Add(effect.message);
    Add(effect.end_message);
    Add(effect.when);
    // Fed only when set, so an effect without an ability adds nothing for it.
    if (effect.ability != 0) Add(effect.ability);
  }

  template <typename Entry>
  void Add(const std::vector<Entry>& list) {
    // The count marks where a list ends, so an entry can't pass from one list to the next
    // unnoticed. Even an empty list adds a 0.
    Add(static_cast<std::int64_t>(list.size()));
    AddEach(list);
  }

  // Adds the entries, but not how many there are.
  template <typename Entry>
  void AddEach(const std::vector<Entry>& list) {
    for (const Entry& entry : list) Add(entry);
  }

private:
  std::uint64_t hash_ = base::kFnvSuiteStart;
};

// No two sets of flags have the same word.
std::int64_t FlagWord(const MoveDef& move) {
  // Each member needs bits of its own. `power_formula` has the three from 32 to 128, so it may go
  // up to 7 before it runs into `never_miss`; `crit` must stay 0 or 1, since 2 would look like
  // `ignore_boosts`. Formula 2 with `never_miss` gives 64 + 256 = 320.
  return move.crit + 2 * move.ignore_boosts + 4 * move.use_target_attack + 8 * move.defend_stat +
         16 * move.first_turn_only + 32 * move.power_formula + 256 * move.never_miss + 2048 * move.needs_physical_hit +
         4096 * move.heats_up + 8192 * move.type_from_user + 16384 * move.protect;
}

// The number stands for the move, so its name isn't fed; nor are `source` and `line`, which may
// differ between machines that play alike.
void AddMove(Feed& feed, const MoveDef& move) {
  feed.Add(move.number);
  feed.Add(move.effects);
  feed.Add(move.power_rules);
  feed.Add(move.accuracy_rules);
  feed.Add(move.script);
  // A move without a donor adds nothing for its charge, whatever the other charge members hold.
  if (move.charge_donor != 0) {
    feed.AddTag("charge");
    feed.Add(move.charge_donor);
    feed.Add(move.charge_message);
    if (move.charge_untouchable) feed.AddTag("charge untouchable");
    if (move.charge_carry) feed.AddTag("charge carry");
  }
  if (const std::int64_t flags = FlagWord(move); flags != 0) feed.Add(flags);
}

void AddAbility(Feed& feed, const AbilityDef& ability) {
  feed.Add(ability.number);
  feed.Add(ability.name);
  feed.Add(ability.text);
  for (const auto* effects : {&ability.switch_in, &ability.end_of_turn, &ability.ko, &ability.contact,
                              &ability.switch_out, &ability.before_move}) {
    feed.Add(*effects);
  }
  for (const auto* rules : {&ability.damage_dealt, &ability.damage_taken, &ability.priority}) feed.Add(*rules);
  for (const StatMod& mod : ability.stat_mods) {
    feed.Add(mod.stat);
    feed.Add(mod.mult);
    feed.Add(mod.when);
  }
  for (const Absorb& absorb : ability.absorb) {
    for (const std::int32_t number : {absorb.type, absorb.heal, absorb.stat, absorb.stages}) feed.Add(number);
    feed.Add(absorb.message);
  }
  feed.AddEach(ability.stat_drop_block);
  feed.AddEach(ability.status_block);
  for (const auto* effects : {&ability.hit, &ability.hit_dealt, &ability.fainted, &ability.stat_dropped}) {
    feed.Add(*effects);
  }
  // Unlike the lists above, this one adds not even a count when it is empty.
  if (!ability.any_faint.empty()) feed.Add(ability.any_faint);
  feed.Add(ability.accuracy_against);
  feed.Add(ability.accuracy_dealt);
  feed.Add(ability.crit_when);
  for (const Convert& convert : ability.convert) {
    for (const std::int32_t number : {convert.from, convert.to, convert.mult}) feed.Add(number);
    feed.Add(convert.when);
  }
  feed.Add(ability.aura_type);
  feed.Add(ability.aura_mult);
  for (const bool flag : {ability.breaks_auras, ability.contrary, ability.blocks_priority}) feed.Add(flag);
  feed.AddEach(ability.immune_moves);
  feed.Add(ability.acts_as);
  for (const bool flag : {ability.reflect_status, ability.remove_secondary, ability.script}) feed.Add(flag);
  if (ability.no_contact) feed.AddTag("no contact");
}

// Must name each member that `AddExtras` feeds. One that is missing here would leave the digest
// unchanged when it is the only extra set.
bool HasExtras(const AbilityDef& ability) {
  return ability.unnerve || ability.disable_on_hit != 0 || ability.poison_any_type || ability.strong_wind ||
         ability.infiltrator || ability.illusion || !ability.berry_eaten.empty() || !ability.half_hp.empty() ||
         !ability.type_by_item.empty() || !ability.dancer.empty();
}

void AddExtras(Feed& feed, const AbilityDef& ability) {
  feed.AddTag("ability extras");
  // The extras come after all the abilities, so the number is fed again to tie them to theirs.
  feed.Add(ability.number);
  feed.Add(ability.unnerve);
  feed.Add(ability.disable_on_hit);
  for (const bool flag : {ability.poison_any_type, ability.strong_wind, ability.infiltrator}) feed.Add(flag);
  if (ability.illusion) feed.AddTag("illusion");
  feed.AddEach(ability.dancer);
  feed.Add(ability.berry_eaten);
  feed.Add(ability.half_hp);
  for (const AbilityDef::TypeByItem& pair : ability.type_by_item) {
    feed.Add(pair.item);
    feed.Add(pair.type);
  }
}

void AddRuleSet(Feed& feed, const RuleSet& rules) {
  feed.Add(rules.name);
  feed.Add(rules.level_cap);
  feed.Add(rules.level_all);
  feed.Add(rules.force_double);
  feed.Add(rules.inverse);
  feed.Add(rules.weather);
  feed.AddEach(rules.banned_items);
}

// Each pair carries the tag, which tells the two maps apart; an empty map adds nothing. A map runs
// in order of its keys, so the order in the files doesn't matter.
void AddHidden(Feed& feed, std::string_view tag, const std::map<std::int32_t, std::int32_t>& abilities) {
  for (const auto& [species, ability] : abilities) {
    feed.AddTag(tag);
    feed.Add(species);
    feed.Add(ability);
  }
}

// The pointers lead into `definitions`, which must outlive them and not change meanwhile.
// Definitions with equal numbers keep their order.
template <typename Definition>
std::vector<const Definition*> ByNumber(const std::vector<Definition>& definitions) {
  std::vector<const Definition*> sorted;
  sorted.reserve(definitions.size());
  for (const Definition& definition : definitions) sorted.push_back(&definition);
  std::stable_sort(sorted.begin(), sorted.end(),
                   [](const Definition* a, const Definition* b) { return a->number < b->number; });
  return sorted;
}

} // namespace

// Call it after `Finish`: until then an ability's number may still be 0, and the numbers are both
// sorted by and fed.
std::uint64_t Digest(const Defs& defs) {
  Feed feed;
  feed.Add(static_cast<std::int64_t>(defs.moves.size()));
  for (const MoveDef* const move : ByNumber(defs.moves)) AddMove(feed, *move);
  feed.Add(static_cast<std::int64_t>(defs.abilities.size()));
  for (const AbilityDef* const ability : ByNumber(defs.abilities)) AddAbility(feed, *ability);
  for (const RuleSet& rules : defs.rule_sets) AddRuleSet(feed, rules);
  // Effects and conditions feed only the index of a field, so the names must follow in index order
  // to say what each index means.
  feed.AddEach(defs.fields);
  for (const AbilityDef& ability : defs.abilities) {
    if (HasExtras(ability)) AddExtras(feed, ability);
  }
  AddHidden(feed, "hidden by number", defs.hidden_by_number);
  AddHidden(feed, "hidden by species", defs.hidden_by_species);
  return feed.hash();
}

} // namespace zorv::battle
