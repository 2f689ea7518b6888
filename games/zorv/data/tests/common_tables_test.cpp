/*
 * Checks the table descriptions by themselves, with no disc. They must pass DataTable_Validate,
 * have the expected row sizes, and carry names that RelGlobals lists, since FindModuleTables can't
 * find a table otherwise.
 */
#include "games/zorv/data/common_tables.h"

#include <gmock/gmock.h>

namespace zorv::data {
namespace {

TEST(CommonTables, DescribeEveryByteOfTheConsolesRows) {
  for (const DataTableDesc* table : DescribedTables()) {
    char error[160] = "";
    EXPECT_TRUE(DataTable_Validate(table, error, sizeof(error))) << error;
  }
  // Adding or removing a description means changing this number.
  EXPECT_EQ(DescribedTables().size(), 69U);
}

TEST(CommonTables, RowsWithPointersGrow) {
  std::map<std::string, std::uint32_t> grown;
  for (const DataTableDesc* table : DescribedTables()) {
    // Collects the tables whose rows differ in size between pc_size and gc_size. A table missing
    // from the expected ones fails the test as much as a wrong size.
    if (table->pc_size != table->gc_size) grown[table->name] = table->pc_size;
  }
  EXPECT_THAT(grown, testing::UnorderedElementsAre(
                         testing::Pair("snd_data", 16), testing::Pair("flag_level", 16), testing::Pair("floordata", 88),
                         testing::Pair("esabadata", 32), testing::Pair("esabavorlingdata_E1_top", 16),
                         testing::Pair("esabavorlingdata_E2_top", 16), testing::Pair("esabavorlingdata_E3_top", 16),
                         testing::Pair("esabavorlingdata_EX_top", 16), testing::Pair("table_res", 8)));
}

TEST(CommonTables, EveryDescribedTableIsAnnounced) {
  std::map<std::string_view, std::uint32_t> addresses;
  for (const RelGlobal& global : RelGlobals()) addresses[global.name] = global.address;
  // The map keeps one entry per name, so 156, from runs of 18, 136 and 2, also shows that no name
  // stands twice.
  EXPECT_EQ(addresses.size(), 156U);
  EXPECT_EQ(addresses["zokusei_data"], 0x804E87CCU);
  EXPECT_EQ(addresses["table_res_number"], 0x804E8818U);
  EXPECT_EQ(addresses["vorling_data"], 0x804EA638U);
  for (const DataTableDesc* table : DescribedTables()) EXPECT_TRUE(addresses.contains(table->name)) << table->name;
}

} // namespace
} // namespace zorv::data
