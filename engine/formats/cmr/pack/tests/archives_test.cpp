/*
 * Builds archives in memory with MakeFsys, reads them back with pack_fsys_group and
 * pack_read_members, and checks the result or the text of the failure. The damaged inputs are made
 * from a good archive, by cutting it short or overwriting numbers in it. The last test treats the
 * list of archives likewise: it is extended once as it stands and once with a false number in its
 * head.
 */
#include "engine/formats/cmr/pack/archives.h"

#include "engine/formats/archive_list.h"
#include "engine/formats/cmr/tests/failure.h"
#include "testkit/game_data.h"
#include "testkit/noise.h"

#include <gmock/gmock.h>

namespace cmr {
namespace {

using engine::formats::FsysMember;
using engine::formats::MakeFsys;

TEST(PackArchives, MembersComeBackAsTheyAreStored) {
  const FsysMember members[] = {
      {.id = 0x12342800, .type = 20, .name = "plain", .stored = testkit::Noise(33)},
      engine::formats::Packed({.id = 0x56782A00, .type = 21, .name = "packed", .stored = base::Bytes(5000, 7)}),
      {.name = "empty"},
  };
  // The comparison covers the whole archive byte for byte, so a changed order, id, type or name
  // would show, as would a packed member that came back unpacked.
  const base::Bytes archive = MakeFsys(1966, members);
  EXPECT_EQ(MakeFsys(pack_fsys_group(archive), pack_read_members(archive)), archive);
}

TEST(PackArchives, DamagedOnesAreRefused) {
  const FsysMember member = {.name = "m", .stored = base::Bytes(100)};
  const base::Bytes archive = MakeFsys(1, {&member, 1});
  // Drops the last of the member's 100 bytes, which start at 0x100, and leaves what lies before
  // them whole.
  const base::ByteView cut = std::span(archive).first(0x100 + 99);
  EXPECT_EQ(failure_of([&] { pack_read_members(cut); }), "an archive member runs past the end");
  EXPECT_EQ(failure_of([&] { pack_read_members(cut, "a.fsys"); }), "a.fsys: a member runs past the end");
  EXPECT_EQ(failure_of([&] { pack_read_members(cut.first(0x42)); }), "pack: file too short");
  EXPECT_EQ(failure_of([&] { pack_fsys_group(cut.first(11)); }), "pack: file too short");
}

TEST(PackArchives, MembersThatShareTheirBytesCannotFillTheMemory) {
  std::vector<FsysMember> members(100);
  members[0].stored.resize(1 << 20);
  base::Bytes archive = MakeFsys(1, members);
  const std::uint32_t first_record = base::BigEndian(archive).U32(0x60);
  // Points every record at the first, so that an archive of about 1 MiB claims 100 members of 1
  // MiB each.
  for (std::uint32_t i = 1; i < members.size(); ++i)
    base::PutNumber<std::endian::big>(archive, 0x60 + 4 * i, first_record);
  EXPECT_THAT(failure_of([&] { pack_read_members(archive); }), testing::HasSubstr("more memory"));
}

TEST(PackArchives, TheListGetsMoreArchivesUnlessItLiesAboutItsSize) {
  namespace toc = engine::formats::toc;
  base::Bytes list = testkit::ArchiveList();
  toc::Toc extended;
  ASSERT_TRUE(toc::Read(pack_extend_toc(list, {{4000, "pkx_g4_a"}}), extended));
  EXPECT_EQ(toc::ArchiveName(extended, 4000), "pkx_g4_a");
  EXPECT_EQ(toc::ArchiveName(extended, 301), "M1_lab");

  base::PutNumber<std::endian::big>(list, 8, 0x10000000U);
  EXPECT_EQ(failure_of([&] { pack_extend_toc(list, {}); }), "pack: file too short");
}

} // namespace
} // namespace cmr
