#include "engine/formats/cmr/rows/items.h"
#include "engine/formats/cmr/rows/tests/games.h"
#include "engine/formats/cmr/tests/failure.h"
#include "testkit/converters/made_up_content.h"

#include <gmock/gmock.h>

namespace cmr {
namespace {

using testing::ElementsAre;
using testing::StartsWith;

// Of the battle game's later machines, 52 teaches what the game's first does, and only 51 and 54 anything else.
struct Gen4Items : testing::Test, Games {
  Gen4Items() {
    std::fill(data.machine_moves.begin() + 50, data.machine_moves.begin() + 92, 0);
    data.machine_moves[50] = 203;
    data.machine_moves[51] = 1;
    data.machine_moves[53] = 395;
  }

  MachinesOut machines() { return gen4_machines(data, tables, {{"New Mon", 387}, {"Other", 388}}, content); }
  ItemsOut items() { return gen4_items(tables, machines(), content); }
  std::string failure() {
    return failure_of([&] { items(); });
  }
};

TEST_F(Gen4Items, MachinesAreListedWithThoseWhoLearnThem) {
  data.messages[505 + 395] = "Twin Hop";
  tables.rows["vorling_data"][5]["numVorling"] = tables.rows["vorling_data"][9]["numVorling"] = 2;
  tables.rows["vorling_data"][7]["numVorling"] = 3;
  for (const auto& [national, from_48_on] : {std::pair(387, 0b100000), {388, 0b011011}, {2, 0b100100}, {3, 0b100}}) {
    put_words(data.personal_table, personal(national) + 4, {from_48_on});
  }
  EXPECT_EQ(machines().text, "format 1\nmachine 58 51 203\nmachine 59 54 Twin_Hop\n"
                             "bits New_Mon 01\nbits #7 10\nbits #9 11\n");

  tables.rows.erase("tm_moves");
  EXPECT_THAT(machines().names, ElementsAre("TM51", "TM52", "TM54"));
}

TEST_F(Gen4Items, WithoutContentTheShopsGetTheMachinesAtTheMiddlePrice) {
  const ItemsOut out = items();
  Json document = Json::parse(out.text);
  EXPECT_EQ(document.member("add").dump(-1, false),
            R"({"items": {"TM51": {"copy": "TM01", "price": 3000, "coupon": 3000, "buff": 58, )"
            R"("text": {"name": "TM51", "doc": "Move0203"}}, "TM54": {"copy": "TM01", "price": 3000, )"
            R"("coupon": 3000, "buff": 59, "text": {"name": "TM54", "doc": "Move0395"}}}})");
  EXPECT_EQ(document.member("shopData").dump(-1, false),
            R"({"#9": {"goodsIdx": 184}, "#10": {"goodsIdx": 184}, "#11": {"goodsIdx": 184}})");
  EXPECT_THAT(out.lines, ElementsAre("goodscopy 20", "goodscopy 21", "goods TM51", "goods TM54", "goods 0"));
}

TEST_F(Gen4Items, TheContentAddsItemsPricesAndTexts) {
  content = parse_pack_content(testkit::MadeUpContent());
  tables.rows["shopGoods"][20]["value"] = 0;
  const ItemsOut out = items();
  Json rows = Json::parse(out.text).member("add").member("items");
  ASSERT_EQ(rows.members.size(), 15U);
  EXPECT_THAT(rows.members[11].second.dump(-1, false),
              StartsWith(R"({"copy": "Item0012", "price": 100, "coupon": 6000, "text": {"name": "NEW ITEM12", )"
                         R"("doc": "A made-up item,{00}number 12{00}of thirteen.", "name.sp": "SP ITEM12", )"));
  EXPECT_THAT(rows.members[14].second.dump(-1, false),
              StartsWith(R"({"copy": "TM01", "price": 2000, "coupon": 1500, "buff": 59, "text": {"name": "TM54", )"
                         R"("doc": "Does just what{00}Move0395 always{00}does.", "name.sp": "MT54", )"
                         R"("doc.sp": "SP move{00}number{00}395", "name.fr": "CT54", )"));

  std::vector<std::string> goods;
  for (const int item : {5, 6, 7, 8, 9, 10, 11, 12, 1, 2, 3, 4, 13})
    goods.push_back(base::Fmt("goods New_Item%02d", item));
  goods.insert(goods.end(), {"goods TM51", "goods TM54", "goods 0"});
  EXPECT_EQ(out.lines, goods);
}

TEST_F(Gen4Items, WhatCantBeBuiltStopsThePack) {
  tables.rows["shopGoods"][22]["value"] = 5;
  EXPECT_EQ(failure(), "ZORV's shopGoods has no entry 23");
  tables.rows["shopData"][11]["goodsIdx"] = 21;
  EXPECT_EQ(failure(), "the shops of one new list do not share a list");
  tables.rows["shopData"][10].clear();
  EXPECT_EQ(failure(), "ZORV's shopData has no field goodsIdx");
  content.coupons["Move0203"] = 2500;
  EXPECT_EQ(failure(), "no coupon value for the machine Move0395");
}

} // namespace
} // namespace cmr
