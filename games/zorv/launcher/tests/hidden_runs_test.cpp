#include "games/zorv/launcher/hidden_runs.h"

#include "games/zorv/launcher/tests/player_data.h"

#include <gmock/gmock.h>

namespace zorv {
namespace {

using testing::AllOf;
using testing::HasSubstr;

class HiddenRunsTest : public testing::Test {
protected:
  HiddenRunsTest() {
    PlayerData().Clear();
    MakeGame("");
  }

  // A game that notes its orders.
  void MakeGame(const std::string& commands) {
    game_.Write("zorv", "#!/bin/sh\necho \"$ZORV_RENDER_ICON|$ZORV_RENDER_ICON_DIR|$1\" >>'" +
                            (game_ / "orders").string() + "'\n" + commands + "\n");
    std::filesystem::permissions(game_ / "zorv", std::filesystem::perms::owner_all);
  }

  std::vector<std::string> Orders() {
    std::error_code error;
    const std::string text = base::ReadTextFile(game_ / "orders", 1 << 20, error).value_or("");
    std::filesystem::remove(game_ / "orders");
    std::vector<std::string> lines;
    for (std::size_t at = 0; at < text.size(); at = text.find('\n', at) + 1) {
      lines.push_back(text.substr(at, text.find('\n', at) - at));
    }
    return lines;
  }

  bool Render() {
    return runs_.RenderPictures(
        "/disc.iso", "GQVE01", [] {}, [this] { return stop_; }, error_);
  }
  bool Prepare() {
    return runs_.PrepareShaders(
        "/disc.iso",
        [this](std::uint32_t done, std::uint32_t total) {
          progress_ = {done, total};
        },
        [this] { return stop_; }, error_);
  }

  testkit::ScratchFolder game_;
  HiddenRuns runs_{game_ / "zorv"};
  bool stop_ = false;
  std::string error_;
  std::pair<std::uint32_t, std::uint32_t> progress_{99, 99};
};

TEST_F(HiddenRunsTest, DrawEverythingOnce) {
  const Variable inherited("ZORV_RENDER_ICON_DIR", "/elsewhere");
  EXPECT_TRUE(Render()) << error_;
  const std::vector<std::string> orders = Orders();
  ASSERT_EQ(orders.size(), 5);
  EXPECT_EQ(orders[0], "all||/disc.iso");
  EXPECT_THAT(orders[3], AllOf(HasSubstr("trainer:41:zorv_41:anim2,trainer:43:"), HasSubstr("trainer_card/icons|")));
  EXPECT_THAT(orders[4], testing::StartsWith("trainer:62:zorv_62:anim2,trainer:63:zorv_63:anim2,trainer:65:"));

  EXPECT_TRUE(Render());
  EXPECT_THAT(Orders(), testing::IsEmpty());

  PlayerData().Write("extra_assets/cmr_gen4/gen4.json", std::string("{}"));
  EXPECT_TRUE(Render());
  EXPECT_THAT(Orders(), testing::ElementsAre("offer||/disc.iso"));

  PlayerData().Write("icons/rendered/renderer_version.txt", std::string("1\n"));
  EXPECT_TRUE(Render());
  EXPECT_EQ(Orders().size(), 6);
}

TEST_F(HiddenRunsTest, TryAFailedDrawingTwice) {
  MakeGame("exit 4");
  for (const std::size_t runs : {1, 1}) {
    EXPECT_FALSE(Render());
    EXPECT_THAT(error_, HasSubstr("ended with code 4 (render_icon.txt in "));
    EXPECT_EQ(Orders().size(), runs);
  }
  MakeGame("");
  EXPECT_TRUE(Render());
  EXPECT_EQ(Orders().size(), 4); // the portraits alone
}

TEST_F(HiddenRunsTest, EndWhenToldTo) {
  MakeGame("sleep 60");
  stop_ = true;
  EXPECT_FALSE(Render());
  EXPECT_EQ(error_, "stopped (the launcher closed, or Play was pressed)");
}

TEST_F(HiddenRunsTest, PrepareShadersForEachList) {
  const Variable cache("ZORV_CACHE_DIR", PlayerData() / "cache");
  EXPECT_TRUE(Prepare());
  EXPECT_EQ(progress_.first, 99); // there is no list

  game_.Write("initial_pipeline_cache.db", std::string("abc"));
  EXPECT_FALSE(Prepare()); // the game leaves no mark
  EXPECT_THAT(error_, HasSubstr("ended with code 0"));
  MakeGame(
      "echo 3 4 >\"$ZORV_PREPARE_SHADERS.progress\"; echo \"$ZORV_PREPARE_SHADERS_KEY\" >\"$ZORV_PREPARE_SHADERS\"");
  EXPECT_TRUE(Prepare()) << error_;
  EXPECT_EQ(progress_, std::pair(3U, 4U));
  std::error_code error;
  EXPECT_EQ(base::ReadTextFile(PlayerData() / "cache/shaders_prepared.txt", 1000, error),
            "1|0.7.3|list e16801510db89efd|adapters not listed on this system\n");
  Orders();
  EXPECT_TRUE(Prepare());
  EXPECT_THAT(Orders(), testing::IsEmpty());
}

} // namespace
} // namespace zorv
