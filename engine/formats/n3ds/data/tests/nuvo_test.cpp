/*
 * Tests the record parsers, the text decoding, `Nuvo` and the export of index entries. The
 * `HandheldRecords` tests hand small byte strings straight to the parsers, often with each byte
 * equal to its offset, so that a field read from the wrong place shows a wrong number. The
 * `HandheldData` tests write a whole made-up game as a dump and read it back. Changes to `game`
 * must come before the call of `dump()`, which writes it out.
 */
#include "engine/formats/n3ds/data/nuvo.h"

#include "base/text.h"
#include "engine/formats/cmr/tests/failure.h"
#include "engine/formats/n3ds/data/dex_entries.h"
#include "testkit/handheld/whole_game.h"
#include "testkit/scratch.h"

#include <gmock/gmock.h>

#include <numeric>

namespace n3ds {
namespace {

using cmr::failure_of;
using testing::ElementsAre;
using testing::Pair;
using testing::StartsWith;
using Writer = base::LittleEndianWriter;

// Each byte tells its offset.
base::Bytes counting(std::size_t size, std::uint8_t first = 0) {
  base::Bytes bytes(size);
  std::iota(bytes.begin(), bytes.end(), first);
  return bytes;
}

base::Bytes pack_of_one(std::uint32_t start, std::uint32_t end, base::ByteView record) {
  // Two numbers of 2 bytes and two offsets of 4 put the record at 12. `start` and `end` are free,
  // so a test can make them disagree with the record's real size.
  return Writer().U16(0).U16(1).U32(start).U32(end).Add(record).Take();
}

TEST(HandheldRecords, TakeASpeciesFromItsPlaces) {
  // That is a record of 40 bytes and one byte of machines, whose value is 0x28.
  base::Bytes bytes = counting(41);
  bytes[0x0A] = 0b11'10'01'00;
  // The two bytes form 0xF6E4, whose pairs from the lowest are 0, 1, 2, 3, 2, 1. The four highest
  // bits are set to show that they are ignored.
  bytes[0x0B] = 0b1111'01'10;
  const PersonalRec r = parse_personal(bytes);
  EXPECT_THAT((std::array{r.hp, r.atk, r.def, r.spe, r.spa, r.spd, r.type1, r.type2, r.catch_rate}),
              ElementsAre(0, 1, 2, 3, 4, 5, 6, 7, 8));
  EXPECT_THAT((std::array{r.ev_hp, r.ev_atk, r.ev_def, r.ev_spe, r.ev_spa, r.ev_spd}), ElementsAre(0, 1, 2, 3, 2, 1));
  EXPECT_THAT((std::array{r.gender, r.hatch_cycles, r.friendship, r.growth, r.ability1, r.ability2, r.ability_hidden}),
              ElementsAre(0x12, 0x13, 0x14, 0x15, 0x18, 0x19, 0x1A));
  // The form index is 0x1D1C, so form 2 has the record 0x1D1C + 2 - 1 = 0x1D1D.
  EXPECT_THAT((std::array{r.record_of_form(2), r.form_count, r.base_exp, r.height, r.weight}),
              ElementsAre(0x1D1D, 0x20, 0x2322, 0x2524, 0x2726));
  // 0x28 is 101000 in binary, so bit 3 is set. Machine 8 would need a second byte.
  EXPECT_TRUE(r.learns_machine(3));
  EXPECT_THROW(r.learns_machine(8), std::out_of_range);
  EXPECT_NO_THROW(parse_personal(counting(40)));
  EXPECT_THROW(parse_personal(counting(39)), std::out_of_range);
}

TEST(HandheldRecords, TakeAMoveFromItsPlaces) {
  // Counting from 128 sets the top bit of every byte, which tells signed fields from unsigned
  // ones: the recoil at 0x12 is 146, read as -110.
  const MoveRec move = parse_move_pack(pack_of_one(12, 50, counting(38, 128))).at(0);
  EXPECT_THAT((std::array{move.type, move.power, move.accuracy, move.pp, move.inflict_chance, move.flags}),
              ElementsAre(128, 131, 132, 133, 138, 0xA5A4));
  EXPECT_THAT(move.signature(), ElementsAre(129, 0, 135, 0x8988, 140, 141, 1, 1, 0x9190, -110, -109, 148, -122, 149,
                                            -104, 155, 150, -103, 156, 151, -102, 157));
  // A record of 37 bytes is one short of holding the flags.
  EXPECT_EQ(parse_move_pack(pack_of_one(12, 49, counting(38))).at(0).flags, 0);
  // The ends give an empty record, one of 29 bytes where 30 are needed, and one that runs past the
  // pack's 50 bytes.
  for (const std::uint32_t end : {12U, 41U, 51U}) {
    EXPECT_THROW(parse_move_pack(pack_of_one(12, end, counting(38))), std::out_of_range) << end;
  }
  EXPECT_THROW(parse_move_pack(pack_of_one(12, 11, counting(38))), std::length_error);
  EXPECT_THROW(parse_move_pack(counting(3)), std::out_of_range);
}

TEST(HandheldRecords, EndMovesAtTheMarkButReadEvolutionsPastGaps) {
  // The entry after the mark must not appear.
  EXPECT_THAT(parse_levelup(Writer().U16(7).U16(1).U32(0xFFFFFFFF).U16(5).U16(9).Take()), ElementsAre(Pair(1, 7)));
  // Seven bytes hold one entry, and the three left over are dropped.
  EXPECT_THAT(parse_levelup(counting(7)), ElementsAre(Pair(0x302, 0x100)));
  // Eight zeros make an empty entry. Of the 15 bytes after it, the first eight make an entry and
  // the rest are too few.
  EXPECT_THAT(parse_evolutions(Writer().Zeros(8).Add(counting(15, 1)).Take()),
              ElementsAre(EvoRec{0x201, 0x403, 0x605, 7, 8}));
}

TEST(HandheldRecords, MarkTheVariablesOfALine) {
  // The cases are a 0 inside a variable, a variable with one further unit, a count far beyond the
  // end, a variable's head cut short, and a 0 that ends the line.
  const std::pair<std::u16string, std::string> cases[] = {{{'A', 0x10, 2, 0x100, 0, 'B'}, "A{var}B"},
                                                          {{0x10, 2, 0x100, 1, 'x', 'B'}, "{var}B"},
                                                          {{0x10, 2, 0x100, 0xFFFF, 'B'}, "{var}"},
                                                          {{0x10, 'A', 'B'},
                                                           "\x10"
                                                           "AB"},
                                                          {{0x30AB, 0, 'B'}, "\u30AB"}};
  for (const auto& [units, text] : cases) EXPECT_EQ(text_of_line(units), text);
}

class HandheldData : public testing::Test {
protected:
  std::string dump() {
    // Writes the game as it is now, so later changes to `game` need another call.
    game.Write(folder.path());
    return folder / "NUVO.3ds";
  }

  testkit::WholeGame game;
  testkit::ScratchFolder folder;
};

TEST_F(HandheldData, ComesOutOfTheDump) {
  Nuvo nuvo(dump());
  EXPECT_EQ(nuvo.line("en", kSpeciesNames, 25), "Voltapi");
  EXPECT_EQ(nuvo.line("jak", kItemNames, 535), "\u30ABRed Orb");
  EXPECT_EQ(nuvo.line("de", kMoveDescriptions, 7), "Hits \u20197{var} times.f");
  // The record that this gives for form 2 can itself be passed to `personal`.
  EXPECT_EQ(nuvo.personal(6).record_of_form(2), 810);
  EXPECT_EQ(nuvo.levelup(25).at(0), std::pair(1, 84));
  EXPECT_EQ(nuvo.evolutions(133).size(), 6);
  EXPECT_EQ(nuvo.moves().at(728).id, 728);

  EXPECT_EQ(failure_of([&] { nuvo.lines("xx", kSpeciesNames); }), "unknown text language xx");
  // The second round shows that the failure was not kept as an empty text.
  for (int again = 0; again < 2; ++again) {
    EXPECT_EQ(failure_of([&] { nuvo.lines("en", 0); }),
              "cannot read a/0/3/2 of this dump, which may be damaged (empty GARC slot)");
  }
  for (const int beyond : {-1, 814}) {
    EXPECT_THROW(nuvo.personal(beyond), Fail);
    EXPECT_EQ(
        failure_of([&] { nuvo.line("en", kSpeciesNames, beyond); }),
        base::Fmt("cannot read a/0/3/2 of this dump, which may be damaged (text file 60 has no line %d)", beyond));
  }
}

TEST_F(HandheldData, TellsPackedRecordsFromPlainOnesThatBeginAlike) {
  // The move 0x111 is stored as the bytes 0x11 and 0x01, and 0x11 is also how LZ11 data begins.
  // The first byte alone thus can't tell plain from packed.
  game.levelup[1] = Writer().U16(0x111).U16(0).U16(33).U16(1).U32(0xFFFFFFFF).Take();
  game.levelup[2] = testkit::MakeLz11(game.levelup[1]);
  // Zeros after the packed data must not keep it from being unpacked.
  game.levelup[3] = Writer().Add(game.levelup[2]).Zeros(16).Take();
  // This record is packed: a byte, repeated more often than a record is long.
  game.personal[1] = Writer().U32(0x30303011).U16(0x0140).U32(0x0000FF1F).Zeros(74).Take();
  Nuvo nuvo(dump());
  for (const int record : {1, 2, 3}) EXPECT_THAT(nuvo.levelup(record), ElementsAre(Pair(0, 0x111), Pair(1, 33)));
  // This is the record's own first byte, so the record must come back as it stands. Read as an
  // LZ11 header, its start would promise 0x303030 bytes.
  EXPECT_EQ(nuvo.personal(1).hp, 0x11);
}

TEST_F(HandheldData, RefusesRecordsAndTextsOfAbsurdLengths) {
  game.evolutions[1].resize(5000);
  // Five megabytes exceed the limit of `4 << 20` bytes. Index 3 is French, hence a/0/3/3 below.
  game.texts[3][kItemNames].resize(5 << 20);
  Nuvo nuvo(dump());
  EXPECT_THAT(failure_of([&] { nuvo.evolutions(1); }), testing::HasSubstr("(a species' record is too long)"));
  EXPECT_EQ(failure_of([&] { nuvo.lines("fr", kItemNames); }),
            "cannot read a/0/3/3 of this dump, which may be damaged (text file 40 is too long)");
}

TEST_F(HandheldData, TellsOfAGapInATextFile) {
  testkit::WholeGame::Members& spanish = game.texts[6];
  const auto zero = [](base::Bytes& file, std::size_t start) { std::fill_n(file.begin() + start, 2048, 0); };
  zero(spanish[kItemNames], 0);                                            // the number of lines,
  zero(spanish[kMoveNames], 1024);                                         // the places of some,
  zero(spanish[kMoveDescriptions], spanish[kMoveDescriptions].size() / 2); // and their text
  Nuvo nuvo(dump());
  for (const int file : {kItemNames, kMoveNames, kMoveDescriptions}) {
    // Only the beginning is compared, because the reason in brackets may differ from gap to gap.
    EXPECT_THAT(failure_of([&] { nuvo.lines("es", file); }), StartsWith("cannot read a/0/3/6 of this dump, which may"));
  }
}

TEST_F(HandheldData, GivesIndexEntriesInPlainCharacters) {
  std::vector<std::u16string> lines(807);
  // The expected row shows what is left: a written-out \n becomes a space, runs of white space
  // shrink to one, other backslashes stay, and the two symbols at the end vanish.
  lines[1] = u" a\\nb\\c \r\n\u3000\u00A0d\t\u2640\uE000 ";
  // Nothing readable is left of this line, so the file below has no row 2.
  lines[2] = u" \x10\uF8FF";
  lines[25] = u"\u201Cit\u2019s\u201D\u2014\u00E9\u2026";
  game.texts[2][124] = testkit::MakeTextFile(lines);
  testkit::ScratchFolder out;
  EXPECT_EQ(make_dex_entries(dump(), out / "a/b", {}), 12);
  auto files = out.Files();
  EXPECT_EQ(files["a/b/entries_en_solenne.txt"], "1\ta b\\c d\n25\t\"it's\"-\u00E9...\n");
  EXPECT_THAT(files["a/b/entries_es_lunette.txt"], testing::EndsWith("\n807\tEntry 807 of edition 125... it's\n"));
}

TEST_F(HandheldData, PassesOverUnreadableIndexEntriesButStopsAtAFailedWrite) {
  game.texts[0][124].clear();
  game.texts[2][124] = game.texts[2][kSpeciesNames];
  // A file of running text is refused as well, so the check doesn't only catch short names.
  game.texts[2][125] = testkit::MakeTextFile(std::vector<std::u16string>(806, u"long enough"));
  std::vector<std::string> log;
  // Of the twelve results logged, three are failures: the emptied Japanese file and the two
  // English ones.
  EXPECT_EQ(make_dex_entries(dump(), folder / "out", [&](const std::string& line) { log.push_back(line); }), 9);
  ASSERT_EQ(log.size(), 12);
  log.resize(4);
  EXPECT_THAT(
      log,
      ElementsAre("ja solenne: not found (cannot read a/0/3/0 of this dump, which may be damaged (empty GARC slot))",
                  "ja lunette: 806 texts", "en solenne: entry 124 is not the Zibbdex text",
                  "en lunette: entry 125 is not the Zibbdex text"));

  // Puts a folder where the French file should go, so that opening it for writing fails.
  folder.Write("other/entries_fr_solenne.txt/in_the_way", std::string_view());
  EXPECT_THAT(failure_of([&] { make_dex_entries(dump(), folder / "other", {}); }), StartsWith("cannot write "));
}

} // namespace
} // namespace n3ds
