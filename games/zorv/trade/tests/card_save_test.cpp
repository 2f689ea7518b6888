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

TEST(CardSave, IsTheFirstAmericanGciFile) {
  testkit::ScratchFolder root;
  CardSave card;
  std::string error;
  root.Write("USA/Card A/a.GCI", MakeGci(MakeSaveFile()));
  root.Write("USA/Card A/b.gci", MakeGci(MakeSaveFile({}, "GQVP")));
  root.Write("USA/Card A/c.gci", std::string_view("no save"));
  EXPECT_FALSE(LoadCardSave(root.path(), card, error) || LoadCardSave(root / "none.gci", card, error));
  EXPECT_THAT(error, StartsWith("There is no Vorling ZORV save here yet."));
  for (const char* const name : {"a.gci", "USA/Card A/e.gci", "USA/Card A/d.gci"}) {
    root.Write(name, MakeGci(MakeSaveFile()));
    ASSERT_TRUE(LoadCardSave(root.path(), card, error));
    EXPECT_EQ(card.file, root / name);
  }

  EXPECT_FALSE(WriteCardSave(card, base::Bytes(0x55FFF), error));
  EXPECT_EQ(error, "The new save has the wrong size.");
  std::filesystem::remove(card.file);
  EXPECT_FALSE(WriteCardSave(card, card.data, error));
  EXPECT_THAT(error, StartsWith("The backup copy of your save could not be made"));
}

TEST(CardSave, IsTheOldOrTheNewOneWithItsExtensionFileWhereverTheWritingStops) {
  Trader trader = TraderOf(Alex());
  ASSERT_TRUE(trader.Prepare(trader.List()[0].wire, TraderOf(Rose()).List()[0].wire).ok);
  const engine::memcard::CardFile old = MakeSaveFile(Alex());
  const std::string key = playthrough::SaveIdOf(old.data).key;
  const base::Bytes extension = saveext::Encode({.save_hash = saveext::Hash64(old.data), .id = key});
  testkit::ScratchFolder root;
  CardSave card;
  std::string error;
  const auto before = [&] {
    root.Clear();
    root.Write("playthroughs/Card A/" + key + ".ext", extension);
    root.Write("USA/Card A/alex.gci", MakeGci(old));
    ASSERT_TRUE(LoadCardSave(root / "USA/Card A/", card, error));
  };
  const auto after = [&] {
    ASSERT_TRUE(LoadCardSave(root.path(), card, error));
    EXPECT_EQ(saveext::Load(root / "playthroughs/Card A", key, saveext::Hash64(card.data)).state,
              saveext::State::Paired);
    if (card.data == old.data) return;
    EXPECT_EQ(card.data, trader.result());
    const auto files = root.Files();
    EXPECT_EQ(
        std::ranges::count_if(files, [](auto& file) { return file.first.find("online_trade_") != std::string::npos; }),
        2);
  };
  for (const auto how : {testkit::Interruption::kKilled, testkit::Interruption::kDiskFull}) {
    if (InterruptAtEveryStep(
            how, before, [&] { WriteCardSave(card, trader.result(), error); }, after) < 0)
      GTEST_SKIP();
    EXPECT_EQ(card.data, trader.result());
  }
}

} // namespace
} // namespace zorv::trade
