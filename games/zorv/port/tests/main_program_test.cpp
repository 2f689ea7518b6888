/*
 * Checks which main programs the port accepts, where their tables end up and how the game's kind
 * is reported. Load replaces the state of the whole process, so within a test the order of loads
 * matters. The last test needs a fresh process, because it claims the console's own address range.
 */
#include "games/zorv/port/main_program.h"

#include "games/zorv/data/dol_tables.h"
#include "games/zorv/data/known_discs.h"
#include "platform/disc/dol.h"
#include "platform/memory/memory.h"
#include "testkit/game_files.h"

#include <gmock/gmock.h>

namespace {

// The sentence that refuses the program; empty when it is taken.
std::string Load(const base::Bytes& program) {
  char error[512] = "";
  const bool loaded = PortZORV_LoadDolTables(program.data(), program.size(), error, sizeof error);
  EXPECT_EQ(loaded, std::string(error).empty());
  return error;
}

// Reads the expected bytes straight from the program file by address, independently of the
// loader's copy.
void ExpectTheProgramsTables(const base::Bytes& program) {
  for (const zorv::data::DolTable& table : zorv::data::DolTables()) {
    base::Bytes expected(table.size);
    ASSERT_TRUE(PortDol_Read(program.data(), program.size(), table.address, expected.data(), table.size));
    const auto* loaded = static_cast<const std::uint8_t*>(PortZORV_GetDolTable(table.name));
    ASSERT_NE(loaded, nullptr) << table.name;
    EXPECT_TRUE(std::equal(expected.begin(), expected.end(), loaded)) << table.name;
  }
}

TEST(MainProgram, GivesTheTablesOfTheTwoSupportedGames) {
  EXPECT_EQ(Load(testkit::MainProgram()), "");
  ExpectTheProgramsTables(testkit::MainProgram());
  EXPECT_EQ(reinterpret_cast<std::uintptr_t>(PortZORV_GetDolTable("common_tbl")) % 32, 0U);
  EXPECT_EQ(PortZORV_IsTessiv(), 0);
  EXPECT_FALSE(PortZORV_DolIsLoaded(0x802F4D00, 1)); // not laid out in memory

  EXPECT_EQ(Load(testkit::OtherMainProgram('T')), "");
  EXPECT_EQ(PortZORV_IsTessiv(), 1);

  // A refused program must leave the kind set by the last accepted one.
  EXPECT_THAT(Load(testkit::OtherMainProgram('P')),
              testing::MatchesRegex("This isn't the USA version of Vorling ZORV this port supports \\(main.dol SHA-1 "
                                    "[0-9a-f]+, expected " +
                                    std::string(zorv::data::kOriginalDisc.main_program) + "\\)"));
  EXPECT_EQ(PortZORV_IsTessiv(), 1); // as before
}

TEST(MainProgram, AsksTheProviderForOtherTables) {
  EXPECT_EQ(PortZORV_GetDolTable("of_the_game"), nullptr);
  // Returns the name it was asked for, so comparing pointers shows that the request reached the
  // provider unchanged.
  PortZORV_SetDolTableProvider([](const char* name) -> const void* { return name; });
  const char* name = "of_the_game";
  EXPECT_EQ(PortZORV_GetDolTable(name), name);
  PortZORV_SetDolTableProvider(nullptr);
}

// AddressSanitizer keeps its own data where the console's memory belongs.
#ifndef __SANITIZE_ADDRESS__

TEST(MainProgramDeathTest, LiesInTheConsolesMemoryWhenTheGameRuns) {
  // The child is started anew and runs this test alone, so no table is loaded yet when the first
  // check asks for one.
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  const auto run = [] {
    EXPECT_EQ(PortZORV_GetDolTable("common_tbl"), nullptr);
    // Has to come before the load, which then puts the program at its console addresses instead of
    // in ordinary memory.
    EXPECT_TRUE(PortMem_ReserveMEM1());
    EXPECT_EQ(Load(testkit::MainProgram()), "");
    ExpectTheProgramsTables(testkit::MainProgram());
    EXPECT_EQ(PortZORV_GetDolTable("common_tbl"), reinterpret_cast<void*>(0x80377FC0));

    std::uint32_t bss_start = 0;
    std::uint32_t bss_end = 0;
    std::uint32_t image_end = 0;
    PortZORV_DolImage(&bss_start, &bss_end, &image_end);
    EXPECT_EQ(bss_start, 0x8040AF00U);
    EXPECT_EQ(bss_end, 0x804EA640U);
    EXPECT_EQ(image_end, bss_end);
    EXPECT_EQ(PortZORV_ArenaLo(), 0x80502660U);

    EXPECT_TRUE(PortZORV_DolIsLoaded(0x802F4D00, 0x116200));
    // 0x802F4D00 + 0x116200 = 0x8040AF00, where the cleared memory starts, so one more byte is no
    // longer loaded data.
    EXPECT_FALSE(PortZORV_DolIsLoaded(0x802F4D00, 0x116201));
    EXPECT_FALSE(PortZORV_DolIsLoaded(0x804E0000, 4)); // cleared, not loaded
    std::exit(testing::Test::HasFailure() ? 1 : 0);
  };
  EXPECT_EXIT(run(), testing::ExitedWithCode(0), "^$");
}

#endif

} // namespace
