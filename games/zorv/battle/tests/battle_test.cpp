/*
 * Feeds short JSON texts through ParseFile and compares the definitions and problems that come
 * out. Helpers wrap one move or ability in a whole file and cut the place off its only problem, so
 * that tables can pair bad input with its message. LookUp numbers names by their length, so
 * several expected numbers are counts of letters, and names of equal length mean the same thing.
 * Finish runs only in the merge test; the others see the definitions as they were read.
 */
#include "games/zorv/battle/defs.h"

#include <gmock/gmock.h>

namespace zorv::battle {
namespace {

using testing::ElementsAre;
using testing::EndsWith;
using testing::IsEmpty;
using testing::Pair;

// Names are known by their length, those with a "?" not at all.
bool LookUp(const std::string&, const std::string& name, std::int64_t& number) {
  // "Tackle" is 6, and "One" and "Two" are both 3, for moves, items and species alike. The number
  // is written even when the name counts as unknown.
  number = static_cast<std::int64_t>(name.size());
  return name.find('?') == std::string::npos;
}

Defs Read(const std::string& text) {
  Defs defs;
  ParseFile("demo", "battle/a.json", text, LookUp, defs);
  return defs;
}

Defs ReadMove(const std::string& move) { return Read(R"({"moves": {"Tackle": )" + move + "}}"); }
Defs ReadAbility(const std::string& ability) { return Read(R"({"abilities": {"Moss": )" + ability + "}}"); }

// What the file's only problem says after its place.
std::string ProblemOf(const Defs& defs) {
  // Any other count is returned as text, so a failed comparison shows how many there were.
  if (defs.problems.size() != 1) return std::to_string(defs.problems.size()) + " problems";
  const std::string start = "demo: battle/a.json line 1: ";
  const std::string& problem = defs.problems[0];
  return problem.starts_with(start) ? problem.substr(start.size()) : problem;
}

TEST(BattleFile, NamesWhatCannotBeRead) {
  EXPECT_THAT(Read("").problems, ElementsAre(testing::StartsWith("demo: battle/a.json: line 1: ")));
  EXPECT_EQ(ProblemOf(Read("[]")), "demo: battle/a.json: the file must hold one { } object");
  EXPECT_THAT(Read(R"({"_note": "anything"})").problems, IsEmpty());
  EXPECT_THAT(Read("{\n\"moves\": [],\n\"move\": {}}").problems,
              ElementsAre("demo: battle/a.json line 2: \"moves\" must be an object",
                          "demo: battle/a.json line 3: unknown part \"move\" (moves, abilities, rule_sets, "
                          "hidden_abilities)"));
}

TEST(BattleMoves, ReadEffects) {
  const Defs defs = ReadMove(R"({"effects": [
    {"stat": "best", "stages": -2, "chance": 30.7, "when": ["!weather:any", "target_status:burn"]},
    {"status": "toxic"},
    {"status": "burn", "target": "user"},
    {"message": "Hello", "heal": 12.34, "target": "foes"},
    {"steal_item": false},
    {"transform": true, "target": "user"},
    {"field": "mist", "turns": 5, "when": {"move_in": ["abc", "?"]}},
    {"field": "Mist", "turns": 1, "when": "field:mist"},
    {"set_ability": 1e300}]})");
  ASSERT_THAT(defs.problems, IsEmpty());
  ASSERT_EQ(defs.moves.size(), 1);
  const std::vector<Block>& effects = defs.moves[0].effects;
  ASSERT_EQ(effects.size(), 9);
  // "best" is stat 8, and the chance of 30.7 loses its fraction.
  EXPECT_EQ(std::tie(effects[0].stat, effects[0].stages, effects[0].chance), std::tuple(8, -2, 30));
  ASSERT_EQ(effects[0].when.size(), 2);
  EXPECT_TRUE(effects[0].when[0].negated);
  EXPECT_EQ(effects[0].when[0].value, 9);
  EXPECT_EQ(effects[0].when[1].value, 6);
  // The first two effects name no target: the stat change then lands on the user, the status on
  // the move's target.
  EXPECT_TRUE(effects[0].on_user);
  EXPECT_EQ(effects[1].status, StatusCode("bad_poison"));
  EXPECT_FALSE(effects[1].on_user);
  EXPECT_TRUE(effects[2].on_user);
  // 12.34 percent is 123.4 tenths, cut to 123. The message goes along with the heal, which still
  // decides the kind.
  EXPECT_EQ(std::tie(effects[3].kind, effects[3].tenths, effects[3].message, effects[3].on_foes),
            std::tuple(EffectKind::kHeal, 123, "Hello", true));
  // The effect was given as false, which doesn't switch it off, and it brings a message of its
  // own.
  EXPECT_EQ(effects[4].message, "{name} stole an item!");
  // "target": "user" has no say over a transform.
  EXPECT_FALSE(effects[5].on_user);
  // Names of fields differ by case, and a field's number is its place in this list: "Mist" is 1,
  // and the condition "field:mist" means 0.
  EXPECT_THAT(defs.fields, ElementsAre("mist", "Mist"));
  EXPECT_EQ(effects[7].argument, 1);
  EXPECT_EQ(effects[7].when[0].value, 0);
  // "abc" has three letters; "?" is dropped without a problem.
  EXPECT_THAT(effects[6].when[0].moves, ElementsAre(3));
  EXPECT_EQ(effects[8].ability, 0x7FFFFFFF);
}

TEST(BattleMoves, RefuseBadEffects) {
  const struct {
    const char* effect;
    const char* problem;
  } cases[] = {
      {"5", R"(an effect must be an object like {"stat": "atk", "stages": 1})"},
      {R"({"heal": 25, "hurt": 10})",
       R"(an effect holds only one action (put the others in their own { }); "message" may go with it)"},
      {R"({"heal": 25, "_note": ""})", R"(unknown key "_note" in an effect)"},
      {R"({"heal": 0})", R"("heal" is a percent from 1 to 100)"},
      {R"({"drain": 101})", R"("drain" is a percent from 1 to 100)"},
      {R"({"stat": "Atk", "stages": 1})", "unknown stat (atk, def, spe, spa, spd, acc, eva)"},
      {R"({"stat": "atk", "stages": 1.5})", R"("stages" is a whole number from -6 to 6 (not 0))"},
      {R"({"message": ""})", "a message block needs words"},
      {R"({"set_type": "?"})", R"(unknown type "?")"},
      {R"({"field": "mist"})", R"(a field needs "turns" from 1 to 10)"},
      {R"({"heal": 1, "chance": 0})", R"("chance" is a number from 1 to 100)"},
      {R"({"heal": 1, "target": "all"})", R"("target" is "user", "target" or "foes")"},
      {R"({"heal": 1, "when": "weather"})", R"(unknown condition "weather")"},
      {R"({"heal": 1, "when": "!full_hp:1"})", R"(unknown condition "full_hp:1")"},
      {R"({"heal": 1, "when": "type:?"})", R"(unknown type "?" in "type:?")"},
      {R"({"heal": 1, "when": "user_status:toxic"})",
       R"(unknown status "toxic" (poison, paralysis, burn, freeze, sleep))"},
      {R"({"heal": 1, "when": {"move_in": ["A", 3]}})", "move_in holds move names"},
  };
  // Each case must give one problem and no move. It must give no field either: "mist" without
  // turns mustn't take up a number.
  for (const auto& [effect, problem] : cases) {
    const Defs defs = ReadMove(std::string(R"({"effects": [)") + effect + "]}");
    EXPECT_EQ(ProblemOf(defs), problem);
    EXPECT_THAT(defs.moves, IsEmpty());
    EXPECT_THAT(defs.fields, IsEmpty());
  }

  // Starts with one effect and adds count - 1 more, to test both sides of the limit of 16.
  const auto list_of = [](int count) {
    std::string list = R"({"heal": 1})";
    for (int i = 1; i < count; ++i) list += R"(, {"heal": 1})";
    return R"({"effects": [)" + list + "]}";
  };
  EXPECT_EQ(ProblemOf(ReadMove(list_of(17))), "at most 16 effects in one list");
  EXPECT_THAT(ReadMove(list_of(16)).problems, IsEmpty());
}

// The problems in the last check follow the order in MoveReader::Read: the rule with only "when"
// fails in ParseRules, then come the accuracy rule and the two power rules with "accuracy" and
// "add", then "crit" and the charge without a donor.
TEST(BattleMoves, ReadTheRest) {
  const Defs defs = ReadMove(R"({"_note": 1, "crit": "always", "protect": "spiky_shield", "never_miss": 1,
    "heats_up": true, "charge": {"donor": "Leap", "carry": true}, "power_rules": [{"when": "contact", "mult": 1.5}],
    "accuracy_rules": [{"accuracy": 255}]})");
  ASSERT_THAT(defs.problems, IsEmpty());
  const MoveDef& move = defs.moves.at(0);
  EXPECT_EQ(move.number, 6);
  // `never_miss` was given as 1, which isn't true, so it stays false.
  EXPECT_EQ(std::tie(move.crit, move.protect, move.never_miss, move.heats_up), std::tuple(1, 2, false, true));
  EXPECT_EQ(std::tie(move.charge_donor, move.charge_carry, move.charge_message), std::tuple(4, true, ""));
  EXPECT_EQ(move.power_rules.at(0).mult, 150);
  EXPECT_EQ(move.accuracy_rules.at(0).accuracy, 255);

  // The unknown move is told of, not its bad key, because ParseMove looks the name up first.
  EXPECT_EQ(ProblemOf(Read(R"({"moves": {"?": {"bad": 1}}})")), R"(no move called "?" (add it in a data file first))");
  // Only the first unknown key is named, and the values aren't read, so "crit": 1 goes
  // unmentioned.
  EXPECT_EQ(ProblemOf(ReadMove(R"({"bad": 1, "worse": 2, "crit": 1})")), R"(unknown key "bad" in the move "Tackle")");
  // Once all keys are known, everything that is wrong is told.
  EXPECT_THAT(ReadMove(R"({"crit": true, "charge": {}, "power_rules": [{"accuracy": 1}, {"add": -7}, {"when": []}],
                          "accuracy_rules": [{"mult": 10}]})")
                  .problems,
              ElementsAre(EndsWith(R"(a rule needs "mult", "accuracy" or "add")"),
                          EndsWith(R"(accuracy_rules need "accuracy")"), EndsWith(R"(power_rules take only "mult")"),
                          EndsWith(R"(power_rules take only "mult")"), EndsWith(R"("crit" is "always")"),
                          EndsWith("(the donor is one of the game's own two-turn moves)")));
}

TEST(BattleAbilities, AreRead) {
  const Defs defs = ReadAbility(R"({"id": 124, "text": "Grows.", "half_hp": [{"switch_out": true}],
    "hit": [{"status": "burn"}], "convert": [{"to": "Ice"}], "aura": {"type": 17.9, "mult": 20},
    "stat_mods": [{"stat": "speed", "mult": 1.5}], "absorb": [{"type": "water"}], "stat_drop_block": ["all", "atk"],
    "status_block": ["toxic"], "dancer": ["?", "Step"], "type_by_item": [{"item": "?", "type": 1}], "acts_as": "Fern"})");
  ASSERT_THAT(defs.problems, IsEmpty());
  const AbilityDef& ability = defs.abilities.at(0);
  // Without a target, this status lands on the user, unlike one in a move.
  EXPECT_TRUE(ability.hit.at(0).on_user);
  // A missing "from" is -1 and a missing "mult" is 100, that is, times 1.
  EXPECT_EQ(std::tie(ability.convert.at(0).from, ability.convert.at(0).to, ability.convert.at(0).mult),
            std::tuple(-1, 3, 100));
  // 17.9 is cut to 17. A multiplier of 20 is over the limit of 10 and gives way to 133 without a
  // problem.
  EXPECT_EQ(std::tie(ability.aura_type, ability.aura_mult), std::tuple(17, 133));
  EXPECT_EQ(std::tie(ability.stat_mods.at(0).stat, ability.stat_mods.at(0).mult), std::tuple(3, 150));
  EXPECT_THAT(ability.stat_drop_block, ElementsAre(0, 1));
  EXPECT_THAT(ability.status_block, ElementsAre(6));
  // Unknown moves and items are passed over here, so "?" leaves nothing behind in `dancer` or
  // `type_by_item`.
  EXPECT_THAT(ability.dancer, ElementsAre(4));
  EXPECT_THAT(ability.type_by_item, IsEmpty());
  EXPECT_EQ(ability.acts_as, 4);
}

TEST(BattleAbilities, AreRefused) {
  const struct {
    const char* ability;
    const char* problem;
  } cases[] = {
      {R"({"idd": 0, "id": 100})", R"(unknown key "idd" in the ability "Moss")"},
      {R"({"id": 124.5})",
       "\"id\" is a whole number from 124 to 255 (0 = the next free number; 77 to 123 belong to the "
       "Gen 4 pack)"},
      {R"({"hit": [{"switch_out": true}]})", R"("switch_out" works for moves only)"},
      {R"({"aura": {"mult": 1.5}})", R"("aura" is { "type": "Dark", "mult": 1.33 })"},
      {R"({"convert": [{"from": "Normal"}]})", R"(a convert entry needs "to": a type)"},
      {R"({"stat_mods": [{"stat": "acc", "mult": 2}]})",
       R"(a stat mod is { "stat": "atk", "mult": 2 } (atk, def, spe, spa, spd))"},
      {R"({"absorb": [{"type": "a", "stat": "atk"}]})", R"("stat" + "stages" (1 to 6))"},
      {R"({"status_block": "all"})", R"("status_block" is a list of statuses, or ["all"])"},
  };
  for (const auto& [ability, problem] : cases) EXPECT_EQ(ProblemOf(ReadAbility(ability)), problem);
  // 61 letters are one too many. "hit" is no list either, but goes unmentioned.
  EXPECT_EQ(ProblemOf(ReadAbility(R"({"hit": 1, "text": ")" + std::string(61, 'a') + "\"}")),
            R"("text" is at most 60 letters)");
}

TEST(BattleRules, AreRead) {
  // "12a" and "12A" both have three letters and so mean one species; the second, with 5, replaces
  // the 4 that "Moss" gave. "0123" is the number 123, and the twenty nines are held at the highest
  // 32-bit number.
  const Defs defs = Read(R"({"rule_sets": {"Cup": {"level_cap": 50.9, "weather": "sandstorm", "banned_items": ["Nut"]},
    "a": {"level_all": "50"}, "b": {"banned_items": [3]}}, "hidden_abilities": {"0123": 255, "12a": "Moss",
    "99999999999999999999": 1, "c": 256, "?": 1, "12A": 5}})");
  EXPECT_THAT(defs.problems,
              ElementsAre(EndsWith(R"("level_all" is 1 to 100)"), EndsWith(R"(unknown item "")"),
                          EndsWith("hidden ability number out of range"), EndsWith(R"(no species called "?")")));
  ASSERT_EQ(defs.rule_sets.size(), 1);
  EXPECT_EQ(std::tie(defs.rule_sets[0].level_cap, defs.rule_sets[0].weather), std::tuple(50, 3));
  EXPECT_THAT(defs.rule_sets[0].banned_items, ElementsAre(3));
  EXPECT_THAT(defs.hidden_by_number, ElementsAre(Pair(123, 255), Pair(0x7FFFFFFF, 1)));
  EXPECT_THAT(defs.hidden_by_species, ElementsAre(Pair(3, 5)));
}

TEST(BattleMerge, KeepsTheLaterMoveAndNumbersAbilities) {
  Defs defs;
  ParseFile("a", "f", R"({"moves": {"One": {}, "Three": {}}})", LookUp, defs);
  ParseFile("b", "f", R"({"moves": {"Two": {"script": true}}, "abilities": {"v": {}, "w": {"id": 130}, "x": {},
    "y": {"id": 130}, "z": {"id": 125}}})",
            LookUp, defs);
  Finish(defs);
  EXPECT_THAT(defs.problems,
              ElementsAre(R"(b: the move "Two" is defined by "a" too; the later one is used)",
                          R"(b: the ability number 130 of "y" is already used by another ability; left out)"));
  // "One" and "Two" share the number 3, so the move from b takes the first place and "Three" stays
  // second.
  ASSERT_EQ(defs.moves.size(), 2);
  EXPECT_EQ(defs.moves[0].source, "b");
  std::vector<std::int32_t> numbers;
  for (const AbilityDef& ability : defs.abilities) numbers.push_back(ability.number);
  // "v" gets 124. For "x" 125 would be next, but "z" has chosen it, so "x" gets 126. "y" comes
  // after "w" with the same 130 and is left out.
  EXPECT_THAT(numbers, ElementsAre(124, 130, 126, 125));

  Defs full;
  // There are 132 numbers to give out, so the last of 133 abilities without one has to go.
  full.abilities.resize(133);
  Finish(full);
  EXPECT_EQ(full.abilities.size(), 132);
  EXPECT_EQ(full.abilities.back().number, 255);
  EXPECT_EQ(full.problems.size(), 1);
}

TEST(BattleDigest, DependsOnTheDefinitionsAlone) {
  const std::uint64_t digest = Digest(Read(R"({"moves": {"One": {}, "Three": {"crit": "always"}}})"));
  // The same definitions with other line breaks, another order and "Two" for "One", which has the
  // same number: none of this may change the digest.
  EXPECT_EQ(digest, Digest(Read("{\"moves\":\n{\"Three\": {\"crit\": \"always\"}, \"Two\": {}}}")));
  EXPECT_NE(digest, Digest(Read(R"({"moves": {"One": {}, "Three": {}}})")));
  EXPECT_NE(Digest(Read("{}")), Digest(Read(R"({"rule_sets": {"": {}}})")));
  // Each move sets one member, and not the same one; the digest has to tell them apart.
  EXPECT_NE(Digest(Read(R"({"moves": {"One": {"protect": "spiky_shield"}}})")),
            Digest(Read(R"({"moves": {"One": {"needs_physical_hit": true}}})")));
}

} // namespace
} // namespace zorv::battle
