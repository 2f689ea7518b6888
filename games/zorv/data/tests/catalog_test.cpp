/*
 * Tests the data catalog against made-up discs, from the image file to the entries that a mod
 * changes. Each test first calls Open, which writes a disc image, opens it with the platform's
 * disc reader and builds catalog_ by reading through entries_. The tests then look at where tables
 * lie, what rows are called, which tables may grow, what happens when parts of a disc are absent,
 * and what a whole mod file does.
 */
#include "games/zorv/data/catalog.h"

#include "games/zorv/data/disc_entries.h"
#include "platform/disc/disc.h"
#include "testkit/game_data.h"
#include "testkit/game_disc.h"
#include "testkit/scratch.h"

#include <gmock/gmock.h>

namespace zorv::data {
namespace {

using engine::mods::DataCatalog;
using engine::mods::DataTable;
using engine::mods::NameList;
using testing::ElementsAre;
using testing::HasSubstr;

class CatalogTest : public testing::Test {
protected:
  void Open(const testkit::Disc& disc) {
    const std::filesystem::path path = folder_ / "game.iso";
    // Write gives back something that counts as true when it failed.
    ASSERT_FALSE(testkit::MakeDiscImage(disc).Write(path));
    char error[512] = "";
    ASSERT_TRUE(PortDisc_Open(path.c_str(), error, sizeof error)) << error;
    std::string reason;
    ASSERT_TRUE(BuildDataCatalog(entries_.Reader(), catalog_, reason)) << reason;
  }
  // The open disc belongs to the platform and not to the fixture, so it has to be closed here or
  // it would stay open for the next test. The members, with the folder that holds the image, go
  // only after this.
  ~CatalogTest() override { PortDisc_Close(); }

  // Joins number and name, as in "1 Mossling", so that a test checks both at once. The list must
  // exist, since the result of FindList is used unchecked.
  std::vector<std::string> Names(const char* list) const {
    std::vector<std::string> names;
    for (const NameList::Entry& entry : catalog_.FindList(list)->entries) {
      names.push_back(std::to_string(entry.number) + " " + entry.name);
    }
    return names;
  }

  testkit::ScratchFolder folder_;
  DiscEntries entries_;
  DataCatalog catalog_;
};

TEST_F(CatalogTest, FindsEveryTableOfTheDisc) {
  Open(testkit::GameDisc());
  for (const DataTable& table : catalog_.tables) {
    ASSERT_FALSE(table.places.empty()) << table.name;
    // A table may lie in several places, as story_vorling does in two, and each of them must hold
    // all of its rows.
    for (const engine::mods::DataPlace& place : table.places) {
      const base::Bytes* entry = entries_.Find(place.archive, place.entry);
      ASSERT_NE(entry, nullptr);
      EXPECT_TRUE(base::BigEndian(*entry).Holds(place.offset, std::uint64_t{table.row_count} * table.row_size))
          << table.name;
    }
  }
  EXPECT_EQ(catalog_.FindTable("MOVES")->row_count, 375U);
  EXPECT_EQ(catalog_.FindTable("item_waza_machine_no")->row_count, 58U);
  EXPECT_EQ(catalog_.FindTable("story_vorling")->places.size(), 2U);
  EXPECT_TRUE(catalog_.FindTable("floordata")->grows);
}

TEST_F(CatalogTest, KnowsWhatThingsAreCalled) {
  Open(testkit::GameDisc());
  EXPECT_THAT(Names("type"), ElementsAre("0 Plain", "1 Moss", "2 Ember", "3 Tide"));
  // Numbers 2 and 151 share a name, and the list has to keep both.
  EXPECT_THAT(Names("item"),
              testing::IsSupersetOf({"1 Zibb Ball", "2 Moss Tonic", "3 Town Map", "4 Ember Stone", "151 Moss Tonic"}));
  EXPECT_THAT(Names("floor"), ElementsAre("0 M1_lab", "1 M1_town", "2 S1_cave"));
  EXPECT_THAT(Names("story_trainer"),
              testing::AllOf(testing::SizeIs(60), testing::IsSupersetOf({"1 M1_rowan_00", "2 M1_rowan_01",
                                                                         "3 M1_petra_01", "4 S1_garn_01"})));
  // This list begins at 1, while those of types and floors begin at 0.
  EXPECT_EQ(Names("species").front(), "1 Mossling");
}

// The same table grows on the disc of FindsEveryTableOfTheDisc, so the answer depends on the disc
// and not just on the table.
TEST_F(CatalogTest, ClosesTheRoomsOfTheDerivedGame) {
  Open(testkit::TessivDisc());
  EXPECT_FALSE(catalog_.FindTable("floordata")->grows);
  EXPECT_TRUE(catalog_.FindTable("vorling_data")->grows);
}

TEST_F(CatalogTest, DoesWithoutWhatAnotherDiscLacks) {
  testkit::Disc disc = testkit::GameDisc();
  disc.main_dol = testkit::MakeDol(testkit::SmallDol());
  // Leaves common.fsys as the only file. Open still expects the catalog to be built from it.
  std::erase_if(disc.files, [](const testkit::DiscFile& file) { return file.path != "common.fsys"; });
  Open(disc);
  // The table can still be found by name; it just has no places.
  EXPECT_TRUE(catalog_.FindTable("tm_moves")->places.empty());
  EXPECT_TRUE(catalog_.FindTable("story_vorling")->places.empty());
  EXPECT_THAT(Names("floor"), ElementsAre());

  std::string error;
  // A reader that finds nothing. The build then fails, and its reason names common.fsys.
  const auto nothing = [](const std::string&, const std::string&, base::Bytes&) { return false; };
  EXPECT_FALSE(BuildDataCatalog(nothing, catalog_, error));
  EXPECT_THAT(error, HasSubstr("common.fsys"));
}

// A mod that adds a species and changes a text, on the real road from the file to the changed entries.
TEST_F(CatalogTest, AppliesAMod) {
  Open(testkit::GameDisc());
  engine::mods::DataModFile file;
  file.mod = file.mod_name = "moss";
  file.name = "data/moss.json";
  file.label_namespace = "ann.moss";
  // Four kinds of change: a species copied from another, a row picked by number, a row picked by
  // name that points to the new species by its label, and a text picked by message number.
  file.text = R"({
    "add": { "vorling": { "Big Moss": { "copy": "Fernling", "zokuseiDataId": ["Moss", null], "face": "big.png",
                                        "text": { "name": "BIG MOSS", "name.fr": "GRANDE MOUSSE" } } } },
    "tm_moves": { "#0": { "wazaID": "Spark" } },
    "vorling": { "Mr. Quill": { "sinka.vorlingDataId[0]": "species:ann.moss/big-moss" } },
    "text": { "#901": "Good day, dear{00}trainer! \u00e9" } })";
  std::vector<engine::mods::Message> messages;
  const auto result = engine::mods::ApplyDataMods(catalog_, {file}, entries_.Reader(), messages);
  // The mod is a correct one, so any message fails the test and shows its text.
  for (const auto& message : messages) ADD_FAILURE() << message.text;

  ASSERT_EQ(result.added_rows.size(), 1U);
  const engine::mods::AddedRow& row = result.added_rows.front();
  EXPECT_EQ(row.id, 415U);
  EXPECT_EQ(row.copy_of, 2U);
  EXPECT_EQ(row.settings.at("face"), "big.png");
  // The new name is message 0 of group 2000, as the group stands above the lower 20 bits.
  EXPECT_EQ(base::BigEndian(row.bytes).U32(24), 2000U << 20);
  EXPECT_EQ(result.added_texts.at(0).other_languages.at("fr"), "GRANDE MOUSSE");

  // Gives the changed entry from the table's start onwards. An entry that the mod didn't change
  // makes at() throw, which fails the test.
  const auto changed = [&](const engine::mods::DataPlace& place) {
    return base::BigEndian(result.entries.at({place.archive, place.entry})).Slice(place.offset);
  };
  EXPECT_EQ(base::BigEndian(changed(catalog_.FindTable("tm_moves")->places[0])).U16(2), 6U);
  const DataTable& species = *catalog_.FindTable("species");
  // Row 8 begins at 8 * 292 = 2336 and the field lies 170 bytes into it, at 2506. It holds 415,
  // the number the new species got, so the label was resolved.
  EXPECT_EQ(base::BigEndian(changed(species.places[0])).U16(8 * 292 + 166 + 4), 415U);
  std::string text;
  ASSERT_TRUE(catalog_.texts.read(changed(catalog_.texts.places[0]), testkit::kGreeting, text));
  EXPECT_EQ(text, "Good day, dear{00}trainer! é");
  // A message that the mod doesn't mention must come through the change of its bank unharmed.
  ASSERT_TRUE(catalog_.texts.read(changed(catalog_.texts.places[0]), testkit::kOddMessage, text));
  EXPECT_EQ(text, "A \"quoted\"\nback\\slash");
}

} // namespace
} // namespace zorv::data
