/*
 * Builds dumps, archives, text files and packed streams in memory, damages chosen words or
 * lengths, and checks either what the readers give back or the sentence they fail with. Tests that
 * need a file on disk go through one fixture, whose scratch folder holds it under a fixed name;
 * the tests of text, LZ11 and packages hand their bytes straight to the decoders. Many
 * expectations rest on exact offsets and sizes in what the testkit builds, so a change to its
 * layout must be followed here.
 */
#include "engine/formats/cmr/tests/failure.h"
#include "engine/formats/n3ds/dump/detect.h"
#include "engine/formats/n3ds/dump/garc.h"
#include "engine/formats/n3ds/dump/packing.h"
#include "engine/formats/n3ds/fail.h"
#include "testkit/handheld/creature.h"
#include "testkit/handheld_dump.h"
#include "testkit/scratch.h"

#include <gmock/gmock.h>

#include <ctime>

namespace n3ds {
namespace {

using base::Bytes;
using cmr::failure_of;
using namespace testkit;
using testing::ElementsAre;
using testing::HasSubstr;

// Takes the bytes by value, so one sound original can serve for many damaged copies. All four
// bytes at the offset are replaced, little-endian, also where the field there is narrower.
Bytes with(Bytes bytes, std::size_t offset, std::uint32_t word) {
  EXPECT_TRUE(base::PutNumber<std::endian::little>(bytes, offset, word));
  return bytes;
}

class HandheldDump : public testing::Test {
protected:
  RomFs open(const Bytes& dump) { return open_dump(folder_.Write("dump", dump).string()); }
  Garc archive(const Bytes& bytes) { return Garc(ByteFile(folder_.Write("archive", bytes).string()), 0); }
  RomFs open_in_full_length(const Bytes& dump) {
    InFullLength(dump).Write(folder_ / "dump");
    return open_dump(folder_ / "dump");
  }
  static Bytes cartridge(const Bytes& file_system) { return MakeCartridgeDump({.file_system = file_system}); }

  ScratchFolder folder_;
};

TEST_F(HandheldDump, BothKindsGiveTheirFiles) {
  // The last name is given as the single byte 0xE9 and asked for as "é" below, so names outside
  // ASCII are covered too.
  const HandheldGame game{.file_system =
                              MakeHandheldFileSystem({{"a/b/c", {{1, 2, 3}}}, {"a/d", {{4}}}, {"\xE9", {{5}}}})};
  // In the download an entry with index 2 and one that isn't present stand before the default one,
  // so neither the order nor gaps in the list may matter.
  for (const Bytes& dump :
       {MakeCartridgeDump(game),
        MakeDownloadDump({.game = game, .contents = {{.index = 2}, {.index = 1, .present = false}, {}}})}) {
    const RomFs rom = open(dump);
    EXPECT_EQ(rom.product_code, "CTR-P-H5TA");
    EXPECT_THAT(rom.read("a/b/c"), ElementsAre(1, 2, 3));
    EXPECT_THAT(rom.read("a/d"), ElementsAre(4));
    EXPECT_THAT(rom.read("é"), ElementsAre(5));
    // "a" exists, but as a folder, and only files have paths here.
    EXPECT_EQ(failure_of([&] { rom.read("a"); }), "no such file in the RomFS: a");
  }
}

TEST_F(HandheldDump, OneThatEndsTooEarlyIsRefusedAndATrimmedOneIsNot) {
  const HandheldGame game{.file_system = MakeHandheldFileSystem({{"a/b", {Bytes(5000)}}, {"a/c", {Bytes(1)}}})};
  for (const Bytes& dump : {MakeCartridgeDump(game), MakeDownloadDump({.game = game})}) {
    const auto cut = [&](std::size_t missing) { return Bytes(dump.begin(), dump.end() - std::ptrdiff_t(missing)); };
    // The last file has a single byte, with 15 bytes of padding behind it. Those may be missing;
    // the 16th missing byte is the file's own.
    EXPECT_EQ(open(cut(15)).read("a/c").size(), 1U);
    const std::size_t in_the_last_file = 16, between_the_files = 100, in_the_file_table = 5060, in_the_headers = 9000;
    for (const std::size_t missing : {in_the_last_file, between_the_files, in_the_file_table, in_the_headers}) {
      EXPECT_THAT(failure_of([&] { open(cut(missing)); }), HasSubstr("looks cut short or damaged")) << missing;
    }
  }
}

TEST_F(HandheldDump, WhatCannotBeUsedIsRefusedWithItsReason) {
  const Bytes files = MakeHandheldFileSystem({{"a/b", {}}});
  // The root's entry has 24 bytes and no name, so the entry of "a" starts at 24. That one has 24
  // bytes and a name of 2, padded to 4, which makes 28; the entry of "b" follows.
  const std::size_t folder = kHandheldFolderTable + 24, file = folder + 28;
  // It ends with 202 characters, which are 101 folders inside each other.
  std::string deep;
  while (deep.size() <= 200) deep += "a/";
  const char* damaged = "its file table can't be read.";
  // In a folder's entry, +4 is the next sibling, +8 the first child folder and +12 the first file.
  // So "a" becomes its own sibling, then the parent of the root, then points far outside the
  // table, and last the file becomes its own sibling: a reader that followed these links blindly
  // would never end. The two sizes of 1 << 63 add up to 0 in 64 bits, so a plain sum would seem to
  // fit.
  const std::pair<Bytes, const char*> cases[] = {
      {Bytes(600), "(not NCSD)."},
      {with(MakeCartridgeDump(), 0x120, 0), "(not NCCH)."},
      {MakeCartridgeDump({.encrypted = true}), "this dump is encrypted"},
      {cartridge({}), "not IVFC"},
      {with(MakeDownloadDump(), 4, 1), "not a 3DS game file"},
      {MakeDownloadDump({.contents = {{.encrypted = true}}}), "this .cia is encrypted"},
      {MakeDownloadDump({.title_kind = 0x40001}), "title id is 0004000100000000"},
      {MakeDownloadDump({.contents = {{.index = 1, .size = 1ULL << 63}, {.index = 2, .size = 1ULL << 63}, {}}}),
       ".cia looks cut short"},
      {cartridge(with(files, folder + 4, 24)), damaged},
      {cartridge(with(files, folder + 8, 0)), damaged},
      {cartridge(with(files, folder + 12, 1000)), damaged},
      {cartridge(with(files, file + 4, 0)), damaged},
      {cartridge(MakeHandheldFileSystem({{deep + "b", {}}})), damaged},
      {cartridge(MakeHandheldFileSystem({{std::string(1025, 'a'), {}}})), damaged},
  };
  for (const auto& [dump, sentence] : cases) {
    // The exception is caught by hand because its code is checked as well as its text. One of
    // another type leaves the loop and fails the test.
    try {
      open(dump);
      ADD_FAILURE() << sentence;
    } catch (const Fail& fail) {
      EXPECT_THAT(fail.what(), HasSubstr(sentence));
      EXPECT_EQ(fail.code, 2);
    }
  }
  EXPECT_THAT(failure_of([&] { open_dump(folder_.path().string()); }), HasSubstr("cannot open "));
}

TEST_F(HandheldDump, ArchivesHaveSlotsAndLimits) {
  constexpr std::size_t kCount = 52, kMask = 56, kLength = 68;
  const Bytes bytes = MakeGarc({{7, 8}, {}});
  // The mask has one bit for each slot. 0b100 moves the only file of member 0 from slot 0 to slot
  // 2, so slot 1 is empty, while slot 32 can't exist in a mask of 32 bits.
  const Garc garc = archive(with(bytes, kMask, 0b100));
  EXPECT_THAT(garc.read(0, 2), ElementsAre(7, 8));
  EXPECT_EQ(garc.nsub(1), 0);
  EXPECT_EQ(failure_of([&] { garc.read(0, 1); }), "empty GARC slot");
  EXPECT_THROW(garc.read(2), std::out_of_range);
  EXPECT_THROW(garc.read(0, 32), std::out_of_range);
  EXPECT_EQ(failure_of([&] { archive(with(bytes, kCount, 65536)); }), "GARC with too many files");
  // Eight slots are claimed, more than the table has entries for.
  EXPECT_EQ(failure_of([&] { archive(with(bytes, kMask, 0xFF)); }), "GARC file table cut short");
  EXPECT_EQ(failure_of([&] { archive(with(bytes, kMask, 0)); }), "GARC file table damaged");
  EXPECT_EQ(failure_of([&] { archive(with(bytes, kLength, 0xFFFFFFFF)).read(0); }), "GARC member too large");
}

TEST_F(HandheldDump, ArchivesAndTheTextKeyAreFoundByShape) {
  HandheldFiles files = HandheldGameFiles({});
  // These two are no archives, and the search must pass over them.
  files["a/0/0/0"] = files["a/0/3/0"] = {{1, 2, 3}};
  const Detected found = detect(open_in_full_length(cartridge(MakeHandheldFileSystem(files))));
  EXPECT_THAT((std::array{found.models, found.personal, found.levelup, found.text}),
              ElementsAre("a/0/9/4", "a/0/1/7", "a/0/1/3", "a/0/3/2"));
  EXPECT_EQ(found.text_key, (TextKey{0x5679, 0x1235, 5}));

  // With the models emptied and the text gone, the message must name both and nothing else.
  files["a/0/9/4"].claimed_size = 0;
  files.erase("a/0/3/2");
  EXPECT_THAT(failure_of([&] { detect(open_in_full_length(cartridge(MakeHandheldFileSystem(files)))); }),
              HasSubstr("could not find models, text (is"));
}

TEST_F(HandheldDump, ArchivesThatUnpackToVeryMuchAreLookedAtQuickly) {
  // A size of 0 in the first three bytes means that the next four hold it: 0x07000000, which is
  // 112 MiB and so just below kLargestMember. The last 0 is a flag byte that announces eight plain
  // bytes.
  Bytes swelling = {0x11, 0, 0, 0, 0, 0, 0, 7, 0};
  swelling.resize(swelling.size() + 8);
  for (int reference = 0; reference < 2000; ++reference) {
    if (reference % 8 == 0) swelling.push_back(0xFF);
    // Each reference repeats the byte before it 65535 + 273 = 65808 times. 2000 of them give over
    // 131 million bytes, enough for the 117 million that the header promises.
    swelling.insert(swelling.end(), {0x1F, 0xFF, 0xF0, 0});
  }
  std::vector<Bytes> members(700);
  members[25] = swelling;
  HandheldFiles files = HandheldGameFiles({});
  for (int copy = 0; copy < 100; ++copy) files["a/0/0/" + std::to_string(copy)] = {MakeGarc(members)};
  const RomFs rom = open_in_full_length(cartridge(MakeHandheldFileSystem(files)));

  // This clock counts processor time, so waiting for other programs shouldn't count. Unpacking
  // that member in all 100 archives would give about 11 GiB.
  const std::clock_t start = std::clock();
  EXPECT_EQ(detect(rom).personal, "a/0/1/7");
  EXPECT_LT(std::clock() - start, 10 * CLOCKS_PER_SEC);
}

TEST(HandheldText, ZerosAreLeftOutAndLinesMayNotOverlap) {
  const TextKey key{0x5679, 0x1235, 5};
  // The length 3 is needed, as the literal would otherwise end at its inner 0.
  Bytes file = MakeTextFile({std::u16string(u"a\0カ", 3), u"", std::u16string(99, u'x')});
  EXPECT_THAT(decode_text_units(file, key), ElementsAre(U"aカ", U"", std::u32string(99, U'x')));
  // 24 is the length of the first line. 100 units from its start still lie in the file, but
  // together with the last line they are more than the file can hold.
  EXPECT_THROW(decode_text_units(with(file, 24, 100), key), Fail);
  file.pop_back();
  EXPECT_THROW(decode_text_units(file, key), std::out_of_range);
}

TEST(Lz11, ReferencesOfAllThreeLengths) {
  // The size is 0x139 = 313. After two plain bytes come references of 3 + 1 = 4, 1 + 17 = 18 and
  // 16 + 273 = 289 bytes, all from 2 bytes back.
  const Bytes stream = {0x11, 0,    0, 0,    0x39, 1, 0,    0,    0b00111000, 'a',
                        'b',  0x30, 1, 0x00, 0x10, 1, 0x10, 0x01, 0x00,       1};
  Bytes expected;
  while (expected.size() < 2 + 4 + 18 + 289) expected.push_back(expected.size() % 2 == 0 ? 'a' : 'b');
  EXPECT_EQ(lz11(stream), expected);
  // 13 bytes end right behind the first reference. It would give 4 bytes, but the limit of 3 stops
  // it after one.
  EXPECT_THAT(lz11(std::span(stream).first(13), 3), ElementsAre('a', 'b', 'a'));
}

TEST(Lz11, WhatIsNoSoundStreamStaysAsItIs) {
  const std::pair<Bytes, const char*> cases[] = {
      {{0x10, 1, 0, 0}, "not LZ11"},
      {{0x11, 0, 0, 0, 1}, "LZ11 short"},
      {{0x11, 9, 0, 0, 0, 1}, "LZ11 ran past its input"},
      {{0x11, 9, 0, 0, 0x80, 0x20, 0}, "LZ11 back reference before the start"},
      {{0x11, 0, 0, 0, 0, 0, 0, 0xFF}, "LZ11 data too large"}};
  for (const auto& damaged : cases) {
    EXPECT_EQ(failure_of([&] { lz11(damaged.first); }), damaged.second);
    EXPECT_EQ(lz11_maybe(damaged.first), damaged.first);
  }
}

TEST(PcPackage, ADamagedOneIsNotAnEmptyOne) {
  bool ok = false;
  const std::vector<Bytes> pieces = {{1, 2, 3, 4}, {}};
  EXPECT_EQ(pc_split(MakePcPackage(pieces)), pieces);
  // The list is empty in both cases, so only `ok` tells a package without pieces from a damaged
  // one.
  EXPECT_TRUE(pc_split(MakePcPackage({}), &ok).empty() && ok);
  EXPECT_TRUE(pc_split(with(MakePcPackage(pieces), 12, 99), &ok).empty() && !ok);
}

} // namespace
} // namespace n3ds
