/*
 * Checks how the battle game's texts and tables are decoded, and which message a damaged disc
 * gives. Most tests take the made-up tables from `Games`, overwrite single records or texts and
 * read them back through `CmrData`. The text tests build whole files with `message_file` instead,
 * and the last one swaps out archives before `CmrData` is made.
 */
#include "engine/formats/cmr/rows/tests/games.h"
#include "engine/formats/cmr/tests/failure.h"

#include <gmock/gmock.h>

namespace cmr {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// The header takes 16 bytes and each offset 4, so the first unit of a file with three texts lies
// at 28. Offsets count from the start of the file.
base::Bytes message_file(std::uint32_t count, const std::vector<std::uint32_t>& offsets,
                         const std::vector<std::uint16_t>& units) {
  base::BigEndianWriter out;
  out.Text("MESG").U32(count).Zeros(8);
  for (const std::uint32_t offset : offsets) out.U32(offset);
  for (const std::uint16_t unit : units) out.U16(unit);
  return out.Take();
}

// Text 0 may run from 28 to 42 but ends at its zero at 38, so the B at 40 belongs to no text. Text
// 1 has no zero and ends where text 2 begins.
TEST(BattleTexts, EndAtTheirZeroOrAtTheNextAndLoseTheirControlCodes) {
  EXPECT_THAT(read_messages(message_file(3, {28, 42, 44}, {'A', 10, 0xE9, 0x3042, 0xE000, 0, 'B', 'C', 'D'})),
              ElementsAre("Aéあ", "C", "D"));
  EXPECT_THAT(read_messages(message_file(0, {}, {})), IsEmpty());
}

TEST(BattleTexts, CantLieOutsideTheirFileOrOverlapWithoutEnd) {
  const auto failure = [](const base::Bytes& file) { return failure_of([&] { read_messages(file); }); };
  EXPECT_EQ(failure(base::Bytes(16)), "mes_common: not a MESG file");
  // 0x40000001 offsets of 4 bytes come to 4 in 32 bits, which would seem to fit the one offset
  // here.
  EXPECT_EQ(failure(message_file(0x40000001, {20}, {})), "mes_common: the list of texts runs past the end");
  EXPECT_EQ(failure(message_file(1, {23}, {'A'})), "mes_common: a text lies past the end");

  std::vector<std::uint32_t> offsets;
  // A thousand texts each span the same 200000 bytes, from 8016 to the end. All units are zero, so
  // the spans alone must reach the limit.
  for (int i = 0; i < 1000; ++i) offsets.insert(offsets.end(), {8016, 208016});
  EXPECT_THAT(failure(message_file(2000, offsets, std::vector<std::uint16_t>(100000))), testing::HasSubstr("work"));
}

TEST(BattleTables, DecodeTheirRecords) {
  CmrData data = Games().data;
  // The machines are bits of four 32-bit words, lowest first: 0x80000000 in the third is 64 + 31 =
  // 95, and 0x18 in the fourth is 99 and 100, of which 100 is left out.
  put_words(data.personal_table, Games::personal(7), {0, 1, 0, 0, 0x8000, 0, 0, 0x18, 300, 301, 302, 303});
  // The two packed bytes hold 2 bits for each value, highest first. 0b10011111 gives 2 and 1, and
  // its low four bits are ignored.
  put_bytes(data.personal_table, Games::personal(7) + 30,
            {200, 1, 2, 3, 4, 5, 6, 7, 8, 9, 0b00011011, 0b10011111, 16, 17, 18, 19, 20, 21, 22, 23});
  EXPECT_THAT(data.personal(7).machines, ElementsAre(0, 95, 99));
  EXPECT_THAT(data.personal(7).values, ElementsAre(200, 1, 2, 3, 4, 5, 6, 7, 8, 9, 0, 1, 2, 3, 2, 1, 16, 17, 18, 19, 20,
                                                   21, 22, 23, 300, 301, 302, 303));

  // The level is the high byte of a slot's second word, so 0x05D0 gives 5. The slot with move 9
  // must not come out.
  put_words(data.learnset_table, Games::learnset(7), {400, 0x05D0, 0, 0, 0, 0xD0, 9, 0x0900});
  EXPECT_THAT(data.learnset(7), ElementsAre(LevelMove{5, 400}, LevelMove{0, 0}));

  // Slots of kind 0 are skipped, even between used ones.
  put_words(data.evolution_table, Games::evolutions(7), {0, 1, 2, 4, 16, 8, 0, 0, 0, 7, 300, 400});
  EXPECT_THAT(data.evolutions(7), ElementsAre(CmrEvo{4, 16, 8}, CmrEvo{7, 300, 400}));
}

TEST(BattleTables, HaveNothingBeyondTheirEnd) {
  CmrData data = Games().data;
  // One byte less is enough to lose the last record, 493.
  data.personal_table.pop_back();
  // Move names start at text 505, so move 467 needs text 972, the first one cut off. A missing
  // item name is no failure, only null.
  data.messages.resize(972);
  EXPECT_EQ(failure_of([&] { data.personal(493); }), "The Clash Meridian disc's creature table has no record 493.");
  EXPECT_EQ(failure_of([&] { data.learnset(-1); }), "The Clash Meridian disc's learnset table has no record -1.");
  EXPECT_EQ(failure_of([&] { data.move(467); }),
            "mes_common.fsys: the ZORV disc image is damaged (mes_common: there is no text 972)");
  EXPECT_EQ(data.item_name(1), nullptr);
}

TEST(BattleTables, GiveNoNameThatARowCantBear) {
  CmrData data = Games().data;
  // Species names start at text 9, which makes 387 text 396.
  data.messages[9 + 386] = data.messages[9 + 387] = "";
  data.messages[505 + 355] = "_note";
  data.messages[505 + 354].resize(201, 'a');
  EXPECT_EQ(data.species_name(386), "") << "the game has its row already";
  EXPECT_EQ(failure_of([&] { data.species_name(387); }),
            "mes_common.fsys: the ZORV disc image is damaged (mes_common: text 396 is not a name)");
  EXPECT_EQ(failure_of([&] { data.move(355); }),
            "mes_common.fsys: the ZORV disc image is damaged (mes_common: text 860 is not a name)");
  EXPECT_EQ(failure_of([&] { data.move(354); }),
            "mes_common.fsys: the ZORV disc image is damaged (mes_common: text 859 is too long for a name)");
}

TEST(BattleTables, MustAllBeThere) {
  const auto failure = [](std::size_t archive, const base::Bytes& content) {
    std::vector<testkit::DiscFile> files = testkit::BattleTables();
    files[archive].content = content;
    // The game id makes the messages name this disc.
    return failure_of([&] { CmrData{MemorySource({.game_id = kClashMeridianId, .files = files})}; });
  };
  const std::string common = "common.fsys: the Clash Meridian disc image is damaged ", texts = "mes_" + common;
  EXPECT_EQ(failure(0, {}), common + "(The Clash Meridian disc's creature table is missing.)");
  EXPECT_EQ(failure(1, {}), texts + "(mes_common: there are no English texts)");
  EXPECT_EQ(failure(1, base::Bytes(2048)), texts + "(not an FSYS archive)");
}

} // namespace
} // namespace cmr
