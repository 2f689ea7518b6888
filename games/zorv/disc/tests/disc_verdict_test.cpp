#include "games/zorv/disc/disc_verdict.h"

#include "platform/disc/disc_check.h"
#include "platform/message.h"
#include "testkit/game_disc.h"
#include "testkit/scratch.h"

#include <gmock/gmock.h>

namespace {

using testing::AllOf;
using testing::EndsWith;
using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;

// All tests share the data folder: the process looks it up once.
const testkit::ScratchFolder& DataFolder() {
  static const testkit::ScratchFolder folder;
  setenv("ZORV_DATA_FOLDER", folder.path().c_str(), 1);
  return folder;
}

class DiscVerdictTest : public testing::Test {
protected:
  DiscVerdictTest() { std::filesystem::remove(DataFolder() / "disc_checks.txt"); }

  std::string MakeDisc(const testkit::DiscImage& image) {
    image.Write(folder_ / "disc.iso");
    return folder_ / "disc.iso";
  }

  PortZORV_DiscVerdict Judge(const std::string& path) {
    calls_ = 0;
    PortZORV_DiscVerdict verdict;
    PortZORV_JudgeDisc(
        path.c_str(),
        [](std::uint64_t, std::uint64_t, void* test) {
          return ++static_cast<DiscVerdictTest*>(test)->calls_ != static_cast<DiscVerdictTest*>(test)->stop_at_;
        },
        this, &verdict);
    return verdict;
  }

  testkit::ScratchFolder folder_;
  int calls_ = 0;
  int stop_at_ = -1;
};

TEST_F(DiscVerdictTest, ReadsAGoodDiscOnce) {
  const std::string disc = MakeDisc(MakeDiscImage(testkit::GameDisc()));
  stop_at_ = 1;
  PortZORV_DiscVerdict verdict = Judge(disc);
  EXPECT_EQ(verdict.type, kPortDiscNotCompared);
  EXPECT_TRUE(verdict.check_stopped);

  stop_at_ = -1;
  verdict = Judge(disc);
  EXPECT_EQ(verdict.type, kPortDiscGood);
  EXPECT_STREQ(verdict.message, "Disc OK: Vorling ZORV, USA (GQVE01), same as a known-good copy.");
  EXPECT_STREQ(verdict.title, "Made-up Test Disc");
  EXPECT_GT(calls_, 1);

  verdict = Judge(disc);
  EXPECT_THAT(verdict.message, EndsWith(" (checked before)."));
  EXPECT_TRUE(verdict.checked_before);
  EXPECT_EQ(calls_, 0);

  std::filesystem::last_write_time(disc, std::filesystem::last_write_time(disc) - std::chrono::hours(1));
  EXPECT_FALSE(Judge(disc).checked_before);
}

TEST_F(DiscVerdictTest, SaysWhatIsWrongWithEveryOtherDisc) {
  const std::map<std::string, std::pair<int, const char*>> expected = {
      {"game", {kPortDiscGood, "Disc OK: Vorling ZORV"}},
      {"tessiv", {kPortDiscGood, "Disc OK: Vorling Tessiv v1.2.1"}},
      {"europe", {kPortDiscUnusable, "This is the European version"}},
      {"japan", {kPortDiscUnusable, "This is the Japanese version"}},
      {"other_game", {kPortDiscUnusable, "This is Vorling Brimhall (game ID GM4E01)"}},
      {"wii", {kPortDiscUnusable, "This is a Wii disc"}},
      {"nkit", {kPortDiscNotCompared, "Your disc image is an NKit file"}},
      {"changed", {kPortDiscDoubtful, "Your disc image is Vorling ZORV (USA), but its content is different"}},
      {"cut", {kPortDiscDoubtful, "Your disc image is Vorling ZORV (USA), but its content is different"}},
  };
  for (const testkit::NamedDisc& disc : testkit::GameDiscs()) {
    const auto found = expected.find(disc.name);
    if (found == expected.end()) continue;
    const PortZORV_DiscVerdict verdict = Judge(MakeDisc(disc.image));
    EXPECT_EQ(verdict.type, found->second.first) << disc.name;
    EXPECT_THAT(verdict.message, StartsWith(found->second.second)) << disc.name;
    EXPECT_EQ(verdict.derived_game, disc.name == "tessiv") << disc.name;
  }
  EXPECT_THAT(Judge("").message, StartsWith("No disc image"));
  EXPECT_THAT(Judge(folder_.path()).message, StartsWith("The disc image file couldn't be found:\n/"));
  EXPECT_THAT(Judge(folder_.Write("text.iso", std::string("no disc"))).message,
              AllOf(StartsWith("This file couldn't be read as a GameCube disc image"), HasSubstr("(Details: ")));
}

TEST_F(DiscVerdictTest, KnowsTheDerivedGameWithoutReadingIt) {
  const std::string disc = MakeDisc(MakeDiscImage(testkit::TessivDisc()));
  setenv("ZORV_SKIP_DISC_HASH", "1", 1);
  EXPECT_EQ(Judge(disc).type, kPortDiscNotCompared);
  unsetenv("ZORV_SKIP_DISC_HASH");
  Judge(disc);
  setenv("ZORV_SKIP_DISC_HASH", "1", 1);
  const PortZORV_DiscVerdict verdict = Judge(disc);
  unsetenv("ZORV_SKIP_DISC_HASH");
  EXPECT_EQ(verdict.type, kPortDiscGood);
  EXPECT_TRUE(verdict.derived_game);
}

TEST_F(DiscVerdictTest, LetsTheGameStartAsThePlayerWants) {
  PortMessage_SetWindows(false);
  testing::internal::CaptureStderr();
  EXPECT_FALSE(PortZORV_CheckDisc(nullptr));
  EXPECT_FALSE(PortZORV_CheckDisc("/missing.iso"));
  EXPECT_TRUE(PortZORV_CheckDisc(MakeDisc(MakeDiscImage(testkit::GameDisc())).c_str()));
  const std::string log = testing::internal::GetCapturedStderr();
  EXPECT_THAT(log, AllOf(HasSubstr("To play, the game needs"), HasSubstr("couldn't be found:\n/missing.iso"),
                         HasSubstr("100%\n[disc check] Disc OK")));
}

TEST(DiscCheck, KeepsTheNewestOfManyDiscs) {
  const testkit::ScratchFolder folder;
  const std::string cache = folder / "new/disc_checks.txt";
  const std::string digest(40, 'a');
  char found[41];
  for (int i = 0; i < 40; ++i) {
    const DiscCheckStamp stamp{static_cast<std::uint64_t>(i), -i};
    EXPECT_TRUE(DiscCheck_Remember(cache.c_str(), ("/my discs/" + std::to_string(i)).c_str(), &stamp, digest.c_str()));
  }
  const DiscCheckStamp first{8, -8}, lost{7, -7}, changed{9, -8};
  EXPECT_TRUE(DiscCheck_Recall(cache.c_str(), "/my discs/8", &first, found));
  EXPECT_EQ(found, digest);
  EXPECT_FALSE(DiscCheck_Recall(cache.c_str(), "/my discs/7", &lost, found));
  EXPECT_FALSE(DiscCheck_Recall(cache.c_str(), "/my discs/8", &changed, found));

  EXPECT_FALSE(DiscCheck_Remember(cache.c_str(), "/a\nb", &first, digest.c_str()));
  EXPECT_FALSE(DiscCheck_Remember(cache.c_str(), "/a", &first, "AA"));
  folder.Write("new/disc_checks.txt",
               digest + " 8 -8 /a b\r\n" + std::string(40, 'A') + " 1 1 /c\n" + digest + " 1 1 \n");
  EXPECT_TRUE(DiscCheck_Recall(cache.c_str(), "/a b", &first, found));
  const DiscCheckStamp one{1, 1};
  EXPECT_FALSE(DiscCheck_Recall(cache.c_str(), "/c", &one, found));
}

} // namespace
