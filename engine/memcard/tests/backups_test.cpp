#include "engine/memcard/backups.h"

#include "engine/memcard/save_extension.h"
#include "testkit/cards.h"
#include "testkit/interrupt.h"
#include "testkit/scratch.h"

#include <gmock/gmock.h>

#include <ctime>

namespace engine::memcard::backups {
namespace {

namespace fs = std::filesystem;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

std::string Text(const base::Bytes& bytes) { return {bytes.begin(), bytes.end()}; }

base::Bytes Gci(char content) {
  return MakeGci(
      testkit::MakeCardFile("GQVE", "VorlingZORV", base::Bytes(8192, static_cast<std::uint8_t>(content)), "Caf\xE9  "));
}

base::Bytes ExtensionOf(const base::Bytes& gci) {
  saveext::File file;
  file.save_hash = saveext::Hash64(base::ByteView(gci).subspan(kEntrySize));
  return saveext::Encode(file);
}

class Backups : public testing::Test {
protected:
  static constexpr std::int64_t kNow = 1714571110;

  fs::path root() const { return folder_ / "save_backups"; }
  fs::path Add(char content, std::int64_t now, std::size_t keep = kKept) {
    const base::Bytes gci = Gci(content);
    return AddWith(root(), "Card A", "alex.gci", gci, {{"pt.ext", ExtensionOf(gci)}}, now, keep, &error_);
  }
  std::string Names() const {
    std::string names;
    for (const Backup& backup : List(root())) names += backup.name.substr(11) + " ";
    return names;
  }
  bool RestoreOldest() {
    return Restore(List(root()).back(), "alex.gci", folder_ / "card", root(), keep_, error_, folder_ / "playthroughs");
  }

  testkit::ScratchFolder folder_;
  std::size_t keep_ = kKept;
  std::string error_;
};

TEST_F(Backups, AreListedNewestFirst) {
  setenv("TZ", "UTC", 1);
  tzset();
  for (const char content : {'a', 'b', 'c'}) EXPECT_FALSE(Add(content, kNow).empty());
  Add('d', kNow - 1); // the clock went back
  EXPECT_EQ(Names(), "13-45-10_4 13-45-10_3 13-45-10_2 13-45-10 ");

  const Backup backup = List(root()).front();
  EXPECT_EQ(backup.when, "2024-05-01 13:45:10");
  EXPECT_EQ(backup.save, "Card A");
  EXPECT_EQ(backup.files.at(0).title, "Caf\xC3\xA9");
  EXPECT_EQ(backup.files.at(0).card_time, 700000000U);
  EXPECT_EQ(backup.extensions.at(0).name, "pt.ext");
  EXPECT_EQ(backup.bytes, 8192U + 64 + 26);
}

TEST_F(Backups, AreMadeOnlyOfWhatIsNew) {
  EXPECT_FALSE(Add('a', kNow).empty());
  EXPECT_TRUE(Add('a', kNow + 1).empty());
  EXPECT_EQ(error_, "");
  EXPECT_FALSE(backups::Add(root(), "Card A", "alex.gci", Gci('a'), kNow + 2, kKept, &error_).empty());
  EXPECT_FALSE(Add('b', kNow + 3).empty());
  EXPECT_FALSE(Add('a', kNow + 4).empty());

  fs::remove_all(root());
  folder_.Write("save_backups", "a file in the way");
  EXPECT_TRUE(Add('a', kNow).empty());
  EXPECT_THAT(error_, testing::StartsWith("can't write " + (root() / "Card A").string()));
}

TEST_F(Backups, BeyondTheNewestAreRemoved) {
  folder_.Write("save_backups/Card A/2024-05-01_13-45-10_x/kept", "");
  folder_.Write("save_backups/Card A/notes/kept", "");
  folder_.Write("save_backups/Card A/2000-01-01_00-00-00.part/left by a kill", "");
  for (char i = 0; i < 12; ++i) Add(i, kNow + i);
  EXPECT_EQ(List(root()).size(), 10U);
  EXPECT_EQ(List(root()).back().name.substr(17), "12");
  EXPECT_EQ(std::distance(fs::directory_iterator(root() / "Card A"), {}), 12);

  // Those made after the clock went back are the newest all the same.
  const fs::path newest = Add('n', kNow - 3600);
  Add('o', kNow - 7200);
  EXPECT_TRUE(fs::exists(newest / "alex.gci"));
  EXPECT_EQ(List(root()).size(), 10U);
}

TEST_F(Backups, ComeBackWithTheirExtensionFiles) {
  for (char i = 0; i < 10; ++i) Add(i, kNow + i);
  const base::Bytes current = Gci('x');
  folder_.Write("card/alex.gci", current);
  folder_.Write("playthroughs/pt.ext", ExtensionOf(Gci('s'))); // of yet another save, and about to be replaced
  folder_.Write("playthroughs/pt2.ext.new", ExtensionOf(current));
  ASSERT_TRUE(RestoreOldest()) << error_;
  auto files = folder_.Files();
  EXPECT_EQ(files["card/alex.gci"], Text(Gci(0)));
  EXPECT_EQ(files["playthroughs/pt.ext"], Text(ExtensionOf(Gci(0))));

  const Backup replaced = List(root()).front();
  EXPECT_EQ(List(root()).size(), 10U);
  const std::string where = replaced.folder.lexically_relative(folder_.path()).string();
  EXPECT_EQ(files[where + "/alex.gci"], Text(current));
  EXPECT_EQ(files[where + "/pt.ext"], Text(ExtensionOf(Gci('s'))));
  EXPECT_EQ(files[where + "/pt2.ext"], Text(ExtensionOf(current)));
}

TEST_F(Backups, ReplaceTheSaveOnTheCardWhateverItsName) {
  Add('a', kNow);
  const base::Bytes other = MakeGci(testkit::MakeCardFile("GQVE", "Other", base::Bytes(8192), ""));
  folder_.Write("card/01-imported.gci", Gci('x'));
  folder_.Write("card/alex.gci", Gci('y'));
  folder_.Write("card/other.gci", other);
  folder_.Write("playthroughs/pt.ext", ExtensionOf(Gci('x')));
  ASSERT_TRUE(RestoreOldest()) << error_;
  auto files = folder_.Files();
  EXPECT_FALSE(files.contains("card/alex.gci"));
  EXPECT_TRUE(files["card/01-imported.gci"] == Text(Gci('a')));
  EXPECT_TRUE(files["card/other.gci"] == Text(other));
  const std::string kept = List(root()).front().folder.lexically_relative(folder_.path()).string();
  EXPECT_TRUE(files[kept + "/01-imported.gci"] == Text(Gci('x')));
  EXPECT_TRUE(files[kept + "/alex.gci"] == Text(Gci('y')));
  EXPECT_EQ(files[kept + "/pt.ext"], Text(ExtensionOf(Gci('x'))));
}

TEST_F(Backups, AreNotRestoredOverASaveThatCannotBeKept) {
  Add('a', kNow);
  fs::create_directories(folder_ / "card/alex.gci/in the way");
  EXPECT_FALSE(RestoreOldest());
  EXPECT_EQ(error_, "The current save can't be read, so it can't be backed up first: nothing was changed.");
  fs::remove_all(folder_ / "card");
  EXPECT_TRUE(RestoreOldest()) << error_;
  EXPECT_EQ(List(root()).size(), 1U);
}

// Whatever happens on the way, the card holds the old save or the restored one, and both are still in the backups.
TEST_F(Backups, SurviveAnInterruptedRestore) {
  const std::string current = Text(Gci('x')), oldest = Text(Gci(0));
  keep_ = 3;
  const auto before = [&] {
    folder_.Clear();
    for (char i = 0; i < 3; ++i) Add(i, kNow + i);
    folder_.Write("card/alex.gci", Gci('x'));
    folder_.Write("playthroughs/pt.ext", ExtensionOf(Gci('x')));
  };
  const auto after = [&] {
    auto files = folder_.Files();
    const std::string now = files["card/alex.gci"];
    ASSERT_TRUE(now == current || now == oldest);
    std::map<std::string, std::string> kept; // save and extension file of every backup offered
    for (const Backup& backup : List(root())) {
      const std::string where = backup.folder.lexically_relative(folder_.path()).string();
      kept[files[where + "/alex.gci"]] = files[where + "/pt.ext"];
    }
    for (const char i : {'x', '\0'}) {
      const std::string save = Text(Gci(i)), extension = Text(ExtensionOf(Gci(i)));
      EXPECT_TRUE(kept[save] == extension || (now == save && files["playthroughs/pt.ext"] == extension)) << int{i};
    }
    for (char i = 1; i < 3; ++i) EXPECT_EQ(kept[Text(Gci(i))], Text(ExtensionOf(Gci(i))));
  };
  for (const auto how : {testkit::Interruption::kKilled, testkit::Interruption::kDiskFull}) {
    const int runs = testkit::InterruptAtEveryStep(
        how, before, [&] { RestoreOldest(); }, after);
    if (runs < 0) GTEST_SKIP() << "processes can't be traced here";
    EXPECT_GT(runs, 5);
  }
}

TEST(Texts, ForSizesAndTimes) {
  const std::pair<std::uint64_t, const char*> sizes[] = {
      {1023, "1023 bytes"}, {1535, "1 KB"}, {1536, "2 KB"}, {1048575, "1024 KB"}, {1572864, "1.5 MB"}};
  for (const auto& [size, text] : sizes) EXPECT_EQ(SizeText(size), text);
  EXPECT_EQ(CardTimeText(0), "");
  EXPECT_EQ(CardTimeText(86399), "2000-01-01 23:59");
}

} // namespace
} // namespace engine::memcard::backups
