/*
 * Exercises the description of a data table and the conversion of big-endian console records into
 * native structs. Problem feeds small descriptions to the validator, while the other tests share
 * kTable, which maps the 21 bytes made by ConsoleRecord to Record. Places plays the part of the
 * relocation lookup during conversion. The layout in kFields, the writer in ConsoleRecord and the
 * size in kTable have to change together.
 */
#include "engine/formats/data_table.h"

#include "base/bytes.h"

#include <gmock/gmock.h>

namespace {

using base::Bytes;

// Says what is wrong with a description of these fields, or nothing.
std::string Problem(std::uint32_t gc_size, const std::vector<DataFieldDesc>& fields) {
  const DataTableDesc table = {"items", gc_size, 64, fields.data(), static_cast<std::uint32_t>(fields.size())};
  char error[160] = "";
  const bool valid = DataTable_Validate(&table, error, sizeof(error));
  // Also holds the validator to writing a text exactly when it refuses a table.
  EXPECT_EQ(valid, *error == '\0') << error;
  return error;
}

TEST(DataTable, ChecksThatEveryByteIsDescribedOnce) {
  const DataFieldDesc word = {"word", kDataFieldU32, 1, 0, 0, 0, 0};
  // A field with a count of 0 takes no bytes, so its offsets outside the entry don't matter.
  EXPECT_EQ(Problem(4, {word, {"unused", kDataFieldU32, 0, 99, 99, 0, 0}}), "");
  EXPECT_EQ(Problem(6, {word, {"byte", kDataFieldU8, 1, 4, 4, 0, 0}}),
            "items: byte 0x5 of the GameCube entry isn't described");
  EXPECT_EQ(Problem(4, {word, {"again", kDataFieldU8, 1, 3, 4, 0, 0}}),
            "items: byte 0x3 is described twice (field again)");
  // The elements lie at 4, 6 and 8, and the last one would need byte 9 of a 9-byte entry.
  EXPECT_EQ(Problem(9, {word, {"halves", kDataFieldU16, 3, 4, 4, 0, 0}}),
            "items: field halves[2] lies outside the entry");
  // Here the native side is too small: 61 + 4 is 65, but the entry has 64 bytes.
  EXPECT_EQ(Problem(4, {{"word", kDataFieldU32, 1, 0, 61, 0, 0}}), "items: field word[0] lies outside the entry");
}

// The order differs from the console's, so a conversion that merely copied along would fail.
struct Record {
  std::uint64_t wide;
  void* address;
  std::uint32_t word;
  std::uint32_t short_address;
  std::uint16_t halves[2];
  std::uint8_t byte;
};

// The halves are 3 bytes apart on the console, at 16 and 19, with the single byte between them at
// 18.
constexpr DataFieldDesc kFields[] = {
    {"address", kDataFieldAddress, 1, 0, offsetof(Record, address), 0, 0},
    {"short_address", kDataFieldAddress32, 1, 4, offsetof(Record, short_address), 0, 0},
    {"word", kDataFieldU32, 1, 8, offsetof(Record, word), 0, 0},
    {"wide", kDataFieldU32As64, 1, 12, offsetof(Record, wide), 0, 0},
    {"halves", kDataFieldU16, 2, 16, offsetof(Record, halves), 3, 0},
    {"byte", kDataFieldU8, 1, 18, offsetof(Record, byte), 0, 0},
};
constexpr DataTableDesc kTable = {"records", 21, sizeof(Record), kFields, 6};

Bytes ConsoleRecord(std::uint32_t address, std::uint32_t short_address) {
  return base::BigEndianWriter()
      .U32(address)
      .U32(short_address)
      .U32(0x01020304)
      .U32(0x80000001)
      .U16(0x0506)
      .U8(7)
      .U16(0x0809)
      .Take();
}

// Answers for relocations at the places that it holds.
struct Places {
  std::vector<std::pair<std::uint32_t, std::uintptr_t>> places;

  // Returns 1 for a resolved address, -1 for a place that is listed with address 0, and 0 where
  // there is no relocation.
  static long Resolve(void* context, std::uint32_t record_offset, std::uint32_t field_offset, void** pointer) {
    for (const auto& [place, address] : static_cast<Places*>(context)->places) {
      if (place != record_offset + field_offset) continue;
      *pointer = reinterpret_cast<void*>(address);
      return address != 0 ? 1 : -1;
    }
    return 0;
  }
};

TEST(DataTable, ConvertsNumbersAndResolvesAddresses) {
  char error[160];
  ASSERT_TRUE(DataTable_Validate(&kTable, error, sizeof(error))) << error;
  Bytes records = ConsoleRecord(0, 0);
  const Bytes second = ConsoleRecord(0, 0);
  records.insert(records.end(), second.begin(), second.end());

  constexpr std::uintptr_t kHigh = 0x100000010;
  // The first record starts at 100, so these are the two addresses of the second record, at 121
  // and 125. The first record has none and must get a null pointer without being counted as a
  // problem.
  Places places = {{{100 + 21, kHigh}, {100 + 21 + 4, 0x2000}}};
  Record out[2];
  auto* out_bytes = reinterpret_cast<std::uint8_t*>(out);
  EXPECT_EQ(DataTable_Convert(&kTable, records.data(), 100, 2, out_bytes, Places::Resolve, &places), 0U);
  EXPECT_EQ(out[0].address, nullptr);
  EXPECT_EQ(out[1].address, reinterpret_cast<void*>(kHigh));
  EXPECT_EQ(out[1].short_address, 0x2000U);
  EXPECT_EQ(out[1].word, 0x01020304U);
  // The top bit is set, so widening the number with its sign would show here.
  EXPECT_EQ(out[1].wide, 0x80000001U);
  EXPECT_THAT(out[1].halves, testing::ElementsAre(0x0506, 0x0809));
  EXPECT_EQ(out[1].byte, 7);

  EXPECT_EQ(DataTable_VerifyRoundTrip(&kTable, records.data(), 2, out_bytes), 0U);
  out[0].wide = 5;
  out[0].byte = 5;
  // Two fields of one record are wrong, yet the result is 1: records are counted, not fields.
  EXPECT_EQ(DataTable_VerifyRoundTrip(&kTable, records.data(), 2, out_bytes), 1U);
}

TEST(DataTable, CountsWhatItCannotConvert) {
  const auto problems = [](const Bytes& record, Places places, DataTableResolver resolver = Places::Resolve) {
    Record out;
    return DataTable_Convert(&kTable, record.data(), 0, 1, reinterpret_cast<std::uint8_t*>(&out), resolver, &places);
  };
  EXPECT_EQ(problems(ConsoleRecord(0x80000000, 5), {}), 2U) << "addresses without a relocation";
  EXPECT_EQ(problems(ConsoleRecord(0x80000000, 5), {}, nullptr), 2U);
  EXPECT_EQ(problems(ConsoleRecord(0, 0), {{{0, 0}}}), 1U) << "an address that can't be resolved";
  // Places 8 and 12 are `word` and `wide`, which are plain numbers and must not have relocations.
  EXPECT_EQ(problems(ConsoleRecord(0, 0), {{{8, 0x1000}, {12, 0x1000}}}), 2U) << "relocated numbers";

  // This address needs more than 32 bits, but place 4 is the 32-bit address field.
  const Places high = {{{4, 0x100000010}}};
  EXPECT_EQ(problems(ConsoleRecord(0, 0), high), 1U);
  DataTable_SetHighAddr32Ok(1);
  EXPECT_EQ(problems(ConsoleRecord(0, 0), high), 0U);
  // The switch outlives the call, so it is set back for the tests that follow.
  DataTable_SetHighAddr32Ok(0);
}

} // namespace
