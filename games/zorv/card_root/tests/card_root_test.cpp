/*
 * Checks which folder is taken as the memory card's root: that of the active save slot, one named
 * by an environment variable, Tessiv's, or one set for a single thread. What was looked up stays
 * in force until something drops it, so the tests look again after they change the environment.
 * They share one data folder, and the fixture's destructor clears the variables, the Tessiv choice
 * and the slots behind each of them.
 */
#include "games/zorv/card_root/card_root.h"

#include "engine/saveslots/slots.h"
#include "games/zorv/card_root/exports.h"
#include "testkit/scratch.h"

#include <gmock/gmock.h>

#include <thread>

namespace zorv {
namespace {

namespace fs = std::filesystem;
namespace slots = engine::memcard::slots;

// The data folder is found once for the whole process.
const testkit::ScratchFolder& DataFolder() {
  static const testkit::ScratchFolder folder;
  // Static initialisers run once and in order, so the variable is set after the folder exists and
  // before the fixture's first lookup.
  static const int once = setenv("ZORV_DATA_FOLDER", folder.path().c_str(), 1);
  (void)once;
  return folder;
}

class CardRootInUse : public testing::Test {
protected:
  CardRootInUse() {
    std::string id, error;
    EXPECT_TRUE(slots::Create(data_.path(), "Trip", id, error)) << error;
    EXPECT_TRUE(slots::SetActive(data_.path(), id, error)) << error;
    Look();
  }
  ~CardRootInUse() override {
    unsetenv("ZORV_CARD_DIR");
    unsetenv("ZORV_SAVE_NAME");
    UseTessivSaves(false);
    fs::remove_all(data_ / "saves");
  }

  // Makes the card root look everything up again, as a new process would.
  void Look() {
    // Two flips end at the choice that was there before, but the change drops the earlier answers.
    UseTessivSaves(!UsingTessivSaves());
    UseTessivSaves(!UsingTessivSaves());
  }

  const testkit::ScratchFolder& data_ = DataFolder();
};

TEST_F(CardRootInUse, IsTheActiveSlotUntilItIsForgotten) {
  EXPECT_EQ(CardRoot(), data_ / "saves/s2");
  EXPECT_EQ(ActiveSaveName(), "Trip");
  std::string error;
  ASSERT_TRUE(slots::SetActive(data_.path(), "main", error));
  EXPECT_EQ(CardRoot(), data_ / "saves/s2");
  EXPECT_STREQ(PortZORV_CardSaveName(), "Trip");
  ForgetActiveSave();
  EXPECT_EQ(CardRoot(), data_.path());
  // The exported name stays as it was handed out, although CardRoot() is back at the main slot by
  // now.
  EXPECT_STREQ(PortZORV_CardSaveName(), "Trip");
  UseTessivSaves(true);
  EXPECT_EQ(PortZORV_CardRootUtf8(), data_ / "tessiv");
}

TEST_F(CardRootInUse, CanBeNamedForARun) {
  for (const char* name : {" tRIP\t", "S2"}) {
    setenv("ZORV_SAVE_NAME", name, 1);
    Look();
    EXPECT_EQ(CardRoot(), data_ / "saves/s2");
    EXPECT_EQ(PortZORV_SaveChoiceProblem(), nullptr);
  }
  setenv("ZORV_SAVE_NAME", "Trap", 1);
  Look();
  EXPECT_EQ(CardRoot(), data_ / "saves/s2");
  EXPECT_STREQ(
      PortZORV_SaveChoiceProblem(),
      "There is no save named \"Trap\" (--save). The saves here: \"Save 1\", \"Trip\".\n\nThe names are the ones "
      "on the launcher's Save page.");

  // This variable beats ZORV_SAVE_NAME, which still holds the unknown "Trap", so no problem is
  // reported any more.
  setenv("ZORV_CARD_DIR", "/cards/", 1);
  Look();
  EXPECT_EQ(CardRoot(), "/cards");
  EXPECT_FALSE(SaveSlotsInUse());
  EXPECT_EQ(PortZORV_SaveChoiceProblem(), nullptr);
  EXPECT_STREQ(PortZORV_CardSaveName(), "ZORV_CARD_DIR");
}

TEST_F(CardRootInUse, CanBeAnotherForOneThread) {
  const fs::path normal = CardRoot();
  {
    const CardRootScope outer("a");
    {
      const CardRootScope inner("b");
      EXPECT_EQ(CardRoot(), "b");
      // The scope reaches neither the exported path nor other threads.
      EXPECT_EQ(PortZORV_CardRootUtf8(), normal);
      std::thread([&] { EXPECT_EQ(CardRoot(), normal); }).join();
    }
    EXPECT_EQ(CardRoot(), "a");
  }
  EXPECT_EQ(CardRoot(), normal);
}

} // namespace
} // namespace zorv
