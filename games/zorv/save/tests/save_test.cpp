/*
 * Checks reading, writing, converting and renumbering against card data made up by
 * `testkit::MakeSaveData`, and then the texts. That data holds two good slots, the second being
 * the newer, which the tests of fallback and overwriting count on. `Read` is for data that must
 * open; tests that expect a failure call `ReadSave` themselves to see the error.
 */
#include "games/zorv/save/save.h"

#include "testkit/saves.h"

#include <gmock/gmock.h>

namespace zorv::save {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// Uses EXPECT because ASSERT can't stand in a function that returns a value; after a failure the
// test goes on with whatever `save` holds.
Save Read(const base::Bytes& data, ReadReport* report = nullptr) {
  Save save;
  ReadReport own;
  std::string error;
  EXPECT_TRUE(ReadSave(data, save, report ? *report : own, error)) << error;
  return save;
}

TEST(Save, IsReadInEitherByteOrder) {
  for (const ByteOrder order : {ByteOrder::kGameCube, ByteOrder::kPc}) {
    testkit::MadeUpSave made;
    made.order = order;
    const Save save = Read(testkit::MakeSaveData(made));
    EXPECT_EQ(save.byte_order(), order);
    EXPECT_EQ(save.trainer, u"ALEX");
    EXPECT_EQ(save.trainer_id(), 0x5678);
    EXPECT_EQ(save.secret_id(), 0x1234);
    EXPECT_EQ(save.play_time, 3725.5);
    EXPECT_EQ(save.money, 1234567U);
    EXPECT_EQ(save.times_saved, 7U);
    EXPECT_EQ(save.party[1].nickname, u"EVE");
    EXPECT_EQ(save.party[1].stats[5], 25);
    EXPECT_EQ(save.party[2].species, 0);
    EXPECT_EQ(save.boxes[0][2].species, 25);
    EXPECT_EQ(save.bag[1].item, 4);
    EXPECT_EQ(save.ShadowOf(save.party[0]), nullptr);
    EXPECT_EQ(save.ShadowOf(save.party[1])->heart_gauge, 3000);
    EXPECT_EQ(DetectEdition(save), Edition::kZorv);
    EXPECT_STREQ(LanguageId(SaveLanguage(save)), "us");
  }
}

TEST(Save, FallsBackToTheOlderSlot) {
  base::Bytes data = testkit::MakeSaveData({});
  // Flipping one bit is enough for the CRC to differ. Index 1 is the newer slot, and the message
  // counts from 1, hence "slot 2".
  data[layout::kFirstSlot + layout::kSlotSize + 5000] ^= 1;
  ReadReport report;
  EXPECT_EQ(Read(data, &report).trainer, u"OLD");
  EXPECT_THAT(report.messages, ElementsAre("save slot 2 can't be used: its checksum is wrong"));

  data[layout::kFirstSlot + 5000] ^= 1;
  const base::Bytes damaged = data;
  Save save;
  std::string error;
  EXPECT_FALSE(ReadSave(data, save, report, error));
  EXPECT_EQ(error, "the file holds no save slot that passes its checks");
  std::size_t changed = 0;
  EXPECT_FALSE(RemapIds(data, {{{25, 26}}, {}, {}}, changed, error));
  EXPECT_EQ(data, damaged);
  data.resize(100);
  EXPECT_FALSE(ReadSave(data, save, report, error));
  EXPECT_EQ(error, "not a Vorling ZORV save: 100 bytes");
}

TEST(Save, IsWrittenOverTheOlderSlot) {
  const base::Bytes data = testkit::MakeSaveData({});
  ReadReport report;
  Save save = Read(data, &report);
  std::string error;
  const std::uint32_t party = SectionOffsetInSlot(save, layout::kParty);
  // Changes only the bytes, not `save.party`, so reading 151 back shows that the write goes by the
  // bytes.
  Write16(std::span(save.slot.bytes).subspan(party + layout::kPartyAt), 151, save.byte_order());
  const base::Bytes written = WriteSaveFile(data, save, report, true, error);
  ASSERT_EQ(written.size(), data.size()) << error;
  const Save back = Read(written, &report);
  EXPECT_EQ(report.slot, 0);
  EXPECT_EQ(back.party[0].species, 151);
  EXPECT_EQ(back.times_saved, 8U);
  // The slot that was read stays byte for byte as it was, so the previous save is still there
  // after a write.
  EXPECT_TRUE(std::ranges::equal(StoredSlot(written, 1), StoredSlot(data, 1)));

  // One more would wrap to 0, and the new save would then count as the oldest.
  save.slot.counter = ~0U;
  EXPECT_THAT(WriteSaveFile(data, save, report, true, error), IsEmpty());
  EXPECT_EQ(error, "the save counter is at its maximum");
  EXPECT_THAT(WriteSaveFile(data, {}, {}, true, error), IsEmpty());
  EXPECT_EQ(error, "internal: the save to write isn't complete");
}

TEST(Save, IsConvertedThereAndBack) {
  const base::Bytes data = testkit::MakeSaveData({});
  testkit::MadeUpSave pc;
  pc.order = ByteOrder::kPc;
  base::Bytes converted = data;
  ConvertReport report;
  std::string error;
  ASSERT_TRUE(ConvertFile(converted, ByteOrder::kPc, report, error)) << error;
  EXPECT_EQ(report.slots, 2);
  // Compares with a save made in PC order from the start, so a single number left unswapped in
  // either slot would show.
  EXPECT_EQ(converted, testkit::MakeSaveData(pc));
  ASSERT_TRUE(ConvertFile(converted, ByteOrder::kGameCube, report, error));
  EXPECT_EQ(converted, data);
}

TEST(Save, OfTheJapaneseGameIsWidened) {
  testkit::MadeUpSave made;
  made.japanese = true;
  made.trainer = u"サトシ";
  const base::Bytes data = testkit::MakeSaveData(made);
  base::Bytes converted;
  ConvertReport report;
  std::string error;
  EXPECT_EQ(LayoutOf(data, error), Layout::kJapanese);
  ASSERT_TRUE(ConvertJapanese(data, converted, report, error)) << error;
  EXPECT_EQ(LayoutOf(converted, error), Layout::kWestern);
  const Save save = Read(converted);
  EXPECT_EQ(save.trainer, made.trainer);
  EXPECT_EQ(save.party[1].nickname, u"EVE");
  EXPECT_STREQ(LanguageName(SaveLanguage(save)), "English");
  // A save that is western already is refused, and five bytes are too few to tell a layout.
  EXPECT_FALSE(ConvertJapanese(testkit::MakeSaveData({}), converted, report, error));
  EXPECT_EQ(LayoutOf(base::Bytes(5), error), Layout::kUnknown);
}

TEST(Ids, AreRenumberedWhereverTheyStand) {
  for (const ByteOrder order : {ByteOrder::kGameCube, ByteOrder::kPc}) {
    testkit::MadeUpSave made;
    made.order = order;
    base::Bytes data = testkit::MakeSaveData(made);
    std::size_t changed = 0;
    std::string error;
    // Numbers may trade places.
    ASSERT_TRUE(RemapIds(data, {{{25, 133}, {133, 25}}, {{45, 400}}, {{13, 500}}}, changed, error)) << error;
    const Save save = Read(data);
    // Party places 1 and 2 held 25 and 133. Replacing one number after the other would turn 25
    // into 133 and back into 25, so each must be looked up once.
    EXPECT_EQ(save.party[0].species, 133);
    EXPECT_EQ(save.party[1].species, 25);
    EXPECT_EQ(save.party[1].item, 500);
    EXPECT_EQ(save.party[1].moves[0].id, 400);
    EXPECT_EQ(save.boxes[0][2].species, 133);
    EXPECT_EQ(save.bag[0].item, 500);
    // The memo keeps a flag in the top bit of the same number; renumbering must leave it set:
    // 0x8000 | 133 is 0x8085.
    EXPECT_EQ(Read16(save.slot.SectionBytes(layout::kMemo).subspan(layout::kMemoAt), order), 0x8000 | 133);
    // The count runs over both slots, 2 * 8 = 16.
    EXPECT_EQ(changed, 2U * 8);

    // 70000 doesn't fit the 16 bits of a stored number. A number mapped to itself is fine but
    // counts as no change, and the count starts afresh with each call.
    EXPECT_FALSE(RemapIds(data, {{{25, 70000}}, {}, {}}, changed, error));
    EXPECT_TRUE(RemapIds(data, {{{25, 25}}, {}, {}}, changed, error));
    EXPECT_EQ(changed, 0U);
  }
}

TEST(Ids, BeyondTheTablesAreNamed) {
  const Save save = Read(testkit::MakeSaveData({}));
  EXPECT_THAT(UnknownIds(save, {415, 355, 350}), IsEmpty());
  // The counts are numbers of rows and the rows start at 0, so with 133 species the last known one
  // is 132 and 133 is just beyond.
  EXPECT_THAT(UnknownIds(save, {133, 45, 13}),
              ElementsAre("party slot 2 has what the game doesn't know: species #133, item #13, move #45",
                          "the bag has what the game doesn't know: item #13"));
}

TEST(Texts, OfTheGameBecomeUtf8) {
  EXPECT_EQ(ToUtf8(u"Aé\u30B5\x1F\x7F\xE012"), "Aé\u30B5\\u{001F}\\u{007F}\\u{E012}");
  // The small yo turns "shi" into "sho". In the last word "ki" becomes "kya", the small tsu
  // doubles the c of "chi", the small ya makes that "ccha", and the long vowel mark repeats the a.
  EXPECT_EQ(DisplayUtf8(u"\u30B5\u30C8\u30B7 \u3057\u3087\u3046 \u30AD\u30E3\u30C3\u30C1\u30E3\u30FC\xE012"),
            "satoshi shou kyacchaa\\u{E012}");
  // The last byte of é is no Latin letter, so the mark stays as it is and the small yo is added
  // whole instead of replacing a byte.
  EXPECT_EQ(DisplayUtf8(u"é\u30FCé\u3087"), "é\u30FCéyo"); // no character is cut in two
}

} // namespace
} // namespace zorv::save
