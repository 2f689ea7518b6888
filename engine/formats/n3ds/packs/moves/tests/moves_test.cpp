/*
 * Checks the building of moves from its single steps up to the whole run. The first five tests
 * hand made-up records and plans straight to the step that they check, with tables that the
 * fixture parses afresh for each test. The last one runs everything on a made-up game, to show
 * that names, rows, specs and report agree. Many results are compared as lines of JSON, so the
 * order of members counts as well as their values.
 */
#include "engine/formats/n3ds/packs/moves/moves.h"

#include "engine/formats/n3ds/packs/moves/internal.h"
#include "engine/formats/n3ds/packs/tests/inputs.h"

#include <gmock/gmock.h>

namespace n3ds::moves {
namespace {

using cmr::Json;
using namespace testing;

// The made-up tables: the game has "weather", and lacks "terrain" and the "dancing" that the property "dance" needs.
// Move0470 is in "ok_pure", 471 in "partial_ok", 477 in "force_partial" and 478 in "partial".
class Moves : public Test {
protected:
  // Must be declared before `tables`, which refers into it.
  const Json document = Json::parse(testkit::WholeGameLists().at("gen57_tables.json"));
  const Tables tables{document};
};

TEST_F(Moves, ARecordBecomesEffectBlocks) {
  // An empty plan and a default donor leave the blocks to the record alone. The first case keeps a
  // chance of 50, leaves out one of 100, and skips the second stat because it has no stages. Later
  // ones show that quality 6 aims at the target although the move's own side is set, that a move
  // with power ignores `heal`, that quality 8 ignores `inflict`, and that a positive recoil needs
  // power to become a drain.
  const std::pair<MoveRec, const char*> cases[] = {
      {{.power = 50, .stat1 = 1, .stage1 = -1, .chance1 = 50, .stat2 = 2, .stat3 = 5, .stage3 = 2, .chance3 = 100},
       R"([{"stat": "atk", "stages": -1, "target": "target", "chance": 50}, )"
       R"({"stat": "speed", "stages": 2, "target": "target"}])"},
      {{.quality = 7, .power = 50, .stat2 = 2, .stage2 = 1}, R"([{"stat": "def", "stages": 1, "target": "user"}])"},
      {{.heal = 50, .target = 7, .stat1 = 1, .stage1 = 1},
       R"([{"stat": "atk", "stages": 1, "target": "user"}, {"heal": 50, "target": "user"}])"},
      {{.quality = 6, .target = 6, .stat1 = 1, .stage1 = 1}, R"([{"stat": "atk", "stages": 1, "target": "target"}])"},
      {{.quality = 4, .power = 50, .inflict = 4, .inflict_chance = 10, .flinch = 100, .recoil = -33, .heal = 50},
       R"([{"status": "burn", "target": "target", "chance": 10}, {"status": "flinch", "target": "target"}, )"
       R"({"recoil": 33}])"},
      {{.quality = 8, .power = 50, .inflict = 4, .recoil = 50}, R"([{"drain": 50}])"},
      {{.quality = 1, .inflict = 8, .recoil = 50, .heal = 25}, R"([{"heal": 25, "target": "target"}])"}};
  for (const auto& [record, effects] : cases) {
    EXPECT_EQ(line_of(battle_of({record, "", Json()}, {}, tables).spec, "effects"), effects);
  }
}

TEST_F(Moves, TheStatusSaysHowMuchTheGameCanDo) {
  constexpr MoveRec kHit{.power = 50}, kFlinching{.power = 50, .flinch = 30}, kNewHit{.power = 50, .effect = 277};
  // Names "terrain" twice and includes "weather", which the game has, so the expected note lists
  // two features, sorted and without duplicates.
  constexpr char kLacks[] = R"({"needs": ["terrain", "weather", "gravity", "terrain"]})";
  // The cases go through the judge's steps in turn. Effects 276 and 277 lie on either side of the
  // limit for new effects. Move0471 rises from "damage only" to full and loses the note "effect
  // gone", while Move0478 rises from "name only" to partial. Move0477 is lowered when it is full,
  // but stays "name only" without power. An empty "donor" still counts as one. Of the last three,
  // 622 and 719 are Z-moves that the lists can't change, and 722 is an ordinary move.
  const struct {
    MoveRec record;
    const char *name, *plan, *status, *notes;
  } cases[] = {{{.power = 50, .effect = 276}, "", "{}", "full", ""},
               {{.power = 50, .stat1 = 9, .stage1 = 1}, "", "{}", "full", "stat group 9 is not data-driven"},
               {kNewHit, "", "{}", "damage only", "effect 277 of the dump is not built"},
               {{.power = 50, .flinch = 30, .effect = 300}, "", "{}", "partial", "effect 300 of the dump is not built"},
               {{.effect = 277}, "", R"({"own_effect": 1})", "name only", "effect 277 of the dump is not built"},
               {kNewHit, "Move0470", "{}", "full", ""},
               {kNewHit, "Move0471", "{}", "full", ""},
               {kNewHit, "", R"({"ok": true})", "full", ""},
               {kNewHit, "", R"({"needs": ["weather"]})", "full", ""},
               {kHit, "", kLacks, "damage only", "missing: gravity, terrain"},
               {kFlinching, "", kLacks, "partial", "missing: gravity, terrain"},
               {{.heal = 50}, "", kLacks, "name only", "missing: gravity, terrain"},
               {kHit, "Move0471", R"({"needs": ["terrain"], "note": "effect gone"})", "full", "missing: terrain"},
               {{}, "", "{}", "name only", ""},
               {{.heal = 50}, "", R"({"no_blocks": 1})", "name only", ""},
               {{}, "", R"({"donor": "", "note": "n"})", "full", "n"},
               {{}, "", R"({"own_effect": 1, "note": "n"})", "partial", "n"},
               {kHit, "Move0477", "{}", "partial", "half of it"},
               {{}, "Move0477", "{}", "name only", ""},
               {{}, "Move0478", R"({"note": "effect gone"})", "partial", "part of it"},
               {kHit, "", R"({"props": {"dance": 1}})", "partial", "missing: dancing"},
               {{.id = 622, .power = 50}, "Move0471", "{}", "damage only", "Z-move: .*"},
               {{.id = 719, .power = 50}, "Move0478", "{}", "damage only", "Z-move: [^|]*"},
               {{.id = 722, .power = 50}, "", "{}", "full", ""}};
  for (const auto& [record, name, plan, status, notes] : cases) {
    SCOPED_TRACE(base::Fmt("%s %s %s", name, plan, notes));
    const Battle battle = battle_of({record, name, Json::parse(plan)}, {}, tables);
    EXPECT_EQ(battle.status, status);
    // The pattern must match the whole text, so an empty one demands that there are no notes. As a
    // bar joins the notes, `[^|]*` also proves that the Z-move has just one.
    EXPECT_THAT(base::Join(battle.notes, "|"), MatchesRegex(base::Fmt("(%s)", notes)));
  }
  // The donor is a twin that does it all: its row already brings the flinch, so that block goes,
  // and effect 300 needs no further proof. Nothing is left for the spec.
  const Battle of_twin = battle_of({{.power = 50, .flinch = 30, .effect = 300}, "", Json()}, {"", true, true}, tables);
  EXPECT_THAT(of_twin, FieldsAre("full", IsEmpty(), 0, Field(&Json::members, IsEmpty())));
}

TEST_F(Moves, ThePlanGivesOnlyWhatTheGameHasTheFeaturesFor) {
  Json plan = Json::parse(R"({"props": {"dance": 1, "contact": 0}, "accuracy_rules": [1],
    "power_rules": [{"a": 1, "needs": ["terrain"]}, {"needs": ["weather"], "b": 2}],
    "blocks": [{"heal": 1, "needs": ["terrain"]}, {"heal": 2}]})");
  // Reads `plan` by reference, so the second call sees the "needs" that is added between the two.
  const auto spec = [&] { return line_of(battle_of({{.power = 50, .flinch = 30}, "", plan}, {}, tables).spec); };
  const std::string rest = R"({"heal": 2}], "power_rules": [{"b": 2}], "accuracy_rules": [1], "contact": 0})";
  // The plan's blocks replace the record's flinch. The one that needs "terrain" stays for now,
  // because the plan entry itself lacks nothing. The rule that needs it is dropped all the same,
  // and so is "dance".
  EXPECT_EQ(spec(), R"({"effects": [{"heal": 1}, )" + rest);
  // Now the entry lacks a feature too, which makes the judge test each block, and the first one
  // goes.
  plan.set("needs", jstrs({"terrain"}));
  EXPECT_EQ(spec(), R"({"effects": [)" + rest);
}

TEST_F(Moves, TheDonorIsTheMostAlikeOfTheGamesMoves) {
  // The index is the move's number. Six of the moves share effect 5 and so compete as twins; the
  // changes to their rows below decide who wins.
  std::vector<MoveRec> records(355, {.category = 1});
  for (const std::size_t twin : {10u, 20u, 30u, 40u, 50u, 60u}) records[twin].effect = 5;
  records[70] = {.category = 1, .effect = 5, .recoil = -25};
  Json zorv = plain_zorv_tables().moves;
  zorv.member("154").set("_name", "MANY QUICK JABS");
  zorv.member("30").set("addFightKoukaAvg", 30);
  zorv.member("40").set("dageki", 1);
  zorv.member("50").set("zokuseiDataId", 10);
  zorv.member("60").set("zokuseiDataId", 11);
  const Donors donors(records, zorv);

  // Equal scores go to the first twin, MOVE0010. For the special move of type 17, the point for
  // the category picks MOVE0050. Type 10 corresponds to 11 in the row, whose 2 points beat the 1
  // for the category, hence MOVE0060. With flag 1 set, MOVE0040 gets 4 points, more than the 2 + 1
  // of MOVE0060. The cases after the gap find no twin: the plan names a donor or has blocks, the
  // move is a Z-move, has recoil or no power, or its signature is unknown.
  const struct {
    MoveRec record;
    const char *plan, *donor;
    bool does_it_all;
  } cases[] = {{{.category = 1, .power = 1, .effect = 5}, R"({"blocks": []})", "MOVE0010", true},
               {{.type = 17, .category = 2, .power = 1, .effect = 5}, "{}", "MOVE0050", true},
               {{.type = 10, .category = 1, .power = 1, .effect = 5}, "{}", "MOVE0060", true},
               {{.type = 10, .category = 2, .power = 1, .effect = 5, .flags = 1}, "{}", "MOVE0040", true},

               {{.category = 1, .power = 1, .effect = 5}, R"({"donor": "as it IS"})", "as it IS", false},
               {{.category = 1, .power = 1, .effect = 5}, R"({"blocks": [{}]})", "Move0001", false},
               {{.id = 700, .category = 1, .power = 1, .effect = 5}, "{}", "Move0001", false},
               {{.category = 1, .power = 1, .effect = 5, .recoil = -25}, "{}", "Move0001", false},
               {{.power = 1, .hits = 0x52}, "{}", "Many Quick Jabs", true},
               {{.power = 1, .hits = 0x22}, "{}", "Move0024", true},
               {{.hits = 0x22}, "{}", "Move0014", false},
               {{.category = 1, .effect = 5}, R"({"donor_status": "Calm"})", "Calm", false}};
  for (const auto& [record, plan, donor, does_it_all] : cases) {
    EXPECT_THAT(donors.choose({record, "", Json::parse(plan)}, tables), FieldsAre(donor, _, does_it_all)) << plan;
  }

  // The chance of its effect counts for more than all else.
  records[10].flinch = records[30].flinch = 1;
  // Row 30 gets 8 points for its chance of 30, and is made to differ in contact flag, type and
  // category. Row 10 has the wrong chance, so it can reach at most 4 + 2 + 1 = 7.
  const MoveRec flinching{.category = 1, .power = 1, .flinch = 30, .effect = 5};
  zorv.member("30").set("dageki", 1);
  zorv.member("30").set("zokuseiDataId", 12);
  zorv.member("10").set("addFightKoukaAvg", 10);
  EXPECT_EQ(Donors(records, zorv).choose({flinching, "", Json()}, tables).name, "MOVE0030");
}

TEST_F(Moves, ARowHasTheGamesEncodings) {
  OpenGame open;
  const auto row = [&](const MoveRec& record, const char* name = "", const char* plan = "{}") {
    return row_of({record, name, Json::parse(plan)}, "Donor", tables, "de", open.dump);
  };
  // Covers a whole row at once. Flags 0x0129 have bits 0, 3, 5 and 8 set, which gives the four
  // ones among the flag fields. Priority -7 is stored as 249, category 3 as 2, and the higher
  // chance of 20 wins over 10. Number 723 is a Z-move, so "yubiwohuru" appears, and type 17 adds
  // "_fairy".
  EXPECT_EQ(line_of(row({.id = 723,
                         .type = 17,
                         .category = 3,
                         .power = 80,
                         .accuracy = 95,
                         .pp = 5,
                         .priority = -7,
                         .target = 9,
                         .flags = 0x0129,
                         .chance2 = 20,
                         .chance3 = 10})),
            R"({"copy": "Donor", "pp": 5, "zokuseiDataId": 0, "iryoku": 80, "avg": 95, "pri": 249, "pad37": 2, )"
            R"("rangeId": 1, "dageki": 1, "mamoru": 1, "majikku": 0, "yokodori": 1, "oumugaesi": 0, "bouon": 1, )"
            R"("oujanosirusi": 1, "addFightKoukaAvg": 20, "yubiwohuru": 0, "animation": "Move0003", )"
            R"("text": {"name": "MOVE0723F", "doc": "Hits '723 times.f"}, "_fairy": true})");

  // Each case looks at one field that a special rule decides. Accuracy 101 gives 100 or 0
  // depending on target and power, and target 14 has no range in the tables. The animations show
  // that a raise beats a drop, that unchanged stages have their own, and that type 6, which the
  // table lacks, uses the entry for type "0".
  const std::tuple<MoveRec, const char*, Json> cases[] = {
      {{.accuracy = 101, .target = 9}, "avg", 100},
      {{.accuracy = 101, .target = 7}, "avg", 0},
      {{.target = 13}, "avg", 100},
      {{.power = 40, .accuracy = 101}, "avg", 0},
      {{.type = 9}, "zokuseiDataId", 10},
      {{.target = 14}, "rangeId", 0},
      {{.inflict_chance = 30}, "addFightKoukaAvg", 0},
      {{.power = 60, .inflict_chance = 10, .flinch = 30}, "addFightKoukaAvg", 10},
      {{.power = 60, .flinch = 30, .chance1 = 50}, "addFightKoukaAvg", 30},
      {{.power = 60, .flinch = 30}, "oujanosirusi", 0},
      {{.stage1 = -1, .stage3 = 1}, "animation", "Move0007"},
      {{.stage2 = -1}, "animation", "Move0006"},
      {{}, "animation", "Move0002"},
      {{.type = 5, .category = 1, .power = 1}, "animation", "Move0005"},
      {{.type = 6, .category = 1, .power = 1}, "animation", "Move0001"}};
  for (const auto& [record, field, value] : cases) EXPECT_EQ(line_of(row(record), field), line_of(value)) << field;
  EXPECT_EQ(jget(row({}, "", R"({"anim_status": "Own"})"), "animation").text, "Own");
  // The tables have an animation under this name, and it wins over the plan's.
  EXPECT_EQ(jget(row({}, "Move0474", R"({"anim_status": "Own"})"), "animation").text, "Move0004");
}

TEST_F(Moves, AllAreBuiltUnderUniqueAsciiNames) {
  // The index is the move's number, so 729 names reach up to the last move, 728. Nearly all are
  // the same, to force numbered names.
  std::vector<std::u16string> names(729, u"Move0473");
  names[468] = u"Café\u2019s";
  testkit::WholeGame game;
  game.texts[2][kMoveNames] = testkit::MakeTextFile(names);
  OpenGame open(game);
  const MovesBuilt built = build_all_moves(open.dump, document, plain_zorv_tables().moves, {"en", "ja"});

  // Moves 468 to 728 make 261 rows for each of the two languages.
  ASSERT_THAT(built.rows, ElementsAre(SizeIs(261), SizeIs(261)));
  // The keys are English even in the Japanese list, as they must match those of the specs.
  EXPECT_THAT(std::span(built.rows[1]).first(4),
              ElementsAre(Key("Caf''s"), Key("Move0473"), Key("Move0473 (2)"), Key("Move0473 (3)")));
  EXPECT_EQ(jget(jget(built.rows[1][0].second, "text"), "name").text, "カMove0468");
  // Element 5 is move 468 + 5 = 473. Move 469 took the plain name, and 470 to 472 took (2) to (4).
  // The plan entry is still found under "Move0473", which brings the missing feature and the
  // partial status. "effects" counts blocks alone, so it is 0 although the spec below has members.
  EXPECT_EQ(line_of(built.report.items[5]),
            R"json({"id": 473, "row": 493, "name": "Move0473 (5)", "type": 5, "power": 20, "status": "partial", )json"
            R"("donor": "Move0001", "effects": 0, "notes": ["missing: dancing"]})");
  EXPECT_EQ(line_of(built.specs, "Move0473 (5)"),
            R"({"power_rules": [{"when": "weather:rain", "mult": 2}], "crit": "always"})");
}

} // namespace
} // namespace n3ds::moves
