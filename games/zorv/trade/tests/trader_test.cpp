/*
 * Checks the Trader alone, without files or a connection: what it lists, what it refuses, and the
 * save it builds. The incoming creature is made by a second trader with Rose's save, so it has the
 * form in which a friend would send it. The result is then read back as a save and compared. Until
 * a commit the trader goes on listing the loaded save, so one trader can prepare several trades in
 * a row, each from the same start.
 */
#include "games/zorv/trade/tests/player.h"

namespace zorv::trade {
namespace {

using testing::ElementsAre;
using testing::StartsWith;
using testkit::LegalVorling;

// The creature is alone in the party and therefore entry 0. Whether it may be traded isn't looked
// at, so this also makes creatures that the other side has to refuse.
base::Bytes WireOf(const testkit::MadeUpVorling& vorling) {
  testkit::MadeUpSave save = Rose();
  save.order = save::ByteOrder::kPc;
  save.party = {vorling};
  return TraderOf(save).List().at(0).wire;
}

// Index counts through the trader's list, party first and then boxes. An empty text from Prepare
// means that the trade was accepted.
save::Save SaveAfter(Trader& trader, std::size_t index, const testkit::MadeUpVorling& incoming) {
  EXPECT_EQ(trader.Prepare(trader.List().at(index).wire, WireOf(incoming)).text, "");
  save::Save save;
  save::ReadReport report;
  std::string error;
  EXPECT_TRUE(save::ReadSave(trader.result(), save, report, error)) << error;
  return save;
}

TEST(Trader, ListsEveryCreatureWithItsVerdict) {
  Trader trader = TraderOf(Alex());
  // Has to travel inside the wire: the card at the end is made from those bytes alone and must
  // still say so.
  trader.modified = true;
  std::vector<std::string> reasons;
  for (const Entry& entry : trader.List()) reasons.push_back(entry.why);
  EXPECT_THAT(reasons, ElementsAre("", "", "", "A Shadow Vorling can't be traded until it is purified.",
                                   "Eggs can't be traded.", testing::_));
  const Card card = trader.DescribeWire(trader.List().at(2).wire);
  EXPECT_THAT((std::array{card.name, card.speciesName, card.ability, card.moves[0], card.moves[1], card.trainer}),
              ElementsAre("PURE", "Vorling #2", "ability #2", "Tackle", "", "ALEX"));
  EXPECT_TRUE(card.fromModified);
}

TEST(Trader, RefusesWhatItCantTake) {
  Trader trader = TraderOf(Alex());
  const base::Bytes good = WireOf(LegalVorling(1, u"X"));
  // Four spoilt wires: 197 and 199 bytes long, and 198 bytes long with a 3 in one of the last two.
  for (const auto& [at, size] : {std::pair{0U, 197U}, {0U, 199U}, {196U, 198U}, {197U, 198U}}) {
    base::Bytes wire = good;
    wire.resize(size);
    wire[at] = 3;
    EXPECT_EQ(trader.Prepare(trader.List()[0].wire, wire).text, "Your friend's Vorling could not be read.");
  }
  // This wire comes from Rose's save, so Alex's has no such creature to give away.
  EXPECT_EQ(trader.Prepare(good, good).text, "The Vorling you offered is no longer in your save.");
  // The writer has no functions at all, so the refusal must come before any is called.
  EXPECT_EQ(trader.Commit({}).text, "Nothing is prepared.");

  trader.plainGame = true;
  // An egg keeps its own reason in the original game too.
  EXPECT_EQ(trader.List()[4].why, "Eggs can't be traded.");
  EXPECT_THAT(trader.CheckIncoming(WireOf({.species = 500})).text,
              StartsWith("This save plays the original game: it can't receive a randomized / modified Vorling (This"));

  testkit::MadeUpSave lone = Alex();
  // Leaves one creature that can fight and an egg. Giving the first away for a fainted one would
  // leave nobody to fight with.
  lone.party = {lone.party.front(), lone.party.back()};
  testkit::MadeUpVorling fainted = LegalVorling(1, u"X");
  fainted.hp = 0;
  trader = TraderOf(lone);
  EXPECT_THAT(trader.Prepare(trader.List()[0].wire, WireOf(fainted)).text,
              StartsWith("After this trade you would have no"));
}

TEST(Trader, PutsTheNewcomerInThePlaceAndChangesNothingElse) {
  using namespace save::layout;
  Trader trader = TraderOf(Alex());
  testkit::MadeUpVorling incoming = LegalVorling(8, u"QUILL");
  incoming.shadow_id = testkit::kPurifiedShadow;
  // Entry 2 is the third in the party, and the text for the player counts from 1: "party slot 3".
  const save::Save after = SaveAfter(trader, 2, incoming);
  EXPECT_EQ(after.party[2].first_trainer, u"ROSE");
  EXPECT_EQ(after.party[2].shadow_id, 0);
  EXPECT_EQ(after.times_saved, 8U);
  EXPECT_EQ(trader.arrival().placeText, "party slot 3");
  EXPECT_EQ(base::BigEndian(after.slot.SectionBytes(kShadows)).U32(testkit::kPurifiedShadow * kShadowSize), 0x28000U);
  const base::BigEndian memo(after.slot.SectionBytes(kMemo));
  EXPECT_THAT((std::array<std::uint32_t, 3>{memo.U16(0), memo.U16(64), memo.U32(68)}), ElementsAre(6, 0x8008, 2));
  // The neighbour's record must be the same byte for byte.
  EXPECT_EQ(after.party[1].record, trader.List()[1].vorling.record);

  // The party takes entries 0 to 4, so entry 5 is the first one in a box. It lies in place 2
  // there, as empty places aren't listed.
  EXPECT_EQ(SaveAfter(trader, 5, LegalVorling(1, u"BOXED")).boxes[0][2].nickname, u"BOXED");
  EXPECT_FALSE(trader.arrival().memoAdded);
}

TEST(Trader, HasNoSaveToTradeWithUntilTheNewOneIsLoaded) {
  Trader trader = TraderOf(Alex());
  SaveAfter(trader, 0, LegalVorling(8, u"QUILL"));
  ASSERT_TRUE(trader.Commit({.commit = [](auto&) { return true; }}).ok);
  // The loaded save is out of date once the new one is committed; trading from it again could give
  // the same creature away twice.
  EXPECT_TRUE(trader.List().empty());
  std::string error;
  ASSERT_TRUE(trader.Load(trader.result(), error));
  EXPECT_EQ(trader.List()[0].card.name, "QUILL");
}

TEST(Trader, LetsANewcomerEvolve) {
  using namespace testkit;
  Trader trader = TraderOf(Alex());
  const save::Vorling grown = SaveAfter(trader, 0, LegalVorling(kEvolvesByTrade, u"Tidewisp")).party[0];
  // Its nickname was just the species' name, so it changes with the species. BUDDY below is a name
  // of its own and stays.
  EXPECT_EQ(grown.nickname, u"Flutkäfer");
  EXPECT_EQ(grown.stats, LegalVorling(kEvolved, u"").stats);
  // Evolving doesn't heal: the HP stay 3 below the new maximum.
  EXPECT_EQ(grown.hp, grown.stats[0] - 3);
  EXPECT_THAT((std::array<int, 4>{grown.moves[0].id, grown.moves[1].id, grown.moves[1].pp, grown.moves[2].id}),
              ElementsAre(1, 65, 15, 0));

  // Species and item before, then both after. A plain trade evolution leaves the held item alone,
  // and one item prevents it. The kind that needs an item stays as it is without it; with it, it
  // becomes species 8 and the item is used up.
  const std::array<std::uint16_t, 4> cases[] = {
      {kEvolvesByTrade, kEvolutionItem, kEvolved, kEvolutionItem},
      {kEvolvesByTrade, kStopsEvolutionItem, kEvolvesByTrade, kStopsEvolutionItem},
      {kEvolvesWithItem, 0, kEvolvesWithItem, 0},
      {kEvolvesWithItem, kEvolutionItem, 8, 0}};
  for (const auto& [species, item, new_species, new_item] : cases) {
    const save::Vorling arrived = SaveAfter(trader, 0, LegalVorling(species, u"BUDDY", item)).party[0];
    EXPECT_EQ(std::tuple(arrived.species, arrived.item, arrived.nickname), std::tuple(new_species, new_item, u"BUDDY"));
  }
}

} // namespace
} // namespace zorv::trade
