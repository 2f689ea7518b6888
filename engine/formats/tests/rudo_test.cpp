/*
 * Builds script files in memory and checks what the Rudo functions report about them or change in
 * them. The validation test overwrites one 32-bit word of a good file per case and compares the
 * exact message. The editing functions work on the byte buffer itself, so their tests make the
 * same change in the script's description, build it again and compare whole files, which also
 * shows that no other byte was touched.
 */
#include "engine/formats/rudo.h"

#include "testkit/script.h"

#include <gmock/gmock.h>

namespace {

using base::Bytes;
using testkit::MakeScript;
using testkit::SmallScript;

// The message and the result have to agree: it stays empty for a valid file and only then.
std::string Problem(const Bytes& file) {
  char error[160] = "";
  const bool valid = Rudo_Validate(file.data(), file.size(), error, sizeof(error));
  EXPECT_EQ(valid, *error == '\0') << error;
  return error;
}

// Gives the first match anywhere in the file, and the file's size when the tag isn't there, so a
// tag has to be one that the small script contains.
std::size_t ChunkAt(const Bytes& file, std::string_view tag) {
  const auto found = std::search(file.begin(), file.end(), tag.begin(), tag.end());
  return static_cast<std::size_t>(found - file.begin());
}

// The small script with one word of a sub-chunk changed.
Bytes Changed(std::string_view tag, std::size_t offset, std::uint32_t value) {
  Bytes file = MakeScript(SmallScript());
  base::PutNumber<std::endian::big>(std::span(file), ChunkAt(file, tag) + offset, value);
  return file;
}

TEST(Rudo, SaysWhatIsWrongWithAScript) {
  const Bytes good = MakeScript(SmallScript());
  EXPECT_EQ(Problem(good), "");
  EXPECT_EQ(Problem({'T', 'C', 'O', 'D', 0, 0, 0, 16, 0, 0, 0, 0, 0, 0, 0, 0}), "the FTBL sub-chunk is missing");
  EXPECT_EQ(Problem(Bytes(good.begin(), good.end() - 1)),
            "the TCOD size field says " + std::to_string(good.size()) + " bytes, the file has a different length");

  const struct {
    const char* tag;
    // Counted from the tag's first byte, so 0 overwrites the tag itself and 4 the size behind it.
    std::size_t offset;
    // Large counts test the size calculation: 0x40000000 times 4 would be 0 in 32 bits and seem to
    // fit.
    std::uint32_t value;
    const char* problem;
  } kCases[] = {
      {"TCOD", 0, 0, "it does not start with a TCOD chunk"},
      {"FTBL", 4, 31, "the sub-chunk at byte 16 has a size that does not fit"},
      {"VECT", 0, 0x58585858, "the VECT sub-chunk is missing"},
      {"CODE", 20, 5, "CODE: 5 instructions do not fit its size"},
      {"CODE", 16, 0x10001, "CODE: 3 instructions do not fit its size"},
      {"GIRI", 16, 0x20000001, "GIRI: 536870913 people do not fit its size"},
      {"STRG", 16, 12, "STRG: string 11 has no end inside the chunk"},
      {"FTBL", 32, 3, "FTBL: function 0 starts outside the code"},
      {"FTBL", 36, 31, "FTBL: the name of function 0 is outside the chunk"},
      {"FTBL", 44, 0x78787878, "FTBL: the name of function 0 has no end"},
      {"ARRY", 16, 0x40000000, "ARRY: 1073741824 arrays do not fit its size"},
      {"ARRY", 32, 15, "ARRY: array 0 starts outside the chunk"},
      {"ARRY", 32, 0xFFFFFFFF, "ARRY: array 0 starts outside the chunk"},
      {"ARRY", 48, 3, "ARRY: array 0 has more elements than fit"},
  };
  for (const auto& c : kCases) EXPECT_EQ(Problem(Changed(c.tag, c.offset, c.value)), c.problem);
}

TEST(Rudo, MakesPlaceholdersFromNames) {
  EXPECT_EQ(Rudo_FlagPlaceholder(""), 0x7E1C9D44U);
  EXPECT_EQ(Rudo_SongPlaceholder("abc"), 0x7747E911U);
}

TEST(Rudo, ReplacesOnlyLoadedIntegers) {
  testkit::Script script = SmallScript();
  script.code = {
      0x02010000, 77,             // a number
      0x02010100, 77,             // another type
      0x02350000, 0x02010000, 77, // an operand that looks like a load
      0x02010000,                 // cut off
  };
  Bytes file = MakeScript(script);
  // Of the two pairs for 77 the first one counts, so the expected file holds 1234 and not 9. The 5
  // isn't loaded anywhere in the code and adds nothing to the result.
  const std::uint32_t from[] = {5, 77, 77};
  const std::uint32_t to[] = {6, 1234, 9};
  EXPECT_EQ(Rudo_ReplaceInts(file.data(), file.size(), from, to, 3), 1U);
  script.code[1] = 1234;
  EXPECT_EQ(file, MakeScript(script));
}

TEST(Rudo, RenumbersPeopleAndFindsFunctions) {
  testkit::Script script = SmallScript();
  script.people = {{5, 5}, {6, 5}};
  script.functions = {{"main", 0}, {"Main", 1}, {"mainly", 1}};
  Bytes file = MakeScript(script);
  const std::uint32_t from = 5;
  const std::uint32_t to = 8;
  EXPECT_EQ(Rudo_RemapPeople(file.data(), file.size(), 2, &from, &to, 1), 0U);
  // Both entries have 5 as their second number, so two are changed. The 5 that is the first number
  // of the first entry stays.
  EXPECT_EQ(Rudo_RemapPeople(file.data(), file.size(), 1, &from, &to, 1), 2U);
  script.people = {{5, 8}, {6, 8}};
  EXPECT_EQ(file, MakeScript(script));

  EXPECT_EQ(Rudo_FindFunction(file.data(), file.size(), "Main"), 1);
  // The start of a name is no match, though two of the names begin with it.
  EXPECT_EQ(Rudo_FindFunction(file.data(), file.size(), "mai"), -1);
  EXPECT_EQ(Rudo_FindFunction(file.data(), 20, "main"), -1);
}

} // namespace
