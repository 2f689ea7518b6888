#include "platform/player_data.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <fstream>
#include <unistd.h>

namespace {

namespace fs = std::filesystem;
using testing::UnorderedElementsAre;

// Saves lie in the data folder, behind a link to a folder, and behind one to a single file.
class PlayerDataTest : public testing::Test {
protected:
  PlayerDataTest() {
    Write("data/USA/Card A/a.gci");
    Write("cloud/s2/USA/Card A/b.gci");
    Write("stick/c.gci");
    Write("game-1.0/zorv");
    fs::create_directory_symlink(folder_ / "cloud", folder_ / "data/saves");
    fs::create_symlink("../../../stick/c.gci", folder_ / "data/USA/Card A/c.gci");
    fs::create_directory_symlink("/", folder_ / "data/z:");
    fs::create_directory_symlink(folder_ / "data", folder_ / "cloud/back");
    fs::create_directory_symlink("data", folder_ / "link");
    fs::create_directory_symlink(folder_ / "elsewhere", folder_ / "data/out");
    data_.Add(folder_ / "link/");
  }
  ~PlayerDataTest() override { fs::remove_all(folder_); }

  void Write(const std::string& file) const {
    fs::create_directories((folder_ / file).parent_path());
    std::ofstream(folder_ / file) << file;
  }

  const fs::path folder_ = fs::path(testing::TempDir()) / ("player_data_test_" + std::to_string(getpid()));
  PlayerData data_;
};

TEST_F(PlayerDataTest, KnowsWhatLiesAmongItAndWhatItLiesIn) {
  for (const char* path : {"data", "data/new/file", "link/x", "cloud", "cloud/s2/new.gci", "data/saves/s2/new.gci",
                           "stick/c.gci", "other/../cloud/x", "data/out/x"}) {
    EXPECT_TRUE(data_.Holds(folder_ / path)) << path;
  }
  for (const char* path : {"", "stick/d.gci", "data2", "clouds", "game-1.0", "data/../x"}) {
    EXPECT_FALSE(data_.Holds(folder_ / path)) << path;
  }
  for (const char* folder : {"", "data", "data/", "link", "cloud", "stick"}) {
    EXPECT_TRUE(data_.LiesIn(folder_ / folder)) << folder;
  }
  EXPECT_FALSE(data_.LiesIn(folder_ / "game-1.0"));
  EXPECT_FALSE(data_.LiesIn(folder_ / "data/USA")) << "a part of the data is no place of it";
  Write("game-1.0/data_location.json");
  EXPECT_TRUE(data_.LiesIn(folder_ / "game-1.0"));
}

TEST_F(PlayerDataTest, ShowsEachFileOnce) {
  std::vector<std::string> files;
  data_.VisitFiles([&](const fs::path& file) { files.push_back(file.lexically_relative(folder_)); });
  EXPECT_THAT(files,
              UnorderedElementsAre("link/USA/Card A/a.gci", "link/USA/Card A/c.gci", "link/saves/s2/USA/Card A/b.gci"));
}

} // namespace
