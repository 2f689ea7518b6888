#include "launcher/look/style.h"
#include "launcher/sys/text.h"

#include <gmock/gmock.h>

namespace launcher {
namespace {

TEST(Style, GrowsWithTheScaleAlone) {
  ImGui::CreateContext();
  ApplyStyle(1);
  const ImGuiStyle once = ImGui::GetStyle();
  for (const float scale : {1.2F, 1.0F, 2.0F}) ApplyStyle(scale);
  const ImGuiStyle& twice = ImGui::GetStyle();
  EXPECT_EQ(twice.FramePadding.x, 2 * once.FramePadding.x);
  EXPECT_EQ(twice.WindowMinSize.x, 2 * once.WindowMinSize.x);
  ImGui::DestroyContext();
}

TEST(Text, IsSplitIntoPiecesWithWords) {
  EXPECT_THAT(Split(" page:save |  | wait:save| shot:a.png ", '|'),
              testing::ElementsAre("page:save", "wait:save", "shot:a.png"));
  EXPECT_THAT(Split("||", '|'), testing::IsEmpty());
}

} // namespace
} // namespace launcher
