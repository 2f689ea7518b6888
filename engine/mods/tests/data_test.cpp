/*
 * Checks three small parts that other code builds on: how ReadDataField takes a number out of a
 * row's bytes, how a catalogue finds a table by name, and how a LoadResult turns its messages and
 * active mods into text. Each test fills the structures by hand and needs no files.
 */
#include "engine/mods/load.h"

#include <gmock/gmock.h>

namespace engine::mods {
namespace {

DataField Field(std::uint8_t width, std::uint32_t offset) {
  DataField field;
  field.width = width;
  field.offset = offset;
  return field;
}

TEST(DataFields, AreReadFromTheRow) {
  const base::Bytes row = {0x12, 0x34, 0x56, 0x78, 0x9A, 0xBC, 0xDE, 0xF0};
  EXPECT_EQ(ReadDataField(row, Field(2, 1), 0), 0x3456u);
  // Without a stride the values lie one width apart: 1 + 2 * 2 = 5, so bytes 5 and 6 are read.
  EXPECT_EQ(ReadDataField(row, Field(2, 1), 2), 0xBCDEu);
  // A field of 8 bytes gives its low 32 bits.
  EXPECT_EQ(ReadDataField(row, Field(8, 0), 0), 0x9ABCDEF0u);
  // The field starts behind the row's last byte and reads as 0.
  EXPECT_EQ(ReadDataField(row, Field(4, 8), 0), 0u);
  DataField bits = Field(1, 0);
  bits.stride = 3;
  bits.bit_offset = 4;
  bits.bit_count = 3;
  // Value 1 is at byte 3, which is 0x78; shifted right by 4 and cut to 3 bits, that is 7.
  EXPECT_EQ(ReadDataField(row, bits, 1), 7u);
}

TEST(DataCatalog, FindsTablesByEveryName) {
  DataCatalog catalog;
  catalog.tables.resize(2);
  catalog.tables[0].name = "waza_data";
  catalog.tables[0].other_names = {"moves", "Other"};
  catalog.tables[1].name = "other";
  EXPECT_EQ(catalog.FindTable("MOVES"), &catalog.tables[0]);
  // A table's own name goes before another table's second name, even one that comes earlier in the
  // list.
  EXPECT_EQ(catalog.FindTable("Other"), &catalog.tables[1]);
  EXPECT_EQ(catalog.FindTable("x"), nullptr);
  EXPECT_EQ(NameKey("Mr. Moss é-2"), "mrmossé2");
}

TEST(LoadResult, ReportsWarningsAlone) {
  LoadResult result;
  result.messages = {{Message::Note, "note"}};
  EXPECT_FALSE(result.HasWarnings());
  EXPECT_EQ(result.Report() + result.ReportCapped(5), "");

  result.messages.push_back({Message::Warning, std::string(240, 'a')});
  result.messages.push_back({Message::Problem, std::string(241, 'b')});
  result.messages.push_back({Message::Warning, "c"});
  EXPECT_EQ(result.Report(), std::string(240, 'a') + "\n\n" + std::string(241, 'b') + "\n\nc");
  // A message may have 240 characters here, so the one with 241 is cut to 237 and three dots.
  EXPECT_EQ(result.ReportCapped(2),
            std::string(240, 'a') + "\n\n" + std::string(237, 'b') + "...\n\n... and 1 more (see the log)");
  EXPECT_EQ(result.ReportCapped(0), "\n\n... and 3 more (see the log)");
  EXPECT_EQ(result.ReportCapped(3), std::string(240, 'a') + "\n\n" + std::string(237, 'b') + "...\n\nc");

  result.active.resize(2);
  result.active[0].id = "a";
  result.active[1].id = "b";
  result.active[1].version = "1.2";
  EXPECT_EQ(result.ActiveText(), "a, b 1.2");
}

} // namespace
} // namespace engine::mods
