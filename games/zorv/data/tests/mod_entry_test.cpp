/*
 * Tests CheckModEntry with small scripts made of nothing but loads of numbers. One test puts
 * placeholders in and compares the result with a script built from the expected numbers; the other
 * shows that the file type decides whether the content is checked at all.
 */
#include "games/zorv/data/catalog.h"

#include "engine/formats/rudo.h"
#include "testkit/script.h"

#include <gmock/gmock.h>

namespace zorv::data {
namespace {

using engine::mods::AddedRow;
using testkit::LoadInteger;

// Must match the type that mod_entry.cpp takes for scripts.
constexpr int kScript = 7;

AddedRow Row(const char* table, std::uint32_t id, const char* name, const char* mod, const char* label = "") {
  AddedRow row;
  row.table = table;
  row.id = id;
  row.name = name;
  row.mod = mod;
  row.label = label;
  return row;
}

// Keeps the small script's frame and swaps its code, so two scripts from this function differ only
// by their numbers and can be compared whole.
base::Bytes ScriptWith(const std::vector<std::uint32_t>& numbers) {
  testkit::Script script = testkit::SmallScript();
  script.code.clear();
  for (const std::uint32_t number : numbers) {
    const auto load = LoadInteger(number);
    script.code.insert(script.code.end(), load.begin(), load.end());
  }
  return testkit::MakeScript(script);
}

TEST(ModEntry, ScriptsGetTheNumbersOfAddedRows) {
  const std::vector<AddedRow> rows = {
      Row("flag_data", 900, "met_ann", "mine"),
      Row("flag_data", 901, "met_ann", "other"),
      Row("vorling_data", 420, "Big Moss", "other", "species:ann.moss/big-moss"),
      Row("snd_data", 1507, "song:forest", "mine"),
  };
  base::Bytes script =
      ScriptWith({Rudo_FlagPlaceholder("met_ann"), Rudo_SpeciesPlaceholder("species:ann.moss/big-moss"),
                  Rudo_SpeciesPlaceholder("Big Moss"), Rudo_SongPlaceholder("forest"), 5});
  std::string error;
  ASSERT_TRUE(CheckModEntry(kScript, "mine", script, rows, error)) << error;
  // "met_ann" becomes 900 and not 901, because the script belongs to "mine". The species of
  // another mod is reached by its label, while its bare name stays a placeholder. The plain 5 is
  // left alone.
  EXPECT_EQ(script, ScriptWith({900, 420, Rudo_SpeciesPlaceholder("Big Moss"), 1507, 5}));
}

TEST(ModEntry, OnlyScriptsAreJudged) {
  // The same three bytes pass as type 1 and fail as a script.
  base::Bytes content = {1, 2, 3};
  std::string error;
  EXPECT_TRUE(CheckModEntry(1, "mine", content, {}, error));
  EXPECT_FALSE(CheckModEntry(kScript, "mine", content, {}, error));
  EXPECT_THAT(error, testing::StartsWith("it is not a valid script: "));
}

} // namespace
} // namespace zorv::data
