/*
 * Drives the save editor's hooks and the import of creatures from a modded save against real files
 * in scratch folders, then reads the card back from disk to judge the result. The fixture lays out
 * a slot with one save and its extension file. A test then opens it, sets values by key, saves,
 * and looks at the card, the backups and the playthrough record. The open view is shared state:
 * edit_open fills it, and edit_set, edit_revert and edit_save work on it, so a test has to open
 * before it sets. Later tests put obstacles, a second launcher or an interruption in the way of
 * saving. The last one covers which languages the installed packs offer.
 */
#include "games/zorv/launcher/save_pages/editor.h"
#include "games/zorv/launcher/save_pages/mod_extract.h"

#include "engine/i18n/i18n.h"
#include "engine/memcard/backups.h"
#include "engine/memcard/save_extension.h"
#include "engine/memcard/turn.h"
#include "engine/playthrough/record.h"
#include "games/zorv/card_root/playthrough_files.h"
#include "games/zorv/launcher/disc_names.h"
#include "games/zorv/launcher/languages.h"
#include "games/zorv/launcher/saves.h"
#include "games/zorv/launcher/tests/player_data.h"
#include "games/zorv/launcher/tests/says.h"
#include "games/zorv/save/places.h"
#include "testkit/disc.h"
#include "testkit/interrupt.h"
#include "testkit/trades.h"

#include <gmock/gmock.h>

#include <future>
#include <ranges>

namespace zorv {
namespace {

namespace fs = std::filesystem;
namespace saveext = engine::saveext;
using engine::memcard::MakeGci;
using save::ByteOrder;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using Saves = launcher::GameInfo::Saves;

// The path within a slot. Data() searches the folder part of it, and the restored backup is asked
// for by its file name, so the three must be changed together.
constexpr char kSave[] = "USA/Card A/a.gci";

// Builds the image on first use and shares it between the tests of a process. The path has to be
// initialised before the result of writing to it, and that result is kept, so each test that asks
// for a disc after a failed write fails too.
const std::string& Disc() {
  static const std::string disc = (PlayerData() / "trade.iso").string();
  static const std::error_code problem = MakeDiscImage(testkit::TradeDisc()).Write(disc);
  EXPECT_FALSE(problem);
  return disc;
}

class SavePagesTest : public testing::Test {
protected:
  // The second callback reads free_ when it is called, not when it is installed, so a test can
  // flip the flag between opening and saving.
  SavePagesTest() {
    saveeditpage::Install(info_, SaveFileOf, [this](const fs::path&) { return free_; });
    NewSlot();
  }

  // Makes a slot whose save has an extension file.
  void NewSlot(ByteOrder order = ByteOrder::kGameCube) {
    testkit::MadeUpSave made = testkit::TradeSave(u"ALEX", 0x12345678);
    made.order = order;
    // Clearing also removes backups and records of an earlier round, so tests that loop can count
    // from zero again.
    slot_.Clear();
    slot_.Write(kSave, MakeGci(MakeSaveFile(made)));
    // The save has to be on the card before this line, because Beside, Key and Data all read it
    // back from there to get the file's name, its id and the hash.
    slot_.Write(Beside(".ext"), saveext::Encode({.save_hash = saveext::Hash64(Data()), .id = Key()}));
  }

  // A failed ASSERT leaves only this helper; the calling test goes on with its next statement.
  void Open() { ASSERT_TRUE(hooks_.edit_open(slot_.path(), Disc(), view_, error_)) << error_.English(); }
  // An empty text from edit_set means that the value was taken; otherwise the text is the
  // complaint.
  void Set(const std::string& key, const std::string& value) {
    EXPECT_EQ(hooks_.edit_set(key, value, view_).English(), "") << key;
  }

  // Reads the card anew at each call. Key, Beside and IsPaired build on it, so they follow
  // whatever the last write left there.
  base::Bytes Data() const {
    base::Bytes data;
    fs::path file;
    playthrough::FindSave(slot_ / "USA/Card A", data, file);
    return data;
  }

  save::Save OnCard() const {
    save::Save read;
    save::ReadReport report;
    std::string error;
    EXPECT_TRUE(save::ReadSave(Data(), read, report, error)) << error;
    return read;
  }

  std::string Key() const { return playthrough::SaveIdOf(Data()).key; }
  // The name comes from the save that is on the card now. A path that must still point to the old
  // save's file after a rename has to be taken before the edit. With an empty suffix, only the
  // parent folder of the result is of use.
  fs::path Beside(const char* suffix) const { return slot_ / "playthroughs/Card A" / (Key() + suffix); }

  // Looks up the extension file by the present save's key and compares by its hash, so a save
  // written without a matching extension file shows up here.
  bool IsPaired() const {
    return saveext::Load(Beside("").parent_path(), Key(), saveext::Hash64(Data())).state == saveext::State::Paired;
  }

  // The outcome of reading is dropped on purpose of the callers: they also ask where no .json was
  // written, and then expect a record without cheats.
  engine::playthrough::Setup Record() const {
    engine::playthrough::Setup record;
    std::string unused;
    engine::playthrough::ReadFile(Beside(".json"), record, unused);
    return record;
  }

  std::size_t Backups() const { return engine::memcard::backups::List(slot_ / "save_backups").size(); }

  testkit::ScratchFolder slot_;
  // Holds files from outside the slot, and serves as a slot without a save while it is empty.
  testkit::ScratchFolder elsewhere_;
  launcher::GameInfo info_;
  // Being a reference, it sees the functions that the constructor's body installs after this
  // member is bound.
  const Saves& hooks_ = info_.saves;
  Saves::EditView view_;
  launcher::Text error_;
  // What the installed callback answers; false makes edit_save refuse with a request to close the
  // game.
  bool free_ = true;
};

// The same path holds a cut-off image, then a whole one, then nothing. A failure must not be
// remembered for the path, while names that were read once must outlast the file.
TEST_F(SavePagesTest, KnowTheDiscThatHasTakenThePlaceOfAnother) {
  const fs::path disc = PlayerData() / "copied.iso";
  const auto opens = [&] { return hooks_.edit_open(slot_.path(), disc.string(), view_, error_); };
  fs::copy_file(Disc(), disc);
  fs::resize_file(disc, 1000);
  EXPECT_FALSE(opens());
  fs::copy_file(Disc(), disc, fs::copy_options::overwrite_existing);
  EXPECT_TRUE(opens()) << error_.English();
  fs::remove(disc); // unplugged
  EXPECT_TRUE(opens()) << error_.English();
}

// Every save of the list asks for the names.
TEST_F(SavePagesTest, ADiscWithoutTheGamesTablesIsReadOnce) {
  testkit::Disc made = testkit::TradeDisc();
  // Without this file NamesFrom fails, and the name then serves as the trace to look for in the
  // log.
  std::erase_if(made.files, [](const testkit::DiscFile& file) { return file.path == "common.fsys"; });
  const fs::path disc = PlayerData() / "no_tables.iso";
  ASSERT_FALSE(MakeDiscImage(made).Write(disc));
  testing::internal::CaptureStderr();
  for (int save = 0; save < 2; ++save) EXPECT_TRUE(NamesFrom(disc, launcher::StopFlag(false)).failed);
  const std::string log = testing::internal::GetCapturedStderr();
  const std::size_t told = log.find("common.fsys");
  EXPECT_NE(told, log.npos);
  // Searching from one character behind the first hit finds a repeat, which would mean that the
  // second call had read the disc again.
  EXPECT_EQ(log.find("common.fsys", told + 1), log.npos) << log;
}

TEST_F(SavePagesTest, TheEditorChangesWhatThePlayerDidAndNothingElse) {
  for (const ByteOrder order : {ByteOrder::kGameCube, ByteOrder::kPc}) {
    NewSlot(order);
    const save::Save before = OnCard();
    Open();
    Set("money", "9999999");
    Set("party.1.nickname", "Zoë");
    Set("party.1.item", "20");
    Set("party.1.move4", "65");
    Set("bag.1", "0");
    // The new item lands in the third place, not in the first, which the line before has emptied.
    // The next call then sets its count to 5.
    Set("bag.add", "21");
    Set("bag.3", "5");
    // Seven calls make six changes, as adding item 21 and setting its count are one. The single
    // false is the nickname, the second change, which earns no mark.
    EXPECT_THAT(view_.change_marks, ElementsAre(true, false, true, true, true, true));
    ASSERT_TRUE(hooks_.edit_save(view_).ok);
    EXPECT_THAT(view_.changes, IsEmpty());

    save::Save after = OnCard();
    EXPECT_EQ(after.byte_order(), order);
    EXPECT_EQ(after.money, 9999999U);
    EXPECT_EQ(after.party[0].nickname, u"Zoë");
    EXPECT_EQ(after.party[0].item, 20);
    // Looks for the move in any of the places, so the test doesn't depend on where the editor puts
    // it.
    EXPECT_EQ(std::ranges::count(after.party[0].moves, save::Move{65, 15}), 1);
    EXPECT_THAT(std::span(after.bag).first(3), ElementsAre(save::BagPlace{}, before.bag[1], save::BagPlace{21, 5}));
    EXPECT_TRUE(IsPaired());
    EXPECT_EQ(Backups(), 1U);
    // Five of the changes call for a mark, yet the record gets a single entry for the whole edit.
    EXPECT_EQ(Record().cheats_used.size(), 1U);
    EXPECT_EQ(Record().chosen_by, "editor");

    // Puts the old values back into the edited save. If the bytes then equal the old ones, the
    // edit touched nothing but those values. The part in front of the directory is left out of the
    // comparison.
    ASSERT_TRUE(save::PutChanges(after, before));
    const auto behind_header = std::views::drop(save::layout::kDirectoryAt);
    EXPECT_TRUE(std::ranges::equal(after.slot.bytes | behind_header, before.slot.bytes | behind_header));
  }
}

TEST_F(SavePagesTest, APlaythroughFollowsItsTrainersNewName) {
  slot_.Write(Beside(".json"), engine::playthrough::ToJson({.challenges = {"no_items"}}));
  // The path is kept from before the rename, since Beside gives the new name's path afterwards.
  const fs::path old_picture = slot_.Write(Beside(".png"), std::string("picture"));
  Open();
  // The blanks around the name are to be dropped, as the trainer read back below shows.
  Set("name", " ROBIN ");
  EXPECT_FALSE(view_.will_mark);
  ASSERT_TRUE(hooks_.edit_save(view_).ok);
  EXPECT_EQ(OnCard().trainer, u"ROBIN");
  EXPECT_TRUE(IsPaired());
  EXPECT_THAT(Record().challenges, ElementsAre("no_items"));
  EXPECT_THAT(Record().cheats_used, IsEmpty());
  EXPECT_EQ(Record().save.trainer, "ROBIN");
  EXPECT_EQ(view_.picture, Beside(".png"));
  EXPECT_TRUE(fs::exists(old_picture)) << "the backup needs it";
}

// ROBIN gets a mark through the money, then the backup brings back the unmarked ALEX. A rename
// alone earns no mark, so the one found after taking the name ROBIN again can only come from the
// record that the first ROBIN left behind. It must then follow to ALEX and back without being
// doubled.
TEST_F(SavePagesTest, ANameTakenAgainKeepsTheMarkOfItsBackups) {
  slot_.Write(Beside(".json"), engine::playthrough::ToJson({}));
  const auto save_as = [&](const std::string& name) {
    Set("name", name);
    ASSERT_TRUE(hooks_.edit_save(view_).ok);
  };
  Open();
  Set("money", "9999999");
  save_as("ROBIN");

  const auto backups = engine::memcard::backups::List(slot_ / "save_backups");
  ASSERT_TRUE(
      engine::memcard::backups::Restore(backups.at(0), "a.gci", slot_ / kSave, Beside("").parent_path(), error_));
  EXPECT_TRUE(IsPaired());
  EXPECT_THAT(Record().cheats_used, IsEmpty());

  // The view still holds the save from before the restore, so it has to be opened again. The three
  // renames then share this one view, which edit_save must leave ready for the next edit.
  Open();
  for (const char* const name : {"ROBIN", "ALEX", "ROBIN"}) {
    save_as(name);
    EXPECT_TRUE(IsPaired());
    EXPECT_EQ(Record().cheats_used.size(), 1U) << name;
  }
}

TEST_F(SavePagesTest, TheEditorKeepsItsChangesInAnotherLanguage) {
  Open();
  Set("money", "4711");
  engine::i18n::ParseForTest("= Money\n> Geld\n");
  hooks_.edit_reword(view_);
  // Switches back before the check so that a failure can't leave the language to other tests. The
  // row keeps the wording that edit_reword gave it.
  engine::i18n::SetLanguage("en");
  EXPECT_THAT(view_.changes, testing::ElementsAre(testing::ContainsRegex("Geld.*4711")));
}

TEST_F(SavePagesTest, TheEditorRefusesValuesThatTheGameCantHold) {
  Open();
  // Emptying the second move is allowed, unlike the first move in the list below. The revert then
  // clears the change, so that the final check starts from none.
  Set("party.1.move2", "0");
  hooks_.edit_revert(view_);
  const std::string known = std::to_string(OnCard().party[0].moves[0].id);
  // Several values sit just past a limit: 10000000 is one more than the money accepted elsewhere,
  // 4294967297 would wrap to 1 in 32 bits, and ELEVENLETTE has eleven letters. The lone blank is
  // empty once trimmed, and the emoji takes two UTF-16 units.
  const std::pair<std::string, std::string> refused[] = {{"money", "10000000"},
                                                         {"money", "-1"},
                                                         {"money", "1.5"},
                                                         {"coupons", "4294967297"},
                                                         {"name", " "},
                                                         {"name", "ELEVENLETTE"},
                                                         {"name", "A\tB"},
                                                         {"name", "😀"},
                                                         {"party.1.item", "9999"},
                                                         {"party.1.move2", "100"},
                                                         {"party.1.move2", known},
                                                         {"party.1.move1", "0"},
                                                         {"party.5.item", "20"},
                                                         {"party.6.item", "20"},
                                                         {"bag.1", "1000"},
                                                         {"bag.add", "13"}};
  for (const auto& [key, value] : refused)
    EXPECT_FALSE(hooks_.edit_set(key, value, view_).empty()) << key << "=" << value;
  EXPECT_THAT(view_.changes, IsEmpty());
}

TEST_F(SavePagesTest, TheEditorLeavesEverythingAloneWhenItCantFinish) {
  // Pairs a part of the expected message with what goes wrong between the edit and the saving. The
  // link to a missing target stands for a record that exists but can't be read, which must not
  // pass for having no record.
  const std::pair<const char*, std::function<void()>> obstacles[] = {
      {"No changes", [&] { hooks_.edit_revert(view_); }},
      {"No save is open", [&] { hooks_.edit_close(); }},
      {"Close the game", [&] { free_ = false; }},
      {"changed since", [&] { NewSlot(ByteOrder::kPc); }},
      {"mark could not be kept", [&] { slot_.Write(Beside(".json"), std::string("{")); }},
      {"mark could not be kept", [&] { fs::create_symlink(slot_ / "unplugged", Beside(".json")); }},
      {"no backup", [&] { slot_.Write("save_backups", std::string("a file")); }}};
  for (const auto& [sentence, arise] : obstacles) {
    free_ = true;
    NewSlot();
    Open();
    Set("money", "1");
    arise();
    // Taken after the obstacle, because one of them replaces the save itself and that newer save
    // is what must survive.
    const base::Bytes before = Data();
    const Saves::TradeResult result = hooks_.edit_save(view_);
    EXPECT_FALSE(result.ok);
    EXPECT_THAT(result.text.English(), HasSubstr(sentence));
    EXPECT_TRUE(Data() == before && IsPaired() && Record().cheats_used.empty()) << sentence;
  }
  EXPECT_FALSE(hooks_.edit_open(slot_.path(), "", view_, error_));
  EXPECT_THAT(error_.English(), HasSubstr("Choose your Vorling ZORV disc"));
  EXPECT_FALSE(hooks_.edit_open(elsewhere_.path(), Disc(), view_, error_));
  EXPECT_THAT(error_.English(), HasSubstr("There is no save here yet"));
  // Goes from the file outwards. The other way round, USA would already be a dangling link and
  // nothing could be created below it. A dangling link must count as unreadable, not as a slot
  // without a save.
  for (const fs::path& away : {slot_ / kSave, slot_ / "USA/Card A", slot_ / "USA"}) {
    fs::remove_all(away);
    fs::create_symlink(slot_ / "unplugged", away);
    EXPECT_FALSE(hooks_.edit_open(slot_.path(), Disc(), view_, error_));
    EXPECT_THAT(error_.English(), HasSubstr("can't be read: its file is damaged or can't be opened"));
  }
}

TEST_F(SavePagesTest, TheEditorWaitsForAnotherLauncherAndLeavesWhatThatHasSaved) {
  Open();
  Set("money", "1");
  // Declared outside the block because a future from std::async waits in its destructor. Inside,
  // it would be destroyed before the turn if the block were left early, and wait for a task that
  // itself waits for that turn.
  std::future<Saves::TradeResult> result;
  {
    const engine::memcard::Turn of_other(slot_.path());
    result = std::async(std::launch::async, [&] { return hooks_.edit_save(view_); });
    // Still running after 200 ms shows that the saving waits for the turn. The save is then
    // replaced while the turn is held, so the editor must compare with the card after it gets its
    // own turn.
    EXPECT_EQ(result.wait_for(std::chrono::milliseconds(200)), std::future_status::timeout);
    NewSlot(ByteOrder::kPc);
  }
  EXPECT_THAT(result.get().text.English(), HasSubstr("changed since"));
  EXPECT_EQ(OnCard().byte_order(), ByteOrder::kPc);
}

TEST_F(SavePagesTest, AnInterruptedEditLeavesTheOldSaveOrTheNewOneWithItsFiles) {
  const auto before = [&] {
    NewSlot();
    slot_.Write(Beside(".json"), engine::playthrough::ToJson({.challenges = {"no_items"}}));
    Open();
    Set("name", "ROBIN");
    Set("money", "1");
  };
  const auto after = [&] {
    // The trainer decides which save is on the card, and the money, the mark and the backup must
    // all agree with it. A mix of old and new would fail one of them.
    const bool is_new = OnCard().trainer == u"ROBIN";
    EXPECT_EQ(OnCard().money == 1, is_new);
    EXPECT_TRUE(IsPaired());
    EXPECT_THAT(Record().challenges, ElementsAre("no_items"));
    EXPECT_EQ(Record().cheats_used.size(), is_new ? 1U : 0U);
    EXPECT_TRUE(!is_new || Backups() == 1);
  };
  for (const auto interruption : {testkit::Interruption::kKilled, testkit::Interruption::kDiskFull}) {
    const int runs = InterruptAtEveryStep(
        interruption, before, [&] { hooks_.edit_save(view_); }, after);
    // A negative count means that the steps can't be interrupted on this system.
    if (runs < 0) GTEST_SKIP() << "processes can't be traced here";
    // Guards against a run that hits hardly any step and so proves nothing.
    EXPECT_GT(runs, 5);
  }
}

TEST_F(SavePagesTest, AnInterruptedEditMarksNothingBeforeItsBackupIsMade) {
  const auto before = [&] {
    NewSlot();
    Open();
    Set("money", "1");
  };
  const auto after = [&] {
    const bool marked = !Record().cheats_used.empty();
    EXPECT_TRUE(IsPaired());
    // Together with the next check this fixes the order: backup, then mark, then save. A mark
    // beside the old money is allowed, but the new money without a mark is not, nor a mark without
    // a backup.
    EXPECT_TRUE(marked || OnCard().money != 1);
    EXPECT_TRUE(!marked || Backups() == 1);
  };
  const int runs = InterruptAtEveryStep(
      testkit::Interruption::kKilled, before, [&] { hooks_.edit_save(view_); }, after);
  if (runs < 0) GTEST_SKIP() << "processes can't be traced here";
}

TEST_F(SavePagesTest, CreaturesComeOutOfAModFitForThePlainGame) {
  for (const ByteOrder order : {ByteOrder::kGameCube, ByteOrder::kPc}) {
    NewSlot();
    const fs::path modded = elsewhere_.Write("modded.gci", MakeGci(testkit::ModdedSaveFile(order)));
    Saves::MonsView list;
    ASSERT_TRUE(modextractpage::Open(slot_.path(), modded, Disc(), list, error_)) << error_.English();
    EXPECT_EQ(list.owner, "MODDY");
    // The pattern has to match the whole text, so an empty one stands for a creature that can
    // come. The second number counts what it loses on the way.
    const auto row = [](const char* problem, std::size_t losses) {
      return testing::AllOf(testing::Field(&Saves::MonRow::problem, Says(testing::MatchesRegex(problem))),
                            testing::Field(&Saves::MonRow::losses, testing::SizeIs(losses)));
    };
    EXPECT_THAT(std::span(list.rows).first(5), ElementsAre(row("", 0), row("", 3), row(".*this species.", 0),
                                                           row(".*none of its moves.", 0), row("A Shadow.*", 0)));

    // Row 0 could come by itself, so each refusal shows that one bad entry stops the whole import.
    // Rows 2 to 4 have a problem, while -1 and 500 lie outside the list.
    for (const std::int32_t cant_come : {2, 3, 4, -1, 500}) {
      EXPECT_FALSE(modextractpage::Import(slot_.path(), modded, Disc(), {0, cant_come}).ok) << cant_come;
    }
    // The slot's own save is no modded one and is refused as a source.
    EXPECT_FALSE(modextractpage::Import(slot_.path(), slot_ / kSave, Disc(), {0}).ok);
    EXPECT_EQ(Backups(), 0U);
    // Row 1 is named twice but must arrive once, as the two names expected below show.
    ASSERT_TRUE(modextractpage::Import(slot_.path(), modded, Disc(), {1, 0, 1}).ok);
    EXPECT_TRUE(IsPaired());
    EXPECT_EQ(Backups(), 1U);

    std::vector<std::u16string> arrived;
    const save::Save after = OnCard();
    for (const save::Vorling& vorling : after.boxes | std::views::join) {
      if (vorling.nickname != u"PLAIN" && vorling.nickname != u"MIXED") continue;
      arrived.push_back(vorling.nickname);
      EXPECT_EQ(legality::Check(vorling, testkit::TradeRules()).Text(" "), "");
      EXPECT_NE(vorling.moves[0].id, 0);
    }
    EXPECT_THAT(arrived, ElementsAre(u"PLAIN", u"MIXED"));
  }
}

TEST_F(SavePagesTest, FullBoxesTakeNoCreature) {
  SlotSave own;
  ASSERT_TRUE(own.Read(slot_.path(), slot_ / kSave, error_));
  save::Save full = own.save();
  const std::vector<save::Place> places = save::AllPlaces();
  // Relies on AllPlaces listing the party first: dropping that many leaves the places in the
  // boxes.
  for (const save::Place& place : places | std::views::drop(save::layout::kPartyPlaces)) {
    // Comparing addresses works because place refers to the element in the vector itself. All
    // places get a copy of the first party member except the last, which stays empty.
    save::PutVorling(full, place, &place == &places.back() ? save::Vorling{} : full.party[0]);
  }
  ASSERT_TRUE(own.Write(full, playthrough::Mark::kNone, IsFree, error_)) << error_.English();

  const fs::path modded = elsewhere_.Write("modded.gci", MakeGci(testkit::ModdedSaveFile()));
  // Two creatures for one free place are refused together. The next import of one succeeds, so the
  // refusal has used up nothing, and the one after that finds no place left.
  EXPECT_THAT(modextractpage::Import(slot_.path(), modded, Disc(), {0, 1}).text.English(),
              HasSubstr("room for 1 more"));
  EXPECT_TRUE(modextractpage::Import(slot_.path(), modded, Disc(), {0}).ok);
  EXPECT_FALSE(modextractpage::Import(slot_.path(), modded, Disc(), {1}).ok);
}

TEST(LanguagesTest, AreThoseOfThePacksInPlace) {
  const testkit::ScratchFolder folder;
  // Writes a pack's mod.json, replacing one in the same folder, and returns the languages then on
  // offer.
  const auto put = [&](const std::string& source, const std::string& id) {
    folder.Write("extra_assets/" + source + "/mod.json", R"({"id": ")" + id + R"(", "name": "Pack", "game": "zorv"})");
    return languages::Available(languages::ReadPack(folder.path()));
  };
  // The folder's name isn't enough: with a foreign id in it, only the built-in English remains.
  EXPECT_THAT(put("languages", "another-mod"), ElementsAre(launcher::Labelled{"us", "English (US)"}));
  EXPECT_EQ(put("languages_jp", "zorv-languages-jp").back(), launcher::Labelled("jp", "Japanese"));
  EXPECT_FALSE(languages::ReadPack(folder.path()).Has("ge"));
  // Overwrites the foreign pack with the right id. The six include US English and Japanese, whose
  // pack is still in place.
  EXPECT_EQ(put("languages", "zorv-languages").size(), 6U);
}

} // namespace
} // namespace zorv
