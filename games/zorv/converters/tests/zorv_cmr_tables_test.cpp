/*
 * Tests the reader of the game's tables on made-up disc images: rows and names while a second disc
 * is the active one, the refusal of discs that can't serve, and reads that fail halfway. Each test
 * writes its images into the fixture's scratch folder and opens them from there. The last test
 * fails the read at one step after another and compares how each run ended.
 */
#include "games/zorv/converters/zorv_cmr_tables.h"

#include "engine/formats/cmr/fail.h"
#include "platform/disc/disc_lease.h"
#include "testkit/converters/discs.h"
#include "testkit/interrupt.h"
#include "testkit/scratch.h"

#include <gmock/gmock.h>

namespace {

using testing::Contains;
using testing::Not;
using testing::Pair;

struct ZorvCmrTables : testing::Test {
  std::unique_ptr<cmr::DiscSource> Open(const testkit::Disc& disc, const char* name = "game.iso") {
    EXPECT_FALSE(testkit::MakeDiscImage(disc).Write(folder / name));
    return cmr::open_disc_image(folder / name);
  }

  testkit::ScratchFolder folder;
  // The lease stands after the folder, so it is released before the folder is removed.
  const port_disc::DiscLease lease = port_disc::DiscLease::Take();
};

TEST_F(ZorvCmrTables, GiveRowsAndNamesWhileAnotherDiscIsRead) {
  const auto game = Open(testkit::ConverterGameDisc({}));
  const auto other = Open({.game_id = "RWNE01"}, "other.iso");
  const auto tables = cmr_make_zorv_tables(*game);
  // From here on the second disc is the active one, so row() must switch back before it reads.
  other->activate();

  std::string name;
  std::vector<cmr::ZorvField> fields;
  ASSERT_TRUE(tables->row("story_trainers", 0, name, fields));
  ASSERT_TRUE(tables->row("VORLING_data", 414, name, fields));
  EXPECT_FALSE(tables->row("vorling_data", 415, name, fields));
  EXPECT_FALSE(tables->row("no_table", 0, name, fields));
  // The two failed calls above must leave the name and fields of row 414 alone.
  EXPECT_EQ(name, "Mon0446");
  EXPECT_EQ(fields.front().name, "growDataId");
  // 414 % 17 is 6, so both elements of the field hold 6.
  EXPECT_THAT(fields, Contains(cmr::ZorvField{"zokuseiDataId", {414 % 17, 414 % 17}}));
  EXPECT_EQ(cmr::port_machine_moves(*tables).size(), 58U);

  EXPECT_THAT(tables->names("move"), Contains(Pair(354, "Move0354")));
  EXPECT_THAT(tables->names("move"), Not(Contains(Pair(testing::_, ""))));
  EXPECT_THAT([&] { tables->names("Move"); }, testing::ThrowsMessage<cmr::Fail>("ZORV has no name list Move"));
}

TEST_F(ZorvCmrTables, RefuseAnotherProgramAndADiscWithoutTables) {
  testkit::Disc without_files = testkit::ConverterGameDisc({});
  without_files.files.clear();
  for (const testkit::Disc& disc : {testkit::Disc(), without_files}) {
    try {
      // Both images share the scratch folder, so each gets a file name of its own.
      cmr_make_zorv_tables(*Open(disc, disc.main_dol == without_files.main_dol ? "bare.iso" : "other.iso"));
      ADD_FAILURE();
    } catch (const cmr::Fail& failure) {
      EXPECT_THAT(failure.what(),
                  testing::MatchesRegex("The ZORV disc's tables cannot be read: .+ .the disc image may be damaged."));
      EXPECT_EQ(failure.code, cmr::kFaultyData) << "the disc is the right one";
    }
  }
}

TEST_F(ZorvCmrTables, NeverTakeAFailedReadForAMissingTable) {
  EXPECT_FALSE(testkit::MakeDiscImage(testkit::ConverterGameDisc({})).Write(folder / "game.iso"));
  const auto make = [&] {
    try {
      cmr_make_zorv_tables(*cmr::open_disc_image(folder / "game.iso"));
      // The outcome goes into a file, which keep_end reads back after each run.
      folder.Write("end", "made");
    } catch (const cmr::Fail& failure) {
      folder.Write("end", failure.what());
    }
  };
  std::vector<std::string> ends;
  const auto keep_end = [&] {
    std::error_code error;
    ends.push_back(base::ReadTextFile(folder / "end", 1000, error).value_or(""));
  };
  if (InterruptAtEveryStep(
          testkit::Interruption::kBadSector, [] {}, make, keep_end) < 0) {
    GTEST_SKIP() << "processes can't be traced here";
  }
  // Each() also holds for an empty list, so the number of ends has to be checked as well.
  EXPECT_GT(ends.size(), 10U);
  // The last run gets through and is taken off the list; every run before it must name the drive's
  // error and not a missing table.
  EXPECT_EQ(ends.back(), "made");
  ends.pop_back();
  EXPECT_THAT(ends, testing::Each(testing::HasSubstr("input/output error")));
}

} // namespace
