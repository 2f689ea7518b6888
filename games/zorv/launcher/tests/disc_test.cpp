#include "games/zorv/launcher/disc.h"

#include "games/zorv/launcher/tests/player_data.h"
#include "testkit/game_disc.h"

#include <gmock/gmock.h>

namespace zorv {
namespace {

using launcher::GameInfo;

class DiscTest : public testing::Test {
protected:
  DiscTest() { PlayerData(); }

  std::string Write(const testkit::Disc& disc) {
    MakeDiscImage(disc).Write(folder_ / "disc.iso");
    return folder_ / "disc.iso";
  }

  std::vector<std::string> Read(const testkit::Disc& disc) {
    pictures_.clear();
    banner_ = {};
    error_.clear();
    ReadDiscPictures(Write(disc), pictures_, banner_, stop_, error_);
    std::vector<std::string> ids;
    for (const GameInfo::DiscPicture& picture : pictures_) ids.push_back(picture.id);
    return ids;
  }

  testkit::ScratchFolder folder_;
  std::vector<GameInfo::DiscPicture> pictures_;
  launcher::icon::Image banner_;
  launcher::StopFlag stop_{false};
  std::string error_;
};

TEST_F(DiscTest, HasItsVerdictAndItsName) {
  const launcher::DiscVerdict verdict = CheckDisc(Write(testkit::TessivDisc()), [](auto, auto) { return true; });
  EXPECT_EQ(verdict.type, launcher::DiscVerdict::kGood);
  EXPECT_EQ(verdict.edition, "Tessiv");
  EXPECT_EQ(verdict.disc_id, "GQVE01");

  std::string id, title;
  launcher::Text error;
  EXPECT_TRUE(IdentifyDisc(folder_ / "disc.iso", id, title, error));
  EXPECT_EQ(id + " " + title, "GQVE01 Made-up Test Disc");
  EXPECT_FALSE(IdentifyDisc(folder_.Write("text", std::string("no disc")), id, title, error));
  EXPECT_FALSE(error.empty());
}

TEST_F(DiscTest, GivesPicturesInOrder) {
  EXPECT_THAT(Read(testkit::GameDisc()),
              testing::ElementsAre("full_logo", "zorv_logo", "banner", "save_icon", "shadow_aerolith_face",
                                   "shadow_aerolith_icon", "aerolith_body", "tamsel_face", "tamsel_icon",
                                   "solvane_face", "noctarr_face", "hero_face", "bg_dunmere_map", "bg_menu"));
  EXPECT_EQ(error_, "");
  EXPECT_EQ(banner_.width, 96);
  for (const GameInfo::DiscPicture& picture : pictures_) {
    EXPECT_EQ(picture.background, picture.id.starts_with("bg_")) << picture.id;
    const bool is_face = picture.id.ends_with("_face");
    EXPECT_TRUE(!is_face || picture.image.width == picture.image.height) << picture.id;
  }
}

TEST_F(DiscTest, LeavesOutWhatItLacks) {
  testkit::Disc disc = testkit::GameDisc();
  disc.main_dol = MakeDol(testkit::SmallDol());
  std::erase_if(disc.files, [](const testkit::DiscFile& file) { return file.path == "opening.bnr"; });
  for (testkit::DiscFile& file : disc.files) {
    if (file.path == "zibb_face.fsys") file.content.resize(200);
  }
  EXPECT_THAT(Read(disc), testing::ElementsAre("full_logo", "zorv_logo", "shadow_aerolith_icon", "aerolith_body",
                                               "tamsel_icon", "hero_face", "bg_dunmere_map", "bg_menu"));
  EXPECT_THAT(error_, testing::StartsWith("main.dol: "));
  EXPECT_TRUE(banner_.empty());
  EXPECT_FALSE(ReadDiscPictures(folder_ / "missing.iso", pictures_, banner_, stop_, error_));
  EXPECT_NE(error_, "");
}

// What the image lacks may come when it is read again.
TEST_F(DiscTest, GivesNoPicturesWhenTheImageEndsTooSoon) {
  testkit::DiscImage image = MakeDiscImage(testkit::GameDisc());
  image.size = image.offsets.at("zibb_face.fsys");
  ASSERT_FALSE(image.Write(folder_ / "disc.iso"));
  EXPECT_FALSE(ReadDiscPictures(folder_ / "disc.iso", pictures_, banner_, stop_, error_));
  EXPECT_THAT(error_, testing::HasSubstr("can't be read"));
}

} // namespace
} // namespace zorv
