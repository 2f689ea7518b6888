#include "engine/memcard/card_file.h"

#include "testkit/cards.h"

#include <gmock/gmock.h>

namespace engine::memcard {
namespace {

using testing::ElementsAre;
using testing::EndsWith;
using testing::IsEmpty;

base::Bytes Numbered(std::size_t blocks) {
  base::Bytes data(blocks * kBlockSize);
  for (std::size_t i = 0; i < data.size(); ++i) data[i] = static_cast<std::uint8_t>(i / 1024 + i % 7);
  return data;
}

void Put16(base::Bytes& bytes, std::size_t at, std::uint16_t value) {
  base::PutNumber<std::endian::big>(std::span(bytes), at, value);
}

// A fragmented file of five blocks beside another game's.
struct Card {
  CardFile ours = testkit::MakeCardFile("GQVE", "VorlingZORV", Numbered(5));
  CardFile foreign = testkit::MakeCardFile("GXXE", "other", Numbered(1));
  base::Bytes image = testkit::MakeCardImage({{foreign, {6}}, {ours, {40, 7, 9, 63, 5}}});

  std::vector<CardFile> files{};
  CardImageInfo info{};
  std::string error{};
  bool Read() { return ReadCardImage(image, files, info, error); }

  void SetLink(std::size_t block, std::uint16_t next) {
    for (const std::size_t table : {3, 4}) {
      Put16(image, table * kBlockSize + 2 * block, next);
      testkit::SealCardTable(image, table);
    }
  }
};

TEST(Gci, ComesBackByteForByte) {
  CardFile made = testkit::MakeCardFile("GQVE", "VorlingZORV", Numbered(2));
  testkit::SetEntry(made, 0x08, "a name of exactly 32 characters!");
  testkit::SetEntry(made, 0x06, "\x12");
  const base::Bytes bytes = MakeGci(made);
  CardFile file;
  std::string error;
  ASSERT_TRUE(ReadGci(bytes, file, error));
  EXPECT_EQ(file.entry.file_name, "a name of exactly 32 characters!");
  EXPECT_EQ(file.entry.game_code, "GQVE");
  EXPECT_EQ(file.entry.block_count, 2);
  EXPECT_EQ(MakeGci(file), bytes);
}

TEST(Gci, SaysWhyItIsRefused) {
  CardFile file;
  std::string error;
  EXPECT_FALSE(ReadGci(base::Bytes(8255), file, error));
  EXPECT_EQ(error, "too small for a .gci file (8255 bytes)");
  EXPECT_FALSE(ReadGci(base::Bytes(8256), file, error));
  EXPECT_EQ(error, "not a .gci file: its header says 0 blocks (64 bytes), the file has 8256");
}

TEST(CardImage, GathersAFragmentedFile) {
  Card card;
  ASSERT_TRUE(card.Read()) << card.error;
  ASSERT_EQ(card.files.size(), 2U);
  EXPECT_THAT(card.info.notes, IsEmpty());

  base::Bytes expected = MakeGci(card.ours);
  Put16(expected, 0x36, 40);
  EXPECT_EQ(MakeGci(card.files[1]), expected);

  Put16(card.image, 0x22, 16);
  ASSERT_TRUE(card.Read());
  EXPECT_THAT(card.info.notes, ElementsAre("the card header says 16 Mbit (256 blocks), the image has 64 blocks"));
}

TEST(CardImage, UsesTheNewerSoundCopyOfATable) {
  struct Case {
    std::uint16_t first, second;
    int used;
  };
  for (const Case& c : {Case{0xFFFF, 0, 1}, {7, 3, 0}, {5, 5, 0}, {0, 0x8000, 1}, {0x8000, 0, 1}}) {
    Card card;
    Put16(card.image, 1 * kBlockSize + 0x1FFA, c.first);
    Put16(card.image, 2 * kBlockSize + 0x1FFA, c.second);
    testkit::SealCardTable(card.image, 1);
    testkit::SealCardTable(card.image, 2);
    ASSERT_TRUE(card.Read());
    EXPECT_EQ(card.info.directory_copy, c.used) << c.first << " " << c.second;
  }

  Card card;
  card.image[1 * kBlockSize] ^= 1;
  ASSERT_TRUE(card.Read());
  EXPECT_EQ(card.info.directory_copy, 1);
  EXPECT_THAT(card.info.notes, ElementsAre("directory copy 0 has a wrong checksum"));
  card.image[2 * kBlockSize] ^= 1;
  EXPECT_FALSE(card.Read());
  EXPECT_EQ(card.error, "card image: neither directory copy has a valid checksum");
  EXPECT_EQ(card.info.table_copy, -1);
}

TEST(CardImage, LeavesOutFilesWithBrokenChains) {
  Card early_end;
  early_end.SetLink(9, 0xFFFF);
  ASSERT_TRUE(early_end.Read());
  EXPECT_EQ(early_end.files.size(), 1U);
  EXPECT_THAT(early_end.info.notes,
              ElementsAre("file 'VorlingZORV' (GQVE): its block chain is broken at block 0xFFFF; skipped"));

  Card loop;
  loop.SetLink(9, 40);
  ASSERT_TRUE(loop.Read());
  EXPECT_THAT(loop.info.notes, ElementsAre(EndsWith("is broken at block 0x28; skipped")));

  Card last_link;
  last_link.SetLink(5, 5);
  ASSERT_TRUE(last_link.Read());
  EXPECT_EQ(last_link.files.size(), 2U);
}

// The 127 entries of a directory could ask for 127 times the size of the card, if each claimed all of it.
TEST(CardImage, HandsOutNoMoreBlocksThanTheCardHas) {
  const CardFile big = testkit::MakeCardFile("GQVE", "big", Numbered(40));
  std::vector<std::uint16_t> blocks;
  for (std::uint16_t b = 5; b < 45; ++b) blocks.push_back(b);
  Card card;
  card.image = testkit::MakeCardImage({{big, blocks}, {big, blocks}, {big, blocks}});
  ASSERT_TRUE(card.Read());
  EXPECT_EQ(card.files.size(), 1U);
  EXPECT_EQ(card.info.notes.size(), 2U);
}

TEST(CardFiles, AreToldApartByTheirSize) {
  std::vector<CardFile> files;
  CardImageInfo info;
  std::string error;
  EXPECT_TRUE(LoadCardFiles(MakeGci(Card().ours), files, info, error));
  EXPECT_EQ(files.size(), 1U);
  EXPECT_TRUE(LoadCardFiles(Card().image, files, info, error));
  EXPECT_EQ(files.size(), 2U);
  EXPECT_FALSE(LoadCardFiles(base::Bytes(40960), files, info, error));
  EXPECT_EQ(error, "not a card image (size 40960 isn't a number of 8 KB blocks)");
  EXPECT_THAT(files, IsEmpty());

  base::Bytes bytes;
  EXPECT_FALSE(ReadWholeFile(testing::TempDir(), bytes));
}

} // namespace
} // namespace engine::memcard
