/*
 * Checks which save file is taken from a card folder, and how a Writer puts a traded save in its
 * place. The files are real ones in a scratch folder, where the fixture lays out a card with its
 * extension file. A Trader prepares the new save in memory; the tests then stage it and commit or
 * drop it. Afterwards they mostly load the card from the folder again, so that they judge what is
 * on the disk. One test breaks the writing off at every step and looks at what is left.
 */
#include "games/zorv/trade/card_save.h"

#include "engine/memcard/save_extension.h"
#include "games/zorv/card_root/playthrough_files.h"
#include "games/zorv/trade/tests/player.h"
#include "testkit/cards.h"
#include "testkit/interrupt.h"
#include "testkit/scratch.h"

namespace zorv::trade {
namespace {

namespace saveext = engine::saveext;
using engine::memcard::MakeGci;
using testing::StartsWith;
using testkit::MakeSaveFile;

// The three files of the first part are all passed over: a good save whose ending is in capitals,
// one with another game code, and one that is no save.
TEST(CardSave, IsTheFirstAmericanGciFile) {
  testkit::ScratchFolder root;
  CardSave card;
  std::string error;
  root.Write("USA/Card A/a.GCI", MakeGci(MakeSaveFile()));
  root.Write("USA/Card A/b.gci", MakeGci(MakeSaveFile({}, "GQVP")));
  root.Write("USA/Card A/c.gci", std::string_view("no save"));
  EXPECT_FALSE(LoadCardSave(root.path(), card, error) || LoadCardSave(root / "none.gci", card, error));
  EXPECT_THAT(error, StartsWith("There is no Vorling ZORV save here yet."));
  // A link whose target is missing stands for a card that is away. That must not be reported as a
  // card without a save, or the player would believe there is none. The link is tried as a file in
  // the card's folder, as a file in the root, and as the root itself.
  for (const char* const away : {"USA/Card A/away.gci", "away.gci", "away"}) {
    std::filesystem::create_symlink(root / "unplugged", root / away);
    const bool is_root = std::string_view(away) == "away";
    EXPECT_FALSE(LoadCardSave(is_root ? root / away : root.path(), card, error));
    EXPECT_EQ(error, "The save on the memory card can't be read.") << away;
    std::filesystem::remove(root / away);
  }
  // Each file must win over those written before it: a.gci in the root gives way to e.gci in the
  // card's folder, and that to d.gci, which comes first by name.
  for (const char* const name : {"a.gci", "USA/Card A/e.gci", "USA/Card A/d.gci"}) {
    root.Write(name, MakeGci(MakeSaveFile()));
    ASSERT_TRUE(LoadCardSave(root.path(), card, error));
    EXPECT_EQ(card.file, root / name);
  }
}

// Alex's card with an extension file, and what a trade makes of it.
class TradedSave : public testing::Test {
protected:
  // Prepares the trade in memory only. The trader's result is the new save that the tests write.
  void SetUp() override {
    ASSERT_TRUE(trader_.Prepare(trader_.List()[0].wire, TraderOf(Rose()).List()[0].wire).ok);
    PutOld();
  }

  // Clears the folder first, so nothing of an interrupted attempt is left for the next one. The
  // extension file is tied to the save by the hash in it and by the key in its name. Loading comes
  // last, as card_ has to describe the files just written.
  void PutOld() {
    root_.Clear();
    root_.Write("playthroughs/Card A/" + key_ + ".ext",
                saveext::Encode({.save_hash = saveext::Hash64(old_.data), .id = key_}));
    root_.Write("USA/Card A/alex.gci", MakeGci(old_));
    ASSERT_TRUE(LoadCardSave(root_ / "USA/Card A/", card_, error_));
  }

  // Whether the old save is on the card, rather than the new one. The extension file belongs to it in either case.
  bool HasOld() {
    EXPECT_TRUE(LoadCardSave(root_.path(), card_, error_));
    // The hash is that of the save just loaded, so an extension file left behind with the other
    // save's hash fails here.
    EXPECT_EQ(saveext::Load(root_ / "playthroughs/Card A", key_, saveext::Hash64(card_.data)).state,
              saveext::State::Paired);
    // A save that is neither the old nor the new one gives false as well.
    return card_.data != trader_.result() && card_.data == old_.data;
  }

  // Looks for the name anywhere in the path, so it finds endings and beginnings alike.
  std::ptrdiff_t CountFiles(std::string_view name) const {
    const auto files = root_.Files();
    return std::ranges::count_if(files, [&](auto& file) { return file.first.find(name) != std::string::npos; });
  }

  Trader trader_ = TraderOf(Alex());
  // Must stay above key_, which is made from its data; members are set up in the order of their
  // declaration.
  const engine::memcard::CardFile old_ = MakeSaveFile(Alex());
  const std::string key_ = playthrough::SaveIdOf(old_.data).key;
  testkit::ScratchFolder root_;
  CardSave card_;
  std::string error_;
};

// Goes through the writing with a break at each step, once as a killed program and once as a full
// disk. In each case the card must hold a whole save, old or new, with its extension file.
TEST_F(TradedSave, IsPutInPlaceOnceItIsPromisedOrItsPlayerIsTold) {
  using testkit::Interruption;
  const auto write = [&] {
    const Writer writer = WriterFor(card_);
    if (!writer.stage(trader_.result(), error_)) return;
    // Marks that staging has succeeded. From then on the friend may have been promised that we
    // save, so the old save may no longer stay without a word.
    mkdir((root_ / "promised").c_str(), 0777);
    writer.commit(error_);
  };
  for (const auto how : {Interruption::kKilled, Interruption::kDiskFull}) {
    const auto look = [&] {
      // HasOld goes first, since it loads card_ anew, as the next start of the game would; the
      // news is then asked for that card.
      const bool is_old = HasOld(), is_told = !NewsOfLastTrade(card_).empty();
      if (!is_old) {
        EXPECT_EQ(CountFiles("online_trade_"), 2);
      } else if (how == Interruption::kKilled) {
        // Killed with the old save still in place: either the player is told, or the promise was
        // never made.
        EXPECT_TRUE(is_told || !std::filesystem::exists(root_ / "promised"));
      }
      // News is only for a kill that left the old save. On a full disk the program is still
      // running and can report the error itself.
      EXPECT_FALSE(is_told && (!is_old || how == Interruption::kDiskFull));
      // The news is told once; asking again gives nothing.
      EXPECT_EQ(NewsOfLastTrade(card_), "");
    };
    if (InterruptAtEveryStep(
            how, [&] { PutOld(); }, write, look) < 0)
      GTEST_SKIP();
    EXPECT_FALSE(HasOld());
  }
}

// Covers a new save of the wrong size, a dropped one, and a card on which another save has
// appeared in the meantime.
TEST_F(TradedSave, ReplacesOnlyTheSaveThatWasLoaded) {
  const Writer writer = WriterFor(card_);
  EXPECT_FALSE(writer.stage(base::Bytes(0x55FFF), error_));
  EXPECT_EQ(error_, "The new save has the wrong size.");

  ASSERT_TRUE(writer.stage(trader_.result(), error_)) << error_;
  writer.drop();
  // Dropping takes the staged save away, so there is nothing to commit. The writer can still stage
  // anew, as the next step does.
  EXPECT_FALSE(writer.commit(error_));
  EXPECT_TRUE(HasOld());
  EXPECT_EQ(CountFiles(".tmp") + CountFiles(".new"), 0);

  ASSERT_TRUE(writer.stage(trader_.result(), error_));
  const engine::memcard::CardFile other = MakeSaveFile(Rose());
  // Another save takes the file's place after staging. Neither the commit nor a new attempt to
  // stage may overwrite it.
  root_.Write("USA/Card A/alex.gci", MakeGci(other));
  EXPECT_FALSE(writer.commit(error_) || writer.stage(trader_.result(), error_));
  EXPECT_EQ(error_, "The save has changed since the trade began.");
  ASSERT_TRUE(LoadCardSave(root_.path(), card_, error_));
  EXPECT_EQ(card_.data, other.data);
  std::filesystem::remove(card_.file);
  EXPECT_FALSE(playthrough::FindSave(root_ / "USA/Card A", card_.data, card_.file));
}

TEST_F(TradedSave, KeepsItsPermissionsAndItsPlaceBehindALink) {
  namespace fs = std::filesystem;
  const fs::path elsewhere = root_ / "stick.gci";
  fs::rename(card_.file, elsewhere);
  // The target is relative to the link's own folder, so two steps up from USA/Card A lead to
  // stick.gci in the root.
  fs::create_symlink("../../stick.gci", card_.file);
  fs::permissions(elsewhere, fs::perms{0660});
  const Writer writer = WriterFor(card_);
  ASSERT_TRUE(writer.stage(trader_.result(), error_) && writer.commit(error_)) << error_;
  // Renaming a new file onto the link would replace the link and leave the old save on the stick;
  // the writer has to work on the target.
  EXPECT_TRUE(fs::is_symlink(card_.file));
  EXPECT_EQ(fs::status(elsewhere).permissions(), fs::perms{0660});
  EXPECT_FALSE(HasOld());
}

// The extension file's name is there but leads nowhere. Going on as if the save had none would
// part the two, so staging has to refuse and leave the folder exactly as it was.
TEST_F(TradedSave, StaysAsItIsWhileItsExtensionFileIsAway) {
  const std::filesystem::path extension = root_ / "playthroughs/Card A" / (key_ + ".ext");
  std::filesystem::rename(extension, root_ / "pocket");
  std::filesystem::create_symlink(root_ / "stick", extension);
  const auto files = root_.Files();
  EXPECT_FALSE(WriterFor(card_).stage(trader_.result(), error_));
  EXPECT_EQ(error_, "The backup copy of the save could not be made: the save's extension file can't be read.");
  EXPECT_TRUE(root_.Files() == files);
}

TEST_F(TradedSave, SaysWhyItHasNoBackup) {
  // A plain file sits where the backup folder would go, so the folder can't be made, and the
  // system's own reason ends up in the message.
  root_.Write("USA/Card A/save_backups", std::string_view("no folder"));
  EXPECT_FALSE(WriterFor(card_).stage(trader_.result(), error_));
  EXPECT_EQ(error_, "The backup copy of the save could not be made: Not a directory.");
}

TEST_F(TradedSave, StaysAsItIsWithAnExtensionFileFromANewerVersion) {
  const std::string extension = "playthroughs/Card A/" + key_ + ".ext";
  // Changes only the byte at index 4, which is enough for the file to count as written by a newer
  // version.
  root_.Write(extension, root_.Files()[extension].replace(4, 1, "\2"));
  EXPECT_FALSE(WriterFor(card_).stage(trader_.result(), error_));
  EXPECT_EQ(error_, "The new save could not be written: the save's extension file was written by a newer version.");
  EXPECT_EQ(CountFiles(".tmp") + CountFiles(".new"), 0);
}

TEST_F(TradedSave, TakesItsExtensionFileAlongThoughSomeoneLooksAtTheOldOneMeanwhile) {
  const Writer writer = WriterFor(card_);
  ASSERT_TRUE(writer.stage(trader_.result(), error_));
  // Loading the card between staging and commit must find the old save paired with its extension
  // file, and must not spoil what is staged.
  EXPECT_TRUE(HasOld());
  ASSERT_TRUE(writer.commit(error_)) << error_;
  // Nothing was loaded since the commit, so the commit itself must have brought card_ up to date.
  EXPECT_EQ(card_.data, trader_.result());
  EXPECT_FALSE(HasOld());
}

} // namespace
} // namespace zorv::trade
