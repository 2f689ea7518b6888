#include "games/zorv/launcher/saves.h"

#include "engine/playthrough/record.h"
#include "games/zorv/card_root/card_root.h"
#include "games/zorv/launcher/disc_names.h"
#include "games/zorv/launcher/imports.h"
#include "games/zorv/launcher/tests/player_data.h"
#include "games/zorv/launcher/tests/says.h"
#include "games/zorv/rulesets/rulesets.h"
#include "testkit/cards.h"
#include "testkit/saves.h"

#include <gmock/gmock.h>

#include <numeric>

namespace zorv {
namespace {

using engine::memcard::CardFile;
using engine::memcard::MakeGci;
using launcher::GameInfo;
using testing::Contains;
using testing::ElementsAre;
using testing::EndsWith;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Pair;
using testing::StartsWith;
using testkit::MakeSaveFile;

constexpr char kRecord[] = "playthroughs/Card A/pt_12345678_aa87f4c5.json"; // the record of ALEX

class SavesTest : public testing::Test {
protected:
  SavesTest() {
    PlayerData();
    NamesFrom("no disc", stop_); // without this, those of the last test's disc stay in use
  }
  ~SavesTest() override { UseTessivSaves(false); }

  void WriteRecord(const engine::playthrough::Setup& setup) {
    slot_.Write(kRecord, engine::playthrough::ToJson(setup));
  }
  void WriteSave(const testkit::MadeUpSave& save = {}) { slot_.Write("USA/Card A/a.gci", MakeGci(MakeSaveFile(save))); }

  GameInfo::ImportCheck Import(const CardFile& file) { return Import(MakeGci(file)); }
  GameInfo::ImportCheck Import(const base::Bytes& bytes) {
    GameInfo::ImportCheck check;
    error_ = {};
    CheckImport(slot_.Write("import", bytes), "", check, error_);
    return check;
  }

  testkit::ScratchFolder slot_;
  launcher::StopFlag stop_{false};
  launcher::Text error_;
};

TEST_F(SavesTest, AreListedWithTheirPlaythrough) {
  EXPECT_EQ(SaveRowOf(slot_.path()).trainer.English(), "empty");
  EXPECT_EQ(SaveFileOf(slot_.path()), "");
  WriteSave();
  GameInfo::SaveRow row = SaveRowOf(slot_.path());
  EXPECT_EQ(row.state, GameInfo::SaveRow::kReadable);
  EXPECT_EQ(row.trainer.English(), "ALEX (boy)");
  EXPECT_EQ(row.setup.English(), "Faithful · Vanilla (no setup file)");
  EXPECT_EQ(row.edition, "ZORV");
  EXPECT_TRUE(row.wrong_edition.empty());
  EXPECT_EQ(SaveFileOf(slot_.path()), slot_ / "USA/Card A/a.gci");

  UseTessivSaves(true);
  EXPECT_THAT(SaveRowOf(slot_.path()).wrong_edition.Words(),
              StartsWith("This save is from Vorling ZORV, but the disc"));
  EXPECT_THAT(WrongEditionOf(SaveFileOf(slot_.path())).Words(), StartsWith("This save is from Vorling ZORV"));
  EXPECT_TRUE(EditionRefusal(1).empty());
  EXPECT_FALSE(EditionRefusal(0).empty());
  UseTessivSaves(false);

  EXPECT_EQ(SetupFilesOf(slot_ / "USA/Card A/a.gci")[0], slot_ / kRecord);
  for (const char* const name : {"Card A/2024-05-01_13-45-10", "online_trade_20240501_134510"}) {
    const std::filesystem::path backup = slot_ / "save_backups" / name;
    slot_.Write(backup / "a.gci", MakeGci(MakeSaveFile()));
    EXPECT_THAT(SetupFilesOf(backup / "a.gci"), ElementsAre(slot_ / kRecord, backup / "pt_12345678_aa87f4c5.ext"));
  }
  slot_.Write(kRecord, std::string("{"));
  EXPECT_EQ(SaveRowOf(slot_.path()).setup.English(), "its setup file can't be read");
}

TEST_F(SavesTest, TellWhatTheyHold) {
  EXPECT_THAT(ReadSaveOf(slot_.path(), "", stop_).message.Words(), StartsWith("No save yet: the memory card is made"));
  testkit::MadeUpSave save;
  save.times_saved = 1234;
  WriteSave(save);
  const SaveSummary summary = ReadSaveOf(slot_.path(), "", stop_);
  EXPECT_EQ(summary.state, SaveSummary::kRead);
  EXPECT_EQ(summary.card, slot_ / "USA/Card A/a.gci");
  EXPECT_THAT(summary.facts[0], Pair("Game", Says("Vorling ZORV")));
  EXPECT_THAT(summary.facts, Contains(Pair("Saved", Says("1,234 times"))));
  EXPECT_THAT(summary.party,
              ElementsAre(ElementsAre(Says("Vorling #25"), Says("MOSS"), Says("12"), Says("-"), Says("")),
                          ElementsAre(Says("Vorling #133"), Says("EVE"), Says("50"), Says("item #13"),
                                      Says(HasSubstr("Shadow")))));
  EXPECT_THAT(summary.notes, ElementsAre(Says(StartsWith("Vorling and item names come from your disc"))));
  EXPECT_THAT(summary.setup, ElementsAre(Pair("Setup", Says("Faithful, no mods (no setup file)"))));
}

TEST_F(SavesTest, AreNotTakenForMissingWhileTheirDiskIsUnplugged) {
  for (const char* const away : {"", "USA", "USA/Card A", "EUR", "JAP/Card A"}) {
    const std::filesystem::path slot = slot_ / "slot", link = *away != '\0' ? slot / away : slot;
    std::filesystem::create_directories(link.parent_path());
    std::filesystem::create_symlink(slot_ / "unplugged", link);
    EXPECT_EQ(SaveRowOf(slot).trainer.English(), "a save that can't be read") << away;
    EXPECT_EQ(ReadSaveOf(slot, "", stop_).state, SaveSummary::kUnreadable) << away;
    EXPECT_EQ(SaveFileOf(slot), CardFolderOf(slot, "Card A")) << away;
    slot_.Clear();
  }
}

TEST_F(SavesTest, AreNotTakenForMissingWhenTheirFileWasCutShort) {
  const base::Bytes whole = MakeGci(MakeSaveFile());
  for (const base::Bytes& damaged :
       {base::Bytes(), base::Bytes(whole.begin(), whole.begin() + 200000), base::Bytes(whole.size())}) {
    slot_.Write("USA/Card A/a.gci", damaged);
    EXPECT_EQ(SaveRowOf(slot_.path()).trainer.English(), "a save that can't be read");
    EXPECT_EQ(ReadSaveOf(slot_.path(), "", stop_).state, SaveSummary::kUnreadable);
  }
}

// The copies are named as players, file managers and sync clients do it.
TEST_F(SavesTest, AreLoadedBeforeTheirCopies) {
  for (const char* copy : {"a.bak", "a (copy).gci", "a - Copy.gci", "a (Deck's conflicted copy).gci"}) {
    slot_.Write(std::string("USA/Card A/") + copy, MakeGci(MakeSaveFile()));
  }
  slot_.Write("USA/Card A/a (1).gci", MakeGci(testkit::MakeCardFile("GXXE", "other_game", {})));
  WriteSave();
  EXPECT_EQ(SaveFileOf(slot_.path()), slot_ / "USA/Card A/a.gci");
  EXPECT_THAT(ReadSaveOf(slot_.path(), "", stop_).notes,
              Contains(Says("The memory card's folder holds several saves. The game loads a.gci, and not a.bak, a "
                            "(Deck's conflicted copy).gci, a (copy).gci, a - Copy.gci.")));
}

TEST_F(SavesTest, TellHowTheyArePlayed) {
  WriteSave();
  engine::playthrough::Setup setup;
  setup.engine_changed = {"one", "two"};
  setup.mods = {{.id = "world", .version = "1.2"}, {.id = "looks", .applies = engine::mods::Applies::AnyTime}};
  setup.randomizer = {.name = "Randomizer", .seed = "../../x"};
  rulesets::Stamp(setup);
  WriteRecord(setup);
  SaveSummary summary = ReadSaveOf(slot_.path(), "", stop_);
  EXPECT_THAT(summary.setup, Contains(Pair("Mods", Says("world 1.2"))));
  EXPECT_THAT(summary.setup, Contains(Pair("Looks and sound", Says("looks"))));
  EXPECT_THAT(summary.setup, Contains(Pair("Looks", Says("your own setting"))));
  EXPECT_EQ(summary.setup_notes.size(), 3);
  EXPECT_EQ(summary.randomizer_code, "../../x");
  EXPECT_EQ(summary.spoiler_file, "");
  EXPECT_THAT(summary.setup, Contains(Pair("Randomizer", Says("unknown style"))));

  setup.randomizer.seed = "ZORVR2-2A22-2222-2225-2GHZ-VQ29-RE2";
  WriteRecord(setup);
  EXPECT_THAT(ReadSaveOf(slot_.path(), "", stop_).setup, Contains(Pair("Randomizer", Says("Classic"))));
  EXPECT_THAT(SaveRowOf(slot_.path()).setup.English(), HasSubstr("Randomizer Classic ZORVR2-2A22"));

  EXPECT_TRUE(SetLooks(summary.setup_file, "most_modern", error_)) << error_.English();
  EXPECT_EQ(ReadSaveOf(slot_.path(), "", stop_).looks, "most_modern");
  EXPECT_FALSE(SetLooks(summary.setup_file, "plaster", error_));
  EXPECT_EQ(error_.English(), "This playthrough has no looks choice to change.");
}

TEST_F(SavesTest, KeepTheRulesOfANewerVersionWithOtherLooks) {
  WriteSave();
  engine::playthrough::Setup setup;
  rulesets::Stamp(setup);
  setup.rule_set.rule_set = "gen8";
  setup.rule_set.gens = {3, 4, 8};
  setup.rule_set.looks.pins = {{25, "newest"}};
  WriteRecord(setup);
  ASSERT_TRUE(SetLooks(slot_ / kRecord, "most_modern", error_)) << error_.English();
  const engine::rulesets::LooksPreset& looks = *rulesets::Registry().FindPreset("most_modern");
  setup.rule_set.looks.style = looks.id;
  setup.rule_set.looks.sources = looks.sources;
  engine::playthrough::Setup changed;
  std::string unread;
  ASSERT_TRUE(engine::playthrough::ReadFile(slot_ / kRecord, changed, unread)) << unread;
  EXPECT_EQ(changed.rule_set.Canonical(), setup.rule_set.Canonical());
}

TEST_F(SavesTest, ComeFromOtherRegionsAndTools) {
  GameInfo::ImportCheck check = Import(MakeSaveFile());
  EXPECT_TRUE(check.gci.empty()); // the file as it is
  EXPECT_EQ(check.folder / check.file_name, "USA/Card A/" + MakeSaveFile().entry.maker_code + "-GQVE-VorlingZORV.gci");
  EXPECT_EQ(check.trainer, "ALEX");

  check = Import(MakeSaveFile({}, "GQVP"));
  EXPECT_THAT(std::string(check.gci.begin(), check.gci.begin() + 4), "GQVE");
  EXPECT_THAT(check.summary.notes, Contains(Says(StartsWith("This is a save of the European game (English)"))));

  testkit::MadeUpSave japanese;
  japanese.japanese = true;
  check = Import(MakeSaveFile(japanese, "GQVJ"));
  EXPECT_THAT(check.summary.notes,
              ElementsAre(Says(StartsWith("Vorling and item names")), Says(HasSubstr("Japanese game. It was")),
                          Says(StartsWith("Where you stood")), Says(StartsWith("The game text is English"))));
  slot_.Write("USA/Card A/a.gci", check.gci);
  EXPECT_EQ(SaveRowOf(slot_.path()).state, GameInfo::SaveRow::kReadable);
  Import(MakeSaveFile(japanese));
  EXPECT_THAT(error_.English(), StartsWith("This file says it is from the USA game"));

  testkit::MadeUpSave from_pc;
  from_pc.order = save::ByteOrder::kPc;
  check = Import(MakeSaveFile(from_pc));
  EXPECT_THAT(check.summary.notes[0].English(), HasSubstr("PC port's byte order"));
  EXPECT_FALSE(check.gci.empty());
}

TEST_F(SavesTest, AreRefusedWithAReason) {
  testkit::MadeUpSave tessiv;
  tessiv.edition = save::Edition::kTessiv;
  Import(MakeSaveFile(tessiv));
  EXPECT_THAT(error_.English(), StartsWith("This save is from Vorling Tessiv"));
  Import(MakeSaveFile({}, "GQVK"));
  EXPECT_THAT(error_.English(), HasSubstr("another region's game (GQVK)"));
  Import(testkit::MakeCardFile("GXXE", "other_game", {}));
  EXPECT_EQ(error_.English(), "This save file is not a Vorling ZORV save (it is \"other_game\" of game GXXE).");
  CardFile damaged = MakeSaveFile();
  for (const std::size_t at : {0x10000, 0x40000}) damaged.data[at] ^= 1;
  Import(damaged);
  EXPECT_THAT(error_.English(), StartsWith("The Vorling ZORV save in this file can't be read: "));
  EXPECT_THAT(error_.In([](const char* key) { return *key == 't' ? "translated" : key; }), EndsWith(": translated"));
}

TEST_F(SavesTest, AreFoundInAnEmulatorsFolders) {
  const testkit::ScratchFolder home;
  const Variable data("XDG_DATA_HOME", home.path());
  home.Write("dolphin-emu/GC/USA/Card A/a.gci", MakeGci(MakeSaveFile()));
  home.Write("dolphin-emu/GC/EUR/Card A/b.gci", MakeGci(MakeSaveFile({}, "GQVP")));
  home.Write("dolphin-emu/GC/USA/Card A/other.gci", MakeGci(testkit::MakeCardFile("GXXE", "other_game", {})));
  const std::filesystem::path older = home / "dolphin-emu/GC/USA/Card A/a.gci";
  std::filesystem::last_write_time(older, std::filesystem::last_write_time(older) - std::chrono::hours(1));
  const std::vector<GameInfo::ImportOffer> offers = FindImportable("", stop_);
  ASSERT_EQ(offers.size(), 2);
  EXPECT_EQ(offers[0].path.filename(), "b.gci");
  EXPECT_EQ(offers[1].path.filename(), "a.gci");
  EXPECT_NE(offers[0].label, offers[1].label);
}

} // namespace
} // namespace zorv
