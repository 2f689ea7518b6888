#include "base/split.h"
#include "engine/formats/cmr/json/json.h"
#include "engine/formats/cmr/rows/moves.h"
#include "engine/formats/cmr/rows/tests/games.h"
#include "engine/formats/cmr/tests/failure.h"
#include "testkit/converters/made_up_content.h"

#include <gmock/gmock.h>

namespace cmr {
namespace {

using testing::EndsWith;
using testing::HasSubstr;
using testing::Not;

struct Gen4Moves : testing::Test, Games {
  MovesOut build() { return gen4_moves(data, tables, content); }
  Json rows() { return Json::parse(build().text).member("add").member("moves"); }
  std::string row(const char* name) { return rows().member(name).dump(-1, false); }
  std::string listed(std::size_t number) {
    return base::Split(gen4_moves_classification(data, tables, content), '\n').at(number - 354);
  }
  std::string failure() {
    return failure_of([&] { build(); });
  }
};

TEST_F(Gen4Moves, WithoutContentNewEffectsDoPlainDamageOrNothing) {
  EXPECT_EQ(row("Move0412"),
            R"({"copy": "Move0001", "pp": 20, "zokuseiDataId": 4, "iryoku": 52, "avg": 100, "pri": 0, "dageki": 0, )"
            R"("mamoru": 0, "majikku": 1, "yokodori": 1, "oumugaesi": 1, "oujanosirusi": 0, "wazawzxdataId": 1001, )"
            R"("pad37": 2, "unk16": [164, 0], "text": {"name": "MOVE0412"}})");
  EXPECT_EQ(row("Move0413"), R"({"copy": 0, "pp": 20, "zokuseiDataId": 5, "unk16": [164, 0], )"
                             R"("text": {"name": "MOVE0413", "doc": "Not built yet: does nothing."}})");
  EXPECT_EQ(rows().members.size(), 113U);
  EXPECT_EQ(build().added_moves.size(), 57U + 37U);
  EXPECT_FALSE(build().added_moves.contains("Move0413"));
}

TEST_F(Gen4Moves, ADonorWithoutANameOfItsOwnGoesByNumber) {
  for (const char* name : {"", "???", "MOVE-0002"}) {
    tables.lists["move"][1] = name;
    EXPECT_THAT(row("Move0412"), HasSubstr(R"("copy": 1,)")) << name;
  }
}

TEST_F(Gen4Moves, TheContentRefinesARow) {
  content = parse_pack_content(testkit::MadeUpContent());
  content.moves.chance["Move0415"] = 31;
  content.moves.punches.insert("Move0415");
  content.moves.ignores_protect.insert("Move0415");
  tables.rows["waza_data"][20]["addFightKoukaAvg"] = 5;
  put_bytes(data.move_table, move(415) + 14, {0, 90, 3, 0, 15, 10, -1, 0b100011});
  EXPECT_EQ(row("Move0415"),
            R"({"copy": "Move0020", "pp": 15, "zokuseiDataId": 3, "iryoku": 60, "avg": 100, "pri": 255, )"
            R"("addFightKoukaAvg": 31, "dageki": 1, "mamoru": 0, "majikku": 0, "yokodori": 0, "oumugaesi": 0, )"
            R"("oujanosirusi": 1, "wazawzxdataId": 1215, "pad37": 1, "unk16": [164, 1], "seqId": 63, "text": )"
            R"({"name": "MOVE0415", "doc": "Does just what Move0415{00}always does.", )"
            R"("name.sp": "SP MOVE0415", "doc.sp": "SP move{00}415", "name.fr": "FR MOVE0415", )"
            R"("doc.fr": "FR move{00}415", "name.ge": "GE MOVE0415", "doc.ge": "GE move{00}415", )"
            R"("name.it": "IT MOVE0415", "doc.it": "IT move{00}415", "name.jp": "JP MOVE0415", )"
            R"("doc.jp": "JP move{00}415"}})");
  EXPECT_THAT(row("Move0420"), Not(HasSubstr("addFightKoukaAvg"))) << "its donor has no second effect";
  EXPECT_THAT(row("Move0390"), HasSubstr(R"("wazawzxdataId": 1090)")) << "its substitute's";
  EXPECT_THAT(row("Move0452"), HasSubstr(R"("wazawzxdataId": 1001)")) << "its donor's";

  content.docs.clear();
  EXPECT_THAT(row("Move0415"), HasSubstr("name.jp"));
  EXPECT_THAT(row("Move0415"), Not(HasSubstr("doc"))) << "no translation without its text";
}

TEST_F(Gen4Moves, PlansCountOnlyAsFarAsTheyAreBuilt) {
  content = parse_pack_content(testkit::MadeUpContent());
  content.moves.implemented = {};
  content.moves.plain_damage_move = "move 0002";
  content.moves.plans["Move0355"] = content.moves.plans["Move0414"] = {};
  EXPECT_THAT(listed(355), EndsWith("\ta\tMove0055\tsame effect as Move0055"));
  EXPECT_THAT(listed(412), EndsWith("\tc\tMove0002\tWorks like Move0017. (not built yet: plain damage)"));
  EXPECT_THAT(listed(413), EndsWith("\td\t\teffect not built yet"));
  EXPECT_THAT(listed(414), EndsWith("\td\t\tnot offered"));
  EXPECT_THAT(listed(467), EndsWith("\tc\tMove0001\tWorks like Move0001."));
  EXPECT_THAT(row("Move0412"), Not(HasSubstr("seqId")));
  EXPECT_THAT(row("Move0413"), HasSubstr(R"("copy": "Move0150")"));
  EXPECT_THAT(row("Move0413"), HasSubstr(R"("doc.ge": "Noch nicht gebaut: ohne Wirkung.")"));
}

TEST_F(Gen4Moves, TheDonorIsTheOlderMoveThatIsMostAlike) {
  struct Traits {
    int sequence, chance, flags, move_class;
  };
  constexpr Traits kAlike = {5, 10, 1, 1};
  const struct {
    std::array<Traits, 3> candidates;
    const char* donor;
  } cases[] = {
      {{kAlike, kAlike, kAlike}, "Move0011"},
      {{kAlike, {7, 0, 0, 0}, {7, 0, 0, 0}}, "Move0012"},
      {{Traits{4, 0, 0, 0}, kAlike, {7, 10, 1, 1}}, "Move0011"},
      {{Traits{5, 0, 1, 1}, {5, 0, 0, 0}, {5, 10, 0, 0}}, "Move0013"},
      {{Traits{5, 0, 2, 1}, {5, 0, 3, 0}, {5, 0, 0, 1}}, "Move0012"},
      {{Traits{5, 0, 0, 0}, {5, 0, 0, 2}, {5, 0, 0, 1}}, "Move0013"},
  };
  const auto set = [&](int number, Traits traits) {
    put_words(data.move_table, move(number), {900});
    put_bytes(data.move_table, move(number) + 14, {traits.move_class, 50, 0, 100, 20, traits.chance, 0, traits.flags});
    if (number < kFirstGen4Move) tables.rows["waza_data"][number]["seqId"] = traits.sequence;
  };
  set(400, kAlike);
  for (const auto& [candidates, donor] : cases) {
    for (int number = 11; const Traits& traits : candidates) set(number++, traits);
    EXPECT_THAT(listed(400), EndsWith(donor));
  }
}

TEST_F(Gen4Moves, APowerThatTheEffectWorksOutStaysSo) {
  const struct {
    int donors, own, move_class, written;
  } cases[] = {{1, 0, 0, 1}, {0, 1, 0, 0}, {80, 1, 0, 60}, {80, 1, 2, 1}, {80, 0, 2, 0}, {1, 95, 1, 95}};
  for (const auto& [donors, own, move_class, written] : cases) {
    tables.rows["waza_data"][55]["iryoku"] = donors;
    put_bytes(data.move_table, move(355) + 14, {move_class, own});
    EXPECT_EQ(rows().member("Move0355").member("iryoku").integer, written) << donors << " " << own;
  }
}

TEST_F(Gen4Moves, AChanceOfNoneIsTheDonors) {
  tables.rows["waza_data"][55]["addFightKoukaAvg"] = 30;
  EXPECT_THAT(row("Move0355"), HasSubstr(R"("addFightKoukaAvg": 10)"));
  put_bytes(data.move_table, move(355) + 19, {0});
  EXPECT_THAT(row("Move0355"), HasSubstr(R"("addFightKoukaAvg": 30)"));
}

TEST_F(Gen4Moves, TheListingNamesTypesAsWellAsItCan) {
  put_bytes(data.move_table, move(412) + 14, {3, 50, 18, 95, 20, 10, -3});
  EXPECT_THAT(listed(355), HasSubstr("\tMove0355\t15\tspecial\t"));
  tables.lists["type"] = {{15, "Own"}, {18, "Later"}};
  EXPECT_THAT(listed(355), HasSubstr("\tOwn\t"));
  EXPECT_EQ(listed(412), "412\tMove0412\t18\t?\t50\t95\t20\t-3\t10\t1412\tc\tMove0001\t(not built yet: plain damage)");
  content.type_names[15] = "Given";
  EXPECT_THAT(listed(355), HasSubstr("\tGiven\t"));
}

TEST_F(Gen4Moves, WhatCantBeBuiltStopsThePack) {
  data.messages[505 + 357] = "Move0356";
  EXPECT_EQ(failure(), "two Gen 4 moves are named Move0356");
  content.moves.plans["Move0412"] = {MoveKind::copy, "Move0001"};
  EXPECT_EQ(failure(), "no plan for Gen 4 move Move0413");
  content.moves.plans["Move0412"].donor = "Twin Hop";
  EXPECT_EQ(failure(), "no ZORV move named Twin Hop");
  tables.rows["waza_data"].erase(55);
  EXPECT_EQ(failure(), "waza_data has no field seqId");
}

} // namespace
} // namespace cmr
