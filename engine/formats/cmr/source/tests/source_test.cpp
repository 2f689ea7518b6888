#include "engine/formats/cmr/fail.h"
#include "engine/formats/cmr/source/disc_source.h"
#include "engine/formats/cmr/source/fsys_members.h"
#include "engine/formats/cmr/source/names.h"
#include "engine/formats/cmr/tests/failure.h"
#include "engine/formats/fsys_write.h"
#include "platform/disc/disc.h"
#include "testkit/disc.h"
#include "testkit/scratch.h"

#include <gmock/gmock.h>

#include <climits>

namespace cmr {
namespace {

using base::Bytes;
namespace fs = std::filesystem;
using namespace testing;

Bytes lzss(std::uint32_t size, const Bytes& stream) {
  Bytes bytes = {'L', 'Z', 'S', 'S'};
  for (int shift = 24; shift >= 0; shift -= 8) bytes.push_back(static_cast<std::uint8_t>(size >> shift));
  bytes.resize(16);
  bytes.insert(bytes.end(), stream.begin(), stream.end());
  return bytes;
}

TEST(FsysMembers, ListsAndExtractsPlainPackedAndCutMembers) {
  Bytes text;
  for (unsigned i = 0; i < 20000; ++i) text.push_back(static_cast<std::uint8_t>(i * i / 977 % 23));
  const engine::formats::FsysMember members[] = {
      engine::formats::Packed({.id = 0x12341E00, .type = 15, .name = "first", .stored = text}),
      {.type = 9, .name = "second", .full_name = "second.gtx", .stored = {1, 2, 3, 4}}};
  Bytes archive = engine::formats::MakeFsys(7, members);

  const std::vector<FsysEntry> entries = fsys_entries(archive);
  ASSERT_THAT(entries, ElementsAre(FieldsAre(0, 0x1234, _, text.size(), _, 15, true, "", "first"),
                                   FieldsAre(1, 0, _, 4, _, 9, false, "second.gtx", "second")));
  EXPECT_EQ(fsys_extract(archive, entries[0]), text);
  archive.resize(entries[1].offset + 2);
  EXPECT_THAT(fsys_extract(archive, entries[1]), ElementsAre(1, 2));
  archive.resize(entries[1].offset - 1);
  EXPECT_THAT(fsys_extract(archive, entries[1]), IsEmpty());

  archive.resize(std::string(archive.begin(), archive.end()).find("first") + 3);
  EXPECT_THROW(fsys_entries(archive), std::runtime_error);
  archive.resize(8);
  EXPECT_EQ(failure_of([&] { fsys_entries(archive); }), "unpack_from requires a buffer of at least 16 bytes");
  EXPECT_EQ(failure_of([&] { fsys_entries(text); }), "not an FSYS archive");
  EXPECT_THAT(fsys_entries({}), IsEmpty());
}

TEST(FsysMembers, UnpacksWhatIsThereAndBelievesNoHugeSize) {
  // The stream has a literal, a copy that repeats it, and a copy from the part of the ring that nothing has written.
  EXPECT_THAT(lzss_unpack(lzss(7, {0x01, 9, 0xEE, 0xF0, 0x00, 0x0F})), ElementsAre(9, 9, 9, 9, 0, 0, 0));
  EXPECT_THAT(lzss_unpack(lzss(10, {0xFF, 1, 2, 3, 4, 5, 6, 7, 8})), ElementsAre(1, 2, 3, 4, 5, 6, 7, 8, 0, 0));
  EXPECT_EQ(failure_of([] { lzss_unpack(lzss(4, {0x01, 9, 0xEE})); }), "index out of range");
  EXPECT_THAT(failure_of([] { lzss_unpack(lzss(0xFFFFFFFF, {})); }), HasSubstr("more memory"));
  EXPECT_THAT(lzss_unpack(Bytes(20, 1)), IsEmpty());
}

TEST(DiscSource, ImagesTakeTurnsAtTheOneDisc) {
  const testkit::ScratchFolder folder;
  testkit::MakeDiscImage({.game_id = "RWNE01", .files = {{"a/x", {1}}}}).Write(folder / "one.iso");
  testkit::MakeDiscImage({.files = {{"y", {2, 2}}}}).Write(folder / "two.iso");
  const auto one = open_disc_image(folder / "one.iso");
  const auto two = open_disc_image(folder / "two.iso", "no file ");

  EXPECT_THAT(one->files(), ElementsAre(Pair("a/x", 1)));
  EXPECT_THAT(one->read("a/x"), ElementsAre(1));
  EXPECT_THAT(two->read("y"), ElementsAre(2, 2));
  EXPECT_EQ(failure_of([&] { one->read("y"); }), "read y: the Clash Meridian disc image has no such file");
  EXPECT_EQ(failure_of([&] { two->read("a/x"); }), "no file a/x");
  one->activate();
  EXPECT_EQ(PortDisc_GameId(), one->game_id());
  EXPECT_THAT(two->main_dol_sha1(), MatchesRegex("[0-9a-f]{40}"));

  folder.Write("one.iso", "no disc");
  EXPECT_THAT(failure_of([&] { one->read("a/x"); }),
              AllOf(StartsWith("cannot open the disc again: "), HasSubstr(folder / "one.iso")));
  EXPECT_THAT([&] { open_disc_image(folder / "one.iso"); },
              Throws<Fail>(AllOf(Field(&Fail::code, 2),
                                 Property(&Fail::what, HasSubstr("one.iso cannot be read as a disc image (")))));
  EXPECT_THAT(two->read("y"), ElementsAre(2, 2));
}

TEST(DiscSource, TellsAMissingFileFromAnImageThatIsCutShort) {
  const testkit::ScratchFolder folder;
  const testkit::DiscImage image = testkit::MakeDiscImage({.files = {{"y", {2, 2}}}});
  image.Write(folder / "cut.iso");
  fs::resize_file(folder / "cut.iso", image.offsets.at("y") + 1);
  const auto disc = open_disc_image(folder / "cut.iso", "no file ");
  EXPECT_EQ(failure_of([&] { disc->read("x"); }), "no file x");
  EXPECT_EQ(failure_of([&] { disc->read("Y"); }),
            "read Y: the ZORV disc image is damaged, or was copied only in part (the file reaches beyond the disc)");
}

TEST(DiscSource, AFolderGivesOnlyItsOwnFiles) {
  const testkit::ScratchFolder folder;
  folder.Write("source/models/a.pkx", "abc");
  const std::string secret = folder.Write("secret", "x");
  const auto source = open_source_folder(folder / "source/");
  EXPECT_THAT(source->files(), ElementsAre(Pair("models/a.pkx", 3)));
  EXPECT_THAT(source->read("models/a.pkx"), SizeIs(3));
  for (const std::string name : {"models", "missing", "models/../../secret", secret.c_str()}) {
    EXPECT_THAT(failure_of([&] { source->read(name); }), StartsWith("read " + name + ": the Gen 4 source folder is"));
  }
}

TEST(Names, NumbersOfAnyLength) {
  EXPECT_EQ(leading_number(" +387.fsys"), 387);
  EXPECT_EQ(leading_number("x1"), 0);
  EXPECT_EQ(leading_number("4294967683"), INT_MAX);
  EXPECT_EQ(leading_number("-99999999999999999999999999"), INT_MIN);
}

} // namespace
} // namespace cmr
