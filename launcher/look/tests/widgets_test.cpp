#include "launcher/look/widgets.h"

#include <gmock/gmock.h>

namespace launcher {
namespace {

TEST(Widgets, TellSizesForPeople) {
  const std::pair<std::uint64_t, const char*> cases[] = {{0, "0 KB"},
                                                         {1, "1 KB"},
                                                         {1'048'575, "1024 KB"},
                                                         {1'048'576, "1.0 MB"},
                                                         {1'073'741'823, "1024.0 MB"},
                                                         {1'073'741'824, "1.0 GB"}};
  for (const auto& [bytes, text] : cases) EXPECT_EQ(HumanBytes(bytes), text);
}

TEST(Widgets, ShortenTextsBetweenCharacters) {
  ImGui::CreateContext();
  ImGuiIO& io = ImGui::GetIO();
  io.IniFilename = nullptr;
  io.DisplaySize = {100, 100};
  io.Fonts->Build();
  ImGui::NewFrame();
  const std::string text = "aé日, and more";
  const float width = ImGui::CalcTextSize("...").x;
  EXPECT_EQ(Shortened(text, 1000), text);
  EXPECT_EQ(Shortened(text, width + ImGui::CalcTextSize("aé").x), "aé...");
  EXPECT_EQ(Shortened(text, width + ImGui::CalcTextSize("a").x), "a...");
  EXPECT_EQ(Shortened(text, 0), "a...");
  ImGui::EndFrame();
  ImGui::DestroyContext();
}

} // namespace
} // namespace launcher
