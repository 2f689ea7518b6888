/*
 * Runs each slot operation on a real scratch folder and compares what is on disk afterwards with
 * what should be there: ids, names, error sentences and file contents. The fixture gives "main"
 * one card file, one playthrough and one backup, and the operations share its `id_` and `error_`
 * as outputs. Most checks read the list back through `Load`, so they see what another launcher
 * would. Towards the end, operations are stopped at every step or run from several threads at
 * once, to show that slots stay whole and none gets lost.
 */
#include "engine/saveslots/slots.h"

#include "engine/memcard/card_file.h"
#include "testkit/cards.h"
#include "testkit/interrupt.h"
#include "testkit/scratch.h"

#include <gmock/gmock.h>

#include <thread>

namespace engine::memcard::slots {
namespace {

namespace fs = std::filesystem;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

class SlotOperations : public testing::Test {
protected:
  SlotOperations() {
    // One file of each kind, so that a test can tell them apart: a copy takes the card and the
    // playthrough but leaves the backup, while deleting "main" takes all three.
    folder_.Write("USA/Card A/alex.gci", "main's save");
    folder_.Write("playthroughs/Card A/pt.json", "record");
    folder_.Write("save_backups/Card A/x", "backup");
  }
  // Reads the list from disk on each call, so the result is never a leftover of an earlier
  // operation. The names come in list order.
  std::vector<std::string> Names() const {
    std::vector<std::string> names;
    for (const Slot& slot : Load(folder_.path()).slots) names.push_back(slot.name);
    return names;
  }

  // Gives a remover that moves aside what is deleted.
  Remover Bin() {
    // Only the last part of each path is noted, "s2" for saves/s2, in the order of removal. The
    // lambda holds `this`, so a remover must not outlive its test.
    return [this](const std::vector<fs::path>& paths, std::string&) {
      for (const fs::path& path : paths) {
        binned_.push_back(path.filename());
        fs::remove_all(path);
      }
      return true;
    };
  }

  testkit::ScratchFolder folder_;
  std::vector<std::string> binned_;
  std::string id_, error_;
};

TEST_F(SlotOperations, ChooseMakeAndRename) {
  // Choosing the slot that is active already succeeds without writing a list, so a folder with
  // nothing but "main" stays as it was.
  EXPECT_TRUE(SetActive(folder_.path(), "main", error_));
  EXPECT_FALSE(fs::exists(IndexFile(folder_.path())));
  ASSERT_TRUE(Rename(folder_.path(), "main", "Home", error_)) << error_;
  ASSERT_TRUE(Create(folder_.path(), "Trip", id_, error_)) << error_;
  EXPECT_EQ(id_, "s2");
  EXPECT_TRUE(fs::is_directory(folder_ / "saves/s2"));
  ASSERT_TRUE(SetActive(folder_.path(), "s2", error_)) << error_;
  EXPECT_EQ(Load(folder_.path()).Active().name, "Trip");

  // A lone space is nothing once outer spaces are gone, so it counts as no name.
  EXPECT_FALSE(Rename(folder_.path(), "s2", " ", error_));
  EXPECT_EQ(error_, "The save needs a name.");
  // "s3" is well formed but not in the list, which is enough for a refusal.
  EXPECT_FALSE(SetActive(folder_.path(), "s3", error_));
  EXPECT_EQ(error_, "There is no such save.");
  EXPECT_THAT(Names(), ElementsAre("Home", "Trip"));
}

TEST_F(SlotOperations, CopyASlotWithoutItsBackups) {
  fs::create_directories(folder_ / "saves/s9"); // on disk, not listed
  ASSERT_TRUE(Duplicate(folder_.path(), "main", id_, error_)) << error_;
  // The new number follows the highest one on disk, 9 + 1, though the list doesn't name s9.
  // Otherwise a copy could land in a folder that is there already.
  EXPECT_EQ(id_, "s10");
  auto files = folder_.Files();
  EXPECT_EQ(files["saves/s10/USA/Card A/alex.gci"], "main's save");
  EXPECT_EQ(files["saves/s10/playthroughs/Card A/pt.json"], "record");
  EXPECT_FALSE(fs::exists(folder_ / "saves/s10/save_backups"));

  // 55 bytes and the 7 of " (copy)" would make 62, more than the 60 a name may have. The old name
  // is therefore cut to 50 and the ending stays whole, 57 bytes in all.
  const std::string long_name(55, 'x');
  ASSERT_TRUE(Rename(folder_.path(), "s10", long_name, error_));
  ASSERT_TRUE(Duplicate(folder_.path(), "s10", id_, error_)) << error_;
  EXPECT_THAT(Names(), ElementsAre("Save 1", long_name, std::string(50, 'x') + " (copy)"));
}

// A stick that isn't plugged in holds the save here.
TEST_F(SlotOperations, RefuseWhatIsOutOfReach) {
  const auto files = folder_.Files();
  // Each part in turn becomes a link to "stick", which doesn't exist. Such a link must not pass
  // for a missing folder, or the copy would silently lack the saves behind it.
  for (const char* part : {"USA", "USA/Card A", "playthroughs"}) {
    fs::rename(folder_ / part, folder_ / "away");
    fs::create_directory_symlink("stick", folder_ / part);
    EXPECT_FALSE(Duplicate(folder_.path(), "main", id_, error_));
    EXPECT_EQ(error_, "Can't copy " + (folder_ / part).string() + " (No such file or directory).");
    // `Bin` would report success here, so the refusal has to come from `Delete` itself, before it
    // hands over any path.
    EXPECT_FALSE(Delete(folder_.path(), "main", Bin(), error_));
    // This removes the link and not its target, which frees the name for the real folder.
    fs::remove(folder_ / part);
    fs::rename(folder_ / "away", folder_ / part);
  }
  EXPECT_EQ(folder_.Files(), files);
}

TEST_F(SlotOperations, DeleteThroughTheBin) {
  ASSERT_TRUE(Create(folder_.path(), "Trip", id_, error_));
  ASSERT_TRUE(SetActive(folder_.path(), id_, error_));
  // An empty remover is refused with an error; `Delete` doesn't fall back to removing the folder
  // by itself.
  EXPECT_FALSE(Delete(folder_.path(), id_, {}, error_));
  EXPECT_EQ(error_, "Can't delete " + (folder_ / "saves/s2").string() + ".");
  ASSERT_TRUE(Delete(folder_.path(), id_, Bin(), error_)) << error_;
  // The deleted slot was the active one, so the choice falls back to "main".
  EXPECT_EQ(Load(folder_.path()).active, "main");

  ASSERT_TRUE(Create(folder_.path(), "Next", id_, error_));
  EXPECT_EQ(id_, "s3") << "s2 may come back out of the trash";
  ASSERT_TRUE(Delete(folder_.path(), "main", Bin(), error_)) << error_;
  // The card root of "main" is the save folder itself, so its parts go one by one and "saves",
  // with the other slots, isn't among them. The order is checked too.
  EXPECT_THAT(binned_, ElementsAre("s2", "save_backups", "USA", "playthroughs"));
  EXPECT_THAT(Names(), ElementsAre("Save 1", "Next"));
}

TEST_F(SlotOperations, LeaveTheNumbersOfDeletedSlotsToThem) {
  for (const char* name : {"Trip", "Walk"}) ASSERT_TRUE(Create(folder_.path(), name, id_, error_));
  // The higher number goes first. What is remembered must stay 3 when s2 follows; with only the
  // last deletion kept, the next slot would get s3 again.
  for (const char* id : {"s3", "s2"}) ASSERT_TRUE(Delete(folder_.path(), id, Bin(), error_));
  ASSERT_TRUE(Create(folder_.path(), "Next", id_, error_));
  EXPECT_EQ(id_, "s4");

  // A folder that returns with a card is a slot again, placed after the listed ones under a
  // made-up name until the player renames it.
  folder_.Write("saves/s3/USA/Card A/alex.gci", "out of the trash");
  EXPECT_THAT(Names(), ElementsAre("Save 1", "Next", "Save 3 (found again)"));
  ASSERT_TRUE(Rename(folder_.path(), "s3", "Walk", error_)) << error_;
  EXPECT_THAT(Names(), ElementsAre("Save 1", "Next", "Walk"));
}

// The number after the last one would be no id, and its folder that of all saves.
TEST_F(SlotOperations, RefuseWhenTheNumbersRunOut) {
  // Eight digits are the most an id may have, so nothing comes after 99999999.
  fs::create_directories(folder_ / "saves/s99999999");
  const auto files = folder_.Files();
  // A well-formed file, so that the import can't be refused for its content instead of its number.
  const base::Bytes gci = MakeGci(testkit::MakeCardFile("GQVE", "VorlingZORV", {}));
  EXPECT_FALSE(Create(folder_.path(), "a", id_, error_));
  EXPECT_FALSE(Duplicate(folder_.path(), "main", id_, error_));
  EXPECT_FALSE(ImportBytes(folder_.path(), gci, "a", "USA/Card A", "a.gci", id_, error_));
  EXPECT_THAT(error_, HasSubstr("There is no number left for another save"));
  EXPECT_EQ(folder_.Files(), files);
}

TEST_F(SlotOperations, ImportAndExport) {
  const base::Bytes gci = MakeGci(testkit::MakeCardFile("GQVE", "VorlingZORV", {}));
  const fs::path file = folder_.Write("in.gci", gci);
  ASSERT_TRUE(Import(folder_.path(), file, "In", "USA/Card A", "x.gci", id_, error_)) << error_;
  // The target exists already, so the export has to replace "old" and not just create a file.
  const fs::path stored = folder_ / "saves/s2/USA/Card A/x.gci", out = folder_.Write("out.gci", "old");
  ASSERT_TRUE(Export(stored, out, error_)) << error_;
  EXPECT_EQ(folder_.Files()["out.gci"], std::string(gci.begin(), gci.end()));

  // Source and target are the same file here; writing the target would destroy what is being read.
  EXPECT_FALSE(Export(stored, stored, error_));
  EXPECT_EQ(error_, "That is the save's own file: choose another place.");
  EXPECT_FALSE(Export(folder_ / "none", out, error_));
  EXPECT_THAT(error_, HasSubstr("has no save file yet"));
  EXPECT_FALSE(Export(stored, folder_ / "no/such/folder", error_));
  EXPECT_THAT(error_, HasSubstr("Can't write "));

  // Absolute, empty and climbing card folders, then file names that are more than one plain part.
  // Joined to the card root, some of these would lead out of it.
  const std::pair<const char*, const char*> places[] = {{"/USA", "x"},   {"", "x"},      {"a/../..", "x"},
                                                        {"USA", "../x"}, {"USA", "a/b"}, {"USA", ".."}};
  for (const auto& [card, name] : places) {
    EXPECT_FALSE(ImportBytes(folder_.path(), gci, "In", card, name, id_, error_));
    EXPECT_EQ(error_, "Where the save goes on the memory card isn't known.");
  }
  // 256 bytes are one more than common file systems allow for a name, so this fails only at
  // writing, when the new slot has its number. The count at the end shows that no s3 stays behind.
  EXPECT_FALSE(ImportBytes(folder_.path(), gci, "In", "USA", std::string(256, 'x'), id_, error_));
  EXPECT_EQ(error_,
            "Can't write the save into its folder: " + (folder_ / "saves/s3/USA").string() + " (File name too long)");
  EXPECT_FALSE(Import(folder_.path(), folder_ / "USA/Card A/alex.gci", "In", "USA", "x", id_, error_));
  EXPECT_EQ(error_, "This is not a memory card save file (.gci): too small for a .gci file (11 bytes).");
  EXPECT_EQ(Names().size(), 2U);
}

TEST_F(SlotOperations, KeepASlotInTheListUntilItIsInTheTrash) {
  const fs::path trash = folder_ / "trash";
  const auto before = [&] {
    // With "saves" the list goes too, and with it the memory of deleted numbers. So each run
    // starts alike and `Create` gives s2 again.
    for (const char* const folder : {"saves", "trash"}) fs::remove_all(folder_ / folder);
    Create(folder_.path(), "Trip", id_, error_);
    folder_.Write("saves/s2/save", "Trip's save");
  };
  // The whole folder moves in a single rename, so it is either in the trash or untouched. The
  // error code keeps a failed rename from throwing.
  const auto move = [&](const std::vector<fs::path>& paths, std::string&) {
    std::error_code error;
    fs::rename(paths.front(), trash, error);
    return !error;
  };
  for (const auto how : {testkit::Interruption::kKilled, testkit::Interruption::kDiskFull}) {
    const auto after = [&] {
      const bool deleted = folder_.Files()["trash/save"] == "Trip's save";
      EXPECT_EQ(folder_.Files()["saves/s2/save"], deleted ? "" : "Trip's save");
      // A killed process may leave the list a step behind the folder. On a full disk the operation
      // runs to its end, so the list must agree: one slot if the folder went, two if it stayed.
      EXPECT_TRUE(Names().size() == (deleted ? 1 : 2) || how == testkit::Interruption::kKilled);
    };
    const int runs = testkit::InterruptAtEveryStep(
        how, before, [&] { Delete(folder_.path(), "s2", move, error_); }, after);
    if (runs < 0) GTEST_SKIP() << "processes can't be traced here";
  }
}

TEST_F(SlotOperations, OfSeveralLaunchersAllEndUpInTheList) {
  constexpr std::size_t kLaunchers = 4, kSlots = 4;
  std::vector<std::thread> launchers;
  for (std::size_t i = 0; i < kLaunchers; ++i) {
    launchers.emplace_back([&] {
      // Each thread has its own outputs, since sharing `id_` and `error_` would be a data race.
      std::string id, error;
      for (std::size_t made = 0; made < kSlots; ++made) {
        // Every copy reads the list, adds a slot and writes the whole list back. Without taking
        // turns, one launcher would overwrite another's entry, and fewer than 1 + 4 * 4 = 17 names
        // would remain.
        EXPECT_TRUE(Duplicate(folder_.path(), "main", id, error)) << error;
        EXPECT_TRUE(fs::exists(RootOf(folder_.path(), id) / "USA/Card A/alex.gci"));
      }
    });
  }
  for (std::thread& launcher : launchers) launcher.join();
  EXPECT_EQ(Names().size(), 1 + kLaunchers * kSlots);
}

TEST_F(SlotOperations, LeaveWholeSlotsWhenInterrupted) {
  const auto before = [&] {
    fs::remove_all(folder_ / "saves");
    // Writes a list with a name that can't be made up from folders, so a lost list shows as "Save
    // 1" instead of "Home".
    Rename(folder_.path(), "main", "Home", error_);
  };
  const auto work = [&] {
    Duplicate(folder_.path(), "main", id_, error_);
    Rename(folder_.path(), "s2", "Trip", error_);
  };
  const auto after = [&] {
    auto files = folder_.Files();
    std::string problem;
    const Index index = Load(folder_.path(), &problem);
    EXPECT_EQ(problem, "");
    EXPECT_EQ(index.slots[0].name, "Home");
    EXPECT_EQ(files["USA/Card A/alex.gci"], "main's save");
    // The copy may be absent, but once it is listed or its folder exists, it must be complete. A
    // half-filled saves/s2 would look like a good save.
    if (index.slots.size() > 1 || fs::exists(folder_ / "saves/s2")) {
      EXPECT_EQ(files["saves/s2/USA/Card A/alex.gci"], "main's save");
      EXPECT_EQ(files["saves/s2/playthroughs/Card A/pt.json"], "record");
    }
  };
  for (const auto how : {testkit::Interruption::kKilled, testkit::Interruption::kDiskFull}) {
    const int runs = testkit::InterruptAtEveryStep(how, before, work, after);
    if (runs < 0) GTEST_SKIP() << "processes can't be traced here";
    // Guards against a run that stops almost nowhere and so proves nothing.
    EXPECT_GT(runs, 5);
  }
}

} // namespace
} // namespace engine::memcard::slots
