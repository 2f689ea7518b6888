/*
 * Checks how the save on a card is found, identified, remapped and replaced together with its
 * extension file, and what a refusal or an interruption leaves behind. The fixture lays out a
 * scratch card with one save and an extension file that bears the hash of the save's data; that
 * hash decides whether the two count as paired. The tests then change files, run an operation and
 * read the card again, often comparing all files before and after.
 */
#include "games/zorv/card_root/playthrough_files.h"

#include "engine/memcard/backups.h"
#include "engine/memcard/save_extension.h"
#include "games/zorv/card_root/card_root.h"
#include "testkit/cards.h"
#include "testkit/interrupt.h"
#include "testkit/saves.h"
#include "testkit/scratch.h"

#include <gmock/gmock.h>

namespace zorv::playthrough {
namespace {

namespace fs = std::filesystem;
using engine::memcard::MakeGci;
using testing::HasSubstr;

// Turns 25 into 400 in the first of the three maps. The made-up save holds a 25, so a remap with
// it has something to change.
const save::IdRemap kRemap = {{{25, 400}}, {}, {}};

class CardSave : public testing::Test {
protected:
  // The body runs after all members are set up, so the file's data and the card root are ready for
  // PutSave().
  CardSave() { PutSave(); }

  // Starts over from an empty card, so tests that loop can call it again before each round.
  void PutSave() {
    root_.Clear();
    root_.Write("USA/Card A/alex.gci", MakeGci(file_));
    engine::saveext::File extension;
    extension.id = kKey;
    // The hash covers the save's data without the .gci header, and must match it for the pair to
    // count as paired.
    extension.save_hash = engine::saveext::Hash64(file_.data);
    extension.Set({"records", 1, false, {1, 2, 3}});
    extension_ = engine::saveext::Encode(extension);
    root_.Write(fs::path("playthroughs/Card A") / (std::string(kKey) + ".ext"), extension_);
  }
  // Looks the save up anew on each call, so it works on what the test has just put on the card.
  bool Remap() { return RemapCardSave(SaveIdOnCard(), kRemap, changed_, error_); }

  // The extension file of the save as it is on the card now.
  engine::saveext::Loaded Extension() {
    base::Bytes data;
    fs::path file;
    EXPECT_TRUE(FindSave(CardFolder(), data, file));
    // Hashes the data now on the card, so State::Paired means that the extension file has followed
    // the latest change of the save.
    return engine::saveext::Load(SetupFolder(), kKey, engine::saveext::Hash64(data));
  }

  // The first eight digits are the secret ID 0x1234 followed by the trainer ID 0x5678.
  static constexpr const char* kKey = "pt_12345678_aa87f4c5";
  const engine::memcard::CardFile file_ = testkit::MakeSaveFile();
  testkit::ScratchFolder root_;
  // Declared behind root_, so the scope ends before the scratch folder goes away.
  CardRootScope scope_{root_.path()};
  base::Bytes extension_;
  std::size_t changed_ = 0;
  std::string error_;
};

TEST_F(CardSave, IsKnownByItsTrainer) {
  const SaveId id = SaveIdOnCard();
  EXPECT_EQ(id.key, kKey) << id.error;
  EXPECT_EQ(id.trainer, "ALEX");
  EXPECT_EQ(id.trainer_id, 0x5678U);
  EXPECT_EQ(id.secret_id, 0x1234U);
  EXPECT_EQ(id.file, root_ / "USA/Card A/alex.gci");
  EXPECT_EQ(SetupFileFor(id), root_ / "playthroughs/Card A" / (std::string(kKey) + ".json"));
}

TEST_F(CardSave, IsTheFirstByNameInTheFirstRegion) {
  testkit::MadeUpSave rose;
  rose.trainer = u"ROSE";
  // Neither file may be taken for the save: the first has a name that doesn't end in .gci, the
  // second would come first by name but bears another game code.
  root_.Write("USA/Card A/alex.gci.remap.tmp", MakeGci(testkit::MakeSaveFile(rose)));
  root_.Write("USA/Card A/aaa.gci", MakeGci(testkit::MakeSaveFile(rose, "GXXE")));
  EXPECT_EQ(SaveIdOnCard().trainer, "ALEX");

  // Once USA is no longer there under its name, EUR is chosen before JAP, and AAA is passed over
  // although it comes first by name.
  fs::rename(root_ / "USA", root_ / "saves");
  fs::create_directories(root_ / "JAP/Card A");
  fs::create_directories(root_ / "AAA/Card B");
  root_.Write("EUR/Card A/card.raw", testkit::MakeCardImage({{testkit::MakeSaveFile(rose, "GQVP"), [] {
                                                                // Hands out the blocks from 47 down to 5, which
                                                                // makes 43. The save lies backwards in the image, so
                                                                // a reader that expects blocks in rising order would
                                                                // not find ROSE.
                                                                std::vector<std::uint16_t> blocks;
                                                                for (std::uint16_t b = 47; b > 4; --b)
                                                                  blocks.push_back(b);
                                                                return blocks;
                                                              }()}}));
  EXPECT_EQ(CardFolder(), root_ / "EUR/Card A");
  const SaveId id = SaveIdOnCard();
  EXPECT_EQ(id.trainer, "ROSE");

  // A whole card is never written to.
  const auto files = root_.Files();
  EXPECT_FALSE(RemapCardSave(id, kRemap, changed_, error_));
  EXPECT_THAT(error_, HasSubstr("the save is not a .gci file (a card image can't be adjusted: "));
  EXPECT_EQ(root_.Files(), files);

  // With no region folder at all, the card folder falls back to USA/Card A.
  root_.Clear();
  EXPECT_EQ(CardFolder(), root_ / "USA/Card A");
  EXPECT_EQ(SaveIdOnCard().error, "no memory card yet");
  fs::create_symlink(root_ / "unplugged", root_ / "mods"); // this link belongs to no card
  EXPECT_EQ(SaveIdOnCard().error, "no memory card yet");
  // A region folder that is a link to nowhere may hold a card on a disk that is away. It counts as
  // an unreadable card and not as a missing one, so that no new card is begun in its place.
  fs::create_symlink(root_ / "unplugged", root_ / "JAP");
  EXPECT_EQ(CardFolder(), root_ / "JAP/Card A");
  EXPECT_FALSE(Remap());
  EXPECT_EQ(error_, "the save on the memory card can't be read");
}

TEST_F(CardSave, IsRemappedWithItsExtensionFile) {
  ASSERT_TRUE(Remap()) << error_;
  EXPECT_GT(changed_, 0U);
  EXPECT_EQ(Extension().state, engine::saveext::State::Paired);
  // The remap has stored the old save with its extension file, so restoring this one backup must
  // bring back both.
  const auto backups = engine::memcard::backups::List(root_ / "save_backups");
  ASSERT_EQ(backups.size(), 1U);
  engine::i18n::Text error;
  ASSERT_TRUE(
      engine::memcard::backups::Restore(backups[0], "alex.gci", CardFolder() / "alex.gci", SetupFolder(), error));
  // Skips the 64 bytes of the .gci header and compares the save's data alone.
  EXPECT_EQ(root_.Files()["USA/Card A/alex.gci"].substr(64), std::string(file_.data.begin(), file_.data.end()));
  EXPECT_EQ(Extension().state, engine::saveext::State::Paired);

  EXPECT_FALSE(ReplaceCardSave(root_ / "USA/Card A/alex.gci", MakeGci(file_), base::Bytes(100), error_));
  EXPECT_THAT(error_, HasSubstr("the new save can't be read (not a Vorling ZORV save: "));

  ASSERT_TRUE(RemapCardSave(SaveIdOnCard(), {{{999, 1000}}, {}, {}}, changed_, error_));
  EXPECT_EQ(engine::memcard::backups::List(root_ / "save_backups").size(), 2U);
}

TEST_F(CardSave, KeepsItsExtensionFileWhenItsDataChangesInPlace) {
  engine::memcard::CardFile changed = file_;
  ASSERT_TRUE(save::RemapIds(changed.data, kRemap, changed_, error_));
  root_.Write("USA/Card A/alex.gci", MakeGci(changed));
  // Moves the extension file from the hash of the old data to that of the new.
  EXPECT_TRUE(KeepExtensionPaired(file_.data, changed.data));
  EXPECT_EQ(Extension().state, engine::saveext::State::Paired);
  EXPECT_FALSE(KeepExtensionPaired(file_.data, changed.data)); // by now it belongs to other data
  // A save without an extension file has nothing to keep paired, which counts as success.
  fs::remove_all(SetupFolder());
  EXPECT_TRUE(KeepExtensionPaired(file_.data, changed.data));
}

// The save's extension file lies on a disk that isn't plugged in.
TEST_F(CardSave, StaysAsItIsWhileItsExtensionFileIsAway) {
  const fs::path extension = SetupFolder() / (std::string(kKey) + ".ext");
  // Takes away the file, then its folder, then the folder above. Each is replaced by a link whose
  // target doesn't exist yet, which must not be mistaken for a save without an extension file.
  for (const fs::path& away : {extension, SetupFolder(), SetupFolder().parent_path()}) {
    PutSave();
    fs::rename(away, root_ / "pocket");
    fs::create_symlink(root_ / "stick", away);
    const auto files = root_.Files();
    EXPECT_FALSE(Remap());
    EXPECT_THAT(error_, HasSubstr("can't read " + (away == extension ? extension : SetupFolder()).string()));
    EXPECT_FALSE(StageExtension(MakeGci(file_), MakeGci(file_), error_) || KeepExtensionPaired(file_.data, file_.data));
    EXPECT_TRUE(root_.Files() == files);

    // Now the link leads somewhere, and the same remap goes through.
    fs::rename(root_ / "pocket", root_ / "stick");
    EXPECT_TRUE(Remap()) << error_;
    EXPECT_EQ(Extension().state, engine::saveext::State::Paired);
  }
}

TEST_F(CardSave, StaysAsItIsWithAnExtensionFileFromANewerVersion) {
  // Byte 4 holds the format version, and 2 is newer than what can be read here.
  extension_[4] = 2;
  root_.Write(SetupFolder() / (std::string(kKey) + ".ext"), extension_);
  EXPECT_FALSE(Remap());
  EXPECT_THAT(error_, HasSubstr("was written by a newer version; the card was not changed"));
  const base::Bytes gci = MakeGci(file_);
  EXPECT_EQ(root_.Files()["USA/Card A/alex.gci"], std::string(gci.begin(), gci.end()));
  // The backup is made even though the remap is refused, and it takes the unreadable extension
  // file along.
  const auto backups = engine::memcard::backups::List(root_ / "save_backups");
  ASSERT_EQ(backups.size(), 1U);
  EXPECT_EQ(backups[0].extensions.size(), 1U) << "it comes back with its save";

  extension_[8] ^= 1; // now it is that of another save of this trainer
  root_.Write(SetupFolder() / (std::string(kKey) + ".ext"), extension_);
  EXPECT_TRUE(Remap()) << error_;
  EXPECT_EQ(Extension().state, engine::saveext::State::TooNew) << "it stays for its save";
}

TEST_F(CardSave, IsNotReplacedWhenAGameHasSavedMeanwhile) {
  engine::memcard::CardFile remapped = file_;
  ASSERT_TRUE(save::RemapIds(remapped.data, kRemap, changed_, error_));
  // Stands for a game that saves after the replacement has begun. It returns true, so the refusal
  // comes from the comparison with the expected old save and not from this step.
  const auto play = [&](std::string&) {
    root_.Write("USA/Card A/alex.gci", "played");
    return true;
  };
  EXPECT_FALSE(ReplaceCardSave(root_ / "USA/Card A/alex.gci", MakeGci(file_), MakeGci(remapped), error_, play));
  EXPECT_EQ(error_, "the save was changed meanwhile; the card was not changed");
  EXPECT_EQ(root_.Files()["USA/Card A/alex.gci"], "played");
}

TEST_F(CardSave, IsOldOrNewAfterAnInterruption) {
  const std::string old_gci = [&] {
    const base::Bytes gci = MakeGci(file_);
    return std::string(gci.begin(), gci.end());
  }();
  engine::memcard::CardFile remapped = file_;
  ASSERT_TRUE(save::RemapIds(remapped.data, kRemap, changed_, error_));
  const base::Bytes new_gci = MakeGci(remapped);

  // Holds for each point of interruption: the extension file fits whichever save is on the card,
  // and if that is the new one, a complete backup of the old pair exists already.
  const auto after = [&] {
    EXPECT_EQ(Extension().state, engine::saveext::State::Paired);
    auto files = root_.Files();
    const std::string now = files["USA/Card A/alex.gci"];
    if (now == old_gci) return;
    EXPECT_EQ(now, std::string(new_gci.begin(), new_gci.end()));
    const auto backups = engine::memcard::backups::List(root_ / "save_backups");
    ASSERT_EQ(backups.size(), 1U);
    // Files() names its files relative to the card root, so the backup's folder must be put that
    // way too.
    const std::string where = backups[0].folder.lexically_relative(root_.path());
    EXPECT_EQ(files[where + "/alex.gci"], old_gci);
    EXPECT_EQ(files[where + "/" + kKey + ".ext"], std::string(extension_.begin(), extension_.end()));
  };
  for (const auto how : {testkit::Interruption::kKilled, testkit::Interruption::kDiskFull}) {
    const int runs = testkit::InterruptAtEveryStep(
        how, [&] { PutSave(); }, [&] { Remap(); }, after);
    if (runs < 0) GTEST_SKIP() << "processes can't be traced here";
    // Guards against a run that was never really interrupted, which would pass without checking
    // anything.
    EXPECT_GT(runs, 5);
  }
}

TEST(ReplacedFiles, ChangeLooksOrSoundAlone) {
  // With kind -1 the extension decides, in upper or lower case. Kind 6 is accepted without one,
  // while kinds 5 and -2 are refused even for a .thp name.
  for (const auto& [name, kind, expected] :
       {std::tuple("a.THP", -1, true), std::tuple("a.samp", -1, true), std::tuple("a", -1, false),
        std::tuple("a", 6, true), std::tuple("a.thp", 5, false), std::tuple("a.thp", -2, false)}) {
    EXPECT_EQ(LooksOrSound(name, kind), expected) << name << " " << kind;
  }
}

} // namespace
} // namespace zorv::playthrough
