/*
 * Checks how a common module turns into tables of this computer, from small modules built by hand
 * up to one loaded from a disc image. The fixture's Convert runs the conversion and keeps the
 * tables and the log, which the tests then read through Entry, Count and Number. Rows of mods, the
 * creature pack and the main program's map are settings of the whole process, so a test sets them
 * before it converts and the fixture clears them afterwards. RoomPeopleTest adds a reader that
 * follows the console addresses of a room's people list.
 */
#include "games/zorv/port/common_module.h"

#include "games/zorv/data/common_tables.h"
#include "games/zorv/port/main_program.h"
#include "platform/disc/disc.h"
#include "platform/disc/overlay.h"
#include "platform/memory/memory.h"
#include "testkit/common_module.h"
#include "testkit/game_disc.h"
#include "testkit/game_files.h"
#include "testkit/rel.h"
#include "testkit/scratch.h"

#include <gmock/gmock.h>

#include <cstring>

namespace {

using testing::HasSubstr;
using testing::IsEmpty;

// Finds the console address of a game variable, which a module's prolog needs to announce a table.
// An unknown name throws, so a misspelt table fails the test instead of vanishing from the module.
std::uint32_t VariableOf(std::string_view name) {
  for (const zorv::data::RelGlobal& global : zorv::data::RelGlobals()) {
    if (global.name == name) return global.address;
  }
  throw std::invalid_argument(std::string(name));
}

class CommonModuleTest : public testing::Test {
protected:
  // These settings outlive the fixture; left in place, they would change the modules of later
  // tests. The species hook and the script block sink aren't cleared here, so the tests that set
  // them clear them.
  void TearDown() override {
    PortZORV_SetAddedRows(nullptr, 0);
    PortZORV_SetExtraRows(nullptr, 0);
    PortZORV_SetModernType(0, 0, 0, 0, 0);
    PortZORV_SetMainProgramMap(nullptr, 0);
  }

  // The sentence that refuses the module; empty when it is converted.
  std::string Convert(const base::Bytes& module) {
    char error[512] = "";
    // Captures the log of this one call, so `log_` describes the latest conversion. Captures of
    // stderr can't be nested, so a test must not call Convert while it has one of its own open.
    testing::internal::CaptureStderr();
    const bool converted = PortZORV_ConvertCommonRel(module.data(), module.size(), &tables_, error, sizeof error);
    log_ = testing::internal::GetCapturedStderr();
    // Holds for all tests that use this method: a refusal comes with a sentence, and a success
    // leaves the buffer empty.
    EXPECT_EQ(converted, std::string(error).empty());
    return error;
  }

  // Throws for a missing table, so a test ends there instead of reading through a null pointer.
  const ZORVCommonTable& Entry(std::string_view name) const {
    for (const ZORVCommonTable& entry : std::span(tables_.entries, tables_.count)) {
      if (entry.name == name) return entry;
    }
    throw std::invalid_argument("no entry " + std::string(name));
  }
  std::uint32_t Count(const std::string& table) const {
    return *static_cast<const std::uint32_t*>(Entry(table + "_number").rows);
  }

  // A number as the game reads it.
  template <typename T>
  T Number(std::string_view table, std::size_t row, std::size_t offset) const {
    // Steps by the size of the converted record, so `offset` is one in this computer's layout, not
    // in the console's. Neither the row nor the offset is checked against the table's length.
    const std::uint32_t size = zorv::data::FindDescribedTable(table)->pc_size;
    T value;
    std::memcpy(&value, static_cast<const std::uint8_t*>(Entry(table).rows) + row * size + offset, sizeof value);
    return value;
  }

  ZORVCommonTables tables_;
  std::string log_;
};

// Converts a whole module and looks at single numbers of several widths, at a pointer, and at the
// counts that the game asks for. Without a map of the main program, the function address in
// floordata stays the console's own.
TEST_F(CommonModuleTest, BecomesRecordsOfThisComputer) {
  testkit::CommonModule module;
  module.Set("vorling_data", 1, "height", 0x1234);
  module.Set("vorling_data", 2, "cgData.zibbbodyId", 0x12345678, 1);
  module.Resize("item_data_index", 500);
  ASSERT_EQ(Convert(module.Make()), "");
  EXPECT_THAT(log_, IsEmpty()); // above all not that game data lies in ordinary memory

  EXPECT_EQ(tables_.count, 156U);
  EXPECT_EQ(tables_.store_count, 156);
  // The shortcut for the species must point at the same records as the table's entry, or the two
  // could drift apart when the table is replaced.
  EXPECT_EQ(tables_.species_rows, Entry("vorling_data").rows);
  EXPECT_EQ(tables_.species_count, 3U);
  EXPECT_EQ(Number<std::uint16_t>("vorling_data", 1, 8), 0x1234);
  EXPECT_EQ(Number<std::uint32_t>("vorling_data", 2, 288), 0x12345678U);
  EXPECT_EQ(Number<std::uint32_t>("floordata", 0, 48), 0x80003100U); // a function of the main program

  std::uint32_t species = 0;
  std::uint32_t moves = 0;
  std::uint32_t items = 0;
  ASSERT_TRUE(PortZORV_CommonTableCounts(&species, &moves, &items));
  EXPECT_THAT(std::vector({species, moves, items}), testing::ElementsAre(3, 375, 500));
}

// A table without a description still gets an entry, but its memory can't be read: touching it
// ends the program with a message naming the table and the byte.
TEST_F(CommonModuleTest, StopsAProgramThatUsesATableWithoutADescription) {
  // This style starts the test program anew for the child and runs the test up to the statement,
  // so the conversion happens there as well.
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  ASSERT_EQ(Convert(testkit::CommonModule().Make()), "");
  const ZORVCommonTable& berries = Entry("kinomiData");
  EXPECT_EQ(berries.filled, 0);
  // The volatile read must stay even though its value is dropped; otherwise the compiler could
  // remove the access that has to fail.
  EXPECT_DEATH(static_cast<void>(static_cast<volatile std::uint8_t*>(berries.rows)[5]),
               "The game used the data table 'kinomiData' \\(byte 5\\), which the port doesn't convert yet");
  // Other faults go to whoever handled them before.
  EXPECT_DEATH(static_cast<void>(*reinterpret_cast<volatile std::uint8_t*>(16)), testing::Not(HasSubstr("data table")));
}

// A module that only announces some places of its one data section.
base::Bytes SmallModule(base::Bytes data, const std::vector<std::pair<const char*, std::uint32_t>>& places,
                        const std::vector<RelReloc>& relocs = {}) {
  testkit::Rel rel;
  const std::uint8_t section = rel.AddSection(std::move(data));
  std::vector<RelPrologStore> stores;
  // Writes one store per place, as if the prolog put that place's address into the game's
  // variable. Names may repeat, which a test below uses to get too many stores.
  for (const auto& [name, offset] : places) stores.push_back({VariableOf(name), 1, section, offset, 0});
  rel.relocs = relocs;
  testkit::AddProlog(rel, stores);
  return testkit::MakeRel(rel);
}

// Without a number variable, a table's length comes from the space up to the next announced table,
// or up to the section's end for the last one. An incomplete row at the end is dropped.
TEST_F(CommonModuleTest, CountsRowsUpToTheNextTable) {
  const base::Bytes data(47, 1);
  ASSERT_EQ(Convert(SmallModule(data, {{"message_se", 4}, {"esabavorlingdata_E1", 17}})), "");
  EXPECT_EQ(Number<std::uint16_t>("message_se", 2, 2), 0x0101); // 13 bytes hold three rows of 4
  EXPECT_EQ(Number<std::uint32_t>("esabavorlingdata_E1", 1, 8), 0x01010101U);
  EXPECT_EQ(tables_.species_rows, nullptr);

  // A module that announces no tables is converted to nothing and isn't an error.
  ASSERT_EQ(Convert(SmallModule(data, {})), "");
  EXPECT_EQ(tables_.count, 0U);
}

TEST_F(CommonModuleTest, RefusesModulesThatLieAboutTheirTables) {
  // The section has 64 bytes. Its first word, used as a count of 4-byte rows, makes 0x100000004
  // bytes, which cut to 32 bits would be 4 and seem to fit.
  const base::Bytes data = base::BigEndianWriter().U32(0x40000001).Zeros(60).Take();
  EXPECT_EQ(Convert(data), "common_rel is not a valid REL module");
  EXPECT_EQ(Convert(SmallModule(data, {{"message_se_number", 0}, {"message_se", 4}})),
            "message_se runs past the end of the module");
  // Here the start is already outside, so the check can't rely on the row count alone.
  EXPECT_EQ(Convert(SmallModule(data, {{"message_se", 0xFFFFFFF0}})), "message_se runs past the end of the module");
  // A count takes four bytes: one at 62 would need bytes 62 to 65, but the last byte is 63.
  EXPECT_EQ(Convert(SmallModule(data, {{"message_se_number", 62}})), "message_se_number points outside the module");
  const std::vector<std::pair<const char*, std::uint32_t>> too_many(257, {"message_se", 4});
  EXPECT_EQ(Convert(SmallModule(data, too_many)),
            "the module stores into a table variable in a way the port doesn't expect");
  // Eight bytes of 1 make two words of 0x01010101. No relocation covers them, so neither can
  // become a pointer, and both are counted.
  EXPECT_EQ(Convert(SmallModule(base::Bytes(8, 1), {{"table_res", 0}})),
            "table_res: 2 address fields hold values that aren't addresses (description doesn't match the data)");
}

// Tests both sides of the map's end: the part starts at 0x80003000 and has 16 bytes, so 0x8000300F
// is byte 15 and 0x80003010 is the first address outside. With a map set, an address it doesn't
// hold is an error and isn't used as it is.
TEST_F(CommonModuleTest, FindsTheMainProgramThroughItsMap) {
  std::array<std::uint8_t, 16> memory{};
  const ZORVMainMapEntry map = {0x80003000, 0x10, memory.data()};
  PortZORV_SetMainProgramMap(&map, 1);
  const auto module = [](std::uint32_t address) {
    // The relocation is against module 0, so its addend is the main program's address itself.
    return SmallModule(base::Bytes(4), {{"table_res", 0}}, {{0, 1, 1, 0, 0, address}});
  };
  ASSERT_EQ(Convert(module(0x8000300F)), "");
  EXPECT_EQ(Number<const void*>("table_res", 0, 0), &memory[15]);
  EXPECT_THAT(Convert(module(0x80003010)), HasSubstr("table_res: 1 address fields"));
}

// The result points at `bytes` and at the name without copying them, so both must outlive it; a
// temporary buffer would leave it dangling.
ZORVAddedRow Row(const char* table, std::uint32_t number, std::uint32_t entry, const base::Bytes& bytes,
                 std::uint32_t copy_of = 0) {
  return {table, number, entry, copy_of, bytes.data(), bytes.size()};
}

// Adds rows to several tables at once and checks what new rows take from the mod and what from the
// disc's row they copy. Numbers come from the mod's bytes; addresses come from the copied row,
// since a mod can't know them.
TEST_F(CommonModuleTest, GrowsByTheRowsOfDataMods) {
  // Static, because a lambda that becomes a plain function pointer can't capture a local variable.
  static std::uint32_t sHookCount = 0;
  PortZORV_SetSpeciesRowsHook([](void*, std::uint32_t count) { sHookCount = count; });
  const base::Bytes species(292, 7);
  const base::Bytes flag(6, 1);
  const base::Bytes item(40); // its functions have no address of their own
  const base::Bytes room(64);
  // The two flag rows come in reverse order, and the result has to be the same. For items, the
  // number is the game's id and the entry is the row: id 900 leads to row 4 and id 2 to row 3.
  const std::vector<ZORVAddedRow> rows = {
      Row("vorling_data", 3, 3, species),      Row("flag_data", 4, 4, flag),       Row("flag_data", 3, 3, flag),
      Row("item_data_prime", 900, 4, item, 2), Row("item_data_prime", 2, 3, item), Row("floordata", 3, 3, room, 0),
      Row("floor_zone", 0, 0, flag),
  };
  PortZORV_SetAddedRows(rows.data(), rows.size());
  testkit::CommonModule module;
  module.Resize("item_data_index", 500);
  module.Set("item_data_index", 499, "value", 1);
  ASSERT_EQ(Convert(module.Make()), "");
  // The fixture doesn't clear the hook, so it must go before a later test converts species.
  PortZORV_SetSpeciesRowsHook(nullptr);

  EXPECT_THAT(log_, HasSubstr("[mods] vorling_data grown: 3 -> 4 rows\n"));
  // The highest added id is 900, so the index needs ids 0 to 900, which makes 901. Ids between the
  // old end and 900 hold 0.
  EXPECT_THAT(log_, HasSubstr("[mods] item_data_index grown: 500 -> 901 ids\n"));
  EXPECT_EQ(tables_.species_count, 4U);
  EXPECT_EQ(sHookCount, 4U);
  EXPECT_EQ(Number<std::uint16_t>("vorling_data", 3, 8), 0x0707);
  EXPECT_EQ(Count("flag_data"), 5U);
  EXPECT_EQ(Number<std::uint16_t>("flag_data", 5, 2), 0); // one more, empty
  EXPECT_EQ(Number<std::uint16_t>("item_data_index", 499, 0), 1);
  EXPECT_EQ(Number<std::uint16_t>("item_data_index", 500, 0), 0);
  EXPECT_EQ(Number<std::uint16_t>("item_data_index", 900, 0), 4);
  // An id inside the old index is redirected to the added row too.
  EXPECT_EQ(Number<std::uint16_t>("item_data_index", 2, 0), 3);
  EXPECT_EQ(Number<std::uint32_t>("item_data_prime", 4, 28), 0x80003100U); // that of the copied row
  EXPECT_EQ(Number<void*>("floordata", 3, 8), Number<void*>("floordata", 0, 8));

  // Now no number lies beyond the index: the game must find the items all the same.
  const std::vector<ZORVAddedRow> low = {Row("item_data_prime", 2, 3, item)};
  PortZORV_SetAddedRows(low.data(), low.size());
  ASSERT_EQ(Convert(module.Make()), "");
  EXPECT_EQ(Count("item_data_index"), 500U);
  EXPECT_EQ(Number<std::uint16_t>("item_data_index", 2, 0), 3);
}

// Walks through the refusals one row at a time. Added rows have to follow the table's last row
// without a gap, have the console's row size, and copy a row the disc has.
TEST_F(CommonModuleTest, RefusesRowsThatDontFitItsTables) {
  const base::Bytes flag(6);
  const base::Bytes sound(12);
  const struct {
    ZORVAddedRow row;
    const char* problem;
  } cases[] = {
      {Row("shopData", 3, 3, flag), "data mods add rows to shopData, which the port can't grow"},
      {Row("flag_data", 4, 4, flag), "a mod's story flags start at flag 4, but the game's flag table has 3 rows"},
      {Row("snd_file", 5, 5, sound),
       "the cries of added species start at row 5 of snd_file, but the game's table has 3 rows"},
      {Row("waza_data", 375, 375, flag),
       "a row added to waza_data has the wrong size or copies a row that isn't the disc's"},
      {Row("flag_data", 3, 3, flag, 3),
       "a row added to flag_data has the wrong size or copies a row that isn't the disc's"},
  };
  const base::Bytes module = testkit::CommonModule().Make();
  for (const auto& wanted : cases) {
    PortZORV_SetAddedRows(&wanted.row, 1);
    EXPECT_EQ(Convert(module), wanted.problem);
  }
  // The same row was refused above; with this small module it must not stop the conversion.
  PortZORV_SetAddedRows(&cases[0].row, 1);
  EXPECT_EQ(Convert(SmallModule(base::Bytes(8), {{"shopData", 0}})), ""); // not the game's module
}

// A group adds `count` rows, which start as copies of a disc row, or as zeros when `copy_of` is
// -1, and then get the patches. A row of -1 means the next free one; another number has to be
// exactly that next row.
TEST_F(CommonModuleTest, GrowsByTheRowsOfTheCreaturePack) {
  // Two patches of offset, width and value: byte 0 becomes 0x55, and the two bytes from 2 on
  // become 0x1234.
  const std::uint32_t patches[] = {0, 1, 0x55, 2, 2, 0x1234};
  // The first group makes rows 3 and 4 from row 1, so the last group's row 5 is the next one. The
  // unknown table in between is logged and skipped.
  const ZORVExtraRow groups[] = {
      {"fight_type_data", -1, 2, 1, patches, 1},
      {"no_such_table", -1, 1, 0, nullptr, 0},
      {"fight_type_data", 5, 1, -1, patches, 2},
  };
  PortZORV_SetExtraRows(groups, std::size(groups));
  PortZORV_SetModernType(1, 0x77, 0x1111, 0x2222, 0x33333333);
  testkit::CommonModule module;
  module.Resize("zokusei_data", 18);
  module.Set("zokusei_data", 16, "wazaJoutai", 0x4444, 17);
  module.Set("fight_type_data", 1, "name", 0x66);
  // A second run that started from the grown table would log 6 rows as the old count, not 3.
  for (int run = 0; run < 2; ++run) { // each from the disc's rows
    ASSERT_EQ(Convert(module.Make()), "");
    EXPECT_THAT(log_, HasSubstr("[gen4] fight_type_data grown: 3 -> 6 rows\n"));
    EXPECT_THAT(log_, HasSubstr("[gen4] no_such_table: not among this module's tables, no rows added here\n"));
    EXPECT_EQ(Number<std::uint8_t>("fight_type_data", 4, 0), 0x55);
    // The name comes from the copied row 1, as the patches of that group don't touch it; row 5
    // starts empty and has none.
    EXPECT_EQ(Number<std::uint32_t>("fight_type_data", 4, 4), 0x66U);
    EXPECT_EQ(Number<std::uint32_t>("fight_type_data", 5, 4), 0U);
    EXPECT_EQ(Count("zokusei_data"), 19U);
    EXPECT_EQ(Number<std::uint8_t>("zokusei_data", 18, 0), 0x77);
    EXPECT_EQ(Number<std::uint32_t>("zokusei_data", 18, 8), 0x33333333U);
    // Nothing in the settings holds this value: it was set in the disc's row 16 and has to be
    // carried over to the new row 18.
    EXPECT_EQ(Number<std::uint16_t>("zokusei_data", 18, 46), 0x4444);
  }

  // A width of 3 is refused even though its bytes lie inside the row. The other patch would write
  // bytes 6 to 9, past the row's end.
  const std::uint32_t odd_width[] = {0, 3, 1};
  const std::uint32_t outside[] = {6, 4, 1};
  const struct {
    ZORVExtraRow row;
    const char* problem;
  } cases[] = {
      {{"fight_type_data", 4, 1, 0, nullptr, 0},
       "the Gen 4 pack adds a row 4 to fight_type_data, but the disc's table has 3 rows (next expected 3)"},
      {{"fight_type_data", -1, 1, 3, nullptr, 0},
       "the Gen 4 pack copies a row of fight_type_data that isn't the disc's"},
      {{"fight_type_data", -1, 1, 0, odd_width, 1}, "the Gen 4 pack sets bytes outside a row of fight_type_data"},
      {{"fight_type_data", -1, 1, 0, outside, 1}, "the Gen 4 pack sets bytes outside a row of fight_type_data"},
      {{"kinomiData", -1, 1, 0, nullptr, 0}, "the Gen 4 pack adds rows to kinomiData, which the port can't grow"},
  };
  for (const auto& wanted : cases) {
    PortZORV_SetExtraRows(&wanted.row, 1);
    EXPECT_EQ(Convert(module.Make()), wanted.problem);
  }
}

// The record above a list of wild creatures has the addresses of the list's count and of its rows.
TEST_F(CommonModuleTest, TellsTheRecordAboveAGrownListOfWildCreatures) {
  const ZORVExtraRow more = {"esabavorlingdata_E1", -1, 2, 0, nullptr, 0};
  PortZORV_SetExtraRows(&more, 1);
  base::Bytes data(24);
  // Makes the big-endian count in the first four bytes 1, so the list has one row, from byte 4 up
  // to the record at 16.
  data[3] = 1;
  // The record's first word gets the address `head` of the count and its second the address 4 of
  // the rows.
  const auto module = [&](std::uint32_t head) {
    return SmallModule(data,
                       {{"esabavorlingdata_E1_number", 0}, {"esabavorlingdata_E1", 4}, {"esabavorlingdata_E1_top", 16}},
                       {{1, 1, 1, 1, 16, head}, {1, 1, 1, 1, 20, 4}});
  };
  // Growing by two moves the rows to new memory. Both pointers of the record must follow, and the
  // count read through it must be 1 + 2 = 3.
  ASSERT_EQ(Convert(module(0)), "");
  EXPECT_EQ(Number<void*>("esabavorlingdata_E1_top", 0, 8), Entry("esabavorlingdata_E1").rows);
  EXPECT_EQ(*Number<std::uint32_t*>("esabavorlingdata_E1_top", 0, 0), 3U);
  // A count at 21 would need bytes 21 to 24 of a section that ends at 23. The converter must cope
  // with that without reading it.
  ASSERT_EQ(Convert(module(21)), ""); // the count would reach beyond the module
}

// Reads people lists, which stay in the console's form: big-endian words, with addresses of 32
// bits. That works as long as the game's data lies below 4 GiB.
class RoomPeopleTest : public CommonModuleTest {
protected:
  // Reads the list as the game walks through it.
  base::Bytes PeopleOf(std::size_t room) const {
    // The room's record points to a word with the header's address; the header holds the address
    // of the count and then that of the rows. A person takes 36 bytes.
    const auto* header = At(Word(Number<const std::uint8_t*>("floordata", room, 16)));
    const std::uint32_t count = Word(At(Word(header)));
    const std::uint8_t* rows = At(Word(header + 4));
    return {rows, rows + std::size_t{count} * 36};
  }

private:
  static const std::uint8_t* At(std::uint32_t address) {
    return reinterpret_cast<const std::uint8_t*>(std::uintptr_t{address});
  }
  static std::uint32_t Word(const std::uint8_t* at) { return base::BigEndian({at, 4}).U32(0); }
};

// For people, `number` is the place in the room's list where the mod's people start and `entry` is
// the room, counted from 0, while the log counts floors from 1. Several rows for one room end up
// in one list.
TEST_F(RoomPeopleTest, JoinThoseOfTheRoom) {
  const base::Bytes one(36, 0xE4);
  const base::Bytes crowd(36 * 38, 0xE4);
  const std::vector<ZORVAddedRow> rows = {
      Row("floor_chars", 2, 0, one),   // the room has two
      Row("floor_chars", 4, 0, one),   // joins the list made for the one before
      Row("floor_chars", 0, 1, one),   // the room has no list
      Row("floor_chars", 1, 2, crowd), // the room's list is empty
  };
  PortZORV_SetAddedRows(rows.data(), rows.size());
  testkit::CommonModule module;
  // Two chests belong to floor 3 and one to floor 1, so the warning for floor 3 must count two.
  for (std::uint32_t chest = 0; chest < 2; ++chest) module.Set("floor_tresure_list", chest, "angle..flagB", 3, 1);
  module.Set("floor_tresure_list", 2, "angle..flagB", 1, 1);
  ASSERT_EQ(Convert(module.Make()), "");
  EXPECT_EQ(PeopleOf(0).size(), 5U * 36);
  // The mod fills places 2 and 4; place 3 gets a filler record that isn't all zero.
  EXPECT_EQ(PeopleOf(0)[3 * 36], 0x24); // between the two
  EXPECT_EQ(PeopleOf(0)[4 * 36], 0xE4);
  EXPECT_EQ(PeopleOf(1), one);
  EXPECT_THAT(log_, HasSubstr("[mods] floor 1: 5 people in the list (1 of the mod, from #4)\n"));
  EXPECT_THAT(log_,
              HasSubstr("[mods] floor 3: WARNING 38 people that load on entry + 2 chests = 40 of the game's pool"));
  EXPECT_THAT(log_, testing::Not(HasSubstr("floor 1: WARNING")));

  const ZORVAddedRow early = Row("floor_chars", 1, 0, one);
  PortZORV_SetAddedRows(&early, 1);
  // Starting at 1 would overwrite the second of the room's own two people.
  EXPECT_EQ(Convert(module.Make()), "a room already has 2 people; a mod's people start at 1");
  // With `copy_of` set to 1, the mod's people replace the room's list instead of joining it, so
  // starting at 0 is allowed.
  const ZORVAddedRow instead = Row("floor_chars", 0, 0, one, 1);
  PortZORV_SetAddedRows(&instead, 1);
  EXPECT_EQ(Convert(module.Make()), "");
  EXPECT_EQ(PeopleOf(0), one);
  // 70 bytes are not a multiple of 36.
  const base::Bytes odd(70);
  const ZORVAddedRow uneven = Row("floor_chars", 0, 0, odd);
  PortZORV_SetAddedRows(&uneven, 1);
  EXPECT_EQ(Convert(module.Make()), "a mod's people list for a room does not fit the room table");
}

// Makes a module with one room; `words` are those from the first word behind `chars` on.
base::Bytes ModuleWithRoom(const std::vector<std::uint32_t>& words, const std::vector<RelReloc>& relocs) {
  base::BigEndianWriter data;
  // Lays out the count at 0, the room's 64 bytes from 4 on and 12 bytes for vorling_data from 68
  // on, so the words start at 80. The relocations in the tests count on these places.
  data.U32(1).Zeros(64).Zeros(12);
  for (const std::uint32_t word : words) data.U32(word);
  // Makes the room's field at byte 12 point to the first word, at 80.
  std::vector<RelReloc> all = {{1, 1, 1, 1, 4 + 12, 80}};
  all.insert(all.end(), relocs.begin(), relocs.end());
  return SmallModule(data.Take(), {{"floordata_number", 0}, {"floordata", 4}, {"vorling_data", 68}}, all);
}

// A broken chain of addresses must not be followed: the conversion succeeds, and the log says that
// the room's own people weren't read. The sound chain goes from 80 to the header at 84, then to
// the count at 92 and the rows at 96.
TEST_F(RoomPeopleTest, OfADamagedListAreLeftAlone) {
  const base::Bytes one(36, 0xE4);
  const ZORVAddedRow row = Row("floor_chars", 5, 0, one);
  PortZORV_SetAddedRows(&row, 1);
  const RelReloc header = {1, 1, 1, 1, 80, 84};
  const RelReloc count = {1, 1, 1, 1, 84, 92};
  const RelReloc rows = {1, 1, 1, 1, 88, 96};
  const std::vector<base::Bytes> damaged = {
      ModuleWithRoom({0x12345678, 0, 0, 0}, {}),                                 // an address of nowhere
      ModuleWithRoom({0, 0x00010000, 0, 0}, {header}),                           // no relocation for the count
      ModuleWithRoom({0, 0, 0, 0x07000000}, {header, count, rows}),              // more people than the module holds
      ModuleWithRoom({0, 0, 0, 1}, {{0, 1, 1, 0, 80, 0x80003100}, count, rows}), // of the main program
  };
  for (const base::Bytes& module : damaged) {
    ASSERT_EQ(Convert(module), "");
    EXPECT_THAT(log_, HasSubstr("its own people list holds no PC addresses here"));
  }
  // The rows' address 96 is the section's end, which is fine for a count of 0. A mod that starts
  // at place 5 then makes a list of 6.
  ASSERT_EQ(Convert(ModuleWithRoom({0, 0, 0, 0}, {header, count, rows})), "");
  EXPECT_EQ(PeopleOf(0).size(), 6U * 36);
}

// Tools go on where no address below 4 GiB is free; only the rooms' own people can't be read then.
TEST_F(RoomPeopleTest, AreLeftAloneInOrdinaryMemory) {
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  const auto run = [&] {
    // Set inside the child, so the tests that follow still get memory below 4 GiB.
    setenv("PORT_TEST_NO_LOW_MEMORY", "1", 1);
    const base::Bytes one(36, 0xE4);
    // The first row would join the room's own list, which can't be read here; the second replaces
    // the list and needs nothing from it.
    const std::vector<ZORVAddedRow> rows = {Row("floor_chars", 2, 0, one), Row("floor_chars", 0, 0, one, 1)};
    PortZORV_SetAddedRows(rows.data(), rows.size());
    EXPECT_EQ(Convert(testkit::CommonModule().Make()), "");
    EXPECT_EQ(*static_cast<const std::uint8_t*>(Entry("kinomiData").rows), 0); // isn't guarded
    // Convert has captured the log, so it must be printed again for the parent to match it.
    std::fputs(log_.c_str(), stderr);
    // Failed expectations in the child don't reach the parent by themselves; the exit code carries
    // them.
    std::exit(testing::Test::HasFailure() ? 1 : 0);
  };
  EXPECT_EXIT(run(), testing::ExitedWithCode(0),
              "^\\[platform/sdk\\] .* uses ordinary memory for game data\n"
              "\\[mods\\] floor 1: its own people list holds no PC addresses here .*\n"
              "\\[mods\\] floor 1: 1 people in the list \\(1 of the mod, from #0\\)\n$");
}

// Goes from a disc image through the archive to the tables. The added row and the overlay affect
// the normal load, while the load of the original ignores both.
TEST_F(CommonModuleTest, ComesFromTheDiscWithOrWithoutMods) {
  const testkit::ScratchFolder folder;
  const auto image = folder / "game.iso";
  ASSERT_FALSE(testkit::MakeDiscImage(testkit::GameDisc()).Write(image));
  char error[512] = "";
  ASSERT_TRUE(PortDisc_Open(image.c_str(), error, sizeof error)) << error;
  testing::internal::CaptureStderr();
  EXPECT_TRUE(PortZORV_LoadCommonRel(&tables_, error, sizeof error)) << error;
  const std::uint32_t count = tables_.species_count;
  const base::Bytes species(292);
  const ZORVAddedRow row = Row("vorling_data", count, count, species);
  PortZORV_SetAddedRows(&row, 1);
  EXPECT_TRUE(PortZORV_LoadCommonRel(&tables_, error, sizeof error)) << error;
  EXPECT_EQ(tables_.species_count, count + 1);

  // A three-byte file hides the disc's archive, so a load that respects overlays finds no module
  // in it.
  const PortDiscOverlayFile broken = {"common.fsys", nullptr, "mod", 3};
  ASSERT_TRUE(PortDisc_SetOverlay(&broken, 1));
  EXPECT_TRUE(PortZORV_LoadCommonRelOriginal(&tables_, error, sizeof error)) << error;
  EXPECT_EQ(tables_.species_count, count);
  EXPECT_FALSE(PortZORV_LoadCommonRel(&tables_, error, sizeof error));
  EXPECT_STREQ(error, "common.fsys has no common_rel entry");

  PortDisc_SetOverlay(nullptr, 0);
  PortDisc_Close();
  EXPECT_FALSE(PortZORV_LoadCommonRel(&tables_, error, sizeof error));
  EXPECT_STREQ(error, "common.fsys not found on the disc");
  // Ends the capture begun above and drops its text.
  testing::internal::GetCapturedStderr();
}

// The derived game writes plain console addresses into its items and reads the module where the console has it.
TEST_F(CommonModuleTest, ServesTheDerivedGame) {
  static base::Bytes sImage;
  const auto load = [](const base::Bytes& program) {
    char error[512];
    return PortZORV_LoadDolTables(program.data(), program.size(), error, sizeof error);
  };
  // Makes the port treat the game as the derived one, which switches on the image for the scripts.
  ASSERT_TRUE(load(testkit::OtherMainProgram('T')));
  std::array<std::uint8_t, 16> memory{};
  // With this map, 0x80123456 belongs to no known part and is stored as null; without a map it
  // would be kept as it is.
  const ZORVMainMapEntry map = {0x80003000, 0x10, memory.data()};
  PortZORV_SetMainProgramMap(&map, 1);
  PortZORV_SetScriptBlockSink([](std::uint32_t address, std::uint8_t* bytes, std::uint32_t size) {
    EXPECT_EQ(address, 0x80B18DC0U);
    sImage.assign(bytes, bytes + size);
    // The sink received ownership of the buffer, so it frees it after copying.
    std::free(bytes);
  });
  base::BigEndianWriter data;
  // Byte 0 serves as the count of both tables. The item's row runs from 4 to 43, which puts the
  // unknown address at 4 + 0x1C = 32; the slot at 44 is relocated to point at byte 8.
  data.U32(1).Zeros(28).U32(0x80123456).U32(0x80B9AB08).Zeros(4).U32(0).Zeros(292);
  const base::Bytes module =
      SmallModule(data.Take(), {{"vorling_data_number", 0}, {"item_data_prime_number", 0}, {"item_data_prime", 4}},
                  {{1, 1, 1, 1, 44, 8}});
  EXPECT_EQ(Convert(module), "");
  PortZORV_SetScriptBlockSink(nullptr);
  // The kind of game holds for the whole process, so later tests need the original program back.
  EXPECT_TRUE(load(testkit::MainProgram()));

  EXPECT_THAT(log_, HasSubstr("[tessiv] item_data_prime entry at module offset 0x4 field +0x1C: 0x80123456 is not an "
                              "address the port knows; stored as NULL\n"));
  EXPECT_THAT(log_, HasSubstr("[tessiv] common.rel mapped at 80B18DC0"));
  EXPECT_EQ(Number<std::uint32_t>("item_data_prime", 0, 28), 0U);
  ASSERT_EQ(sImage.size(), module.size());
  // The low bits of a REL section's offset are flags and have to be masked off.
  const std::uint32_t section = base::BigEndian(module).U32(0x48) & ~3U;
  EXPECT_EQ(base::BigEndian(sImage).U32(section + 44), 0x80B18DC0 + section + 8);
}

} // namespace
